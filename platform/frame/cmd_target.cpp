/*
 * Sends commands, control notices and requests for an item's state to the handlers in a target's
 * message maps. To refresh a menu, UpdateMenu points one CCmdUI at item after item, and DoUpdate
 * passes it through OnCmdMsg to a handler, which answers by calling Enable, SetCheck or SetText on
 * it. Those calls change the menu item or, where no menu is set, the control's window.
 */
#include "platform/frame/cmd_target.h"

#include "platform/controls/controls.h"
#include "platform/dialogs/dialog.h"
#include "platform/window/system_commands.h"

// A class's own map is searched before those of its bases, so its entry overrides theirs. Within a
// map the first fitting entry wins, and both ends of its range count.
const MessageEntry* MessageMap::Find(MessageEntry::Kind kind, UINT message, unsigned command) const {
  for (const MessageMap* map = this; map; map = map->base_)
    for (const MessageEntry& entry : map->entries_)
      if (entry.message == message && entry.kind == kind && command >= entry.first && command <= entry.last)
        return &entry;
  return nullptr;
}

const MessageMap& CCmdTarget::Messages() {
  static const MessageMap none{std::vector<MessageEntry>{}};
  return none;
}

bool CCmdTarget::OnCmdMsg(const Command& command) {
  using Kind = MessageEntry::Kind;
  const Kind kind = command.update ? Kind::kUpdate : command.notice ? Kind::kNotice : Kind::kCommand;
  const MessageEntry* entry = Messages().Find(kind, command.code, command.id);
  if (!entry) return false;
  // Tells that a handler exists without running it; DoUpdate relies on this.
  if (command.only_find) return true;

  MSG message{.wParam = command.id};
  if (command.update) {
    message.lParam = LPARAM(command.update);
    entry->call(*this, message);
    return true;
  }
  // A notice counts as handled whatever its handler returns; the value itself travels through
  // command.result if the sender wants it.
  if (command.notice) {
    message.lParam = LPARAM(command.notice);
    const LRESULT result = entry->call(*this, message);
    if (command.result) *command.result = result;
    return true;
  }
  // For a plain command the handler's own result decides: zero means it was not handled.
  return entry->call(*this, message);
}

void CCmdUI::Enable(bool on) {
  // Noted even if the state stays the same, so DoUpdate knows that the handler has decided.
  enable_changed_ = true;
  if (m_hMenu) {
    if (!m_hSubMenu) EnableMenuItem(m_hMenu, unsigned(m_nIndex), MF_BYPOSITION | (on ? MF_ENABLED : MF_GRAYED));
    return;
  }
  if (!m_hWnd || IsWindowEnabled(m_hWnd) == on) return;
  if (!on && GetFocus() == m_hWnd) SendMessage(GetParent(m_hWnd), WM_NEXTDLGCTL, 0, false);  // keep the keyboard alive
  EnableWindow(m_hWnd, on);
}

void CCmdUI::SetCheck(int state) {
  // For a popup m_nIndex names the popup itself, which gets no check mark.
  if (m_hMenu) {
    if (!m_hSubMenu) CheckMenuItem(m_hMenu, unsigned(m_nIndex), MF_BYPOSITION | (state ? MF_CHECKED : MF_UNCHECKED));
  } else if (m_hWnd && SendMessage(m_hWnd, WM_GETDLGCODE) & DLGC_BUTTON) {
    SendMessage(m_hWnd, BM_SETCHECK, WPARAM(state));
  }
}

void CCmdUI::SetText(std::string_view text) {
  if (m_hMenu) {
    if (m_hSubMenu) return;
    // ModifyMenu sets the item's flags anew, so its grey and checked states are read first and
    // passed along.
    const UINT state = GetMenuState(m_hMenu, unsigned(m_nIndex), MF_BYPOSITION);
    ModifyMenu(m_hMenu, unsigned(m_nIndex), MF_BYPOSITION | (state & (MF_GRAYED | MF_CHECKED)), m_nID, text);
  } else if (m_hWnd && GetWindowText(m_hWnd) != text) {
    SetWindowText(m_hWnd, text);
  }
}

bool CCmdUI::DoUpdate(CCmdTarget& target, bool disable) {
  // Items without a usable command count as done, and no handler is asked.
  if (!m_nID || WORD(m_nID) == 0xFFFF) return true;
  enable_changed_ = false;
  const bool updated = target.OnCmdMsg({.id = m_nID, .update = this});
  // If the handler didn't call Enable, the item is enabled exactly when something handles its
  // command. This must follow the update, which may set enable_changed_.
  if (disable && !enable_changed_) Enable(target.OnCmdMsg({.id = m_nID, .only_find = true}));
  return updated;
}

void UpdateMenu(HMENU menu, CCmdTarget& target, bool disable) {
  CCmdUI ui;
  ui.m_hMenu = menu;
  ui.m_nIndexMax = GetMenuItemCount(menu);
  for (ui.m_nIndex = 0; ui.m_nIndex < ui.m_nIndexMax; ui.m_nIndex++) {
    ui.m_nID = GetMenuItemID(menu, ui.m_nIndex);
    ui.m_hSubMenu = nullptr;
    if (ui.m_nID == 0) continue;  // a separator
    if (ui.m_nID == unsigned(-1)) {
      // A popup is updated through its first item's command, so that a handler can fill the whole popup.
      ui.m_hSubMenu = GetSubMenu(menu, ui.m_nIndex);
      ui.m_nID = ui.m_hSubMenu ? GetMenuItemID(ui.m_hSubMenu, 0) : 0;
      if (!ui.m_nID || ui.m_nID == unsigned(-1)) continue;
      ui.DoUpdate(target, false);
    } else {
      // System commands are not greyed for lack of a handler.
      ui.DoUpdate(target, disable && ui.m_nID < kFirstSystemCommand);
    }
    // Handlers may have added or removed items.
    const int count = GetMenuItemCount(menu);
    // Shifts the index by the change in count, so the loop goes on with the item that followed. If
    // a handler at index 2 of 5 inserts three items after it, the index becomes 5 and the next
    // step reaches 6, where the old item 3 now stands.
    ui.m_nIndex += count - ui.m_nIndexMax;
    ui.m_nIndexMax = count;
  }
}
