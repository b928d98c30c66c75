// A long list beside the field in which its user types a name: the list follows the typing, and two buttons look for
// names that match a pattern.
//
//   names_.SetEditField(&name_, &found_);        once the dialog has its controls
//   OnControl(kName, EN_CHANGE, &Dialog::OnName) calls names_.OnEditChange()
//   OnCommand(kFind, &Dialog::OnFind)            calls names_.FindFirst(...)
#pragma once

#include "uikit/dialogs/xedit.h"
#include "uikit/lists/model_list_box.h"

namespace uikit {

class EntryListBox : public ModelListBox {
 public:
  EntryListBox(FieldOwner& owner, unsigned id, const ListBoxOptions& options = {}) : ModelListBox(owner, id, options) {}

  // `found` says whether there may be a next match.
  void SetEditField(CWnd* dialog, XEdit* edit, bool* found);

  void OnEditChange();
  void FindFirst() { Find(true); }
  void FindNext() { Find(false); }
  void OnUpdateFind(CCmdUI& ui);
  void OnUpdateFindNext(CCmdUI& ui) { ui.Enable(found_ && *found_); }

 protected:
  void OnSelectionChanged() override;
  // A row that was written anew is still the same one.
  bool IsSameRow(const RowMark& a, const RowMark& b) const override { return a.name == b.name; }

 private:
  void Find(bool from_start);
  bool Search(const std::string& pattern, bool from_start);

  CWnd* dialog_ = nullptr;
  XEdit* edit_ = nullptr;
  bool* found_ = nullptr;
};

}  // namespace uikit
