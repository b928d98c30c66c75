// Gives a window the client API for one request. Message boxes serve other windows' messages, so a second request can
// arrive while the first is running; the lock turns it away and has it posted again.
//
//   CTSApiLock lock(api, this);
//   if (!lock.Lock(kMyRequest, wparam, lparam)) return 0;
//
// What the player does meanwhile waits, unless the request is one that he needn't wait for, such as sending a page. He
// then goes on writing, until he does something else (CTSDialog::LetsPlayerGoOn) or another request has to wait.
//
// While it is held, the window's poll timer is stopped. The window may be destroyed meanwhile.
#pragma once

#include "platform/base/types.h"

namespace games {

class CTSClientApi;
class CTSDialog;

enum class Player { kWaits, kGoesOn };

class CTSApiLock {
 public:
  CTSApiLock(CTSClientApi* api, const CTSDialog* dialog, Player player = Player::kWaits)
      : api_(api), dialog_(dialog), player_(player) {}
  ~CTSApiLock() { Unlock(); }
  CTSApiLock(const CTSApiLock&) = delete;
  CTSApiLock& operator=(const CTSApiLock&) = delete;

  // Returns whether the lock was taken. If not, the message is posted to the dialog a little later, unless it is 0.
  // Throws when the player waits, and the API has been held for longer than its lock time-out.
  [[nodiscard]] bool Lock(UINT message = 0, WPARAM wparam = 0, LPARAM lparam = 0);
  void Unlock();

 private:
  CTSClientApi* const api_;
  const CTSDialog* const dialog_;
  const Player player_;
  HWND window_ = 0;
  bool locked_ = false;
};

}  // namespace games
