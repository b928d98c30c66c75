/*
 * Moves text between the bytes of a part and a text model. File text goes in line by line through
 * a charset converter, and a message through a MIME reader that writes at the cursor. The data
 * keeps its own read position and hands out segments until an empty one, so the functions that
 * scan it from the start seek to 0 first and leave the position moved. InsertMessageText doesn't
 * seek and goes on from where ReadHeaderLines stopped. Inserted text gets its closing line end
 * from EndLastLine.
 */
#include "mailapp/display/parts/part_data_text.h"

#include <utility>

#include "core/base/text.h"
#include "mailapp/display/display_part_factory.h"
#include "mailapp/display/parts/multipart_part.h"
#include "mailapp/editor/model/format_marks.h"
#include "mailapp/editor/model/text_model.h"
#include "message/body/line_writer.h"
#include "message/mime/mime_message.h"
#include "platform/base/host_text.h"

namespace mailapp {
namespace {

// Gives all lines one kind.
class OneKindDocument : public message::MimeDocument {
 public:
  explicit OneKindDocument(BlockKind kind) : kind_(kind) {}
  message::ReadPurpose Purpose() const override { return message::ReadPurpose::kEditing; }
  // The kind passes through as a bare number, so a BlockKind must have the same value in the
  // reader's own enumeration.
  message::DisplayText::Kind StyleForLine(std::string_view, bool) override { return message::DisplayText::Kind(kind_); }

 private:
  BlockKind kind_;
};

// A quotation has no parts, and only one of a message's alternatives.
class QuotationParts : public message::PartFactory {
 public:
  std::unique_ptr<message::MultipartView> MakeMultipart(message::DisplayText& text,
                                                        const message::MultipartInfo& info) override {
    return core::EqualsNoCase(info.subtype, "alternative") ? MakeMultipartView(TextModel::Of(text), info)
                                                           : PartFactory::MakeMultipart(text, info);
  }
};

}  // namespace

void EndLastLine(TextModel& text, TextOffset start) {
  // With the cursor still at the start nothing was inserted, and the record before it would belong
  // to older text.
  if (text.cursor() > start && !EndsLine(text.Before(text.cursor())->type)) text.InsertCode(RecordType::kLineEnd);
}

std::shared_ptr<message::PartData> MakePartData(std::string_view bytes) {
  auto data = std::make_shared<message::PartData>(true);
  data->Append(bytes);
  return data;
}

std::string ExportLines(const TextModel& text, TextRange range) {
  std::string bytes;
  // "a\nb" becomes "a\r\nb". The one-character view points at the loop's copy, which lives until
  // it has been appended.
  for (const char c : text.ExportText(range)) bytes += c == '\n' ? std::string_view("\r\n") : std::string_view(&c, 1);
  return bytes;
}

void InsertFileText(TextModel& text, message::PartData& data, TextFileFormat format) {
  const TextOffset start = text.cursor();
  message::CharsetConverter converter;
  std::string line;
  // Lives across segments, so that a CR LF cut between two of them still ends one line.
  bool after_cr = false;
  const auto end_line = [&] { text.AddText(std::exchange(line, {}) + "\r\n", format.charset, converter); };
  data.Seek(0);
  for (std::string_view segment; !(segment = data.NextSegment()).empty();) {
    for (const char c : segment) {
      // A CR is judged when the next byte is known. In "a\rb" the b finds it pending and either
      // ends the line "a" or puts the CR into the line; in "a\r\nb" the LF alone ends it.
      if (std::exchange(after_cr, c == '\r') && c != '\n') format.cr_ends_lines ? end_line() : line.push_back('\r');
      if (c == '\n')
        end_line();
      else if (c != '\r')
        line += c;
    }
  }
  text.AddText(line, format.charset, converter);
  EndLastLine(text, start);
}

void InsertFileText(TextModel& text, message::PartData& data) {
  InsertFileText(text, data, {message::CharsetConverter::kUnlabelled});
}

bool IsUtf8Text(message::PartData& data) {
  const auto continues = [](char byte) { return (byte & 0xC0) == 0x80; };
  constexpr std::size_t kLongestRest = 3;
  data.Seek(0);
  std::string text;  // It begins with the character that the end of the last segment may have cut.
  for (std::string_view segment; !(segment = data.NextSegment()).empty();) {
    text += segment;
    std::size_t end = text.size();
    while (end > 0 && text.size() - end < kLongestRest && continues(text[end - 1])) --end;
    // Steps back over the last character's first byte, too. After E2 82, the start of a three-byte
    // character, both bytes stay in the text and the next segment brings the third.
    if (end > 0) --end;
    if (!IsUtf8(std::string_view(text).substr(0, end))) return false;
    text.erase(0, end);
  }
  // Nothing can complete the rest now, so a character cut off by the end of the data counts as an
  // error.
  return IsUtf8(text);
}

bool HoldsLongLine(message::PartData& data) {
  data.Seek(0);
  std::size_t length = 0;
  for (std::string_view bytes; !(bytes = data.NextSegment()).empty();)
    for (const char byte : bytes)
      if ((length = byte == '\n' ? 0 : length + 1) > message::LineWriter::kLongestLine) return true;
  return false;
}

std::vector<std::string> ReadHeaderLines(message::PartData& data) {
  std::vector<std::string> lines;
  data.Seek(0);
  // The empty line is consumed but not kept, which leaves the data at the first line of the body.
  for (std::optional<std::string> line; (line = data.ReadLine()) && !line->empty();) lines.push_back(std::move(*line));
  return lines;
}

bool InsertMessageText(TextModel& text, message::PartData& data, BlockKind kind) {
  const bool is_quotation = kind == BlockKind::kQuotedInReply;
  const TextOffset start = text.cursor();
  DisplayPartFactory all_parts;
  QuotationParts quotation_parts;
  message::PartFactory* parts = &all_parts;
  if (is_quotation) parts = &quotation_parts;
  OneKindDocument document(kind);
  text.set_kind(kind);
  message::MimeMessage message(data, {&text, parts, &document}, !is_quotation);
  if (!message.Read()) return false;
  // Comes first, so that the ranges below include the line end.
  EndLastLine(text, start);
  if (text.settings().writer_text) WriteOutFormats(text, {start, text.cursor()});
  if (is_quotation) text.ChangeKind({start, text.cursor()}, kind);  // formatted text has chosen its own
  return true;
}

}  // namespace mailapp
