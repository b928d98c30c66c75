// Which rows of a tray are loaded. Those on the screen and some screens around them always follow one another without
// a gap; the user's place is kept by keys while their numbers change.
#include <algorithm>

#include "core/base/busy_cursor.h"
#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/tray_walk.h"

namespace mailapp {

using items::MessageItem;

// A row without an item gives an empty key, which tests as false in Reload().
ItemDisplay MailTrayView::RowDisplay(int row) const {
  const MessageItem* item = model_->RowItem(row);
  return item ? DisplayOf(*item) : ItemDisplay();
}

std::optional<int> MailTrayView::RowOfDisplay(const ItemDisplay& key) const { return model_->RowOfDisplay(key); }

// ---- The selected items

std::optional<MessageItem> MailTrayView::CurrentItem() const {
  // The item is used without a null test: when exactly one row is selected, it must be the current
  // row and be loaded.
  return SelectionIsSingle() ? std::optional(*model_->RowItem(current_row())) : std::nullopt;
}

std::vector<MessageItem> MailTrayView::SelectedItems() const {
  std::vector<MessageItem> items;
  // The selection is held as keys. A key whose item is no longer loaded is skipped, so there may
  // be fewer items than keys.
  for (const ItemDisplay& key : SelectedKeys())
    if (const MessageItem* item = model_->FindLoaded(key)) items.push_back(*item);
  return items;
}

bool MailTrayView::AnySelected(const std::function<bool(const MessageItem&)>& test) const {
  return AnySelectedKey([&](const ItemDisplay& key) {
    const MessageItem* item = model_->FindLoaded(key);
    return item && test(*item);
  });
}

bool MailTrayView::SelectItem(const MessageItem& item) {
  if (outdated_) Reload();
  const ItemDisplay key = DisplayOf(item);
  // Load() is used only to keep the user's place while numbers change. Row 0 and its key are of no
  // interest here, as the key of the wanted item is loaded instead.
  Load(0, [&](const ItemDisplay&) { model_->LoadAround(key, RowsToPreload()); });
  const std::optional<int> row = RowOfDisplay(key);
  if (row) SelectOnly(*row);
  return row.has_value();
}

// ---- Reading again

// A current row that can be seen stays at its height on the screen; otherwise the top row does.
void MailTrayView::Reload() {
  const int top = FirstVisibleRow(), offset = current_row() - top;
  const bool follows_current = offset >= 0 && offset < RowsPerPage();
  // Keys are taken before Configure(), because the old row numbers mean nothing once the model is
  // filled again.
  ItemDisplay current = current_key(), first = RowDisplay(top);

  TrayListing listing = ListingOf(tray(), kind());
  // The lock is held to the end of the method, so all the reads below are made under one lock.
  const core::FileReadLock lock(GetApp().mail().base());
  model_->Configure(std::move(listing));
  model_->LoadTop(RowsToPreload());
  for (const ItemDisplay& key : SelectedKeys()) model_->Locate(key);
  // LoadAround() returns the key to go on with, which replaces the old one. The rows around the
  // top are needed only if the current row does not lead.
  if (first && !follows_current) first = model_->LoadAround(first, RowsToPreload());
  if (current) current = model_->LoadAround(current, RowsToPreload());
  filled_ = true;
  outdated_ = false;

  const int row = RowOfDisplay(current).value_or(0);
  SetRowCount(model_->row_count(), row);
  // With the top at 40 and the current row at 43, the offset is 3; if that row becomes 51, the new
  // top is 48. A list that stood at its start stays there while the current row fits on the first
  // page.
  const int new_top = !follows_current                  ? RowOfDisplay(first).value_or(0)
                      : top == 0 && row < RowsPerPage() ? 0
                                                        : row - offset;
  ScrollToPoint({GetScrollPosition().x, std::max(new_top, 0) * GetRowHeight()});
}

// ---- Loading more

// `load` gets the key of the row, whose new number is returned.
int MailTrayView::Load(int row, const std::function<void(const ItemDisplay&)>& load) {
  if (!row_count()) return row;
  // The part of the top row that is scrolled away is kept in dots. At a row height of 20 and a
  // position of 815 the top is 40 and the rest 15; if that row becomes 90, the new position is
  // 1815.
  const int top = FirstVisibleRow(), within_top = GetScrollPosition().y - top * GetRowHeight();
  const ItemDisplay key = RowDisplay(row), first = RowDisplay(top), anchor = RowDisplay(anchor_row());
  const unsigned before = model_->generation();
  load(key);
  // An unchanged generation means that the row numbers still hold, and nothing needs to be
  // renumbered.
  if (model_->generation() == before) return row;

  const int count = model_->row_count();
  const auto find = [&](const ItemDisplay& wanted, int former) {
    // A key that is gone falls back to its former number within the new count: 60 becomes 49 in a
    // list of 50 rows, and 0 in an empty list.
    return RowOfDisplay(wanted).value_or(std::clamp(former, 0, std::max(count - 1, 0)));
  };
  Renumber({count, find(current_key(), current_row()), find(anchor, anchor_row()),
            find(first, top) * GetRowHeight() + within_top});
  // Another program may have moved what was read again.
  if (!RowOfDisplay(current_key()) || !RowOfDisplay(first)) SetRowCount(count);
  return find(key, row);
}

int MailTrayView::LoadAround(int row) {
  // A row past the end becomes the last one. In an empty list this gives -1, which Load() returns
  // untouched.
  return Load(std::min(row, row_count() - 1),
              [this](const ItemDisplay& key) { model_->LoadAround(key, RowsToPreload()); });
}

int MailTrayView::LoadFromAnchor(int row) {
  std::optional<core::BusyCursor> busy;
  // The busy cursor appears only for a jump of more than a page in a list that is not fully
  // loaded, where much may have to be read.
  if (!model_->IsFullyLoaded() && std::abs(row - current_row()) > RowsPerPage()) busy.emplace();
  // Everything between the anchor and the row is loaded, so that a selected range has no gap.
  return Load(row, [this](const ItemDisplay& key) { model_->ExtendTo(RowDisplay(anchor_row()), key); });
}

void MailTrayView::OnViewSized(UINT kind, SIZE size) {
  ItemListView::OnViewSized(kind, size);
  // The new number is stored even when the window shrinks, so growing again loads again. Before
  // the first fill nothing is stored or loaded.
  if (filled_ && RowsToPreload() > std::exchange(preloaded_, RowsToPreload())) LoadAround(FirstVisibleRow());
}

// ---- The scroll bar

void MailTrayView::OnVScroll(UINT code, UINT position, HWND bar) {
  const int range = std::min(GetTotalSize().cy - Height(GetClientRect()), uikit::ScrollAxis::kBarRange);
  // While rows are missing, the loaded height says little about the whole list, so the thumb is
  // mapped by date. Both ends of the bar take the normal way below.
  if (code == SB_THUMBTRACK && position > 0 && int(position) < range && !model_->IsFullyLoaded())
    return MapThumb(double(position) / range);
  // Tracking has moved the list already, so the final position of the thumb is not applied a
  // second time.
  if (code == SB_THUMBPOSITION || code == SB_ENDSCROLL) return;
  // The rows around the top must be loaded before the scrolling, or the list would seem to end at
  // the last loaded row.
  LoadAround(FirstVisibleRow());
  OnScroll(code, position, bar);
}

void MailTrayView::MapThumb(double position) {
  ItemDisplay key = model_->ScrollPosToDate(position);
  // The position gives only an estimated key; LoadAround() exchanges it for the one to scroll to.
  Load(0, [&](const ItemDisplay&) { key = model_->LoadAround(key, RowsToPreload()); });
  // Load() has put back the former place, so the jump must follow it.
  ScrollToPoint({GetScrollPosition().x, RowOfDisplay(key).value_or(0) * GetRowHeight()});
  // Painting at once lets the rows follow the thumb while it is still being dragged.
  UpdateWindow();
}

int MailTrayView::AdjustBarPos(int position, int maximum, bool level) {
  if (level || position <= 0 || position >= maximum || model_->IsFullyLoaded()) return position;
  // The ends of the bar are kept for the true ends of the list: with a maximum of 1000, a share of
  // 0.0002 gives 1 instead of 0. The test above ensures a maximum of at least 2, so the limits
  // cannot cross.
  return std::clamp(int(model_->RowToScrollPos(RowFromY(position)) * maximum), 1, maximum - 1);
}

}  // namespace mailapp
