// Signatures are kept as plain text files, one line each, the first being "-- ".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "message/posting/text_writers.h"

namespace message {

// The lines to stand in the text in place of the old signature. None when the file can't be read, which the user has
// been told: the text then stays as it is. With a default text, a file that is missing is no fault.
std::optional<std::vector<std::string>> LoadSignature(std::string_view path,
                                                      const std::optional<std::string>& default_text = {});

// What follows the mark where the signature begins. The old file stays until the new one is complete.
[[nodiscard]] bool SaveSignature(std::string_view path, TextElements signature);

}  // namespace message
