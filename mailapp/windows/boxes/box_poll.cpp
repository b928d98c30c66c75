/*
 * Polls the mail base and turns differences from the remembered counters into one notice for the
 * windows. Run asks LookAtBase whether anything changed at all, then LookAtBoxes which open boxes
 * are affected, and sends the collected bits once. A box whose user is selecting can be held back;
 * put_off_ then makes later runs look again. Start must come first, or the first run reports the
 * existing state as news.
 */
#include "mailapp/windows/boxes/box_poll.h"

#include "items/offline_mail_base.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_list_view.h"
#include "mailapp/shell/lists/operation_list.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
void BoxPoll::Start() {
  // The result is dropped, since the call is made to set the remembered counters.
  static_cast<void>(LookAtBase(Patience::kWait));
  book_stamp_ = GetAddressBookStamp();
}

void BoxPoll::Run(Patience patience) {
  // Nothing is lost by leaving here: the counters stay as they are, so the next run finds the same
  // changes.
  if (ListOperation::IsRunning()) return;
  const std::optional<unsigned> changed = LookAtBase(patience);
  if (changed) GetApp().mail().tags().Refresh();  // They decide who may see what the lists are about to show.
  unsigned bits = changed.value_or(0);
  ChangedBoxes boxes;
  // A box that was put off is looked at again even when the base has not changed since, because
  // its selection may be gone by now.
  if (changed || put_off_) boxes = LookAtBoxes();
  if (!boxes.ids.empty()) bits |= kInTraysChanged | kPendingChanged | kFiledChanged | kMessageLeft;
  if (patience == Patience::kWait) {
    RefreshSeatTables();
    // The exchange stores the new stamp and compares the old one, so one change is reported once.
    if (const std::uint32_t stamp = GetAddressBookStamp(); std::exchange(book_stamp_, stamp) != stamp)
      bits |= kEntryListsChanged;
  }
  if (bits) NotifyItemsChanged(boxes, bits);
}

std::optional<unsigned> BoxPoll::LookAtBase(Patience patience) {
  std::optional<items::OfflineMailBase::BoxCounts> counts;
  if (!GetApp().mail().PollBoxCounts(DefaultBoxDoc()->box_id(), patience == Patience::kWait, base_counter_, counts) ||
      !counts)
    return std::nullopt;
  const bool out_tray_changed =
      counts->out_tray_changes != out_tray_changes_ || counts->out_tray_additions != out_tray_additions_;
  out_tray_changes_ = counts->out_tray_changes;
  out_tray_additions_ = counts->out_tray_additions;
  return kFiledChanged | kWasteChanged | kMessageLeft | (out_tray_changed ? unsigned{kOutTrayChanged} : 0);
}

// Not under the hands of a user who is selecting messages, unless the user agrees. One answer holds until more changes.
// Who is busy elsewhere, such as writing a message, isn't asked before coming back to the box.
bool BoxPoll::MayShowChanges(const DocMailBox& box) {
  if (box.IsFrameMinimized() || IsIconic(GetApp().main_window()) || !HasMultipleSelection(box)) return true;
  // The counter isn't recorded here, so the question is still open when the user comes back to the
  // box.
  if (!box.IsInUse()) return false;
  const std::uint32_t changes = box.record().count_changes;
  const auto [asked, is_first] = asked_about_.try_emplace(box.box_id(), changes);
  // After a No at counter 7, a run that still finds 7 stops here without asking. At 8 the exchange
  // returns 7, which differs, and the user is asked again.
  if (!is_first && std::exchange(asked->second, changes) == changes) return false;
  return uikit::AlertAsk(0, box.name(), uikit::AlertRequest(text::kAskShowChanges)) == IDYES;
}

ChangedBoxes BoxPoll::LookAtBoxes() {
  ChangedBoxes boxes;
  put_off_ = false;
  for (DocMailBox* box : GetApp().Documents<DocMailBox>()) {
    if (!GetApp().IsOpen(box) || !box->CheckForChanges()) continue;
    if (MayShowChanges(*box))
      boxes.ids.push_back(box->box_id());
    else
      put_off_ = true;
  }
  return boxes;
}

}  // namespace mailapp
