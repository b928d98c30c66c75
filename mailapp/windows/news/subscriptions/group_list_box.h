// The list of newsgroups in a dialog, with the controls that belong to it: its label, "Ratings...", and either the
// pair of buttons or the combo box that chooses which groups it shows.
//
// The dialog offers its commands to the list first (OnCmdMsg), and calls Show once it has its controls.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "mailapp/windows/news/subscriptions/newsgroup_list_model.h"
#include "mailapp/windows/news/subscriptions/server_combo.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/lists/entry_list_box.h"

namespace mailapp {

namespace group_control {
enum : unsigned {
  kGroups = 2701,
  kChosen = 2702,
  kFindText = 2710,
  kFindFirst = 2711,
  kFindNext = 2712,
  kAdd = 2713,
  kLabel = 2714,
  kRemove = 2715,
  kShowSubscribed = 2716,
  kShowAll = 2717,
  kRatings = 2718,
  kServer = 2719,
};
}

class GroupListBox : public uikit::EntryListBox {
 public:
  enum class Choice { kNone, kSubscribedOrAll, kServer };
  GroupListBox(CWnd& dialog, uikit::FieldOwner& fields, Choice choice);
  ~GroupListBox() override;

  static layout::Column Layout(int lines, int width);  // the label above the list

  void Show(std::uint8_t server_mask, const std::string& selected = {});
  std::vector<std::string> SelectedNames();

  const MessageMap& Messages() override;

 protected:
  void OnSelectionChanged() override { dialog_.UpdateDialogControls(dialog_, false); }
  void OnRatings();

  CWnd& dialog_;

 private:
  void SetMask(std::uint8_t server_mask);
  void PlaceColumns();
  void OnDisplay(UINT button);
  void OnServer();
  void OnUpdateRatings(CCmdUI& ui) { ui.Enable(model_ && CountSelected() == 1); }

  const Choice choice_;
  std::unique_ptr<ServerCombo> servers_;
  std::unique_ptr<NewsgroupListModel> model_;
};

}  // namespace mailapp
