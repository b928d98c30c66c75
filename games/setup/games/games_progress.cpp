/*
 * Runs SearchDirectory on a worker thread while a timer shows the folder it has reached.
 * Cancelling only sets a flag; the dialog closes when the worker's final message arrives and
 * OnSearchEnded has joined the thread.
 */
#include "games/setup/games/games_progress.h"

#include "outside/languages/english/setup.h"

namespace games {
namespace {

constexpr UINT kSearchEndedMessage = kFirstRequestMessage;
constexpr unsigned kFolderTimer = 1, kFolderInterval = 100;

}  // namespace

CGamesProgress::~CGamesProgress() {
  // A thread that is still joinable when destroyed ends the program. The flag is set first so that
  // the join need not wait for a whole search.
  cancelled_ = true;
  if (thread_.joinable()) thread_.join();
}

const MessageMap& CGamesProgress::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(WM_TIMER, &CGamesProgress::OnTimer),
                                  On(kSearchEndedMessage, &CGamesProgress::OnSearchEnded),
                                  OnCommand(kCancelButton, &CGamesProgress::OnCancel),
                              }};
  return map;
}

skin::Form CGamesProgress::Layout() {
  using namespace skin;
  return Popup(Title(text::kFindProgressTitle), {Field(text::kFindFolder, Put(folder_text_, kFolderBox, drive_))},
               {Button(kCancelButton, text::kCancel)}, {kSetupPage.cx, 0});
}

bool CGamesProgress::OnInitDialog() {
  InitDialog();
  SetTimer(kFolderTimer, kFolderInterval);
  thread_ = std::thread(&CGamesProgress::Search, this, m_hWnd);
  return true;
}

void CGamesProgress::Search(HWND window) {
  const auto enter = [this](const std::string& folder) {
    // Turns down folders whose last part starts with a dot, such as "/c/.cache", but never the
    // drive itself.
    if (folder != drive_ && folder[folder.rfind('/') + 1] == '.') return false;
    const std::lock_guard lock(mutex_);
    folder_ = folder;
    return true;
  };
  // Needs no lock, because the result is read only after the thread has been joined.
  found_path_ = SearchDirectory(drive_, file_name_, cancelled_, enter).value_or("");
  ::PostMessage(window, kSearchEndedMessage);
}

void CGamesProgress::OnTimer() {
  const std::lock_guard lock(mutex_);
  folder_text_.SetCaption(folder_);
}

void CGamesProgress::OnSearchEnded() {
  thread_.join();
  EndDialog(cancelled_ ? IDCANCEL : IDOK);
}

}  // namespace games
