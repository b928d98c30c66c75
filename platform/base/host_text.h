// Text on its way between the programs, which write Windows-1252, and the host, which writes UTF-8.
#pragma once

#include <string>
#include <string_view>

bool IsUtf8(std::string_view text);
std::string Utf8FromWindows1252(std::string_view text);
// False when the text is not UTF-8 or has a character that Windows-1252 lacks.
bool Windows1252FromUtf8(std::string_view text, std::string* out);

// Paths come from both sides and get mixed, so each name between the slashes is judged for itself. One that goes back
// and forth names the same file again: a name that would not, stays as the host has it.
std::string ToHostPath(std::string_view path);
std::string FromHostPath(std::string_view path);
