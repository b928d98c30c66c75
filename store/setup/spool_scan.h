// Finds the blocks of text in a spool without its base, by looking at every place of the file.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/records/text_key.h"

namespace store {

struct FoundTexts {
  std::vector<TextKey> keys;  // that the base's text index would hold
  bool has_unread = false;    // The disk could not read some part of the file.
};

// These return nothing if the file can't be opened.
std::optional<FoundTexts> ScanMailSpool(const std::string& path);
std::optional<FoundTexts> ScanNewsSpool(const std::string& path);

}  // namespace store
