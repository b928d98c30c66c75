// An object that takes messages and commands, by its MessageMap.
#pragma once

#include <string_view>

#include "platform/frame/message_map.h"
#include "platform/frame/standard_commands.h"
#include "platform/menus/menu.h"

// One command on its way through the objects that may carry it out.
struct Command {
  unsigned id = 0;
  UINT code = 0;              // of a control's notification; 0: the command itself
  CCmdUI* update = nullptr;   // asks for its state instead
  NMHDR* notice = nullptr;    // came by WM_NOTIFY
  LRESULT* result = nullptr;  // the notice's answer
  bool only_find = false;     // asks whether somebody would carry it out
};

class CCmdTarget {
 public:
  virtual ~CCmdTarget() = default;
  virtual const MessageMap& Messages();
  virtual bool OnCmdMsg(const Command& command);  // whether it was dealt with
};

// The state of one menu item, bar button or control, which the command's OnUpdate handler sets.
class CCmdUI {
 public:
  virtual ~CCmdUI() = default;
  virtual void Enable(bool on = true);
  virtual void SetCheck(int state = 1);  // 0, 1, or 2 for "some"
  void SetRadio(bool on = true) { SetCheck(on); }
  virtual void SetText(std::string_view text);
  void ContinueRouting() { passed_on_ = true; }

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
  bool passed_on_ = false;
  friend class CCmdTarget;
};

// Prepares a popup before it opens: each item asks for its state. Items without a handler are disabled if `disable`.
void UpdateMenu(HMENU menu, CCmdTarget& target, bool disable);
