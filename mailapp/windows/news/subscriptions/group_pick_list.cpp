/*
 * Lets the user find newsgroups by typing and gather them in a second list. Commands on the upper
 * list first pass through FollowTyping, which brings the selection up to date with the text typed
 * so far. Names then go through FillChosen into both chosen_ and chosen_names_, which must hold
 * the same names: the set answers quickly whether a name is there, and the list box keeps what
 * CollectChosen returns. Each change ends in OnSelectionChanged, which updates the buttons.
 */
#include "mailapp/windows/news/subscriptions/group_pick_list.h"

#include <algorithm>

#include "mailapp/windows/news/subscriptions/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

using namespace group_control;

const MessageMap& GroupPickList::Messages() {
  // kRatings has a handler of its own here, so that typing is followed before the dialog opens.
  // Its update handler still comes from GroupListBox.
  static const MessageMap map{GroupListBox::Messages(),
                              {
                                  OnControl(kFindText, EN_CHANGE, &GroupPickList::OnEditChange),
                                  OnCommand(kFindFirst, &GroupPickList::FindFirst),
                                  OnUpdate(kFindFirst, &GroupPickList::OnUpdateFind),
                                  OnCommand(kFindNext, &GroupPickList::FindNext),
                                  OnUpdate(kFindNext, &GroupPickList::OnUpdateFindNext),
                                  OnCommand(kAdd, &GroupPickList::OnAdd),
                                  OnUpdate(kAdd, &GroupPickList::OnUpdateAdd),
                                  OnControl(kGroups, LBN_DBLCLK, &GroupPickList::OnAdd),
                                  OnCommand(kRatings, &GroupPickList::OnShowRatings),
                                  OnCommand(kRemove, &GroupPickList::OnRemove),
                                  OnUpdate(kRemove, &GroupPickList::OnUpdateRemove),
                                  OnControl(kChosen, LBN_DBLCLK, &GroupPickList::OnRemove),
                                  OnControlRange(kGroups, kChosen, LBN_SELCHANGE, &GroupPickList::OnChanged),
                                  OnControlRange(kGroups, kChosen, LBN_SETFOCUS, &GroupPickList::OnFocusMoved),
                                  OnControl(kFindText, EN_SETFOCUS, &GroupPickList::OnFocusMoved),
                                  OnControlRange(kGroups, kChosen, LBN_KILLFOCUS, &GroupPickList::OnFocusLeft),
                                  OnControl(kFindText, EN_KILLFOCUS, &GroupPickList::OnFocusLeft),
                              }};
  return map;
}

GroupPickList::GroupPickList(CWnd& dialog, uikit::FieldOwner& fields, Choice choice, unsigned usual_button)
    : GroupListBox(dialog, fields, choice),
      usual_button_(usual_button),
      find_text_(fields, kFindText),
      chosen_(fields, kChosen, {.multiple = true}) {}

// Needs the same choice as the constructor, by which the list later fills the combo box or checks
// a radio button.
layout::Column GroupPickList::Layout(Choice choice, int lines, int width) {
  using layout::Button, layout::Label, layout::Radio, layout::Row;
  constexpr int kChosenLines = 5;
  const Row display = choice == Choice::kServer ? Row{Label{"Ser&ver:"}, layout::Combo{kServer}}
                                                : Row{Label{"Display:"}, Radio{kShowSubscribed, "&Subscribed"},
                                                      Radio{kShowAll, "All &groups"}};
  return {
      Row{Label{"Fin&d:"}, layout::Edit{kFindText}, Button{kFindFirst, "F&ind First"}, Button{kFindNext, "Find N&ext"}},
      display,
      Row{GroupListBox::Layout(lines, width),
          layout::Buttons{Button{kAdd, "&Add"}, Button{kRatings, "Ra&tings..."}}.Stacked()},
      Row{layout::Column{Label{"&Chosen newsgroups"},
                         layout::List{kChosen}.Multiple().Lines(kChosenLines).Width(width).Style(LBS_OWNERDRAWFIXED)},
          layout::Buttons{Button{kRemove, "&Remove"}}.Stacked()},
  };
}

