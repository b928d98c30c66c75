// What the mail programs tell each other while they work on the same files: one registered message, whose wParam is a
// notice and whose lParam says more about it.
//
//   bits 0-7   event
//   bits 8-11  1 news, 2 mail, 3 the programs themselves
//   bit 12     goes to duvariv's main window
//   bit 13     set besides by a program that speaks of itself
//   bit 14     goes to LARKMOOR's main window
//
// At start-up each program broadcasts its main window (kAnnounce), and the other one replies with its own. Notices that
// come in bursts are held back until a different one follows or 2 seconds have passed. There is no timer: only a later
// notice sends them.
#pragma once

#include <functional>

#include "platform/base/clock.h"
#include "platform/base/types.h"

namespace core {

inline constexpr char kInterAppMessage[] = "LarkmoorInterApplication";

enum Notice : DWORD {
  kMailWaits = 0x1207,   // Mail is waiting to be sent.
  kNewsBegins = 0x4101,  // A news transfer begins.
  kNewsEnds = 0x4102,
  kOtherNewsBegins = 0x4103,
  kOtherNewsEnds = 0x4104,
  kGroupChanged = 0x4105,  // lParam is the group's number.
  kNewsChanged = 0x4106,
  kReceivingBegins = 0x4201,
  kReceivingEnds = 0x4202,
  kSendingBegins = 0x4203,
  kSendingEnds = 0x4204,
  kMessageFiled = 0x4205,  // lParam is the message's key.
  kMailBaseChanged = 0x4206,
  kUsersMailChanged = 0x4207,  // lParam is the user's number.
  kOnline = 0x4304,
  kOffline = 0x4305,

  // These are combined with a MailProgram value.
  kAnnounce = 0x301,  // lParam is the main window.
  kAnswer = 0x302,    // lParam is the main window.
  kWithdraw = 0x303,
};

enum class MailProgram : DWORD { kLarkmoor = 0x3000, kDuvariv = 0x6000 };

// Posts the registered message. The programs implement this with the platform's calls.
class NoticeSender {
 public:
  virtual ~NoticeSender() = default;
  virtual void Broadcast(DWORD notice, LPARAM datum) = 0;
  virtual void Post(HWND window, DWORD notice, LPARAM datum) = 0;
  virtual bool IsWindow(HWND window) = 0;
};

class InterApp {
 public:
  explicit InterApp(std::function<DWORD()> ticks = GetTickCount) : ticks_(std::move(ticks)) {}

  // Without a sender, notices go nowhere.
  void SetSender(MailProgram self, NoticeSender* sender);
  void Announce(HWND main_window);
  void Withdraw();
  // The main frame passes each notice here first; true when it concerns this program.
  bool OnMessage(HWND main_window, DWORD notice, LPARAM datum);

  void Post(DWORD notice, LPARAM datum = 0);
  void PostItemsChanged() { Post(kMailWaits); }
  void PostStoreChanged() { Debounce(mail_, kMailBaseChanged, 0); }
  void PostMessageFiled(DWORD key) { Debounce(mail_, kMessageFiled, LPARAM(key)); }
  void PostGroupChanged(DWORD group) { Debounce(news_, kGroupChanged, LPARAM(group)); }

  // These calls nest, and only the outermost pair sends a notice. The End calls also send the notices that were held
  // back.
  void BeginReceiving();
  void EndReceiving();
  void BeginSending();
  void EndSending();
  void EndNews(Notice ending);  // kNewsEnds or kOtherNewsEnds

 private:
  struct Slot {
    bool active = false;
    DWORD since = 0, notice = 0;
    LPARAM datum = 0;
  };

  void Send(DWORD notice, LPARAM datum);
  void SendTo(HWND& window, DWORD notice, LPARAM datum);
  void Debounce(Slot& slot, DWORD notice, LPARAM datum);
  void FlushPending(Slot& slot, bool force);
  bool Register(DWORD notice, HWND window);

  std::function<DWORD()> ticks_;
  MailProgram self_ = MailProgram::kLarkmoor;
  NoticeSender* sender_ = nullptr;
  int receiving_ = 0, sending_ = 0;
  Slot mail_, news_;
  HWND larkmoor_ = 0, duvariv_ = 0;
};

// Returns the program's instance. Use it on the windows' thread only.
InterApp& GetInterApp();

}  // namespace core
