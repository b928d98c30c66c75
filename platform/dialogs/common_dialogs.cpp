#include "platform/dialogs/common_dialogs.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <utility>

namespace {
std::atomic<SystemDialogs*> g_dialogs = nullptr;
}  // namespace

SystemDialogs* SetSystemDialogs(SystemDialogs* dialogs) { return g_dialogs.exchange(dialogs); }

template <class State>
std::intptr_t CommonDialog<State>::DoModal() {
  result_ = 0;
  error = Check();
  SystemDialogs* dialogs = g_dialogs;
  if (error || !dialogs) return IDCANCEL;

  // Reports queue here for this thread. The mailbox is shared because late ones may arrive after DoModal has returned.
  struct Mailbox {
    std::mutex mutex;
    std::deque<std::pair<DialogEvent, State>> reports;
  };
  auto mailbox = std::make_shared<Mailbox>();
  const HWND top = owner ? GetTopLevelWindow(owner) : 0;
  const bool was_enabled = top && !EnableWindow(top, false);
  auto shown =
      dialogs->Show(top, title, *this, [mailbox, thread = GetCurrentThreadId()](DialogEvent event, const State& state) {
        {
          std::lock_guard lock(mailbox->mutex);
          mailbox->reports.emplace_back(event, state);
        }
        PostThreadMessage(thread, WM_NULL);
      });
  auto next = [&]() -> std::optional<std::pair<DialogEvent, State>> {
    std::lock_guard lock(mailbox->mutex);
    if (mailbox->reports.empty()) return std::nullopt;
    auto report = std::move(mailbox->reports.front());
    mailbox->reports.pop_front();
    return report;
  };
  PumpMessagesUntil([&] {
    while (!result_) {
      auto report = next();
      if (!report) break;
      if (report->first != DialogEvent::kCancelled) static_cast<State&>(*this) = report->second;
      switch (report->first) {
        case DialogEvent::kFolderChanged:
          OnFolderChange();
          break;
        case DialogEvent::kTypeChanged:
          OnTypeChange();
          break;
        case DialogEvent::kAccepted:
          result_ = IDOK;
          break;
        case DialogEvent::kCancelled:
          result_ = IDCANCEL;
          break;
      }
      if (!result_) shown->Update(*this);
    }
    return result_ != 0;
  });
  if (was_enabled) EnableWindow(top, true);
  shown.reset();
  if (top) SetActiveWindow(top);
  if (!result_) result_ = IDCANCEL;  // the program is ending
  return result_;
}

template class CommonDialog<FileDialogState>;
template class CommonDialog<ColorDialogState>;
template class CommonDialog<FontDialogState>;
template class CommonDialog<PrintDialogState>;

DWORD CFileDialog::Check() const {
  const std::size_t slash = name.rfind('/');
  const std::string_view last = std::string_view(name).substr(slash == std::string::npos ? 0 : slash + 1);
  const bool bad = last.size() > 255 || std::ranges::any_of(last, [](unsigned char c) { return c < ' '; });
  return bad ? FNERR_INVALIDFILENAME : 0;
}
