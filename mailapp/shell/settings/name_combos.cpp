/*
 * Fills the lists from which an e-mail name or a seat is chosen, and checks the name entered. The
 * entries come from the installation's seat tables and depend on the user's rights. TagCombo keeps
 * each seat number with its entry and reads the selection back from there.
 */
#include "mailapp/shell/settings/name_combos.h"

#include "core/app/user_rights.h"
#include "core/base/text.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/strings.h"
#include "message/header/address_checker.h"
#include "store/admin/seat_tables.h"
#include "store/records/installation.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

void EmailNameCombo::Fill() {
  const store::SeatTables& seats = *GetApp().installation().seats;
  const auto lists = seats.lists();
  ResetContent();
  for (const store::EmailName& name : lists->email_names)
    if (names_ == Names::kAll || seats.Admits(name.seats, core::GetUserRights())) AddString(name.name);
  // A user without permitted names still gets the initial one to choose.
  if (GetCount() == 0 && !initial_.empty()) AddString(initial_);
  // A name that isn't found gives -1, which becomes 0, the first entry.
  SetCurSel(std::max(FindStringExact(-1, initial_), 0));
}

void EmailNameCombo::Check(uikit::InvalidField& invalid, const std::string& title) {
  if (!invalid.id && !message::AddressChecker(title).CheckIdentity(core::Trim(GetText().text))) invalid.id = id();
}

void RecipientNameCombo::Fill() {
  EmailNameCombo::Fill();
  // The base selects the first entry when the initial name isn't listed, so the name is selected
  // once more by its text.
  if (!initial_.empty()) SelectString(initial_);
}

void RecipientNameCombo::Check(uikit::InvalidField& invalid, const std::string& title) {
  // Only a blank name gets the recipient's own alert.
  if (invalid.id || !core::Trim(GetText().text).empty()) return EmailNameCombo::Check(invalid, title);
  uikit::AlertWarn(invalid.owner, title, uikit::AlertRequest(text::kRecipientNameBlank));
  invalid.id = id();
}

void TagCombo::Fill() {
  if (!m_hWnd) return;
  // Clearing the list loses the selection, so its text is kept to find it again.
  const std::string selected = GetText().text;
  ResetContent();
  for (const store::Workgroup& group : GetApp().installation().seats->AccessibleWorkgroups(core::GetUserRights()))
    SelectString(group.name, group.number);
  SelectString(GetApp().user_name(), GetApp().seat());
  if (const int index = FindStringExact(-1, selected); index >= 0) SetCurSel(index);
  // The initial entry counts only at the first filling; later ones keep the user's choice.
  if (std::exchange(filled_, true)) return;
  if (initial_.empty())
    SetCurSel(0);
  else
    SelectText(initial_);
}

// The result is 0 without a window or a selection.
std::uint16_t TagCombo::GetSelectedSeat() const {
  const int selected = m_hWnd ? GetCurSel() : -1;
  return selected < 0 ? 0 : std::uint16_t(GetItemData(selected));
}

bool TagCombo::SelectSeat(std::uint16_t seat) {
  for (int index = 0; index < GetCount(); index++)
    if (GetItemData(index) == seat) return SetCurSel(index) == index;
  return false;
}

void TagCombo::SelectText(std::string_view text) {
  if (!text.empty() && !core::IsBlank(text.front())) SelectString(text);
}

}  // namespace mailapp
