/*
 * Creates the one Library on first use, lets its engine warn and ask through message boxes, and
 * guards requests. Request goes through Guarded, which holds an ApiLock while the message is
 * queued.
 */
#include "games/comms/api/library.h"

#include "platform/base/sync.h"
#include "platform/dialogs/dialog.h"

namespace games {

// It is never destroyed: a program may end without tsStop while the connect thread still runs.
Library& Library::Get() {
  static Library* const library = new Library;
  return *library;
}

Library::Library() {
  engine.line_settings.warn = [](std::string_view title, std::string_view text) {
    MessageBox(0, text, title, MB_ICONWARNING);
  };
  engine.line_settings.ask = [](std::string_view title, std::string_view text) {
    return MessageBox(0, text, title, MB_ICONQUESTION | MB_YESNO) == IDYES;
  };
}

ApiLock::ApiLock() : mutex_(Library::Get().mutex) {
  if (!mutex_) return;
  const DWORD result = WaitForSingleObject(mutex_, INFINITE);
  // An abandoned mutex belongs to the waiter just as well, so it must be released too.
  const bool is_taken = result == WAIT_OBJECT_0 || result == WAIT_ABANDONED;
  // Checked after the wait, since the library may have been stopped meanwhile.
  if (is_taken && Library::Get().engine.Is(TS_STARTED)) return;
  if (is_taken) ReleaseMutex(mutex_);
  mutex_ = nullptr;
}

ApiLock::~ApiLock() {
  if (mutex_) ReleaseMutex(mutex_);
}

int Request(const EngineMessage& message, Mode mode) {
  return Guarded(mode, [&](Engine& engine) {
    engine.requests.Put(message);
    return ts_error::kOk;
  });
}

}  // namespace games
