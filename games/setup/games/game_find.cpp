/*
 * Lets the user reach a program through lists of files, folders and drives. ShowFolder does the
 * moving: it sets folder_, refills the name vectors and their lists, and selects the drive that
 * holds the folder. A list row and its vector entry share an index, which is how Selected finds
 * the plain name. path_ is replaced only in OnOK and OnFind, just before they close the dialog
 * with IDOK, so cancelling leaves it alone.
 */
#include "games/setup/games/game_find.h"

#include "games/setup/games/games_progress.h"
#include "outside/languages/english/setup.h"
#include "platform/base/drives.h"
#include "platform/base/file.h"
#include "platform/base/host_text.h"
#include "platform/base/letters.h"
#include "platform/base/program_search.h"

namespace games {
namespace {

namespace fs = std::filesystem;

void Fill(CTSListBox& list, const std::vector<std::string>& names) {
  list.ResetContent();
  for (const std::string& name : names) list.AddItem(skin::Escape(name));
}

// The name comes from the vector because the list holds escaped text. With no row selected the
// result is empty.
std::string Selected(const CTSListBox& list, const std::vector<std::string>& names) {
  return list.GetListIndex() == CTSListBox::kNone ? "" : names[std::size_t(list.GetListIndex())];
}

fs::file_type TypeOf(const fs::path& path) {
  // With an error code, status reports a missing path as a file type instead of throwing.
  std::error_code ignored;
  return fs::status(ToHostPath(path.string()), ignored).type();
}

}  // namespace

const MessageMap& GameFind::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kFileList, skin::kChanged, &GameFind::OnFile),
                                  OnCommand(kFileList, &GameFind::OnFile),
                                  OnControl(kFileList, skin::kDoubleClicked, &GameFind::OnOK),
                                  OnControl(kFolderList, skin::kDoubleClicked, &GameFind::OnFolder),
                                  OnControl(kDriveList, skin::kChanged, &GameFind::OnDrive),
                                  OnCommand(kOkButton, &GameFind::OnOK),
                                  OnCommand(kCancelButton, &GameFind::OnCancel),
                                  OnCommand(kFindButton, &GameFind::OnFind),
                              }};
  return map;
}

skin::Form GameFind::Layout() {
  using namespace skin;
  constexpr SIZE kSize{460, 400};
  constexpr int kDrivesHeight = 3 * kRowHeight + kGrid;
  return Popup(Title(text::kFindTitle),
               {Note(text::kFindHint), Field(text::kFindName, Put(name_, kNameBox)),
                Field(text::kFindFolder, Put(folder_text_, kFolderText)),
                Row({Above(text::kFindFiles, Put(files_, kFileList)),
                     Column({Above(text::kFindFolders, Put(folders_, kFolderList)),
                             Above(text::kFindDrives, Put(drives_, kDriveList).Height(kDrivesHeight))})})},
               {Button(kOkButton, text::kOk).Default(), Button(kCancelButton, text::kCancel),
                Button(kFindButton, text::kFindFind)},
               kSize);
}

bool GameFind::OnInitDialog() {
  InitDialog();
  // Comes before ShowFolder, which looks for the folder's drive among these names.
  drive_names_ = GetLogicalDrives();
  Fill(drives_, drive_names_);
  const std::string program = FindProgram(path_);
  // Joining to "/" roots a relative path and leaves an absolute one as it is.
  const fs::path start = fs::path("/") / (program.empty() ? path_ : program);
  name_.SetText(start.filename().string());
  name_.SelectAll();
  // Climbs to the nearest folder that exists. If "/c/games/old" is gone, the dialog opens in
  // "/c/games"; at the root the climb ends.
  fs::path folder = start.parent_path();
  while (folder.has_relative_path() && TypeOf(folder) != fs::file_type::directory) folder = folder.parent_path();
  ShowFolder(folder);
  return true;
}

void GameFind::ShowFolder(const fs::path& folder) {
  // Joining an empty name adds a final slash, which the search pattern and the drive comparison
  // below rely on. Normalising resolves "..", so "/c/games/.." becomes "/c/".
  folder_ = (folder / "").lexically_normal();
  folder_text_.SetCaption(folder_.string());
  file_names_.clear();
  folder_names_.clear();
  for (const FoundFile& entry : FindFiles(folder_.string() + '*'))
    if (!entry.name.starts_with('.'))
      (entry.attributes & FILE_ATTRIBUTE_DIRECTORY ? folder_names_ : file_names_).push_back(entry.name);
  for (auto* names : {&file_names_, &folder_names_})
    std::ranges::sort(*names, [](const std::string& a, const std::string& b) { return CompareNoCase(a, b) < 0; });
  // The loop above skipped names that start with a dot, so the way up is put in here, after
  // sorting to keep it first. The root has none.
  if (folder_.has_relative_path()) folder_names_.insert(folder_names_.begin(), "..");
  Fill(files_, file_names_);
  Fill(folders_, folder_names_);

  // Drives lie within one another, so the folder is on the one with the longest name.
  std::size_t longest = 0;
  for (std::size_t i = 0; i < drive_names_.size(); i++) {
    const std::string root = (fs::path(drive_names_[i]) / "").string();
    // Both sides end in a slash, so "/c/" does not match "/cd/". For "/c/games/", the drive "/"
    // matches with length 1 and "/c/" then wins with 3.
    if (root.size() <= longest || !folder_.string().starts_with(root)) continue;
    longest = root.size();
    drives_.SetListIndex(int(i));
  }
}

void GameFind::OnFile() { name_.SetText(Selected(files_, file_names_)); }
void GameFind::OnFolder() { ShowFolder(folder_ / Selected(folders_, folder_names_)); }
void GameFind::OnDrive() { ShowFolder(Selected(drives_, drive_names_)); }

// Enter opens the folder that is selected or typed, as in any file dialog.
void GameFind::OnOK() {
  if (GetFocus() == folders_.m_hWnd) return OnFolder();
  // An absolute path in the name box replaces folder_ altogether. An empty box gives folder_
  // itself, which the next test excludes, so it ends in the message for an invalid file.
  const fs::path path = (folder_ / name_.GetText()).lexically_normal();
  const fs::file_type type = TypeOf(path);
  if (type == fs::file_type::directory && !name_.GetText().empty()) {
    // The typed name was relative to the old folder, so it is cleared before the new one is shown.
    name_.SetText("");
    return ShowFolder(path);
  }
  if (type != fs::file_type::regular) return void(ShowMessageBox(text::kFindInvalid));
  path_ = path.string();
  EndDialog(IDOK);
}

void GameFind::OnFind() {
  // Only the last part is searched for: "bin/chess.exe" gives "chess.exe". Without a separator,
  // npos + 1 is 0 and the whole text is kept.
  const std::string typed = name_.GetText(), name = typed.substr(typed.find_last_of("/\\") + 1);
  CGamesProgress search(this, Selected(drives_, drive_names_), name);
  // A stopped search returns to the dialog without a message. An empty name skips the search, so
  // the found path is empty and the user is told that nothing was found.
  if (!name.empty() && search.DoModal() != IDOK) return;
  if (search.found_path().empty()) return void(ShowMessageBox(text::kFindNotFound));
  path_ = search.found_path();
  EndDialog(IDOK);
}

}  // namespace games
