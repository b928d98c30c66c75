/*
 * Lets the proposer of an open proposal pick one of the values the service offers for a parameter,
 * and shows the same list to others without letting them change it. Opening the dialog posts the
 * reading, which fills the list and values_ row by row, so a row number serves for both.
 * Confirming sends the value at the chosen row, and the result goes back to the window that opened
 * the dialog.
 */
#include "games/lobby/locker/edit_param_dlg.h"

#include "games/client/objects/game_objects.h"
#include "outside/languages/english/lobby.h"

namespace games {

CEditParamDlg::CEditParamDlg(CWnd* parent, const CTSProposal& proposal, std::string name, std::string value)
    : LobbyDialog(parent, kDisableParentStyle | kDragStyle, kIdEditParam),
      proposal_(proposal),
      name_(std::move(name)),
      value_(std::move(value)),
      may_change_(proposal.status == CTSProposal::kOpen && proposal.proposer == nickname()) {}

const MessageMap& CEditParamDlg::Messages() {
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  OnCommand(kAccept, &CEditParamDlg::UpdateParamVal),
                                  OnCommand(kCancel, &CEditParamDlg::OnCancel),
                                  OnControl(kValues, skin::kChanged, &CEditParamDlg::OnChosen),
                              }};
  return map;
}

skin::Form CEditParamDlg::Layout() {
  using namespace skin;
  constexpr int kListHeight = 6 * kRowHeight + kGrid;
  list_.SetEnabled(may_change_);
  Items buttons{Put(accept_, kAccept, text::kOk).Default()};
  // Without the right to change anything, OK only closes the dialog, so a second button would do
  // the same.
  if (may_change_) buttons.push_back(Button(kCancel, text::kCancel));
  return Popup(Title(text::kParameterTitle),
               {Field(text::kParameterName, Put(name_text_, 0, name_)),
                Above(text::kParameterValues, Put(list_, kValues).Height(kListHeight))},
               std::move(buttons));
}

bool CEditParamDlg::OnInitDialog() {
  InitDialog();
  PostRequest(
      "RefreshParamValues", [this] { RefreshParamValues(); }, [this](bool) { OnChosen(); });
  return true;
}

void CEditParamDlg::RefreshParamValues() {
  Browse<CTSGameParam>(browser::kParameter, "game", proposal_.game + "," + name_, [this](const CTSGameParam& offered) {
    values_.push_back(offered.value);
    // The list shows escaped text, while values_ keeps the plain text that is compared here and
    // sent later.
    const int row = list_.AddItem(skin::Escape(offered.value));
    if (offered.value == value_) list_.SetListIndex(row);
  });
}

void CEditParamDlg::UpdateParamVal() {
  const int row = list_.GetListIndex();
  if (!may_change_) return SendQuit(0);
  if (row == CTSListBox::kNone) return;
  PostRequest(
      "UpdateParamVal", [=, this] { api()->SetParam(proposal_.id, name_, values_[row]); },
      [this](bool is_set) {
        // After a refusal the dialog stays open, so another value can be tried.
        if (is_set) SendQuit(1);
      });
}

}  // namespace games
