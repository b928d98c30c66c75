/*
 * Clears Caps Lock and reads the lock lights through Qt's own connection to the X server.
 * Releasing the lock ends with a report, so the programs learn the new state.
 */
#include "platform/display/key_locks.h"

#include <QGuiApplication>

#include "platform/window/display_driver.h"

// Last: its macros take common names.
#include <X11/XKBlib.h>

namespace {

Display* GetServer() {
  // Null where Qt runs without X, as on its offscreen platform.
  auto* server = qApp->nativeInterface<QNativeInterface::QX11Application>();
  return server ? server->display() : nullptr;
}

}  // namespace

void ReleaseCapitalsLock() {
  if (Display* display = GetServer()) XkbLockModifiers(display, XkbUseCoreKbd, LockMask, 0);
  ReportLocks();
}

void ReportLocks() {
  Display* display = GetServer();
  unsigned lights = 0;
  if (display && XkbGetIndicatorState(display, XkbUseCoreKbd, &lights) == Success) input::Locks(lights & 1, lights & 2);
}
