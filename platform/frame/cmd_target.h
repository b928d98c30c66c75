// An object that takes messages and commands, by its MessageMap.
#pragma once

#include <string_view>

#include "platform/frame/message_map.h"
#include "platform/frame/standard_commands.h"
#include "platform/menus/menu.h"

// One command on its way through the objects that may carry it out.
struct Command {
  unsigned id = 0;
  UINT code = 0;              // the code of a control's notification; 0 for a plain command
  CCmdUI* update = nullptr;   // If it is set, the command's state is asked for instead.
  NMHDR* notice = nullptr;    // came by WM_NOTIFY
  LRESULT* result = nullptr;  // the result of WM_NOTIFY
  bool only_find = false;     // If it is set, a handler is looked for but not run.
};

class CCmdTarget {
 public:
  virtual ~CCmdTarget() = default;
  virtual const MessageMap& Messages();
  virtual bool OnCmdMsg(const Command& command);  // Returns whether it was handled.
};

// The state of one menu item, bar button or control, which the command's OnUpdate handler sets.
class CCmdUI {
 public:
  virtual ~CCmdUI() = default;
  virtual void Enable(bool on = true);
  virtual void SetCheck(int state = 1);  // 0, 1, or 2 for indeterminate
  virtual void SetText(std::string_view text);

  // Lets the target set the state; without a handler for the command the item is disabled, if `disable` says so.
  bool DoUpdate(CCmdTarget& target, bool disable);

  unsigned m_nID = 0;
  int m_nIndex = 0, m_nIndexMax = 0;
  HMENU m_hMenu = nullptr;     // the item is in a menu
  HMENU m_hSubMenu = nullptr;  // and opens this one
  HWND m_hWnd = 0;             // the control, or the bar around it

 protected:
  bool enable_changed_ = false;

 private:
  friend class CCmdTarget;
};

// Prepares a popup before it opens: each item asks for its state. Items without a handler are disabled if `disable`.
void UpdateMenu(HMENU menu, CCmdTarget& target, bool disable);
