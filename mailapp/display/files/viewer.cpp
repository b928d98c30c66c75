#include "mailapp/display/files/viewer.h"

#include <algorithm>
#include <map>

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/file/xfile.h"
#include "mailapp/display/files/strings.h"
#include "platform/base/process.h"
#include "platform/base/resources.h"
#include "platform/base/user_folders.h"
#include "platform/window/thread_call.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

constexpr unsigned kNoAssociation = 31;  // also the last error that ShellExecute returns
constexpr std::string_view kProgramFolder = "/usr/bin/";
// What a desktop runs when it is asked to open it, or hands to Java or Wine, which run it.
constexpr std::string_view kProgramExtensions[] = {
    "appimage", "bat", "cmd", "com", "cpl", "csh", "desktop", "exe", "jar", "jnlp",
    "kdelnk",   "lnk", "msi", "msp", "pif", "run", "scr",     "sh",  "vbs",
};
constexpr std::string_view kProgramStarts[] = {"\177ELF", "#!", {"L\0\0\0\1\24\2\0", 8}};
// These may stand behind comments or a byte order mark.
constexpr std::string_view kProgramMarks[] = {"[Desktop Entry]", "[KDE Desktop Entry]", "[Desktop Action", "<jnlp"};
constexpr std::uint32_t kStartSize = 512;  // bytes of a file in which these marks are looked for

bool LooksExecutable(std::string_view extension, std::string_view start) {
  start = start.substr(0, kStartSize);
  const auto begins = [&](std::string_view known) { return start.starts_with(known); };
  const auto contains = [&](std::string_view known) { return start.find(known) != start.npos; };
  return std::ranges::any_of(kProgramExtensions, [&](auto known) { return core::EqualsNoCase(extension, known); }) ||
         std::ranges::any_of(kProgramStarts, begins) || std::ranges::any_of(kProgramMarks, contains);
}

// Programs start in the user's own folder: they may load what lies where they start.
bool ViewWithChosenProgram(HWND owner, const std::string& path, message::ContentKind kind) {
  static std::map<message::ContentKind, std::string> chosen;
  std::string program = chosen.contains(kind) ? chosen[kind] : FindExecutable(path);
  if (program.empty()) program = std::string(kProgramFolder) + "*";
  if (!uikit::BrowseForProgram(owner, LoadString(text::kSelectViewer), program)) return false;
  chosen[kind] = program;
  const HANDLE process = CreateProcess(std::vector<std::string>{program, path}, GetHomeFolder());
  if (process) return CloseHandle(process);
  core::GetPrompts().Show(
      {.title = LoadString(text::kViewAttachment), .lines = {LoadString(text::kViewerNotStarted), program}});
  return false;
}

}  // namespace

ViewerMode GetViewerMode(message::ContentKind kind, std::string_view extension, std::string_view start) {
  using enum message::ContentKind;
  if (kind == KindTnef || kind == KindIges || kind == KindMesh || kind == KindVrml) return ViewerMode::kNotOffered;
  if (kind == KindUnknown && core::EqualsNoCase(extension, "reg")) return ViewerMode::kNotOffered;
  return kind == KindExecutable || LooksExecutable(extension, start) ? ViewerMode::kAfterWarning : ViewerMode::kOffered;
}

bool AskToViewExecutable() {
  return core::GetPrompts().Show({.icon = core::Alert::Icon::kQuestion,
                                  .title = LoadString(text::kViewAttachment),
                                  .lines = {LoadString(text::kExecutableWarning)},
                                  .buttons = core::Alert::Buttons::kOwn,
                                  .own_buttons = {LoadString(text::kDoNotViewButton),
                                                  LoadString(text::kViewAnywayButton)}}) == core::kSecondOwn;
}

bool HoldsProgram(const std::string& path) {
  // Some openers take these for the codes of other characters, and so open another file.
  if (path.find_first_of("\\%") != path.npos) return true;
  std::string start;
  core::XFile file;
  DWORD unreadable = 0;  // Its name still tells.
  if (file.Open(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                &unreadable)) {
    start.resize(std::min(file.GetLength().value_or(0), kStartSize));
    if (!file.Read(start.data(), std::uint32_t(start.size()))) start.clear();
  }
  const message::ContentKind kind = message::ContentSniffer(start, path).kind();
  // For a desktop, ".desktop" ends like "x.desktop".
  const std::string name = path.substr(path.rfind('/') + 1);
  return GetViewerMode(kind, name.substr(name.rfind('.') + 1), start) == ViewerMode::kAfterWarning;
}

bool ViewFile(HWND owner, const std::string& path, message::ContentKind kind, Viewer viewer) {
  if (viewer == Viewer::kUsual) {
    const auto choose = [=] { ViewWithChosenProgram(IsWindow(owner) ? owner : 0, path, kind); };
    const unsigned result =
        ShellExecute(path, GetHomeFolder(), [=, thread = GetCurrentThreadId()] { PostThreadCall(thread, choose); });
    if (result != kNoAssociation) return result > kNoAssociation;
  }
  return ViewWithChosenProgram(owner, path, kind);
}

}  // namespace mailapp
