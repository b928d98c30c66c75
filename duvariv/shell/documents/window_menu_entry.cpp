#include "duvariv/shell/documents/window_menu_entry.h"

#include <algorithm>

#include "core/base/format.h"
#include "duvariv/commands.h"
#include "duvariv/shell/documents/strings.h"

namespace duvariv {
namespace {

std::vector<WindowMenuEntry*> entries;

// The numbers go round, so that an open menu doesn't lead to the successor of a session that has just ended.
unsigned NextCommand() {
  static unsigned last = command::kLastWindow;
  for (unsigned tries = command::kFirstWindow; tries <= command::kLastWindow; ++tries) {
    last = last == command::kLastWindow ? command::kFirstWindow : last + 1;
    if (std::ranges::find(entries, last, &WindowMenuEntry::command) == entries.end()) break;
  }
  return last;
}

}  // namespace

WindowMenuEntry::WindowMenuEntry(std::string kind, std::function<void()> open)
    : kind_(std::move(kind)), open_(std::move(open)), command_(NextCommand()) {
  entries.push_back(this);
}

WindowMenuEntry::~WindowMenuEntry() { std::erase(entries, this); }

std::string WindowMenuEntry::Text() const {
  return detail_.empty() ? kind_ : core::FormatRes(text::kWindowEntry, kind_, detail_);
}

const std::vector<WindowMenuEntry*>& WindowMenuEntry::All() { return entries; }

}  // namespace duvariv
