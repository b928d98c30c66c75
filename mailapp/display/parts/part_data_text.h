// Between the data of a part and a text that shows it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/model/text_record.h"
#include "message/body/part_data.h"

namespace mailapp {

class TextModel;

std::shared_ptr<message::PartData> MakePartData(std::string_view bytes);
// The range with CR LF for its line ends.
std::string ExportLines(const TextModel& text, TextRange range = kWholeText);

// Gives what was inserted from there on a line end, unless it has one.
void EndLastLine(TextModel& text, TextOffset start);

// Inserts the lines of a text file, the last one with a line end, too. Lines end with LF or CR LF, and with CR alone
// where `cr_ends_lines` says so.
struct TextFileFormat {
  int charset;
  bool cr_ends_lines = false;
};
void InsertFileText(TextModel& text, message::PartData& data, TextFileFormat format);
void InsertFileText(TextModel& text, message::PartData& data);
bool IsUtf8Text(message::PartData& data);  // ASCII is UTF-8, too.
// Relays refuse a line above the limit for mail, and a plain writer breaks it.
bool HoldsLongLine(message::PartData& data);

// The data is a whole message. Its body is read from where this leaves it.
std::vector<std::string> ReadHeaderLines(message::PartData& data);
// Shows its body as text of that kind. A quotation has no parts, and ends before the signature.
[[nodiscard]] bool InsertMessageText(TextModel& text, message::PartData& data, BlockKind kind);

}  // namespace mailapp
