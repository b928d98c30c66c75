// Converts text between the programs' Windows-1252 and the host's UTF-8.
#pragma once

#include <string>
#include <string_view>

bool IsUtf8(std::string_view text);
std::string Utf8FromWindows1252(std::string_view text);
// False when the text is not UTF-8 or has a character that Windows-1252 lacks.
bool Windows1252FromUtf8(std::string_view text, std::string* out);

// A path may mix both encodings, so each name between slashes is converted separately. A name that would not survive
// the round trip is left in the host's encoding.
std::string ToHostPath(std::string_view path);
std::string FromHostPath(std::string_view path);
