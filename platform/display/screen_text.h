// Converts text between the programs' Windows-1252 and Qt's strings.
#pragma once

#include <QString>
#include <string>
#include <string_view>

QString FromScreenText(std::string_view text);
std::string ToScreenText(const QString& text);  // "?" for a letter that Windows-1252 lacks
