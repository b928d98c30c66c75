/*
 * Shows the entries of a SquelchBook that belongs to the caller, and opens the edit dialog to add
 * or change one. Fill copies the entries and makes one row for each in the same order, so a row's
 * number is also its index in entries_. Changes made here or in the edit dialog end in OnChanged,
 * which fills the list anew and saves the book.
 */
#include "games/lobby/people/squelch_list.h"

#include "games/lobby/people/squelch_list_edit.h"
#include "outside/languages/english/lobby.h"

namespace games {

const MessageMap& CSquelchList::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnCommand(kEntryList, &CSquelchList::OnEdit),
                                  OnCommand(kAdd, &CSquelchList::OnEdit),
                                  OnCommand(kRemoveAll, &CSquelchList::OnRemoveAll),
                                  OnCommand(kClose, &CSquelchList::OnCancel),
                              }};
  return map;
}

skin::Form CSquelchList::Layout() {
  using namespace skin;
  constexpr SIZE kSize{460, 320};  // it covers the pager
  constexpr int kSenderWidth = 112, kKeptWidth = 84, kScopeWidth = 40;
  list_.SetHeadings({{LoadText(text::kSquelchSenderColumn), kSenderWidth},
                     {LoadText(text::kSquelchAnswerColumn)},
                     {LoadText(text::kSquelchKeptColumn), kKeptWidth},
                     {LoadText(text::kSquelchScopeColumn), kScopeWidth}});
  Fill();
  return Popup(Title(LoadText(text::kSquelchTitle) + " " + book_.owner()), {Put(list_, kEntryList)},
               {Button(kAdd, text::kSquelchAdd).Focused(), Put(remove_all_, kRemoveAll, text::kSquelchRemoveAll),
                Button(kClose, text::kSquelchClose)},
               kSize);
}

void CSquelchList::Fill() {
  const auto or_text = [this](const std::string& words, unsigned usual) {
    // Names and answers are the player's own words, so they are escaped before they become cells
    // of a row.
    return skin::Escape(words.empty() ? LoadText(usual) : words);
  };
  entries_ = book_.Entries();
  remove_all_.SetEnabled(!entries_.empty());
  list_.ResetContent();
  for (const SquelchEntry& entry : entries_)
    list_.AddItem(
        skin::Cells({or_text(entry.sender, text::kSquelchEveryoneKey), or_text(entry.answer, text::kSquelchNoAnswer),
                     LoadText(entry.is_permanent ? text::kSquelchPermanent : text::kSquelchTemporary),
                     LoadText(entry.is_for_all_users ? text::kSquelchAllUsersMark : text::kSquelchOwnMark)}));
}

void CSquelchList::OnEdit(UINT control) {
  const int row = list_.GetListIndex();
  // Without a chosen row there is no index for entries_. Add goes on regardless, and passes no
  // entry, which makes a new one.
  if (control == kEntryList && row == CTSListBox::kNone) return;
  const auto entry = control == kEntryList ? std::optional(entries_[row]) : std::nullopt;
  if (CSquelchListEdit(this, book_, entry).DoModal() == IDOK) OnChanged();
}

void CSquelchList::OnRemoveAll() {
  if (ShowMessageBox(text::kSquelchRemoveAllQuestion, MessageStyle::kQuestion) != IDYES) return;
  book_.RemoveAll();
  OnChanged();
  // Fill has just disabled the button that was clicked, so the keyboard needs another place to go.
  Find<CTSButton>(kAdd)->SetFocus();
}

void CSquelchList::OnChanged() {
  Fill();
  // If saving fails, the change still holds in memory and in the list; only the file lacks it.
  if (!book_.Save()) ShowMessageBox(text::kSquelchNotSaved, MessageStyle::kError);
}

}  // namespace games
