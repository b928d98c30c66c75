// Finds the blocks of text in a spool without its base, by looking at every place of the file.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/records/text_key.h"

namespace store {

// These return the keys that the base's text index would hold, or nothing if the file can't be read.
std::optional<std::vector<TextKey>> ScanMailSpool(const std::string& path);
std::optional<std::vector<TextKey>> ScanNewsSpool(const std::string& path);

}  // namespace store
