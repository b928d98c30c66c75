// Looks for texts in what a modem or a terminal server sends.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

namespace games {

class TextWatch {
 public:
  explicit TextWatch(std::vector<std::string_view> texts) : texts_(std::move(texts)), matched_(texts_.size()) {}

  // The first of the texts that this byte completes. A byte that breaks a match doesn't begin the next one.
  std::optional<std::string_view> Feed(char byte) {
    for (std::size_t i = 0; i < texts_.size(); ++i) {
      matched_[i] = byte == texts_[i][matched_[i]] ? matched_[i] + 1 : 0;
      if (matched_[i] == texts_[i].size()) {
        matched_[i] = 0;
        return texts_[i];
      }
    }
    return std::nullopt;
  }

 private:
  std::vector<std::string_view> texts_;  // none is empty
  std::vector<std::size_t> matched_;
};

}  // namespace games
