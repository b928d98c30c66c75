// The files of custom dictionaries. The one format that is read and written is a list of words in Windows-1252:
//
//   #LID 2057      the language; without this line the words serve any language
//   Larkmoor       one word on a line, in the order of their bytes; what follows a blank is dropped
//   newsstand
#pragma once

#include <optional>
#include <set>
#include <string>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

enum class DictionaryFormat {
  kText = 3,
  kIpr = 4,  // These two are another speller's. They are listed, but their words aren't used.
  kIprCompiled = 5,
  kOther = 8,
};

struct DictionaryProbe {
  DictionaryFormat format = DictionaryFormat::kText;
  LanguageId language = kAnyLanguage;
};
std::optional<DictionaryProbe> ProbeDictionaryFile(const std::string& path);  // None when it can't be read.

using WordList = std::set<std::string, std::less<>>;

struct DictionaryFile {
  LanguageId language = kAnyLanguage;
  WordList words = {};
  bool has_other_text = false;  // It isn't a dictionary of ours, and more than its words would be lost by writing it.
};
enum class OpenFailure { kIgnored, kShown };
std::optional<DictionaryFile> ReadWords(const std::string& path, OpenFailure on_failure = OpenFailure::kIgnored);
// Makes the file, or replaces it whole. A failure is told to the user, and leaves the old file.
[[nodiscard]] bool WriteWords(const std::string& path, const DictionaryFile& content);

}  // namespace mailapp
