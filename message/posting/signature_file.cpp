/*
 * Reads a signature file into lines and writes an edited signature back. Loading converts each
 * line from UTF-8 and mends the mark; saving flattens the elements of the window into lines ended
 * by CR LF. The new text goes into a temporary file in the same folder, which takes the place of
 * the old one only after it has been written.
 */
#include "message/posting/signature_file.h"

#include "core/file/path_names.h"
#include "core/file/xfile.h"
#include "message/header/encoded_words.h"

namespace message {
namespace {

constexpr std::string_view kMark = "-- ";

}  // namespace

std::optional<std::vector<std::string>> LoadSignature(std::string_view path,
                                                      const std::optional<std::string>& default_text) {
  // The default text becomes one line below the mark.
  if (default_text && !PathExists(path)) return std::vector<std::string>{std::string(kMark), *default_text};
  XFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING)) return {};
  std::vector<std::string> lines;
  for (std::string line;;) {
    const auto result = file.ReadLine(line);
    if (result == XFile::LineResult::kFailed) return {};
    if (result == XFile::LineResult::kEnd) break;
    lines.push_back(ConvertRawUtf8(line));  // as other editors write it
  }
  // Only the first line is mended: a later "--" is text and stays as it is.
  if (!lines.empty() && lines[0] == "--") lines[0] = kMark;  // an editor has cut the blank
  return lines;
}

bool SaveSignature(std::string_view path, TextElements signature) {
  using Element = WrittenText::Element;
  std::string text;
  for (const Element& element : signature) {
    switch (element.kind) {
      case Element::kText:
        text += element.text;
        break;
      case Element::kTab:
      case Element::kHangingTab:
        text += '\t';
        break;
      case Element::kParagraphEnd:
      case Element::kWrap:
      case Element::kPageBreak:
        text += "\r\n";
        break;
      case Element::kSignature:
      case Element::kPart:
        break;
    }
  }
  // A last line without an end gets one, so an empty signature is saved as one empty line.
  if (!text.ends_with('\n')) text += "\r\n";

  XFile file;
  const std::string beside = GetTempFileName(SplitPath(GetFullPathName(path)).folder, "sig");
  if (beside.empty()) return file.ReportSystemError(GetLastError());
  if (!file.Open(beside, GENERIC_WRITE, 0, CREATE_ALWAYS)) return false;
  if (file.WriteString(text) && file.PutInPlaceOf(path)) return true;
  (void)file.Remove();
  return false;
}

}  // namespace message
