/*
 * Reads, classifies and writes dictionary files. ProbeDictionaryFile looks only at the start of a
 * file to tell its format and language, while ReadWords takes a whole word list and notes whether
 * it holds anything that rewriting would lose. WriteWords puts the tag and the words back in the
 * form that ReadWords accepts.
 */
#include "mailapp/editor/spelling/dictionary_file.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/file/xfile.h"
#include "mailapp/editor/spelling/languages.h"

namespace mailapp {
namespace {

constexpr std::string_view kLanguageTag = "#LID";
constexpr std::string_view kIprTag = "#HEADER START", kIprCompiledTag = "#HEADER COMP START";
constexpr std::size_t kProbedBytes = 2000, kCompiledTagAt = 414, kCompiledLanguageAt = 387;
constexpr char kControlZ = '\x1A';

bool Open(core::XFile& file, const std::string& path, OpenFailure on_failure) {
  DWORD error = 0;
  return file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                   on_failure == OpenFailure::kIgnored ? &error : nullptr);
}

LanguageId LanguageOfLine(std::string_view line) {
  if (!line.starts_with(kLanguageTag)) return kAnyLanguage;
  const std::uint32_t language = core::ParseNumber(line.substr(kLanguageTag.size()));
  // A number beyond the range is dropped before the cast, which would otherwise cut it down to
  // some other language.
  return language <= kLanguageNotSet ? LanguageId(language) : kAnyLanguage;
}

DictionaryProbe Classify(std::string_view head) {
  if (head.starts_with(kIprTag)) {
    // The search starts behind the tag, whose own '#' would be found otherwise. In "#HEADER
    // START\r\n#6" the code is 6.
    const std::size_t code = head.find('#', kIprTag.size() + 1);
    return {DictionaryFormat::kIpr,
            code == head.npos ? kAnyLanguage : LanguageForIprCode(core::ParseNumber(head.substr(code + 1)))};
  }
  // The compiled tag is looked for before the zero bytes, which would make the file kOther. A head
  // longer than 414 bytes also has the byte at 387, and the cast keeps codes above 127 from
  // turning negative.
  if (head.size() > kCompiledTagAt && head.substr(kCompiledTagAt).starts_with(kIprCompiledTag))
    return {DictionaryFormat::kIprCompiled, LanguageForIprCode(std::uint8_t(head[kCompiledLanguageAt]))};
  if (head.find('\0') != head.npos || head.find(kControlZ) != head.npos) return {DictionaryFormat::kOther, kNoProofing};
  return {DictionaryFormat::kText, LanguageOfLine(head)};
}

}  // namespace

std::optional<DictionaryProbe> ProbeDictionaryFile(const std::string& path) {
  core::XFile file;
  const std::optional<std::uint32_t> length = Open(file, path, OpenFailure::kIgnored) ? file.GetLength() : std::nullopt;
  if (!length) return {};
  std::string head(std::min<std::size_t>(*length, kProbedBytes), '\0');
  if (!file.Read(head.data(), std::uint32_t(head.size()))) return {};
  return Classify(head);
}

std::optional<DictionaryFile> ReadWords(const std::string& path, OpenFailure on_failure) {
  core::XFile file;
  if (!Open(file, path, on_failure)) return {};
  DictionaryFile content;
  bool is_first = true, is_ours = false;
  for (std::string line;;) {
    const core::XFile::LineResult result = file.ReadLine(line);
    // What was read so far is not returned, since a caller could write the partial list over the
    // file.
    if (result == core::XFile::LineResult::kFailed) return {};
    if (result == core::XFile::LineResult::kEnd) return content;
    const std::string_view entry = core::Trim(line);
    if (entry.empty()) continue;
    if (is_first) {
      content.language = LanguageOfLine(entry);
      is_ours = entry.starts_with(kLanguageTag);
    }
    is_first = false;
    const std::string_view word = entry.substr(0, entry.find_first_of(" \t"));
    const bool is_comment = entry.starts_with('#');
    if (!is_comment) content.words.emplace(word);
    // Without the tag, "bread" is fine, but "My plan" or "# hosts" marks the file as no word list.
    // With the tag, the rest of a line is ignored.
    content.has_other_text |= !is_ours && (is_comment || word != entry);
  }
}

bool WriteWords(const std::string& path, const DictionaryFile& content) {
  // The number is padded to four digits, so 0 gives "#LID 0000".
  std::string lines = core::FormatStr("#LID %1!4.4d!\r\n", content.language);
  for (const std::string& word : content.words) lines.append(word).append("\r\n");
  core::XFile file;
  // The old file stays in place until the new one is fully written.
  if (!file.Open(path + ".new", GENERIC_WRITE, 0, CREATE_ALWAYS)) return false;
  if (file.WriteString(lines) && file.PutInPlaceOf(path)) return file.Close();
  // The file is open without sharing, so it must be let go before it can be deleted.
  file.Abort();
  DeleteFile(path + ".new");
  return false;
}

}  // namespace mailapp
