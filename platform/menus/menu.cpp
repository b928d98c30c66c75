/*
 * Stores menus and carries out the calls that build, search and change them. A handle is the
 * address of a MenuObject, and it counts as a menu only while it is in the set of living ones.
 * Calls that name an item go through Find, which yields a menu and an index, and then work on that
 * place. System menus are made on demand, one for each window, and stay in a map until their
 * window is gone or they are destroyed.
 */
#include "platform/menus/menu.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

#include "platform/base/resources.h"
#include "platform/menus/menu_model.h"
#include "platform/window/strings.h"

namespace {

struct Menus {
  // Recursive, since DestroyMenu calls itself for popups, and GetSystemMenu holds the lock while
  // it calls DestroyMenu, New and, through AppendMenu, IsMenu.
  std::recursive_mutex mutex;
  std::set<HMENU> alive;
  std::map<HWND, HMENU> system_menus;
};
Menus& All() {
  static auto& menus = *new Menus;  // Never freed: threads may use it during exit.
  return menus;
}

HMENU New() {
  Menus& all = All();
  std::lock_guard lock(all.mutex);
  return *all.alive.insert(new MenuObject).first;
}

// MF_BYPOSITION only says how the caller named a place, so it isn't kept with the item.
MenuItem MakeItem(UINT flags, unsigned command, HMENU popup, std::string_view text) {
  return {flags & ~UINT{MF_BYPOSITION}, command, popup, std::string(text), {}};
}

// An index into a menu's items, good only until that list changes.
struct Place {
  HMENU menu = nullptr;
  size_t index = 0;
  explicit operator bool() const { return menu; }
  MenuItem& operator*() const { return menu->items[index]; }
  MenuItem* operator->() const { return &menu->items[index]; }
};

// A position counts in this menu alone. A command is looked for among the menu's own items first
// and then depth-first in its popups, so an item here wins over one with the same command further
// down. Popups and separators are passed over, as their command is usually 0 and would match a
// search for 0.
Place Find(HMENU menu, unsigned item, UINT flags) {
  if (!IsMenu(menu)) return {};
  if (flags & MF_BYPOSITION) return item < menu->items.size() ? Place{menu, item} : Place{};
  for (size_t i = 0; i < menu->items.size(); i++)
    if (!menu->items[i].popup && !menu->items[i].IsSeparator() && menu->items[i].command == item) return {menu, i};
  for (const MenuItem& inner : menu->items)
    if (inner.popup)
      if (Place found = Find(inner.popup, item, flags)) return found;
  return {};
}

// The new item goes before the one found, which by command may be in a popup of `menu`. If none is
// found it goes to the end of `menu`, so a position equal to the count appends.
bool Insert(HMENU menu, unsigned item, UINT flags, MenuItem added) {
  Place before = Find(menu, item, flags);
  if (!before) return IsMenu(menu) && (menu->items.push_back(std::move(added)), true);
  before.menu->items.insert(before.menu->items.begin() + std::ptrdiff_t(before.index), std::move(added));
  return true;
}

// Only the bits in `which` change, and their former value is returned. Graying an enabled item
// with MF_GRAYED returns 0; enabling it again returns 1.
int ChangeFlags(HMENU menu, unsigned item, UINT flags, UINT which) {
  Place found = Find(menu, item, flags);
  if (!found) return -1;
  UINT before = found->flags & which;
  found->flags = (found->flags & ~which) | (flags & which);
  return int(before);
}

void FillSystemMenu(HMENU menu, HWND window) {
  menu->items.clear();
  // The captions must have consecutive numbers in the order used here. After the five commands
  // `text` is kSystemRestore + 5, the caption of Close; the next two are Close for an MDI child
  // and its Next Window.
  unsigned text = text::kSystemRestore;
  for (unsigned command : {SC_RESTORE, SC_MOVE, SC_SIZE, SC_MINIMIZE, SC_MAXIMIZE})
    AppendMenu(menu, MF_STRING, command, LoadString(text++));
  AppendMenu(menu, MF_SEPARATOR);
  bool child = GetWindowStyle(window) & WS_CHILD;
  AppendMenu(menu, MF_STRING, SC_CLOSE, LoadString(child ? text + 1 : text));
  if (!child) return;
  AppendMenu(menu, MF_SEPARATOR);
  AppendMenu(menu, MF_STRING, SC_NEXTWINDOW, LoadString(text + 2));
}

}  // namespace

