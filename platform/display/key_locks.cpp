#include "platform/display/key_locks.h"

#include <QGuiApplication>

#include "platform/window/display_driver.h"

// Last: its macros take common names.
#include <X11/XKBlib.h>

void ReportLocks() {
  auto* server = qApp->nativeInterface<QNativeInterface::QX11Application>();
  Display* display = server ? server->display() : nullptr;
  unsigned lights = 0;
  if (display && XkbGetIndicatorState(display, XkbUseCoreKbd, &lights) == Success) input::Locks(lights & 1, lights & 2);
}
