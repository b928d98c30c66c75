/*
 * Keeps the user's choice of a program for URLs and makes the command that fetches one.
 * GetFetchCommand weighs the user's program against the one registered for the scheme, and
 * PutUrlIn puts the URL into one argument. From there to RunFetchCommand the command is a list, so
 * blanks or quotes in a URL don't split it. Load and Store must agree on the quoted form and on
 * how a command is noted as the user's own.
 */
#include "mailapp/display/links/url_settings.h"

#include <algorithm>

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/own_choices.h"
#include "mailapp/display/links/strings.h"
#include "mailapp/display/links/url_text.h"
#include "platform/base/process.h"
#include "platform/base/registry.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr std::string_view kSection = "URLS";
// These names stand in the users' settings. With another name Load would miss the stored value and
// fall back to the default.
constexpr std::string_view kCommandKey = "Command", kConnectedKey = "Duvariv", kAlwaysKey = "UseAlways";
constexpr std::string_view kDesktopOpener = "xdg-open";
constexpr unsigned kLastError = 31;  // that starting a program can return

std::vector<std::string> RegisteredCommand(std::string_view scheme) {
  HKEY key = nullptr;
  if (RegOpenKeyEx(HKEY_CLASSES_ROOT, std::string(scheme) + "\\shell\\open\\command", KEY_READ, &key) != ERROR_SUCCESS)
    return {};
  RegValue value;
  const bool found = RegEnumValue(key, 0, &value) == ERROR_SUCCESS;
  RegCloseKey(key);
  return found ? SplitCommandLine(value.data.c_str()) : std::vector<std::string>();
}

// Only the parameters are split at blanks; a program such as "/opt/my browser/run" stays whole.
std::vector<std::string> ConfiguredCommand(const UrlSettings& settings) {
  if (settings.program.empty()) return {};
  std::vector<std::string> command = SplitCommandLine(settings.parameters);
  command.insert(command.begin(), settings.program);
  return command;
}

void PutUrlIn(std::vector<std::string>& command, std::string_view url) {
  const auto place = std::find_if(command.begin() + 1, command.end(),
                                  [](const std::string& argument) { return argument.find('%') != argument.npos; });
  if (place == command.end())
    command.emplace_back(url);
  else
    place->replace(place->find('%'), 2, url);
}

}  // namespace

// The command is stored as "program","parameters".
UrlSettings UrlSettings::Load(const core::ProfileStore& store, const std::string& folder) {
  UrlSettings settings;
  std::string command = store.GetString(kSection, {}, kCommandKey);
  if (!core::IsOwnChoice(folder, kCommandKey, command)) command.clear();
  // From "run","-x" the first cut drops the opening quote, the second takes run, the third drops
  // the comma and its quote, and -x" then loses its last quote. Quotes inside the parameters
  // survive this way.
  core::CutToken(command, '"');
  settings.program = core::CutToken(command, '"');
  core::CutToken(command, '"');
  if (command.ends_with('"')) command.pop_back();
  settings.parameters = command;
  settings.only_if_connected = store.GetBool(kSection, {}, kConnectedKey, true);
  settings.use_always = store.GetBool(kSection, {}, kAlwaysKey, false);
  return settings;
}

void UrlSettings::Store(core::ProfileStore& store) const {
  // Parameters and use_always mean nothing without a program, so they go with it.
  if (program.empty()) {
    store.DeleteKey(kSection, {}, kCommandKey);
    store.DeleteKey(kSection, {}, kAlwaysKey);
  } else {
    store.SetString(kSection, {}, kCommandKey, '"' + program + "\",\"" + parameters + '"');
    // The note is made from what the store gives back, since that is the text Load will compare.
    core::NoteOwnChoice(kCommandKey, store.GetString(kSection, {}, kCommandKey));
    store.SetBool(kSection, {}, kAlwaysKey, use_always);
  }
  store.SetBool(kSection, {}, kConnectedKey, only_if_connected);
}

std::vector<std::string> GetFetchCommand(const UrlSettings& settings, bool is_online, std::string_view url) {
  const UrlKind kind = ClassifyUrl(url);
  const bool may_fetch = is_online || !settings.only_if_connected;
  // A local file needs no connection, so it can still go to the registered program, though not to
  // the user's.
  if (!IsHarmlessUrl(url) || (!may_fetch && kind != UrlKind::kFile)) return {};

  std::vector<std::string> command;
  if (may_fetch) command = ConfiguredCommand(settings);
  // The registered program wins unless use_always is set. The user's own remains when none is
  // registered for the scheme.
  if (kind != UrlKind::kNone && (command.empty() || !settings.use_always)) {
    std::vector<std::string> registered = RegisteredCommand(url.substr(0, url.find(':')));
    if (!registered.empty()) command = std::move(registered);
  }
  if (!command.empty()) PutUrlIn(command, url);
  return command;
}

bool RunFetchCommand(const std::vector<std::string>& command) {
  // The desktop's opener always starts. Only ShellExecute notices when it finds no browser.
  if (command.size() == 2 && command[0] == kDesktopOpener) {
    // The function has its own copy of the URL, so it doesn't depend on how long the command
    // lives.
    const auto tell = [url = command[1]] {
      core::GetPrompts().Show({.title = LoadString(text::kFetchUrl), .lines = {LoadString(text::kFetchFailed), url}});
    };
    return ShellExecute(command[1], {}, tell) > kLastError;
  }
  return WinExec(command) > kLastError;
}

}  // namespace mailapp
