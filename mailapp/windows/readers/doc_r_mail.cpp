/*
 * Takes a message through the reader, from loading it to leaving it. ShowItem() and
 * OnFrameClosing() both end the former message with FinishWithMessage(), which may change it in
 * the store or replace it by a new one. Such changes come back as notices, so is_leaving_ shuts
 * OnListNotice() out until the work is done. At other times a notice leads to Reexamine(), which
 * either refreshes the message or lets go of it and closes the reader.
 */
#include "mailapp/windows/readers/doc_r_mail.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/app/window_messages.h"
#include "items/offline_mail_base.h"
#include "items/strings.h"
#include "items/transfer/attachment_removal.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/frame_r_mail.h"
#include "mailapp/windows/readers/mail_sections.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/rejections.h"
#include "mailapp/windows/trays/tray_commands.h"
#include "mailapp/windows/trays/tray_list_model.h"
#include "message/header/reports.h"
#include "platform/base/resources.h"

namespace mailapp {

using items::MessageItem;
using store::Found;

DocRMail::DocRMail(DocTray& tray) : DocReader(Kind::kMail, tray), item_(GetApp().mail()) {}

DocTray& DocRMail::tray() const { return static_cast<DocTray&>(origin()); }
FrameRMail* DocRMail::window() const { return static_cast<FrameRMail*>(frame()); }

MenuContext DocRMail::BarContext() const {
  return tray().box_id() ? MenuContext::kBoxReaderBars : MenuContext::kTrayReaderBars;
}

// ---- Showing a message

bool DocRMail::ShowItem(const MessageItem& item, bool with_headers) {
  const Hold hold(*this);
  MessageItem next = item;  // It may be this reader's own.
  // Tells whether the same message is shown again. If number 12 is reloaded and leaving has stored
  // it anew as 15, `next` still says 12 like `former`, and item_ with its 15 is kept.
  const std::uint32_t former = item_.message;
  is_leaving_ = true;
  FinishWithMessage(Marking::kRead);
  // Leaving has changed the message, or even replaced it.
  if (next.message != former || next.recipient != item_.recipient) item_ = std::move(next);
  // Not earlier, because FinishWithMessage() marks these sections as read together with the
  // message.
  other_sections_.clear();
  place_ = {tray().KindOfActiveView(), tray().box_id()};
  if (window()) window()->ForgetMdnChoice();

  const bool is_shown = ShowCurrentItem(with_headers);
  // A message that could not be shown, or that is shown while the tray owns a search, is not
  // marked when the user leaves it.
  marks_read_on_leave_ = is_shown && !IsSearchOwner(&origin());
  is_leaving_ = false;
  return is_shown;
}

// Whether a section was left out because another one with its number is shown. Then nobody can tell which of them
// belongs with the rest.
static bool HasRivals(const std::vector<MessageItem>& sections, const std::vector<std::uint32_t>& shown) {
  // If section 2 was found twice and only one copy is shown, 2 gets into both sets and the answer
  // is true. A section 3 that is merely not shown is in other_numbers alone and does no harm.
  std::set<std::uint16_t> shown_numbers, other_numbers;
  for (const MessageItem& section : sections) {
    const auto copy = section.mail().base().FindFragmentCopy(section.message, !section.Is(MessageItem::kOutgoing));
    if (copy) (std::ranges::count(shown, section.message) ? shown_numbers : other_numbers).insert(copy->number);
  }
  return std::ranges::any_of(other_numbers, [&](std::uint16_t number) { return shown_numbers.contains(number); });
}

void DocRMail::OnItemLoaded() {
  other_sections_.clear();
  // When the sections can't be looked up, the list stays empty and the commands work on item_
  // alone.
  if (!sections().empty()) other_sections_ = FindMailSections(item_).value_or(std::vector<MessageItem>());
  // Whoever deletes a stranger's section must not lose the true ones.
  if (HasRivals(other_sections_, sections())) other_sections_.clear();
  // item_ goes out as well, since AllItems() adds it again and would otherwise return it twice.
  std::erase_if(other_sections_, [&](const MessageItem& section) {
    return section.message == item_.message || std::ranges::count(sections(), section.message) == 0;
  });
  const std::string subject = item_.GetSubject().value_or("");
  SetTitle(!sections().empty() ? ReassembledTitle(subject) : subject.empty() ? LoadString(text::kNoSubject) : subject);
}

DocRText::Answer DocRMail::FillHeaderSummary(const message::MessageHeader& header) {
  const Answer answer = DocReader::FillHeaderSummary(header);
  // Without a pending request nothing is added to ack_to here, and the acknowledgement bar stays
  // hidden while that is empty.
  if (answer == Answer::kAccepted && item_.IsReceiptPending()) {
    summary_.ack_expected = header.NotifyMatchesReturnPath();
    AppendAddressList(summary_.ack_to, header.notification);
    ClipSummary(summary_.ack_to);
  }
  return answer;
}

void DocRMail::FillTagsBar() {
  if (window()) window()->owner_bar().Fill({item_.access_seat, item_.access_kind, item_.tags}, item_.MayChange());
}

// Sorts by the position in sections(). With sections 7, 5, 9, item_ 5 and the others 9 and 7, the
// result is 7, 5, 9. An item that is not among them goes to the end.
std::vector<MessageItem> DocRMail::AllItems() const {
  std::vector<MessageItem> all = other_sections_;
  all.push_back(item_);
  std::ranges::stable_sort(all, {},
                           [&](const MessageItem& item) { return std::ranges::find(sections(), item.message); });
  return all;
}

// Outside a box there is nothing to claim, which counts as success. Otherwise the first item that
// can't be claimed ends the attempt.
bool DocRMail::ClaimAll() {
  const auto claim = [&](MessageItem& item) { return item.Claim(place_.box, true) == Found::kFound; };
  return !place_.box || (claim(item_) && std::ranges::all_of(other_sections_, claim));
}

static bool IsInBoxOfOthers(const MessageItem& item) {
  return item.seat != item.mail().seat() && IsBoxPane(ClassOf(item.tray()));
}

// A filed list also shows what lies in the boxes of others, and is read or unread for them.
bool DocRMail::CanMark() const { return place_.box || !IsInBoxOfOthers(item_); }

// ---- Leaving it

void DocRMail::OnFrameClosing() {
  // Only the first call does the work, so the message is not finished twice.
  if (std::exchange(is_closed_, true)) return;
  is_leaving_ = true;
  if (tray().kept_reader() == this) tray().SetKeptReader(nullptr);
  // When the whole application closes, the message is left as it is, neither marked nor answered.
  if (GetApp().IsClosing()) return;
  const Hold hold(*this);
  FinishWithMessage(Marking::kRead);
  ReaderClosed(tray(), item_);
}

void DocRMail::MarkRead(bool read) {
  // An explicit choice replaces the automatic marking. This also keeps a second
  // FinishWithMessage() from marking the message or answering the receipt request again.
  marks_read_on_leave_ = false;
  if (!CanMark()) return;
  for (MessageItem& section : other_sections_) section.SetRead(read, true, place_.box);
  item_.SetRead(read, true, place_.box);
}

void DocRMail::FinishWithMessage(Marking marking) {
  // The receipt goes first: a message that is stored anew no longer asks for one.
  if (marking == Marking::kRead && marks_read_on_leave_ && item_.message) {
    MarkRead(true);
    if (window()) AnswerReceiptRequest();
  }
  ApplyAttachmentRemovals();
}

// Declining and sending both settle the request. With any other action nothing happens here, and
// the message goes on asking.
void DocRMail::AnswerReceiptRequest() {
  const MdnAction action = window()->ChosenMdnAction();
  if (action == MdnAction::kDoNotSend) static_cast<void>(item_.DeclineReadReceipt());
  if (action != MdnAction::kSend) return;
  const std::optional<std::uint32_t> report = item_.SendReadReceipt(
      origin().FromAddress(), message::kManualAction | message::kSentManually | message::kDisplayed);
  // Neither an empty result nor the number 0 stands for a report that could be queued.
  if (report && *report) QueueOutgoing({*report});
}

// ---- Removing attachments

bool DocRMail::CanRemoveAttachments() {
  // All sections are examined because the removal replaces every one of them. If both reasons
  // apply, the user is told of the box.
  const std::vector<MessageItem> all = AllItems();
  const bool is_with_others = std::ranges::any_of(all, IsInBoxOfOthers);
  if (!is_with_others && std::ranges::all_of(all, &MessageItem::MayChange)) return true;
  const unsigned reason = is_with_others ? text::kRemovalInOthersBox : text::kNoAccessRights;
  WarnUser(text::kRemoveAttachmentTitle, LoadString(reason));
  return false;
}

bool DocRMail::RemoveFromStore(const std::vector<items::RemovedPart>& removed) {
  MessageItem rewritten = item_;
  // Up to here only the copy has changed, so after a failure item_ still stands for the old
  // message.
  if (!items::RemoveAttachments(rewritten, removed, sections()) || !rewritten.message) return false;
  // The caller may be leaving already. Its value is put back at the end, for a plain false would
  // let notices in too early.
  const bool was_leaving = std::exchange(is_leaving_, true);
  // The user may have gone on to the next message.
  const MailTrayView* list = MailTrayView::ActiveOf(tray());
  // Has to be asked before the move, which takes the old item out of the list.
  const bool is_current = list && list->current_key() == DisplayOf(item_);
  if (marks_read_on_leave_) item_.SetRead(true, false, place_.box);
  // Otherwise a server that keeps the letter would delete it, and its attachments with it. Without this note, the old
  // letter stays.
  const auto replace = [&](const MessageItem& old) {
    return old.mail().base().ReplaceCopy(old.message, old.recipient, rewritten.message);
  };
  if (std::ranges::all_of(AllItems(), replace))
    MoveItems(AllItems(), {.from = place_, .to = {TrayKind::kWasteBasket}, .owner = GetApp().main_window()});
  // The new message takes the place of all the sections, so none is left beside it.
  other_sections_.clear();
  item_ = std::move(rewritten);
  NotifyAllTrays();
  if (is_current) tray().SelectItem(item_, false);
  is_leaving_ = was_leaving;
  return true;
}

// ---- Changes

void DocRMail::OnListNotice(UINT message, WPARAM bits, LPARAM data) {
  if (is_leaving_ || !item_.message) return;
  if (message == wm::kItemChanged) {
    const auto& changed = *reinterpret_cast<const MessageItem*>(data);
    if (changed.message == item_.message && changed.recipient == item_.recipient) Reexamine();
  } else if (message == wm::kItemsChanged) {
    // Indexed by TrayClass, so the order here has to match that of its values.
    constexpr unsigned kBitOfClass[] = {kInTraysChanged, kPendingChanged, kFiledChanged, kOutTrayChanged,
                                        kWasteChanged};
    // A reader of a box ignores notices that don't name this box. Without a box each one counts.
    const bool names_box = !place_.box || reinterpret_cast<const ChangedBoxes*>(data)->Has(place_.box);
    if (names_box && (bits & (kBitOfClass[int(tray_class())] | kMessageLeft))) Reexamine();
  }
}

void DocRMail::Reexamine() {
  // Works on a copy, so that item_ stays usable when the store can't be read. The reader then
  // simply remains open.
  MessageItem fresh = item_;
  const Found found = item_.mail().RefreshItem(fresh);
  if (found == Found::kFailed) return;
  const TrayClass now = ClassOf(fresh.tray());
  const bool is_in_box = !place_.box || fresh.box == place_.box || fresh.Is(MessageItem::kSeveralBoxes);
  // The filed list puts up with any place but the waste basket, while other readers need their own
  // class of tray. A message that goes from the in tray to the pending tray is therefore no longer
  // listed in its reader.
  const bool is_listed = now == tray_class() || (tray_class() == TrayClass::kFiled && now != TrayClass::kWasteBasket);
  if (found == Found::kFound && is_in_box && is_listed) {
    item_ = std::move(fresh);
    return FillTagsBar();
  }
  // It was moved by another window, such as the writer of its reply. What the user has chosen here counts all the same.
  if (found == Found::kFound && now != TrayClass::kWasteBasket && !IsInBoxOfOthers(fresh) && fresh.MayChange()) {
    const Hold hold(*this);
    is_leaving_ = true;
    const TrayKind former = item_.tray();
    // Marking and removing attachments go by place_, so it has to follow the message first.
    place_ = {fresh.tray(), IsBoxPane(now) ? fresh.box : 0};
    item_ = std::move(fresh);
    if (!other_sections_.empty()) removals_.clear();  // Some sections may still lie elsewhere.
    if (now == TrayClass::kFiled && marks_read_on_leave_) {
      MarkRead(true);
      item_.SetTray(former);  // Only a message in an in tray has a receipt to send.
      if (window()) AnswerReceiptRequest();
      item_.SetTray(place_.kind);
    }
    ApplyAttachmentRemovals();
  }
  // With the number 0 GetItem() returns null, the commands are disabled and further notices are
  // ignored until the posted close arrives.
  item_.message = 0;
  PostClose();
}

}  // namespace mailapp
