// What the main window hears from other programs.
#include "core/app/inter_app.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/app/command_line.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/box_poll.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/news/open_news.h"
#include "mailapp/windows/writers/open_writer.h"
#include "mailapp/windows/writers/unsent_edits.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "uikit/sign_on/handed_command.h"

namespace mailapp {
namespace {

constexpr std::uint16_t kMailPollSeconds = 60, kBusyPollSeconds = 10, kNewsPollSeconds = 300, kNewsRetrySeconds = 40;
constexpr DWORD kEventBits = 0x0FFF;  // of a notice; the others say who is meant

// Whether a key, a click or a command from a menu waits. It is meant for what the lists have shown until now.
bool IsUserAhead() {
  MSG next;
  return PeekMessage(&next, 0, WM_KEYDOWN, WM_COMMAND, PM_NOREMOVE) ||
         PeekMessage(&next, 0, WM_LBUTTONDOWN, WM_RBUTTONDBLCLK, PM_NOREMOVE);
}

}  // namespace

// ---- Change notices

bool FrameOff::IsDuvarivOnline() {
  const HANDLE mutex = OpenMutex("LarkmoorDuvarivOnline");
  if (mutex) CloseHandle(mutex);
  return mutex;
}

LRESULT FrameOff::OnInterApp(WPARAM notice, LPARAM datum) {
  if (!core::GetInterApp().OnMessage(m_hWnd, DWORD(notice), datum)) return 0;
  const auto is = [notice](core::Notice other) { return (notice & kEventBits) == (other & kEventBits); };
  const auto follow = [&](bool& state, core::Notice on, core::Notice off) { state = is(on) || (state && !is(off)); };
  follow(online_.receiving, core::kReceivingBegins, core::kReceivingEnds);
  follow(online_.sending, core::kSendingBegins, core::kSendingEnds);
  follow(online_.fetching_news, core::kNewsBegins, core::kNewsEnds);
  follow(online_.posting_news, core::kOtherNewsBegins, core::kOtherNewsEnds);
  // A program that is killed withdraws nothing, but announces itself when it is started again.
  if (is(core::kWithdraw) || is(core::kAnnounce)) online_ = {};

  if (is(core::kMessageFiled)) QueueMailNotice(std::uint32_t(datum));
  if (is(core::kMailBaseChanged) || is(core::kReceivingEnds) || is(core::kSendingEnds) ||
      (is(core::kUsersMailChanged) && GetApp().IsRunning() && datum == GetApp().seat()))
    QueueMailNotice();
  if (is(core::kGroupChanged)) QueueNewsNotice(std::uint32_t(datum));
  // The open group keeps still while news comes in, and catches up at the end.
  if (is(core::kNewsChanged) || is(core::kNewsEnds)) QueueNewsNotice();
  return 0;
}

void FrameOff::StartPolling() {
  auto_save_ = std::make_unique<AutoSave>();
  box_poll_->Start();
  mail_refresh_.Start(kMailPollSeconds, [this] { QueueMailNotice(); });
  news_check_.Start(kNewsPollSeconds, [this] {
    if (!minimized_) QueueNewsNotice();
  });
}

void FrameOff::QueueMailNotice(std::uint32_t box) { mail_queue_.Add(box); }
void FrameOff::QueueNewsNotice(std::uint32_t group) { news_queue_.Add(group); }

void FrameOff::ApplyNotices() {
  while (!waiting_commands_.empty() && IsWindowEnabled()) {
    const std::string command = waiting_commands_.front();
    waiting_commands_.erase(waiting_commands_.begin());
    RunCommand(command);
  }
  if ((!mail_queue_.IsPending() && !news_queue_.IsPending()) || IsUserAhead()) return;
  if (mail_queue_.Take().IsPending()) ApplyMailNotices();
  if (news_queue_.IsPending()) ApplyNewsNotices(news_queue_.Take());
}

// Every box is looked at, whichever the notices named: the sender drops notices that come in bursts.
void FrameOff::ApplyMailNotices() {
  const bool busy = online_.receiving || online_.sending;
  box_poll_->Run(busy ? BoxPoll::Patience::kDontWait : BoxPoll::Patience::kWait);
  mail_refresh_.Restart(busy ? kBusyPollSeconds : kMailPollSeconds);
  if (minimized_) mail_icon_.Update(true);
}

void FrameOff::ApplyNewsNotices(const NoticeQueue& groups) {
  const bool some_wait = !ShowNewsChanges(groups.numbers()).empty();
  news_check_.Restart(some_wait ? kNewsRetrySeconds : kNewsPollSeconds);
}

void FrameOff::OnMinimized() {
  for (DocMailBox* box : GetApp().Documents<DocMailBox>()) box->SetChangesSeen(true);
  QueueMailNotice();
}

void FrameOff::OnRestored() {
  mail_icon_.Update(false);
  QueueMailNotice();
  QueueNewsNotice();
}

// ---- Commands of other programs

// The command waits until the program starts no more and nothing is under way. Behind a question, a new letter would
// look like what is asked about, and the text that the user begins to type there would answer it.
LRESULT FrameOff::OnKicker(WPARAM number, LPARAM) {
  const auto is_ours = [](std::string_view text) { return ParseOutsideCommand(text).has_value(); };
  const std::string text = uikit::TakeHandedCommand(DWORD(number), is_ours);
  if (text.empty()) return 0;
  waiting_commands_.push_back(text);
  if (GetApp().IsRunning()) SetForegroundWindow(OpenForCommand());
  return 0;
}

bool FrameOff::RunCommand(std::string_view text) {
  const std::optional<OutsideCommand> command = ParseOutsideCommand(text);
  if (!command || !GetApp().IsRunning()) return false;
  if (command->verb == OutsideCommand::Verb::kMailTo && DefaultBoxDoc()) {
    if (command->argument.empty())
      DefaultBoxDoc()->BringToFront();
    else
      StartMailTo(command->argument);
  }
  // It may have waited, and the user gone on to another program, who keeps the keyboard there.
  SetActiveWindow(OpenForCommand());
  return true;
}

LRESULT FrameOff::OnSecondStart(WPARAM, LPARAM) {
  if (GetApp().IsRunning()) SetForegroundWindow(OpenFromIcon());
  return 0;
}

// Returns the window that was used last.
HWND FrameOff::OpenFromIcon() {
  if (IsIconic()) ShowWindow(SW_RESTORE);
  return GetLastActivePopup(m_hWnd);
}

// Returns the window that takes the keyboard. "Find" and the spelling dialog leave it to the letter that is opened;
// what is typed there would change another one.
HWND FrameOff::OpenForCommand() {
  const HWND last_used = OpenFromIcon();
  return IsWindowEnabled() ? m_hWnd : last_used;
}

}  // namespace mailapp
