#include "games/launchers/settings/helper_table.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/client/base/string_array.h"
#include "games/launchers/web/address.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/program_search.h"
#include "platform/base/registry_key.h"

namespace games {
namespace {

constexpr std::string_view kBesideLauncher = ".\\";
constexpr std::string_view kWorldViewer = ".\\vivar.exe %f";

// The registry answers for any address scheme with the desktop's opener. Only stored keys are listed by their parents.
std::optional<std::string> StoredText(const std::string& path) {
  std::string parent;
  for (const std::string& name : SplitFields(path, '\\')) {
    const auto is_it = [&](const std::string& key) { return core::EqualsNoCase(key, name); };
    if (std::ranges::none_of(RegistryKey(HKEY_CLASSES_ROOT, parent).Keys(), is_it)) return std::nullopt;
    parent += parent.empty() ? name : "\\" + name;
  }
  return RegistryKey(HKEY_CLASSES_ROOT, path).Data("");
}

// The words before the file's place. The program's path may hold blanks, with or without quotes.
std::vector<std::string> WordsOf(std::string_view command) {
  std::vector<std::string> words =
      SplitCommandLine(command.substr(0, std::min(command.find("%1"), command.find("%f"))));
  std::erase(words, "");
  if (words.empty()) return words;
  if (words[0].starts_with(kBesideLauncher)) {
    const std::string launcher = GetModuleFileName();
    words[0].replace(0, kBesideLauncher.size(), launcher.substr(0, launcher.rfind('/') + 1));
  }
  std::string program;
  for (auto word = words.begin(); word != words.end(); ++word) {
    program += program.empty() ? *word : " " + *word;
    if (FindProgram(program).empty()) continue;
    *word = program;
    words.erase(words.begin(), word);
    break;
  }
  return words;
}

std::string RegisteredCommand(const std::string& extension) {
  const std::string type = StoredText(extension).value_or("");
  if (type.empty()) return {};
  std::string command = StoredText(type + "\\Shell\\play\\command").value_or("");
  if (command.empty()) command = StoredText(type + "\\Shell\\open\\command").value_or("");
  return WordsOf(command).empty() ? "" : command;  // A type that runs the file itself has no helper.
}

}  // namespace

HelperTable::HelperTable() {
  for (const char* shown :
       {".htm", ".html", ".txt", ".text", ".gif", ".jpg", ".jpeg", ".bmp", ".tga", ".targa", ".com"})
    commands_[shown] = "";
  const bool has_viewer = !FindProgram(WordsOf(kWorldViewer)[0]).empty();
  const std::string registered = has_viewer ? "" : RegisteredCommand(".qvw");
  commands_[".qvw"] = registered.empty() ? kWorldViewer : registered;
}

std::string HelperTable::CommandFor(std::string_view address) {
  address = WithoutQuery(address);
  const std::size_t dot = address.rfind('.');
  if (dot == 0 || dot == address.npos) return {};
  const std::string extension = core::ToLower(address.substr(dot));
  if (extension.find('\\') != extension.npos) return {};  // It would name some other key.
  if (!commands_.contains(extension)) commands_[extension] = RegisteredCommand(extension);
  return commands_[extension];
}

std::vector<std::string> HelperArguments(std::string_view command, const std::string& file) {
  std::vector<std::string> words = WordsOf(command);
  if (words.empty()) return words;
  // The file follows the last path, such as that of a script, and comes before the options.
  const auto last_path = std::find_if(words.rbegin(), words.rend() - 1,
                                      [](const std::string& word) { return word.find('/') != word.npos; });
  words.insert(last_path.base(), file);
  return words;
}

std::optional<std::string> UnrealProgram() {
  const std::optional<std::string> command = StoredText("Unreal\\shell\\open\\command");
  if (!command) return std::nullopt;
  const std::vector<std::string> words = WordsOf(*command);
  return words.empty() ? "" : words[0];
}

}  // namespace games
