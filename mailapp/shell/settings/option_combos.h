// Combo boxes with a fixed list of choices. They fill themselves, in a dialog or when they are made by hand in a bar.
#pragma once

#include <cstdint>

#include "mailapp/shell/settings/identity.h"
#include "uikit/dialogs/xcombo_box.h"

namespace mailapp {

// The base of the combo boxes that know their entries.
class FilledCombo : public uikit::XComboBox {
 public:
  using XComboBox::XComboBox;
  bool Create(CREATESTRUCT window) override;
  void Attach() override;
  virtual void Fill() = 0;
};

// The texts with the numbers from `first` to `last`; the first one is selected. GetCurSel gives the choice.
class OptionCombo : public FilledCombo {
 public:
  OptionCombo(unsigned first, unsigned last) : first_(first), last_(last) {}
  OptionCombo(uikit::FieldOwner& owner, unsigned id, unsigned first, unsigned last)
      : FilledCombo(owner, id), first_(first), last_(last) {}

  void Fill() override;
  void SelectIndex(int index) { SetCurSel(index); }
  std::string Text(int index) const;

 private:
  const unsigned first_, last_;
};

// "public", "private", "restricted", in the order of items::MessageItem::Access.
struct VisibilityCombo : OptionCombo {
  VisibilityCombo();
  VisibilityCombo(uikit::FieldOwner& owner, unsigned id);
};

// "all", "incoming", "outgoing"
struct DirectionCombo : OptionCombo {
  DirectionCombo();
};

// "arrival", "sent"
struct DateKindCombo : OptionCombo {
  DateKindCombo();
  bool IsArrival() const { return GetCurSel() == 0; }
  void Select(bool arrival) { SelectIndex(arrival ? 0 : 1); }
};

// What to do about a request for a read receipt.
class MdnActionCombo : public uikit::XComboBox {
 public:
  using XComboBox::XComboBox;
  // A receipt for an unexpected address is never the first choice.
  void Fill(bool send_by_default, bool unexpected_address);
  MdnAction GetAction() const;
};

}  // namespace mailapp
