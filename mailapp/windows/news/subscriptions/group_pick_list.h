// A list of newsgroups to choose from, with a field to find them and a second list of the chosen names.
#pragma once

#include <set>

#include "core/base/text.h"
#include "mailapp/windows/news/subscriptions/group_list_box.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class GroupPickList : public GroupListBox {
 public:
  // Enter presses `usual_button`, except in the controls for which there is a better one.
  GroupPickList(CWnd& dialog, uikit::FieldOwner& fields, Choice choice, unsigned usual_button = IDOK);

  static layout::Column Layout(Choice choice, int lines, int width);  // all of its controls

  void Show(std::uint8_t server_mask, const std::string& selected = {});
  std::vector<std::string> CollectChosen() const;
  void FillChosen(const std::vector<std::string>& names);  // adds them
  // Asks whether the user really wants none.
  void ConfirmIfEmpty(uikit::InvalidField& invalid, unsigned title);

  const MessageMap& Messages() override;

 private:
  [[nodiscard]] bool FollowTyping();  // returns false when no group begins with what was typed
  void OnShowRatings();
  void OnAdd();
  void OnUpdateAdd(CCmdUI& ui);
  void OnRemove();
  void OnUpdateRemove(CCmdUI& ui) { chosen_.OnUpdateSelection(ui); }
  void OnChanged() { OnSelectionChanged(); }
  void OnFocusMoved(UINT control);
  void OnFocusLeft() { dialog_.SendMessage(DM_SETDEFID, usual_button_); }

  const unsigned usual_button_;
  uikit::XEdit find_text_;
  uikit::XListBox chosen_;
  std::set<std::string, core::LessNoCase> chosen_names_;  // The same names; a server may have thousands.
  bool found_ = false;
};

}  // namespace mailapp
