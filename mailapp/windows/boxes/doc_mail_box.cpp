/*
 * Holds a copy of one box's record from the mail base and derives from it the icon, status, counts
 * and flashing of a window with two panes. ReadBoxState refreshes the copy; MarkShown notes which
 * counts the panes are taken to show. CheckForChanges compares the two, so a handler that reads
 * without marking leaves the panes due for a refresh. Apart from this, changes_seen_ is cleared by
 * new arrivals and set when the window is in front.
 */
#include "mailapp/windows/boxes/doc_mail_box.h"

#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/editor/spelling/languages.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/desk_client.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/import_dialogs.h"
#include "mailapp/windows/boxes/pictures.h"
#include "mailapp/windows/boxes/settings_sheet.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/trays/rejections.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

store::MailBase& Base() { return GetApp().mail().base(); }

}  // namespace

DocMailBox::DocMailBox(const std::string& name) : DocTray(kMailBoxSection, name, TrayKind::kInTray) {
  std::optional<std::uint32_t> id = Base().FindBoxByName(GetApp().seat(), name);
  // An empty optional is not equal to 0, so a box is made only when the lookup answered 0. A
  // lookup without an answer makes nothing and leaves box_id_ at 0.
  if (id == 0u) id = Base().CreateBox(name, GetApp().seat()).value_or(store::MailBase::MadeEntry()).id;
  box_id_ = id.value_or(0);
  ReadBoxState();
  // Without this the first CheckForChanges would compare the record with counts of 0.
  MarkShown();
  if (record_.is_default) GetApp().SetDefaultBox(this);
  LoadIdentity();  // again, now that the record is known
  // The first of a new user. Other places follow it.
  if (IsDefaultBox() && !GetApp().settings().FindSection(section(), name)) {
    identity().spelling.language = UsualLanguage();
    SaveIdentity();
  }
}

DocMailBox::~DocMailBox() {
  if (!IsDefaultBox()) return;
  StopRejectionTimer();
  GetApp().SetDefaultBox(nullptr);
}

const MessageMap& DocMailBox::Messages() {
  static const MessageMap map{DocTray::Messages(),
                              {
                                  OnCommand(command::kAlterMailbox, &DocMailBox::OnAlter),
                                  OnCommand(command::kWindowProperties, &DocMailBox::OnAlter),
                                  OnCommand(command::kImport, &DocMailBox::OnImport),
                              }};
  return map;
}

void DocMailBox::OnAlter() { RunMailboxSheet(*this); }
void DocMailBox::OnImport() { ImportMail(*this); }

IdentityPlace DocMailBox::GetIdentityPlace() const {
  IdentityPlace place = DocTray::GetIdentityPlace();
  place.access = record_.settings.item_access;
  return place;
}

// ---- The two panes

TrayKind DocMailBox::KindFor(const CView& view) const {
  return view.GetDlgCtrlID() == AFX_IDW_PANE_FIRST ? TrayKind::kInTray : TrayKind::kPending;
}

unsigned DocMailBox::WaitingCount() const {
  return KindOfActiveView() == TrayKind::kInTray ? record_.items : record_.pending;
}

unsigned DocMailBox::OwnEmptyTextId(const CView& view) const {
  return KindFor(view) == TrayKind::kInTray ? text::kInTrayEmpty : text::kPendingTrayEmpty;
}

bool DocMailBox::AcceptsItem(const CView& view, const items::MessageItem& item) const {
  if (!DocTray::AcceptsItem(view, item)) return false;
  // An item in one box names it. For one in several, item.box is not enough and the stored record
  // has to be read; if that fails, the item is not accepted.
  if (!item.Is(items::MessageItem::kSeveralBoxes)) return item.box == box_id_;
  // Whoever deletes it leaves it in the others' boxes.
  store::StoredRecord record;
  return Base().FindItem(item.message, item.recipient, record) == store::Found::kFound &&
         store::ContainsId(store::ItemRecord(record.bytes).boxes(), box_id_);
}

void DocMailBox::ViewActivated(CView& view) {
  if (!IsFrameMinimized() && GetApp().IsRunning()) SetChangesSeen(true);
  DocTray::ViewActivated(view);
}

// ---- Its record

bool DocMailBox::StoreBoxSettings(const std::vector<std::uint32_t>& tags) {
  const store::BoxSettings settings{identity().ignore_addresses, identity().default_owner, identity().default_access,
                                    tags};
  // Equal settings need no write. record_ takes new ones after the base has, so a failure leaves
  // the old ones in place.
  if (settings != record_.settings && !Base().UpdateBox(box_id_, settings)) return false;
  record_.settings = settings;
  return true;
}

