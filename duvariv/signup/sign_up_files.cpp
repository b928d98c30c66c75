#include "duvariv/signup/sign_up_files.h"

#include "core/base/text.h"
#include "core/file/xfile.h"
#include "message/html/html_reader.h"

namespace duvariv {
namespace {

constexpr std::string_view kCommentStart = "<!--", kCommentEnd = "-->";

}  // namespace

VersionedText ReadSignUpFile(const std::string& folder, const SignUpFile& file) {
  XFile stored;
  DWORD error = 0;
  if (!stored.Open(folder + std::string(file.name), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                   &error))
    return {};
  std::optional<std::string> content = stored.ReadAll();
  if (!content) return {};
  std::string first_line = CutToken(*content, '\n');
  std::erase(first_line, '\r');
  std::string_view version = Trim(first_line);
  if (version.starts_with(kCommentStart)) version.remove_prefix(kCommentStart.size());
  if (version.ends_with(kCommentEnd)) version.remove_suffix(kCommentEnd.size());
  return {std::string(Trim(version)), std::move(*content)};
}

bool WriteSignUpFile(const std::string& folder, const SignUpFile& file, const VersionedText& text) {
  const std::string path = folder + std::string(file.name);
  const std::string first_line = std::string(kCommentStart) + text.version + std::string(kCommentEnd) + "\r\n";
  XFile fresh;
  DWORD error = 0;
  if (!fresh.Open(path + ".new", GENERIC_WRITE, 0, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, &error)) return false;
  if (fresh.WriteString(first_line + text.content) && fresh.PutInPlaceOf(path)) return fresh.Close();
  static_cast<void>(fresh.Remove());
  return false;
}

std::string ReadableText(std::string_view html) {
  message::HtmlReader reader;
  reader.ReadText(html);
  std::string text;
  for (const message::HtmlRun& run : reader.runs()) text += run.text.empty() ? "\r\n" : run.text;
  return text.erase(0, text.find_first_not_of("\r\n"));
}

}  // namespace duvariv
