// A text of limited length, as the service's records and messages hold them.
#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

namespace games {

// Holds at most kWidth - 1 characters. A longer text is cut when it is assigned, as is one with a zero byte in it.
template <std::size_t kWidth>
class FixedText {
 public:
  static constexpr std::size_t kMaxLength = kWidth - 1;

  FixedText() = default;
  FixedText(std::string_view text) {
    std::ranges::copy(text.substr(0, std::min(text.find('\0'), kMaxLength)), chars_.begin());
  }
  FixedText(const char* text) : FixedText(std::string_view(text)) {}
  FixedText(const std::string& text) : FixedText(std::string_view(text)) {}
  template <std::size_t kOther>
  FixedText(const FixedText<kOther>& text) : FixedText(text.View()) {}

  std::string_view View() const { return chars_.data(); }
  std::string Text() const { return chars_.data(); }
  bool empty() const { return chars_[0] == '\0'; }
  operator std::string_view() const { return View(); }

  friend bool operator==(const FixedText& a, std::string_view b) { return a.View() == b; }
  template <std::size_t kOther>
  bool operator==(const FixedText<kOther>& other) const {
    return View() == other.View();
  }

 private:
  std::array<char, kWidth> chars_{};
};

using Nickname = FixedText<21>;
using Password = FixedText<9>;
using GameName = FixedText<16>;
using LongName = FixedText<41>;  // of a club, a chat room or a competition
using ParameterText = FixedText<16>;
using LineText = FixedText<128>;  // a chat line, a reason or a filter

}  // namespace games
