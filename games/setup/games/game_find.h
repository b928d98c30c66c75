// Asks for a game's program. The user goes to it through the lists, or names it and has a drive searched. It is modal.
#pragma once

#include <filesystem>

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class GameFind : public CTSDialog {
 public:
  enum : unsigned {
    kFolderText = 1088,
    kFileList = 1120,
    kFolderList = 1121,
    kDriveList = 1137,
    kNameBox = 1152,
    kOkButton = 3014,
    kCancelButton = 3015,
    kFindButton = 3016,
  };

  GameFind(CWnd* owner, std::string path) : CTSDialog(owner, kDragStyle), path_(std::move(path)) {}
  const MessageMap& Messages() override;

  const std::string& GetPathName() const { return path_; }  // a whole path, after IDOK

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void ShowFolder(const std::filesystem::path& folder);

  void OnFile();
  void OnFolder();
  void OnDrive();
  void OnOK() override;
  void OnCancel() override { EndDialog(IDCANCEL); }
  void OnFind();

  std::string path_;
  std::filesystem::path folder_;
  std::vector<std::string> file_names_, folder_names_, drive_names_;  // by row
  CTSEditBox name_;
  CTSText folder_text_;
  CTSListBox files_, folders_, drives_;
};

}  // namespace games
