// The little that the provider has to know of a message, whose lines end with LF. It does not use the programs' own
// parser, so that a fault there can't hide behind the same fault here.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace samples {

std::vector<std::string> SplitAt(std::string_view text, char separator);
inline std::vector<std::string> SplitLines(std::string_view text) { return SplitAt(text, '\n'); }

std::string_view HeaderOf(std::string_view message);
std::string_view BodyOf(std::string_view message);
std::string HeaderValue(std::string_view message, std::string_view name);  // Unfolded; empty if there is none.

std::string NewSampleId();
std::string ToBase64(std::string_view bytes);

}  // namespace samples
