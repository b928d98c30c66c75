/*
 * Fills combo boxes as soon as they have a window: Create and Attach both end in the virtual Fill,
 * so a derived class supplies just its entries. OptionCombo takes them from consecutive string
 * numbers, which makes a choice's index its offset from the first number. MdnActionCombo stands
 * apart: its owner calls Fill, and the action travels as item data because the order of the
 * entries varies.
 */
#include "mailapp/shell/settings/option_combos.h"

#include "mailapp/shell/settings/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

bool FilledCombo::Create(CREATESTRUCT window) {
  if (!XComboBox::Create(std::move(window))) return false;
  Fill();
  return true;
}

void FilledCombo::Attach() {
  XComboBox::Attach();
  Fill();
}

void OptionCombo::Fill() {
  ResetContent();
  FillFromStrings(first_, last_, Text(0));
}

std::string OptionCombo::Text(int index) const { return LoadString(first_ + unsigned(index)); }

VisibilityCombo::VisibilityCombo() : OptionCombo(text::kChoicePublic, text::kChoiceRestricted) {}
VisibilityCombo::VisibilityCombo(uikit::FieldOwner& owner, unsigned id)
    : OptionCombo(owner, id, text::kChoicePublic, text::kChoiceRestricted) {}
DirectionCombo::DirectionCombo() : OptionCombo(text::kChoiceAll, text::kChoiceOutgoing) {}
DateKindCombo::DateKindCombo() : OptionCombo(text::kChoiceArrival, text::kChoiceSent) {}

void MdnActionCombo::Fill(bool send_by_default, bool unexpected_address) {
  const auto add = [this](unsigned caption, MdnAction action) { SelectString(LoadString(caption), LPARAM(action)); };
  ResetContent();
  if (unexpected_address) add(text::kChoiceSendUnexpectedMdn, MdnAction::kSend);
  add(text::kChoiceNoMdn, MdnAction::kDoNotSend);
  add(text::kChoiceDeferMdn, MdnAction::kDefer);
  if (!unexpected_address) add(text::kChoiceSendMdn, MdnAction::kSend);
  // With both flags true this selects the entry for no receipt, although the one for sending
  // stands first in the list.
  SelectString(LoadString(send_by_default && !unexpected_address ? text::kChoiceSendMdn : text::kChoiceNoMdn));
}

MdnAction MdnActionCombo::GetAction() const {
  // Before the window exists, or with nothing selected, the answer is to defer.
  const int chosen = m_hWnd ? GetCurSel() : -1;
  return chosen < 0 ? MdnAction::kDefer : MdnAction(GetItemData(chosen));
}

}  // namespace mailapp
