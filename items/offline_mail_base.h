// The mail base as the mail program's windows use it: items for their lists, moves and changes that check the user's
// rights, tags, counts, the writer window's saved texts, and emptying waste baskets.
//
// It works on the base that the installation has open, so a program makes one for all its windows, on their thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/app/user_rights.h"
#include "items/item_texts.h"
#include "items/message_item.h"
#include "items/tag_table.h"
#include "store/mail/mail_base.h"

namespace items {

class OfflineMailBase {
 public:
  OfflineMailBase(const Installation& installation, const UserRights& user)
      : installation_(installation), user_(user), tags_(installation, user) {}
  OfflineMailBase(const OfflineMailBase&) = delete;

  const Installation& installation() const { return installation_; }
  const UserRights& user() const { return user_; }
  MailBase& base() const { return *installation_.mail; }
  TagTable& tags() { return tags_; }
  ItemTexts& texts() { return texts_; }
  std::uint16_t seat() const { return static_cast<std::uint16_t>(installation_.seat); }

  // ---- Notifications for the windows
  std::function<void(const MessageItem&)> on_item_changed;
  // Articles were removed from these groups. This comes in the midst of a change, so look at them later.
  std::function<void(const std::vector<std::uint32_t>& groups)> on_groups_changed;
  std::vector<std::uint32_t> shown_tags;  // of the lists of tags that are open

  void Announce(const MessageItem& item) const {
    if (on_item_changed) on_item_changed(item);
  }

  // ---- Items. An item that still waits for local delivery is not found.
  [[nodiscard]] Found ReadItem(std::uint32_t message, std::uint16_t recipient, MessageItem& item);
  // Reads the item again. In the out tray, this also works for the row of a single recipient.
  [[nodiscard]] Found RefreshItem(MessageItem& item);
  // Returns the rows for a tray's key. The list is empty if the item is gone.
  [[nodiscard]] std::optional<std::vector<MessageItem>> LoadItemsForKey(const TrayKey& key);

  struct Recipient {
    TextPair address;
    std::uint32_t id = 0;
    std::uint16_t status = 0;  // Envelope::Status
  };
  using Recipients = std::vector<Recipient>;
  [[nodiscard]] std::optional<Recipients> GetRecipients(std::uint32_t message, std::uint16_t recipient);
  // Those of a letter that was posted in these sections. Whom one of them hasn't reached counts as not reached at all.
  [[nodiscard]] std::optional<Recipients> GetRecipientsOfAll(const std::vector<std::uint32_t>& sections,
                                                             std::uint16_t recipient);

  // An item as a list shows it.
  struct Place {
    std::uint32_t message = 0;
    std::uint16_t recipient = 0;
    Tray tray = Tray::kAll;
    std::uint16_t seat = 0;
    std::uint32_t box = 0;
  };
  using MoveResult = MailBase::MoveResult;
  // Returns kMoved if the item is still at that place, and otherwise the reason why it isn't.
  [[nodiscard]] MoveResult CheckItemPlace(const Place& place);

  struct Target {
    Tray tray = Tray::kAll;
    std::uint32_t box = 0;
  };
  // If the item was in several boxes, `other_boxes` receives those that lost it. An outgoing message takes along its
  // undelivered copies for local recipients: into the out tray if it goes there, otherwise into the waste basket. What
  // leaves the out tray before anybody has received it leaves the household's mailing lists, too. Sent again, it would
  // be there twice.
  [[nodiscard]] MoveResult MoveItem(const Place& place, const Target& target,
                                    std::vector<std::uint32_t>* other_boxes = nullptr);
  // Moves the items in order, and stops at the first one that can't be moved.
  [[nodiscard]] MoveResult MoveItems(const std::vector<Place>& places, const Target& target,
                                     std::vector<std::uint32_t>* other_boxes = nullptr);

