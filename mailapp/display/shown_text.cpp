/*
 * Reads a text that shows a message back as a row of parts: stretches of lines, attachments and
 * other objects. Each call of NextPart goes on where the last one stopped, and returns nothing
 * once the range is used up. CountDecodedFiles looks through the same kind of text for files that
 * stood encoded in it.
 */
#include "mailapp/display/shown_text.h"

#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/parts/part_data_text.h"

namespace mailapp {
namespace {

using Part = message::ShownMessage::Part;

// A part that is collapsed stands for the text in it.
std::string TextOf(const InlineObject& object) {
  TextModel copy;
  copy.settings().writer_text = true;
  object.ExportText(copy);
  return ExportLines(copy);
}

Part Describe(const InlineObject& object) {
  if (object.type() == ObjectType::kExternalBody) return {.kind = Part::kExternalBody};
  const auto* const attachment = dynamic_cast<const AttachmentPart*>(&object);
  if (!attachment) return {.kind = Part::kOther, .text = TextOf(object)};
  const Attachment& file = attachment->file();
  // An empty part and not nullopt, which would mean the end of the text.
  if (file.IsShownElsewhere()) return {};
  return {Part::kAttachment, file.type, file.subtype, file.summary, {}};
}

}  // namespace

// The text comes back as a part, too: so the reader of the message sees where its lines begin, and gives them a kind.
std::optional<Part> ShownText::NextPart() {
  Part lines{.kind = Part::kText};
  for (const TextRecord& record : text_.Records(rest_)) {
    const bool is_part = record.object && record.type != RecordType::kLinkObject;
    // The lines gathered so far go first. The object stays in rest_ and is met again by the next
    // call: "Hello" and a file come back in two calls.
    if (is_part && !lines.text.empty()) break;
    rest_.begin = record.end();
    // Asked only after the break, so that an object put off to the next call is not asked about
    // twice.
    const std::string marks = marks_.Before(record);
    if (is_part) return Describe(*record.object);
    lines.text += marks;
    if (record.object)
      lines.text += record.object->GetText().text;
    else if (record.type == RecordType::kLineEnd || record.type == RecordType::kListEnd)
      lines.text += "\r\n";
    else
      lines.text += record.text;
  }
  return lines.text.empty() ? std::nullopt : std::optional(std::move(lines));
}

DecodedFiles CountDecodedFiles(const TextModel& text) {
  DecodedFiles files;
  for (const auto& object : text.objects())
    if (const auto* part = dynamic_cast<const AttachmentPart*>(object.get());
        part && part->file().IsEncodedInText() && !part->file().IsShownElsewhere())
      ++(part->file().status == message::AttachmentDecoder::kWhole ? files.complete : files.incomplete);
  return files;
}

}  // namespace mailapp
