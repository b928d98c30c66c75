// Signatures are kept as plain text files, one line each, the first being "-- ".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "message/posting/text_writers.h"

namespace message {

// Returns the lines that replace the old signature. If the file can't be read, it tells the user and returns nothing.
// With `default_text`, a missing file is not an error.
std::optional<std::vector<std::string>> LoadSignature(std::string_view path,
                                                      const std::optional<std::string>& default_text = {});

// Saves the elements that follow the signature mark. The old file is kept until the new one is complete.
[[nodiscard]] bool SaveSignature(std::string_view path, TextElements signature);

}  // namespace message