  // Whether messages of this owner are the user's, too. What found no mail box is for those who administrate the email
  // routeing, who can give it to somebody.
  bool SharesMailOf(std::uint16_t owner) const;
  bool ItemAccessAllows(std::uint16_t owner, std::uint8_t access, const std::vector<std::uint32_t>& tags);
  // Whom this user's new mail belongs to. Settings and unsent texts may still name a workgroup that the user has left,
  // or one that is gone; the mail is then the user's own.
  std::uint16_t UsableOwner(std::uint16_t owner) const;
  // The e-mail name in an address of the household if it belongs to others, and this user may not speak under it.
  std::string FindForeignName(std::string_view address) const;
  // Records that a receipt was sent or declined. `bits` are MessageItem's receipt flags.
  [[nodiscard]] bool SetItemMark(std::uint32_t message, std::uint16_t recipient, std::uint16_t bits);
  // Stores a changed text as a new message, which has the item's place, tags and recipients. Returns its number; the
  // old item is still there.
  [[nodiscard]] std::optional<std::uint32_t> RedeliverItem(std::uint32_t message, std::uint16_t recipient,
                                                           const std::vector<std::string>& header, ChunkList& body,
                                                           bool mark_read);
  // Looks for the copy that the writer window saved so that the message can be edited again.
  [[nodiscard]] Found FindStoredCopy(std::uint32_t message);

  // ---- Counts
  struct BoxCounts {
    MailBox box;  // without items when it is gone
    std::uint32_t out_tray_changes = 0, out_tray_additions = 0;
  };
  // Meant for a timer: it first checks cheaply whether the base has changed since `known_counter`, which starts at 0.
  // Without `refresh` it doesn't wait for other programs. Returns false after a failure; `counts` is empty if nothing
  // has changed.
  [[nodiscard]] bool PollBoxCounts(std::uint32_t box, bool refresh, std::uint32_t& known_counter,
                                   std::optional<BoxCounts>& counts);
  [[nodiscard]] std::optional<unsigned> CountOutTray(std::uint16_t seat);  // messages, not their recipients
  [[nodiscard]] std::optional<unsigned> CountWasteBasket(std::uint16_t seat);

  // ---- Tags
  enum class TagChange { kFailed, kChanged, kGone, kNameTaken };
  [[nodiscard]] TagChange UpdateTag(Tag tag);
  struct TagLine {
    std::string text;         // "Ann: invoices, travel; Traders: Spain"
    bool has_hidden = false;  // tags that the user may not use
  };
  TagLine FormatTags(const std::vector<std::uint32_t>& ids, bool is_article = false);

  // ---- Texts that the writer window keeps for its user, until they are dropped. Returns the text's number.
  [[nodiscard]] std::optional<std::uint32_t> StoreSeatText(std::uint32_t replaced, const ChunkList& text);
  [[nodiscard]] std::optional<std::uint32_t> NextSeatText(std::uint32_t after);  // 0 after the last
  [[nodiscard]] Found GetSeatText(std::uint32_t number, ChunkList& text);
  [[nodiscard]] bool DropSeatText(std::uint32_t number);

  // Shows its progress, and can be cancelled.
  [[nodiscard]] std::optional<MailBase::Emptied> EmptyWasteBasket(
      std::uint16_t seat, std::optional<std::set<std::uint32_t>> only = std::nullopt);

 private:
  Found LoadItem(std::uint32_t message, std::uint16_t recipient, MessageItem& item, std::string& bytes);
  void Fill(const ItemRecord& record, MessageItem& item);
  Found FindSeatText(std::uint32_t number);
  bool MoveWaitingCopies(const Place& place, Tray target);
  bool KeepAccess(std::uint32_t message, std::uint16_t recipient);
  bool LeaveLists(std::uint32_t message, std::uint16_t recipient);

  const Installation& installation_;
  const UserRights& user_;
  TagTable tags_;
  ItemTexts texts_;
};

}  // namespace items
