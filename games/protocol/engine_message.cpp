/*
 * Converts engine messages to and from the bytes of a Block. BodyLayout gives one letter for each
 * field of a kind, and all three functions follow it, so a new field type needs a case in both
 * switches and a default in CompleteFields.
 */
#include "games/protocol/engine_message.h"

#include "games/protocol/block.h"
#include "games/protocol/message_catalogue.h"

namespace games {

// Adds what is missing at the end and leaves the given values alone. Their types aren't compared
// with the layout here; a wrong one makes Number or Text throw when the message is written.
void EngineMessage::CompleteFields() {
  const std::string_view layout = BodyLayout(kind);
  while (fields_.size() < layout.size()) {
    const char letter = layout[fields_.size()];
    const bool is_number = letter == field_letter::kShort || letter == field_letter::kNumber;
    fields_.push_back(is_number ? MakeField(0) : MakeField(""));
  }
}

void WriteMessage(Block& block, const EngineMessage& message) {
  block.Put16(int(message.kind));
  block.Put16(message.from);
  block.Put16(message.to);
  const std::string_view layout = BodyLayout(message.kind);
  for (std::size_t field = 0; field < layout.size(); ++field) {
    switch (layout[field]) {
      case field_letter::kShort:
        // Only the low 16 bits are sent, so a short must lie between -32768 and 32767 to come back
        // unchanged.
        block.Put16(message.Number(field));
        break;
      case field_letter::kNumber:
        block.Put32(message.Number(field));
        break;
      case field_letter::kText:
        block.PutText(message.Text(field));
        break;
      case field_letter::kBytes:
        block.PutBytes(message.Text(field));
        break;
    }
  }
}

// Reading goes on after a failure: missing fields become 0 or empty, so the message still has all
// the fields of its kind. The caller learns of it from the block's error list.
EngineMessage ReadMessage(Block& block) {
  EngineMessage message;
  const auto kind = MessageKind(block.Get16());
  if (IsMessageKind(kind))
    message.kind = kind;
  else
    block.errors().Report(ErrorCode::kMessage, "unknown message");
  message.from = block.Get16();
  message.to = block.Get16();
  for (char letter : BodyLayout(message.kind)) {
    switch (letter) {
      case field_letter::kShort:
        message.fields_.emplace_back(std::int32_t{block.Get16()});
        break;
      case field_letter::kNumber:
        message.fields_.emplace_back(block.Get32());
        break;
      case field_letter::kText:
        message.fields_.emplace_back(block.GetText());
        break;
      case field_letter::kBytes:
        message.fields_.emplace_back(block.GetBytes());
        break;
    }
  }
  return message;
}

}  // namespace games
