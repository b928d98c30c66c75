/*
 * Lets the user gather addresses from the book and returns them for To, Cc and Bcc. As long as the
 * three fields are empty, OK takes the selection in the book as To; after that only the fields
 * count. The buttons and fields reach their handlers with an index of 0, 1 or 2 into fields_, so
 * that array has to stay in the order To, Cc, Bcc. SelectOnlyIn keeps the selection within one
 * field, and OnRemove relies on this.
 */
#include "mailapp/admin/addresses/address_picker.h"

#include <algorithm>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "store/records/installation.h"
#include "store/rules/rule_tables.h"

namespace mailapp {
namespace {

layout::Part Field(unsigned button, std::string_view caption, unsigned list) {
  constexpr int kButtonWidth = 9, kListWidth = 44, kLines = 4;
  return layout::Row{layout::Column{layout::Button{button, caption}.Width(kButtonWidth)},
                     layout::List{list}.Lines(kLines).Width(kListWidth)};
}

// Remove starts disabled because no field has a selected row yet; SelectOnlyIn switches it from
// then on.
const DialogTable kTable{
    AddressPicker::kDialog,
    "Select an address",
    layout::Row{
        AddressListBox::Controls(14),
        layout::Column{Field(AddressPicker::kAddTo, "&To >", AddressPicker::kTo),
                       Field(AddressPicker::kAddCc, "&Cc >", AddressPicker::kCc),
                       Field(AddressPicker::kAddBcc, "&Bcc >", AddressPicker::kBcc),
                       layout::Row{layout::Space{}, layout::Button{AddressPicker::kRemove, "&Remove"}.Disabled()}}},
    layout::Buttons{IDOK, IDCANCEL},
};

// The fields hold names as DecodeNames made them, so they are encoded again on the way out.
std::vector<std::string> TextsOf(const uikit::XListBox& list) {
  std::vector<std::string> texts;
  for (int row = 0; row < list.GetCount(); ++row) texts.push_back(EncodeNames(list.GetText(row)));
  return texts;
}

}  // namespace

std::optional<PickedAddresses> PickAddresses(HWND owner) {
  AddressPicker picker(owner);
  return picker.DoModal() == IDOK ? std::optional(picker.picked()) : std::nullopt;
}

AddressPicker::AddressPicker(HWND owner)
    : XModalDialog(kDialog, owner), book_(*this, GetApp().installation().rules->MailingListGroups()) {}

const MessageMap& AddressPicker::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnControl(AddressListBox::kFind, EN_CHANGE, &AddressPicker::OnFind),
                                  OnControl(AddressListBox::kList, LBN_DBLCLK, &AddressPicker::OnChoose),
                                  OnCommand(kAddTo, &AddressPicker::OnAdd<0>),
                                  OnCommand(kAddCc, &AddressPicker::OnAdd<1>),
                                  OnCommand(kAddBcc, &AddressPicker::OnAdd<2>),
                                  OnControl(kTo, LBN_SELCHANGE, &AddressPicker::OnSelect<0>),
                                  OnControl(kCc, LBN_SELCHANGE, &AddressPicker::OnSelect<1>),
                                  OnControl(kBcc, LBN_SELCHANGE, &AddressPicker::OnSelect<2>),
                                  OnCommand(kRemove, &AddressPicker::OnRemove),
                              }};
  return map;
}

bool AddressPicker::OnInitDialog() {
  const bool result = XModalDialog::OnInitDialog();
  // Start needs the controls, so it follows the base call.
  book_.Start(m_hWnd);
  return result;
}

bool AddressPicker::PreTranslateMessage(const MSG& message) {
  // The list is asked first, or the dialog's own key handling could use up the arrow keys typed in
  // the find field.
  return book_.TakeKey(message) || XModalDialog::PreTranslateMessage(message);
}

bool AddressPicker::HasRecipients() const {
  return std::ranges::any_of(fields_, [](const uikit::XListBox& field) { return field.GetCount() > 0; });
}

// A double-click is a shortcut for OK while nothing has been gathered. Later it adds to To, since
// closing would then ignore the row that was clicked.
void AddressPicker::OnChoose() {
  if (HasRecipients())
    OnAdd<0>();
  else
    OnOK();
}

// An address stands in one of the three lists only: the last one that it was put in.
void AddressPicker::AddSelection(unsigned field) {
  // Without a usable selection the list box has already told the user why, and the loop runs over
  // nothing.
  for (const std::string& address : DecodeNames(book_.SelectedAddresses().value_or(std::vector<std::string>()))) {
    // The target field is searched too, so adding an address twice leaves one row. An address that
    // stands in Cc and is added to To leaves Cc first.
    for (uikit::XListBox& other : fields_)
      if (const int row = other.FindStringExact(-1, address); row >= 0) other.DeleteString(row);
    fields_[field].AddString(address);
  }
  // kFields is the index of no field: all three lose their selection and Remove is disabled.
  SelectOnlyIn(kFields);
  book_.FocusFindField();
}

void AddressPicker::SelectOnlyIn(unsigned field) {
  // SetCurSel doesn't send LBN_SELCHANGE, so clearing the other fields doesn't call this again.
  for (unsigned other = 0; other < kFields; ++other)
    if (other != field) fields_[other].SetCurSel(-1);
  ::EnableWindow(GetDlgItem(kRemove), field < kFields);
}

void AddressPicker::OnRemove() {
  for (uikit::XListBox& field : fields_)
    if (field.GetCurSel() >= 0) field.DeleteString(field.GetCurSel());
  // The focus leaves Remove before the button is disabled; a disabled button that keeps the focus
  // would leave the keyboard dead.
  book_.FocusFindField();
  SelectOnlyIn(kFields);
}

void AddressPicker::OnOK() {
  if (HasRecipients()) {
    picked_ = {TextsOf(fields_[0]), TextsOf(fields_[1]), TextsOf(fields_[2]), true};
  } else if (std::optional<std::vector<std::string>> selected = book_.SelectedAddresses()) {
    // These are already in the form for a header, so they skip the encoding that the fields' texts
    // need.
    picked_ = {.to = std::move(*selected)};
  } else {
    // SelectedAddresses has given the reason, and the dialog stays open for another choice.
    return;
  }
  EndDialog(IDOK);
}

}  // namespace mailapp
