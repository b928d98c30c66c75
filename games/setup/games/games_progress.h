// Searches a drive for a game's program on a thread of its own, and shows the folder that it has come to. DoModal
// answers IDOK when the search has run to its end, and IDCANCEL when the user has stopped it.
#pragma once

#include <mutex>
#include <optional>
#include <thread>

#include "Tools/Shared/search_directory.h"
#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CGamesProgress : public CTSDialog {
 public:
  enum : unsigned { kFolderBox = 3011, kCancelButton = 3028 };

  CGamesProgress(CWnd* parent, std::string drive, std::string file_name)
      : CTSDialog(parent, kDragStyle), drive_(std::move(drive)), file_name_(std::move(file_name)) {}
  ~CGamesProgress() override;
  const MessageMap& Messages() override;

  const std::string& found_path() const { return found_path_; }  // after IDOK; empty if the drive has no such file

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void Search(HWND window);
  void OnTimer();
  void OnSearchEnded();
  void OnCancel() override { cancelled_ = true; }

  const std::string drive_, file_name_;
  std::string found_path_;
  CancelFlag cancelled_ = false;
  std::mutex mutex_;
  std::string folder_;  // guarded by the mutex
  std::thread thread_;
  CTSText folder_text_;
};

}  // namespace games