void GroupPickList::Show(std::uint8_t server_mask, const std::string& selected) {
  // The field is tied to the list before the base class fills it and selects a name.
  SetEditField(&dialog_, &find_text_, &found_);
  GroupListBox::Show(server_mask, selected);
}

std::vector<std::string> GroupPickList::CollectChosen() const {
  std::vector<std::string> names;
  for (int line = 0; line < chosen_.GetCount(); line++) names.push_back(chosen_.GetText(line));
  return names;
}

// The set ignores case, so after "Comp.Lang" a second "comp.lang" is dropped. Empty names are
// dropped as well. The buttons are updated even if nothing was added.
void GroupPickList::FillChosen(const std::vector<std::string>& names) {
  for (const std::string& name : names)
    if (!name.empty() && chosen_names_.insert(name).second) chosen_.AddString(name);
  OnSelectionChanged();
}

// Does nothing when an earlier check has already found an invalid field, so the user gets one
// complaint at a time. Any answer but Yes marks the list of chosen names as the invalid field.
void GroupPickList::ConfirmIfEmpty(uikit::InvalidField& invalid, unsigned title) {
  if (invalid.id || chosen_.GetCount() > 0) return;
  uikit::AlertRequest question(text::kNoGroupsAdded);
  question.AppendId(text::kIsThisCorrect);
  if (uikit::AlertAskId(invalid.owner, title, question) != IDYES) invalid.id = kChosen;
}

// Whoever types a name and chooses a command before the list has followed means the group with that name.
bool GroupPickList::FollowTyping() {
  // No pause is awaited once the list has followed, and the selection then counts as it is.
  // Otherwise the typed text is looked up at once. "comp.l" may land on "comp.lang.c", which
  // begins with it, but a nearest match that doesn't begin with it makes the caller drop the
  // command.
  if (!IsAwaitingPause()) return true;
  const std::string typed = find_text_.GetText();
  SelectByText(typed, false);
  return core::StartsWithNoCase(GetSelectedText(), typed);
}

void GroupPickList::OnShowRatings() {
  if (FollowTyping()) OnRatings();
}

void GroupPickList::OnAdd() {
  if (!FollowTyping()) return;
  // The names are taken before the focus moves and the buttons are updated, so what is added is
  // what was selected when the command came.
  const std::vector<std::string> names = SelectedNames();
  if (GetFocus() == dialog_.GetDlgItem(kAdd)) SetFocus();  // The button is about to turn grey.
  FillChosen(names);
  if (!names.empty()) chosen_.ShowString(names.back());
}

// While typing is still to be followed, the selection says nothing about the group that is meant,
// so the button stays enabled. After that, one selected name that isn't chosen yet is enough.
void GroupPickList::OnUpdateAdd(CCmdUI& ui) {
  ui.Enable(IsAwaitingPause() || std::ranges::any_of(SelectedNames(), [this](const std::string& name) {
              return !chosen_names_.contains(name);
            }));
}

// The focus leaves the Remove button first, because deleting the selection is about to disable it.
void GroupPickList::OnRemove() {
  chosen_.SetFocus();
  chosen_.DeleteSelected();
  const std::vector<std::string> left = CollectChosen();
  // The set is rebuilt from the names that are left. A removed name that stayed in it could never
  // be added again.
  chosen_names_ = {left.begin(), left.end()};
  OnSelectionChanged();
}

// Enter does what suits the control that has the keys.
void GroupPickList::OnFocusMoved(UINT control) {
  // Windows reports the loss of focus before the gain, so when the focus moves between these
  // controls, the button set here replaces the one OnFocusLeft has just restored.
  dialog_.SendMessage(DM_SETDEFID, control == kFindText ? kFindFirst : control == kGroups ? kAdd : kRemove);
}

}  // namespace mailapp
