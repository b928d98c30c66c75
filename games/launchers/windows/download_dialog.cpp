#include "games/launchers/windows/download_dialog.h"

#include "core/base/format.h"
#include "games/launchers/strings.h"
#include "platform/base/clock.h"
#include "platform/frame/win_app.h"

namespace games {
namespace {

constexpr SIZE kLeastSize{516, 0};
constexpr DWORD kRepaintMilliseconds = 40;

unsigned TextOfStep(HttpGet::Step step) {
  switch (step) {
    case HttpGet::Step::kConnecting:
      return text::kDownloadConnecting;
    case HttpGet::Step::kConnected:
      return text::kDownloadOpening;
    case HttpGet::Step::kSending:
      return text::kDownloadSending;
    default:
      return text::kDownloadVerifying;
  }
}

}  // namespace

const MessageMap& DownloadDialog::Messages() {
  static const MessageMap map{Dialog::Messages(),
                              {
                                  OnCommand(kCancelButton, &DownloadDialog::OnCancel),
                                  On(PostedCalls::kMessage, &DownloadDialog::OnPostedCall),
                              }};
  return map;
}

skin::Form DownloadDialog::Layout() {
  using namespace skin;
  const auto parts = HttpAddress::Parse(address_);
  const std::string file = core::FormatRes(text::kDownloadFile, parts ? parts->target : address_);
  Item cancel = Put(cancel_, kCancelButton, text::kDownloadCancel).Tip(text::kDownloadCancelTip);
  return {Form::Shape::kPopup, kLeastSize,
          Column({Put(file_line_, kFileLine, file).Height(kTitleHeight), Put(bar_, kProgress),
                  Row({Put(status_, kStatusLine), std::move(cancel)})})
              .Gap(kMargin)};
}

bool DownloadDialog::OnInitDialog() {
  worker_.emplace([this, window = m_hWnd](HttpGet& get) {
    const HttpResult result = Transfer(get, window);
    calls_.Post(window, [this, result, status = get.status()] { Finish(result, status); });
  });
  return true;
}

HttpResult DownloadDialog::Transfer(HttpGet& get, HWND window) {
  const HttpResult opened = get.Open(address_, [&](auto step) { PostStatus(window, LoadString(TextOfStep(step))); });
  if (opened != HttpResult::kDone) return opened;
  PostStatus(window, LoadString(text::kDownloadQuerying));
  const std::uint64_t length = get.length().value_or(0);
  const std::string all = std::to_string(length);
  PostStatus(window, core::FormatRes(length ? text::kDownloadStarting : text::kDownloadStartingUnknown, all));

  DWORD shown_at = GetTickCount();
  return get.Save(path_, [&](std::uint64_t received) {
    if (GetTickCount() - shown_at < kRepaintMilliseconds) return;
    shown_at = GetTickCount();
    const int percent = length ? int(received * ProgressBar::kFull / length) : 0;
    const unsigned form = length ? text::kDownloadProgress : text::kDownloadCount;
    PostStatus(window, core::FormatRes(form, std::to_string(received), all, std::to_string(percent)), percent);
  });
}

void DownloadDialog::PostStatus(HWND window, std::string status, int percent) {
  calls_.Post(window, [this, status = std::move(status), percent] {
    status_.SetCaption(status);
    bar_.SetPercent(percent);
  });
}

void DownloadDialog::OnCancel() {
  cancel_.SetEnabled(false);
  worker_->Abort();
}

void DownloadDialog::Finish(HttpResult result, unsigned http_status) {
  const bool done = result == HttpResult::kDone;
  const bool cancelled = result == HttpResult::kAborted || result == HttpResult::kNoStatus;
  status_.SetCaption(LoadString(done        ? text::kDownloadComplete
                                : cancelled ? text::kDownloadCancelled
                                            : text::kDownloadFailed));
  if (!done && result != HttpResult::kAborted) AfxMessageBox(Explain(result, http_status));
  EndDialog(done ? IDOK : IDCANCEL);
}

std::string DownloadDialog::Explain(HttpResult failure, unsigned http_status) const {
  switch (failure) {
    case HttpResult::kBadAddress:
      return LoadString(text::kDownloadBadAddress);
    case HttpResult::kNoConnection:
      return LoadString(text::kDownloadNoConnection);
    case HttpResult::kNoStatus:
      return LoadString(text::kDownloadNoStatus);
    case HttpResult::kRefused:
      return core::FormatRes(text::kDownloadRefused, std::to_string(http_status));
    case HttpResult::kNotKept:
      return core::FormatRes(text::kDownloadNotWritten, path_);
    default:
      return LoadString(text::kDownloadCut);
  }
}

}  // namespace games
