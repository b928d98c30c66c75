// A cache of the subjects and senders that lists have shown recently, by id. Each base has its own.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>

#include "items/namespace.h"
#include "store/records/record_file.h"

namespace items {

class ItemTexts {
 public:
  // Replaces control characters by blanks, because a list shows each text on one line.
  static std::string OnOneLine(std::string text) {
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < 32; }, ' ');
    return text;
  }

  // Id 0 is the empty text. `read` is called for a text that isn't cached; if it fails, nothing is returned.
  std::optional<std::string> Subject(std::uint32_t id, const std::function<bool(std::string&)>& read) {
    return Get(subjects_, id, read, [](std::string& text) { text = OnOneLine(std::move(text)); });
  }
  std::optional<TextPair> Sender(std::uint32_t id, const std::function<bool(TextPair&)>& read) {
    return Get(senders_, id, read, [](TextPair& pair) {
      pair = {OnOneLine(std::move(pair.first)), OnOneLine(std::move(pair.second))};
    });
  }
  void Clear() { *this = ItemTexts(); }

 private:
  static constexpr std::size_t kMost = 700;

  template <typename T, typename Clean>
  static std::optional<T> Get(std::unordered_map<std::uint32_t, T>& texts, std::uint32_t id,
                              const std::function<bool(T&)>& read, const Clean& clean) {
    if (id == 0) return T();
    if (auto known = texts.find(id); known != texts.end()) return known->second;
    T text;
    if (!read(text)) return std::nullopt;
    clean(text);
    if (texts.size() >= kMost) texts.clear();
    return texts[id] = text;
  }

  std::unordered_map<std::uint32_t, std::string> subjects_;
  std::unordered_map<std::uint32_t, TextPair> senders_;
};

}  // namespace items
