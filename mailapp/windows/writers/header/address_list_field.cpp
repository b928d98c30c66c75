/*
 * Keeps a field for several addresses in place over its anchor and reports when its entries have
 * really changed. SetEntries fills the list and then counts once, and later changes come in
 * through UpdateCounter, which reads the entries back and calls the notice. Create must come
 * first, since it finds the anchor that FollowAnchor uses.
 */
#include "mailapp/windows/writers/header/address_list_field.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "message/header/mailbox.h"

namespace mailapp {

std::size_t CountAddresses(std::span<const std::string> entries) {
  std::size_t count = 0;
  for (const std::string& entry : entries) count += std::size_t(std::max(message::CountMailboxes(entry), 1));
  return count;
}

void ShowHostOfAddress(CEdit& line) {
  const std::string text = line.GetWindowText();
  const std::size_t host = text.find('@');
  if (host == text.npos) return;
  const int end = int(std::min(text.find_first_of(" ,>", host), text.size()));
  line.SetSel(end, end);
}

bool AddressListField::Create(HWND dialog, unsigned anchor, unsigned id, unsigned label) {
  anchor_ = ::GetDlgItem(dialog, anchor);
  has_label_ = label != 0;
  // The field takes the place of a control with its id, also in the order of the Tab key.
  CStatic place;
  if (!place.Create({.style = WS_CHILD, .parent = dialog, .id = id})) return false;
  place.SetFont(reinterpret_cast<HFONT>(::SendMessage(anchor_, WM_GETFONT, 0, 0)), false);
  // Standing right behind the anchor gives the field its turn for Tab. The position 0, 0 is only
  // for now, as FollowAnchor sets the real one below.
  place.SetWindowPos(anchor_, 0, 0, Width(::GetWindowRect(anchor_)), Height(::GetWindowRect(anchor_)), SWP_NOACTIVATE);
  if (!ListEditField::Create(dialog, id, {.drop_down = true, .label = label})) return false;
  ModifyStyle(WS_BORDER, 0);
  SetWindowExStyle(m_hWnd, GetExStyle() | WS_EX_CLIENTEDGE);
  FollowAnchor();
  return true;
}

void AddressListField::FollowAnchor() {
  // A dialog can be resized before Create has run, and then there is nothing to move.
  if (m_hWnd) PlaceLine(MapWindowRect(0, GetParent(), ::GetWindowRect(anchor_)));
}

void AddressListField::SetEntries(std::span<const std::string> entries) {
  is_filling_ = true;
  ResetContent();
  for (const std::string& entry : entries) AddEntry(entry);
  is_filling_ = false;
  SelectEntry(0);
  ShowHostOfAddress(*this);
  UpdateCounter();
}

std::vector<std::string> AddressListField::Entries() const {
  std::vector<std::string> entries;
  for (int index = 0; index < GetCount(); ++index) {
    // The current entry is read from the edit line, as the list may not have what was typed last.
    // Entries that are blank are left out, so the result can be shorter than the list.
    std::string entry = index == GetCurrent() ? GetWindowText() : TextOf(index);
    core::CollapseBlanks(entry, core::Blanks::kTrim);
    if (!entry.empty()) entries.push_back(std::move(entry));
  }
  return entries;
}

void AddressListField::UpdateCounter() {
  if (is_filling_) return;
  std::vector<std::string> entries = Entries();
  // Without a real change there is neither a new count nor a notice. The new entries are stored
  // before the notice runs, so a call from within it ends here.
  if (entries == counted_) return;
  counted_ = std::move(entries);
  const std::size_t count = has_label_ ? CountAddresses(EncodeNames(counted_)) : 0;
  if (has_label_) SetCounterText(count > 1 ? core::FormatStr("(%1!ld!)", count) : "");
  if (notice_) notice_();
}

}  // namespace mailapp
