// Text on its way between the programs, which write Windows-1252, and the desktop.
#pragma once

#include <QString>
#include <string>
#include <string_view>

QString FromScreenText(std::string_view text);
std::string ToScreenText(const QString& text);  // "?" for what isn't in Windows-1252