HMENU CreateMenu() { return New(); }
HMENU CreatePopupMenu() { return New(); }

bool DestroyMenu(HMENU menu) {
  Menus& all = All();
  std::lock_guard lock(all.mutex);
  // Taken out of the set first, so a handle that is already dead returns here before its memory is
  // touched.
  if (!all.alive.erase(menu)) return false;
  for (const MenuItem& item : menu->items)
    if (item.popup) DestroyMenu(item.popup);
  std::erase_if(all.system_menus, [&](const auto& entry) { return entry.second == menu; });
  delete menu;
  return true;
}

bool IsMenu(HMENU menu) {
  Menus& all = All();
  std::lock_guard lock(all.mutex);
  return all.alive.contains(menu);
}

bool AppendMenu(HMENU menu, UINT flags, unsigned command, std::string_view text) {
  if (!IsMenu(menu)) return false;
  menu->items.push_back(MakeItem(flags, command, nullptr, text));
  return true;
}

bool AppendMenu(HMENU menu, UINT flags, HMENU popup, std::string_view text) {
  // A menu directly inside itself would make Find recurse without end.
  if (!IsMenu(menu) || !IsMenu(popup) || menu == popup) return false;
  menu->items.push_back(MakeItem(flags | MF_POPUP, 0, popup, text));
  return true;
}

bool InsertMenu(HMENU menu, unsigned item, UINT flags, unsigned command, std::string_view text) {
  return Insert(menu, item, flags, MakeItem(flags, command, nullptr, text));
}

bool ModifyMenu(HMENU menu, unsigned item, UINT flags, unsigned command, std::string_view text) {
  Place found = Find(menu, item, flags);
  if (!found) return false;
  // Remembered before the item is overwritten: the new item has no popup, so nothing else would
  // free the old one.
  HMENU former = found->popup;
  *found = MakeItem(flags, command, nullptr, text);
  if (former) DestroyMenu(former);
  return true;
}

bool RemoveMenu(HMENU menu, unsigned item, UINT flags) {
  Place found = Find(menu, item, flags);
  if (found) found.menu->items.erase(found.menu->items.begin() + std::ptrdiff_t(found.index));
  return bool(found);
}

int GetMenuItemCount(HMENU menu) { return IsMenu(menu) ? int(menu->items.size()) : -1; }

unsigned GetMenuItemID(HMENU menu, int position) {
  // A negative position becomes a huge unsigned one and is out of range.
  Place found = Find(menu, unsigned(position), MF_BYPOSITION);
  return !found || found->popup ? unsigned(-1) : found->command;
}

HMENU GetSubMenu(HMENU menu, int position) {
  Place found = Find(menu, unsigned(position), MF_BYPOSITION);
  return found ? found->popup : nullptr;
}

std::string GetMenuString(HMENU menu, unsigned item, UINT flags) {
  Place found = Find(menu, item, flags);
  return found ? found->text : std::string();
}

UINT GetMenuState(HMENU menu, unsigned item, UINT flags) {
  Place found = Find(menu, item, flags);
  if (!found) return UINT(-1);
  // The low byte keeps the flags and the count goes above it: a plain popup with 3 items gives
  // 0x310.
  return found->popup ? (found->flags & 0xFF) | UINT(found->popup->items.size()) << 8 : found->flags;
}

int EnableMenuItem(HMENU menu, unsigned item, UINT flags) {
  return ChangeFlags(menu, item, flags, MF_GRAYED | MF_DISABLED);
}

int CheckMenuItem(HMENU menu, unsigned item, UINT flags) { return ChangeFlags(menu, item, flags, MF_CHECKED); }

HMENU GetSystemMenu(HWND window, bool revert) {
  if (!IsWindow(window)) return nullptr;
  Menus& all = All();
  std::lock_guard lock(all.mutex);
  // Collected first, because DestroyMenu erases from the map that the loop walks through.
  std::vector<HMENU> orphans;
  for (auto [owner, menu] : all.system_menus)
    if (!IsWindow(owner)) orphans.push_back(menu);
  for (HMENU menu : orphans) DestroyMenu(menu);

  HMENU& menu = all.system_menus[window];
  if (menu && !revert) return menu;
  // A revert refills the same menu, so handles the program already has stay good.
  if (!menu) menu = New();
  menu->system_menu_of = window;
  FillSystemMenu(menu, window);
  return menu;
}
