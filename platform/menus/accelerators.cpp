/*
 * Keeps a list of the living accelerator tables, to be found by number, and turns key messages
 * into commands. The list holds addresses, which each table adds when constructed and takes out
 * when destroyed.
 */
#include "platform/menus/accelerators.h"

#include <algorithm>
#include <utility>

namespace {

// Made on first use, so that tables with static lifetime in other files can register whatever the
// order of initialization.
std::vector<const Accelerators*>& AllTables() {
  static std::vector<const Accelerators*> tables;
  return tables;
}

}  // namespace

Accelerators::Accelerators(unsigned number, std::vector<Entry> entries)
    : number_(number), entries_(std::move(entries)) {
  AllTables().push_back(this);
}

Accelerators::~Accelerators() { std::erase(AllTables(), this); }

const Accelerators* Accelerators::Find(unsigned number) {
  for (const Accelerators* table : AllTables())
    if (table->number_ == number) return table;
  return nullptr;
}

// A character is matched without its modifiers, so "char +" works whether or not "+" needs Shift.
// Key presses must match them exactly: Ctrl+Shift+R doesn't give the command of Ctrl+R.
unsigned Accelerators::CommandOf(const MSG& message) const {
  Key key{};
  key.code = WORD(message.wParam);
  if (message.message == WM_CHAR) {
    key.character = true;
  } else if (message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN) {
    key.control = GetKeyState(VK_CONTROL) < 0;
    key.shift = GetKeyState(VK_SHIFT) < 0;
    key.alt = GetKeyState(VK_MENU) < 0;
  } else {
    return 0;
  }
  return CommandOf(key);
}

unsigned Accelerators::CommandOf(const Key& key) const {
  for (const Entry& entry : entries_)
    if (entry.key == key) return entry.command;
  return 0;
}