bool DocMailBox::RenameBox(const std::string& new_name) {
  if (new_name == name()) return true;
  if (!Base().RenameBox(box_id_, new_name)) return false;
  ReadBoxState();
  Rename(record_.name);
  return true;
}

// Mail may arrive at any moment; the base then keeps the box.
bool DocMailBox::DestroyBox() {
  if (record_.is_default || !Base().DeleteBox(box_id_)) return false;
  store::MailBox kept;
  // This second lookup tells what became of the box: if it is found, it was kept and the user is
  // told; a failed lookup returns false without a message.
  const store::Found found = Base().FindBox(box_id_, kept);
  if (found == store::Found::kFound) {
    uikit::AlertWarnId(GetActiveWindow(), text::kDestroyMailboxTitle, uikit::AlertRequest(text::kEmptyMailboxFirst));
    GetApp().frame().QueueMailNotice(box_id_);
  }
  return found == store::Found::kNone;
}

// ---- New mail

void DocMailBox::ReadBoxState() {
  store::MailBox read;
  const store::Found found = Base().FindBox(box_id_, read);
  // A failed read keeps the last record, so icon and counts don't jump to empty.
  if (found == store::Found::kFailed) return;
  // When arrivals go from 7 to 8 the box turns unseen. A window in front makes it seen again
  // further down, so that test must follow this one.
  if (read.arrivals != record_.arrivals) changes_seen_ = false;
  if (found == store::Found::kFound)
    record_ = std::move(read);
  else
    record_.items = record_.unread = record_.pending = 0;
  changes_seen_ = changes_seen_ || IsInFront();
  SetFrameIcon();
  UpdateStatus();
}

void DocMailBox::MarkShown() {
  shown_changes_ = record_.count_changes;
  shown_arrivals_ = record_.arrivals;
}

bool DocMailBox::CheckForChanges() {
  ReadBoxState();
  return record_.count_changes != shown_changes_;
}

// After a change of one message, which the panes show by themselves. They know nothing of mail that came meanwhile.
void DocMailBox::RefreshState() {
  ReadBoxState();
  // Say 20 changes and 5 arrivals are shown. At 21 and 5 the change is marked as shown; at 21 and
  // 6 nothing is marked, so CheckForChanges reports the new mail.
  if (record_.arrivals == shown_arrivals_) MarkShown();
}

void DocMailBox::OnItemsChanged(const ChangedBoxes& boxes, unsigned bits) {
  if (!boxes.Has(box_id_) || !(bits & (kInTraysChanged | kPendingChanged))) return;
  // A change of the pending tray alone must not cover up new arrivals, so RefreshState decides.
  // With the in-tray bit the record is marked as shown whatever has arrived.
  if (!(bits & kInTraysChanged)) return RefreshState();
  ReadBoxState();
  MarkShown();
}

void DocMailBox::SetChangesSeen(bool seen) {
  if (std::exchange(changes_seen_, seen) != seen) SetFrameIcon();
}

bool DocMailBox::WantsAttention() const {
  if (changes_seen_ || identity().flash == Flash::kNever) return false;
  return (identity().flash == Flash::kWhileMail ? record_.items : record_.unread) > 0;
}

HICON DocMailBox::FrameIcon() const {
  if (frame() && frame()->IsMinimized() && WantsAttention()) {
    const IconAnimation& animation = GetApp().frame().desk().animation();
    // The dark half of the blinking has no icon; SetFrameIcon then leaves the window's icon alone
    // and just repaints.
    if (animation.IsDark()) return nullptr;
    // The pictures need consecutive resource ids: image 2 is the first id plus 2.
    return LoadIcon((record_.pending ? picture::kBoxFullNew1 : picture::kBoxNew1) + unsigned(animation.image()));
  }
  if (record_.items) return LoadIcon(record_.pending ? picture::kBoxFull : picture::kBoxWithMail);
  return LoadIcon(record_.pending ? picture::kBoxWithPending : picture::kBoxEmpty);
}

// The cast is unchecked: SetDefaultBox must get nothing but a DocMailBox or null.
DocMailBox* DefaultBoxDoc() { return static_cast<DocMailBox*>(GetApp().default_box()); }

DocMailBox* FindBoxDoc(std::uint32_t id) {
  for (DocMailBox* box : GetApp().Documents<DocMailBox>())
    if (box->box_id() == id) return box;
  return nullptr;
}

}  // namespace mailapp
