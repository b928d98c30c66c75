// Keys that give commands, whatever has the focus.
//
//   const Accelerators kReaderKeys{1006, {
//       {"Ctrl+R", 1100},
//       {"Shift+F8", 1108},
//       {"char +", 1121},  // the character, whichever key types it
//   }};
//
// A key that doesn't exist fails the build.
#pragma once

#include <string_view>
#include <vector>

#include "platform/window/window.h"

class Accelerators {
 public:
  // "Ctrl+", "Shift+" and "Alt+" in any order, then a letter, a digit, "F1" to "F12", "Ins", "Del", "Backspace", "Tab",
  // "Enter", "Esc", "Space", "Home", "End", "PgUp", "PgDn", "Left", "Right", "Up", "Down", "Num+", "Num-", "=" or "-".
  struct Key {
    consteval Key(const char* name) : Key(Parse(name)) {}
    constexpr Key() = default;
    bool operator==(const Key&) const = default;

    WORD code = 0;  // VK_..., or the character
    bool character = false, control = false, shift = false, alt = false;

   private:
    static consteval Key Parse(std::string_view name);
  };
  struct Entry {
    Key key;
    unsigned command;
  };

  Accelerators(unsigned number, std::vector<Entry> entries);
  ~Accelerators();
  Accelerators(const Accelerators&) = delete;
  Accelerators& operator=(const Accelerators&) = delete;

  static const Accelerators* Find(unsigned number);  // null: the program has none of that number
  unsigned CommandOf(const MSG& message) const;      // 0: none
  unsigned CommandOf(const Key& key) const;

 private:
  unsigned number_;
  std::vector<Entry> entries_;
};

consteval Accelerators::Key Accelerators::Key::Parse(std::string_view name) {
  Key key;
  auto take = [&](std::string_view prefix) {
    if (!name.starts_with(prefix)) return false;
    name.remove_prefix(prefix.size());
    return true;
  };
  if (take("char ")) {
    key.character = true;
    key.code = static_cast<unsigned char>(name.at(0));
    if (name.size() != 1) throw "one character";
    return key;
  }
  for (bool more = true; more;) {
    more = false;
    if (take("Ctrl+")) more = key.control = true;
    if (take("Shift+")) more = key.shift = true;
    if (take("Alt+")) more = key.alt = true;
  }
  struct Named {
    std::string_view name;
    WORD code;
  };
  for (const Named& named :
       {Named{"Ins", VK_INSERT}, Named{"Del", VK_DELETE}, Named{"Backspace", VK_BACK}, Named{"Tab", VK_TAB},
        Named{"Enter", VK_RETURN}, Named{"Esc", VK_ESCAPE}, Named{"Space", VK_SPACE}, Named{"Home", VK_HOME},
        Named{"End", VK_END}, Named{"PgUp", VK_PRIOR}, Named{"PgDn", VK_NEXT}, Named{"Left", VK_LEFT},
        Named{"Right", VK_RIGHT}, Named{"Up", VK_UP}, Named{"Down", VK_DOWN}, Named{"Num+", VK_ADD},
        Named{"Num-", VK_SUBTRACT}, Named{"=", 0xBB}, Named{"-", 0xBD}})
    if (name == named.name) key.code = named.code;
  if (name.size() == 1 && ((name[0] >= 'A' && name[0] <= 'Z') || (name[0] >= '0' && name[0] <= '9')))
    key.code = static_cast<unsigned char>(name[0]);
  if (name.size() > 1 && name.size() < 4 && name[0] == 'F') {
    int number = 0;
    for (char digit : name.substr(1)) number = digit >= '0' && digit <= '9' ? number * 10 + digit - '0' : 99;
    if (number >= 1 && number <= 12) key.code = WORD(VK_F1 + number - 1);
  }
  if (!key.code) throw "no such key";
  return key;
}
