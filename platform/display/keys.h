// Qt's keys as the programs know them.
#pragma once

#include <QKeyEvent>

#include "platform/window/display_driver.h"

input::Key TranslateKey(const QKeyEvent& event);  // code 0: nothing that a program would want
int QtKeyOf(int code);                            // the way back, for injected keys
