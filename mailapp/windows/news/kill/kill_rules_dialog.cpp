/*
 * Shows a newsgroup's rules as lines in a list box and lets the user change them. Each line
 * carries the index of its rule, so moving and deleting lines leaves the rules themselves in
 * place. Altering and adding run the rule editor and update both the rule and its line. Only OK
 * brings the rules into the order shown, so callers read them after that.
 */
#include "mailapp/windows/news/kill/kill_rules_dialog.h"

#include "mailapp/windows/news/kill/group_kill_rules.h"
#include "mailapp/windows/news/kill/kill_rule_editor.h"

namespace mailapp {
namespace {

using enum KillRulesDialog::Control;

constexpr unsigned kRulesDialog = 2620;
// Lines up the rule texts behind the tab that DescribeKillRule puts after the action.
constexpr int kTextStop[] = {32};  // in dialog units

const DialogTable kRulesTable{
    kRulesDialog,
    "Kill rules",
    layout::Label{"The first rule that matches an article decides."},
    layout::Row{layout::List{kRules}.Multiple().Lines(12).Width(60).Style(LBS_OWNERDRAWFIXED),
                layout::Buttons{layout::Button{kAlter, "A&lter..."}, layout::Button{kAdd, "&Add..."},
                                layout::Button{kRemove, "&Remove"}, layout::Button{kMoveUp, "Move &Up"},
                                layout::Button{kMoveDown, "Move &Down"}}
                    .Stacked()},
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

}  // namespace

const MessageMap& KillRulesDialog::Messages() {
  // The ranges rely on the five buttons having consecutive ids, 2622 to 2626; a new button between
  // them would be included.
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnCommandRange(kAlter, kMoveDown, &KillRulesDialog::OnButton),
                                  OnUpdateRange(kAlter, kMoveDown, &KillRulesDialog::OnUpdateButton),
                                  OnControl(kRules, LBN_SELCHANGE, &KillRulesDialog::UpdateButtons),
                                  OnControl(kRules, LBN_DBLCLK, &KillRulesDialog::OnAlter),
                              }};
  return map;
}

KillRulesDialog::KillRulesDialog(HWND owner, std::uint32_t group, store::KillRules::List rules)
    : XModalDialog(kRulesDialog, owner), group_(group), rules_(std::move(rules)) {}

bool KillRulesDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  list_.tab_stops().Set(kTextStop, true);
  // At the start line and index agree; after a move or removal only the line's data leads to the
  // right rule.
  for (LPARAM index = 0; const store::KillRule& rule : rules_) list_.AddUnique(DescribeKillRule(rule), index++);
  UpdateButtons();
  return true;
}

// Adding needs no selection, so kAdd has no condition here.
void KillRulesDialog::OnUpdateButton(CCmdUI& ui) {
  if (ui.m_nID == kAlter) list_.OnUpdateSingleSelection(ui);
  if (ui.m_nID == kRemove) list_.OnUpdateSelection(ui);
  if (ui.m_nID == kMoveUp) list_.OnUpdateMoveUp(ui);
  if (ui.m_nID == kMoveDown) list_.OnUpdateMoveDown(ui);
}

void KillRulesDialog::OnButton(UINT button) {
  if (button == kAlter) OnAlter();
  if (button == kAdd) OnAdd();
  if (button == kRemove) list_.DeleteSelected();
  if (button == kMoveUp) list_.MoveUp();
  if (button == kMoveDown) list_.MoveDown();
  // List boxes send no LBN_SELCHANGE for changes made by the program, so the buttons are brought
  // up to date here.
  UpdateButtons();
}

void KillRulesDialog::OnAlter() {
  const std::vector<int> lines = list_.GetSelection();
  // A double click comes here without passing the button's enabled state, so the single selection
  // is tested again.
  if (lines.size() != 1) return;
  const LPARAM index = list_.GetItemData(lines.front());
  KillRuleEditor editor(m_hWnd, rules_[index]);
  if (editor.DoModal() != IDOK) return;
  rules_[index] = editor.rule();
  // The new line gets the same index, which keeps it tied to the altered rule.
  list_.ReplaceAt(lines.front(), DescribeKillRule(editor.rule()), index);
}

void KillRulesDialog::OnAdd() {
  KillRuleEditor editor(m_hWnd, {.group = group_});
  if (editor.DoModal() != IDOK) return;
  rules_.push_back(editor.rule());
  // The new rule is last in rules_, wherever its line goes: added to three rules, it gets index 3.
  list_.AddAndSelectInDialog(m_hWnd, DescribeKillRule(editor.rule()), LPARAM(rules_.size() - 1));
}

void KillRulesDialog::OnOK() {
  // Collects the rules in line order and so drops those without a line. If A, B, C lose B and C
  // moves to the top, the lines hold 2 and 0, and the result is C, A.
  store::KillRules::List listed;
  for (int line = 0; line < list_.GetCount(); line++) listed.push_back(rules_[list_.GetItemData(line)]);
  rules_ = std::move(listed);
  EndDialog(IDOK);
}

}  // namespace mailapp
