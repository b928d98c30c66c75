/*
 * Runs a status bar that holds a list of owners, a list of access kinds and a tags button. Fill
 * stores the ownership it is given and shows it, in the lists if it may be edited and as plain
 * text if not; Chosen lays the lists' selections over what was stored. Changes of tags and
 * workgroups lead back to Fill. Create must have succeeded before Fill is called.
 */
#include "mailapp/windows/readers/owner_tags_bar.h"

#include <algorithm>

#include "core/app/window_messages.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/readers/message_details.h"
#include "mailapp/windows/readers/strings.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"

namespace mailapp {
namespace {

// The panes from left to right. kPaneCount must stay last, since Create takes the number of panes
// from it.
enum Pane { kOwnerLabel, kOwner, kAccessLabel, kAccess, kGap, kTagsButton, kTags, kEnd, kPaneCount };

std::string OwnerName(std::uint16_t seat) { return GetApp().installation().seats->DescribeSeat(seat); }

// A pane shows an ampersand only when it is doubled.
std::string AsPaneText(std::string_view text) {
  std::string shown;
  // "R&D" becomes "R&&D".
  for (char c : text) shown.append(c == '&' ? 2 : 1, c);
  return shown;
}

}  // namespace

OwnerTagsBar::OwnerTagsBar() : tags_item_(command::kChangeTags) {}

const MessageMap& OwnerTagsBar::Messages() {
  static const MessageMap map{
      ProgressStatusBar::Messages(),
      {
          OnCommandRange(command::kDropOwnerList, command::kDropAccessList, &OwnerTagsBar::DropList),
          On(wm::kTagChanged, &OwnerTagsBar::OnTagChanged),
          On(wm::kWorkgroupsChanged, &OwnerTagsBar::OnWorkgroupsChanged),
      }};
  return map;
}

bool OwnerTagsBar::Create(HWND frame, unsigned access_label) {
  access_label_ = access_label;
  // The bar must exist before the lists are added to it, and the first step that fails ends the
  // rest.
  if (!ProgressStatusBar::Create(frame, kPaneCount, CBRS_BOTTOM, AFX_IDW_STATUS_BAR) ||
      !AddComboBox(owner_combo_, CBS_DROPDOWNLIST | WS_VSCROLL, kOwnerCombo) ||
      !AddComboBox(access_combo_, CBS_DROPDOWNLIST, kAccessCombo))
    return false;
  AddItem(tags_item_, kTagsButton, text::kTagsPane);
  return true;
}

bool OwnerTagsBar::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  if (ProgressStatusBar::OnWmCommand(wparam, lparam)) return true;
  // The high word is the notification code. Only the end of a selection goes on to the frame; the
  // lists' other notifications stop here, yet are reported as handled.
  if (HIWORD(wparam) == CBN_SELENDOK || HIWORD(wparam) == CBN_SELENDCANCEL)
    ::SendMessage(GetParent(), WM_COMMAND, wparam, lparam);
  return true;
}

void OwnerTagsBar::Fill(const Ownership& ownership, bool is_editable) {
  shown_ = ownership;
  is_editable_ = is_editable;
  SetPaneFromRes(kOwnerLabel, SBPS_NOBORDERS, {text::kOwnerPane});
  SetPaneFromRes(kAccessLabel, SBPS_NOBORDERS, {access_label_});
  if (is_editable) {
    FillCombos();
  } else {
    SetPane(kOwner, SBPS_NORMAL, {" " + AsPaneText(OwnerName(shown_.owner)) + " "});
    SetPane(kAccess, SBPS_NORMAL, {" " + access_combo_.Text(shown_.access) + " "});
  }
  SetPane(kGap, SBPS_NOBORDERS, {" "});
  SetPaneFromRes(kTagsButton, SBPS_NOBORDERS | SBPS_DISABLED, {text::kTagsPane});
  SetPane(kTags, SBPS_STRETCH, {""});
  SetPaneText(kTags, AsPaneText(DescribeTags(GetApp().mail(), shown_.tags, text::kNoTagsPane)));
  SetPane(kEnd, SBPS_NOBORDERS, {" "});

  tags_item_.Enable(is_editable, false);
  LayoutItems();
  PlaceControls();
  Invalidate();
}

void OwnerTagsBar::FillCombos() {
  // The owner may be somebody whom the user couldn't choose.
  owner_combo_.Fill();
  owner_combo_.SelectString(OwnerName(shown_.owner), shown_.owner);
  SizePaneToText(kOwner, owner_combo_);
  // The access value serves as the index in the list, and Chosen turns the index back into the
  // value, so the entries must stand in the order of the Access values.
  access_combo_.SelectIndex(shown_.access);
  // The text given for sizing is that of kRestricted, whatever is selected.
  SizePaneToText(kAccess, access_combo_, access_combo_.Text(items::MessageItem::kRestricted));
}

Ownership OwnerTagsBar::Chosen() const {
  Ownership chosen = shown_;
  if (!is_editable_) return chosen;
  // GetCurSel is negative when nothing is selected; the stored owner then stays. The seat is kept
  // as the entry's data, not derived from its position.
  if (owner_combo_.GetCurSel() >= 0) chosen.owner = std::uint16_t(owner_combo_.GetItemData(owner_combo_.GetCurSel()));
  if (access_combo_.GetCurSel() >= 0) chosen.access = std::uint8_t(access_combo_.GetCurSel());
  return chosen;
}

void OwnerTagsBar::DropList(UINT command) {
  if (!is_editable_) return;
  CComboBox& wanted = command == command::kDropOwnerList ? static_cast<CComboBox&>(owner_combo_) : access_combo_;
  CComboBox& other = command == command::kDropOwnerList ? static_cast<CComboBox&>(access_combo_) : owner_combo_;
  // The other list is closed first, so that the two are never dropped down together.
  other.SendMessage(CB_SHOWDROPDOWN, false);
  wanted.SetFocus();
  wanted.SendMessage(CB_SHOWDROPDOWN, true);
}

LRESULT OwnerTagsBar::OnTagChanged(WPARAM, LPARAM tag) {
  // Tags that this message doesn't bear need no redrawing. Fill gets a copy, as it assigns its
  // argument to shown_.
  if (std::ranges::count(shown_.tags, std::uint32_t(tag))) Fill(Ownership(shown_), is_editable_);
  return 0;
}

// A message whose owner has been deleted becomes the user's.
void OwnerTagsBar::OnWorkgroupsChanged() {
  Ownership ownership = shown_;
  // A deleted seat is known by its empty name. Owner 0 is left out, as it means no owner.
  const bool is_orphan = is_editable_ && ownership.owner != 0 && OwnerName(ownership.owner).empty();
  if (is_orphan) ownership.owner = GetApp().seat();
  Fill(ownership, is_editable_);
  // Sent as if the user had chosen the new owner from the list: control number in the low word,
  // notification in the high one. It is posted after Fill, so the list already shows the new owner
  // when the frame looks.
  if (is_orphan)
    ::PostMessage(GetParent(), WM_COMMAND, WPARAM(MAKELPARAM(kOwnerCombo, CBN_SELENDOK)), owner_combo_.m_hWnd);
}

}  // namespace mailapp
