/*
 * Passes notices between the two mail programs through a NoticeSender. Announcements, answers and
 * withdrawals that reach OnMessage set the window stored for each program. Outgoing notices go
 * through Post, which first lets go of held ones that are overdue, and Send picks the windows by
 * the notice's bits. SetSender must come before Announce, or the announcement is lost.
 */
#include "core/app/inter_app.h"

namespace core {
namespace {

constexpr DWORD kHoldTime = 2000;
constexpr DWORD kEvent = 0xFFF, kRange = 0xF000;
constexpr DWORD kToDuvariv = 0x1000, kToLarkmoor = 0x4000;

}  // namespace

void InterApp::SetSender(MailProgram self, NoticeSender* sender) {
  self_ = self;
  sender_ = sender;
}

void InterApp::Announce(HWND main_window) { Post(DWORD(self_) | kAnnounce, LPARAM(main_window)); }

void InterApp::Withdraw() { Post(DWORD(self_) | kWithdraw); }

bool InterApp::OnMessage(HWND main_window, DWORD notice, LPARAM datum) {
  HWND window = HWND(datum);
  // A broadcast can come back to the program that sent it, which must not answer itself.
  if (Register(notice, window) && (notice & kRange) != DWORD(self_) && sender_)
    sender_->Post(window, DWORD(self_) | kAnswer, LPARAM(main_window));
  return notice & (self_ == MailProgram::kLarkmoor ? kToLarkmoor : kToDuvariv);
}

// True for an announcement.
bool InterApp::Register(DWORD notice, HWND window) {
  DWORD event = notice & kEvent;
  if (event != kAnnounce && event != kAnswer && event != kWithdraw) return false;
  if (event == kWithdraw) window = 0;
  if ((notice & kRange) == DWORD(MailProgram::kLarkmoor)) larkmoor_ = window;
  if ((notice & kRange) == DWORD(MailProgram::kDuvariv)) duvariv_ = window;
  return event == kAnnounce;
}

void InterApp::Post(DWORD notice, LPARAM datum) {
  FlushPending(mail_, false);
  FlushPending(news_, false);
  Send(notice, datum);
}

void InterApp::Send(DWORD notice, LPARAM datum) {
  if (!sender_) return;
  if ((notice & kEvent) == kAnnounce) return sender_->Broadcast(notice, datum);
  if (notice & kToLarkmoor) SendTo(larkmoor_, notice, datum);
  if (notice & kToDuvariv) SendTo(duvariv_, notice, datum);
}

void InterApp::SendTo(HWND& window, DWORD notice, LPARAM datum) {
  if (!window) return;
  if (sender_->IsWindow(window))
    sender_->Post(window, notice, datum);
  else
    window = 0;
}

void InterApp::Debounce(Slot& slot, DWORD notice, LPARAM datum) {
  bool repeated = slot.active && slot.notice == notice && slot.datum == datum;
  // A repeat keeps the time of the first notice, so a steady stream still gets through: with calls
  // at 0, 700, 1400 and 2100 ms, one notice goes out at 2100 and stands for all four. A different
  // notice pushes the held one out first.
  FlushPending(slot, !repeated);
  if (!repeated) slot = {true, ticks_(), notice, datum};
}

void InterApp::FlushPending(Slot& slot, bool force) {
  // The unsigned difference stays right when the tick count wraps round.
  if (!slot.active || (!force && ticks_() - slot.since <= kHoldTime)) return;
  slot.active = false;
  Send(slot.notice, slot.datum);
}

void InterApp::BeginReceiving() {
  if (receiving_++ == 0) Post(kReceivingBegins);
}

void InterApp::EndReceiving() {
  if (--receiving_ != 0) return;
  // What was held must go out before the notice of the end.
  FlushPending(mail_, true);
  Post(kReceivingEnds);
}

void InterApp::BeginSending() {
  if (sending_++ == 0) Post(kSendingBegins);
}

void InterApp::EndSending() {
  if (--sending_ != 0) return;
  FlushPending(mail_, true);
  Post(kSendingEnds);
}

// Keeps no count, unlike the calls above, so each call sends its notice.
void InterApp::EndNews(Notice ending) {
  FlushPending(news_, true);
  Post(ending);
}

InterApp& GetInterApp() {
  static InterApp notices;
  return notices;
}

}  // namespace core
