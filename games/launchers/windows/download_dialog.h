// Downloads an address into a file, and shows how far that has come.
#pragma once

#include <optional>

#include "games/launchers/web/http_worker.h"
#include "games/launchers/windows/posted_calls.h"
#include "games/launchers/windows/progress_bar.h"
#include "outside/skin/skin.h"

namespace games {

// DoModal answers IDOK when the file is whole. After a failure the user has been told why.
class DownloadDialog : public skin::Dialog {
 public:
  enum : unsigned { kProgress = 1019, kCancelButton = 1023, kStatusLine = 1025, kFileLine = 1026 };

  DownloadDialog(HWND owner, std::string address, std::string path)
      : Dialog(owner), address_(std::move(address)), path_(std::move(path)) {}

  const std::string& status() const { return status_.GetCaption(); }
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnOK() override {}
  void OnCancel() override;
  void OnPostedCall() { calls_.RunNext(); }
  void Finish(HttpResult result, unsigned http_status);
  std::string Explain(HttpResult failure, unsigned http_status) const;

  // These run on the worker's thread.
  HttpResult Transfer(HttpGet& get, HWND window);
  void PostStatus(HWND window, std::string status, int percent = 0);

  const std::string address_, path_;
  CTSText file_line_{CTSText::kValue}, status_;
  ProgressBar bar_;
  CTSButton cancel_;
  PostedCalls calls_;
  std::optional<HttpWorker> worker_;
};

}  // namespace games
