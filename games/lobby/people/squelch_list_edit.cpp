/*
 * Edits one entry and hands it to the book on Save, or removes it on Delete; writing the file is
 * left to the caller, who learns of a change by IDOK. Whether entry_ is set decides between
 * changing and adding. The radio buttons for the sender and the answer follow their text boxes,
 * and clicking "everyone" or "no answer" empties the box in turn, so OnSave can store the text
 * alone.
 */
#include "games/lobby/people/squelch_list_edit.h"

#include "games/lobby/people/page_status.h"
#include "outside/languages/english/lobby.h"

namespace games {

CSquelchListEdit::CSquelchListEdit(CWnd* parent, SquelchBook& book, std::optional<SquelchEntry> entry)
    : CTSDialog(parent, kKeepOnTopStyle | kDragStyle, kIdSquelchEntry), book_(book), entry_(std::move(entry)) {}

const MessageMap& CSquelchListEdit::Messages() {
  using Self = CSquelchListEdit;
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kSenderBox, skin::kChanged, &Self::OnSenderChanged),
                                  OnControl(kAnswerBox, skin::kChanged, &Self::OnAnswerChanged),
                                  OnCommand(kEveryone, &Self::OnClickEveryone),
                                  OnCommand(kNoAnswer, &Self::OnClickNoAnswer),
                                  OnCommand(kSave, &Self::OnSave),
                                  OnCommand(kDelete, &Self::OnDelete),
                              }};
  return map;
}

skin::Form CSquelchListEdit::Layout() {
  using namespace skin;
  const SquelchEntry shown = entry_.value_or(SquelchEntry());
  // The reply prefix goes out in the same page, so the answer has to leave room for it and one
  // character more: with a prefix of 12 characters it may have kLongestPage - 13.
  answer_.SetMaxLength(kLongestPage - static_cast<int>(LoadText(text::kSquelchReplyPrefix).size()) - 1);
  answer_.SetText(shown.answer);
  OnAnswerChanged();
  everyone_.SetValue(true);
  permanent_.SetValue(shown.is_permanent);
  all_users_.SetValue(shown.is_for_all_users);
  only_owner_.SetValue(!shown.is_for_all_users);
  // An existing entry shows its sender as plain text, so the name can't be changed; OnSave then
  // takes it from entry_.
  Item sender =
      entry_ ? Put(sender_text_, 0, shown.sender.empty() ? LoadText(text::kSquelchEveryoneChoice) : shown.sender)
             : Row({Put(sender_, kSenderBox).Focused(), Put(everyone_, kEveryone, text::kSquelchEveryoneChoice)});
  return Popup(Title(entry_ ? text::kSquelchEditTitle : text::kSquelchNewTitle),
               {Above(text::kSquelchIgnoreFrom, std::move(sender)),
                Group({Put(silent_, kNoAnswer, text::kSquelchNoAnswerChoice),
                       Row({Put(answers_, kAnswer, text::kSquelchAnswerWith), Put(answer_, kAnswerBox)})}),
                Group({Label(text::kSquelchAppliesTo), Put(all_users_, kAllUsers, text::kSquelchAllUsersChoice),
                       Put(only_owner_, kOnlyOwner, LoadText(text::kSquelchOnlyFor) + " " + book_.owner())}),
                Put(permanent_, kPermanent, text::kSquelchPermanently)},
               {Button(kSave, text::kSquelchSave).Default(),
                Button(kDelete, entry_ ? text::kSquelchDelete : text::kSquelchCancel)});
}

void CSquelchListEdit::OnClickEveryone() {
  if (everyone_.GetValue()) return sender_.SetText("");
  sender_.SetFocus();
}

void CSquelchListEdit::OnAnswerChanged() {
  silent_.SetValue(answer_.GetText().empty());
  answers_.SetValue(!answer_.GetText().empty());
}

void CSquelchListEdit::OnSave() {
  // An empty sender would be stored as everyone, so a new entry without a name is refused unless
  // that was chosen.
  if (!entry_ && !everyone_.GetValue() && sender_.GetText().find_first_not_of(' ') == std::string::npos) {
    sender_.SetFocus();
    return;
  }
  book_.Put(
      {entry_ ? entry_->sender : sender_.GetText(), answer_.GetText(), permanent_.GetValue(), all_users_.GetValue()});
  EndDialog(IDOK);
}

void CSquelchListEdit::OnDelete() {
  // For a new entry this button reads as Cancel, and there is nothing to remove.
  if (entry_) book_.Remove(entry_->sender);
  EndDialog(IDOK);
}

}  // namespace games
