// The index of a household's mail: mail boxes, tags, rules, and one item for each copy of a message. The texts lie in
// its spool.
//
//   5, 6    subjects, by text and by id           13, 27  in trays, by arrival and by date sent
//   7, 8    senders, by text and by id            14, 28  pending trays
//   9, 10   tags, by name and by id               15, 16  all items outside the waste baskets
//   11      tags, by the start of their names     17, 29  items under a tag
//   12      items, by message and recipient       18      out tray
//   20-22   mail boxes, by name, id, owner        19, 30  waste baskets
//   23      rules, by what they belong to         25, 31  items on a mailing list
//   24      messages by the message records that they name: their Message-ID field, and the set of a fragment
//   26      texts that the writer window keeps
//
// Each operation is atomic. Ids are stable, but record numbers are valid only while a lock is held. A lookup returns
// nothing (or kFailed) after a failure, and 0 (or kNone) if there is no such entry.
#pragma once

#include <functional>
#include <map>
#include <set>

#include "store/mail/mail_box.h"
#include "store/mail/tag.h"
#include "store/mail/tray_key.h"
#include "store/records/base_file.h"
#include "store/records/fragment_copy.h"
#include "store/records/record_cipher.h"
#include "store/records/refreshed.h"
#include "store/records/rule_page.h"

namespace store {

namespace mail_index {
constexpr unsigned kSenderIds = 8, kTagNames = 9, kTagIds = 10, kTagOrder = 11, kItems = 12, kBoxNames = 20,
                   kBoxIds = 21, kBoxOwners = 22, kRules = 23, kRelations = 24, kKeptTexts = 26;
constexpr std::size_t kLastBox = 36, kLastTag = 40;  // counters in the header
}  // namespace mail_index

class MailBase : public BaseFile {
 public:
  explicit MailBase(const RecordCipher& cipher, RecordEngine& engine = SharedEngine())
      : BaseFile(engine), cipher_(cipher) {}

  [[nodiscard]] bool Create(std::string_view path, std::uint16_t flags, PairedSpool& spool);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, PairedSpool& spool, bool* not_found = nullptr);

  // The last numbers that were given out. A base that replaces a damaged one gives out only higher ones, since users'
  // files may still name what is gone.
  struct LastNumbers {
    std::uint32_t message = 0, box = 0, tag = 0;
  };
  [[nodiscard]] std::optional<LastNumbers> GetLastNumbers();
  [[nodiscard]] bool SkipNumbers(const LastNumbers& last);

  // ---- Subjects and senders
  [[nodiscard]] std::optional<std::uint32_t> InternSubject(std::string_view subject, int uses = 1);
  [[nodiscard]] bool GetSubject(std::uint32_t id, std::string& subject);
  [[nodiscard]] bool ReleaseSubject(std::uint32_t id);
  [[nodiscard]] std::optional<std::uint32_t> InternSender(const TextPair& name_and_address, int uses = 1);
  [[nodiscard]] bool ReadNamePair(std::uint32_t id, TextPair& name_and_address);
  [[nodiscard]] bool ReleaseSender(std::uint32_t id);

  // ---- Mail boxes. Names are cut to 255 characters, and compared without regard to case.
  [[nodiscard]] Found FindBox(std::uint32_t id, MailBox& box);
  [[nodiscard]] std::optional<std::uint32_t> FindBoxByName(std::uint16_t owner, std::string_view name);
  [[nodiscard]] std::optional<std::vector<MailBox>> GetSeatBoxes(std::uint16_t owner);
  [[nodiscard]] Found FindDefaultBox(std::uint16_t owner, MailBox& box);
  struct MadeEntry {
    std::uint32_t id = 0;
    bool created = false;  // it was not there before
  };
  [[nodiscard]] std::optional<MadeEntry> CreateBox(std::string_view name, std::uint16_t owner);
  // Adds a box from a salvaged base under its old id. Its counts start at 0.
  [[nodiscard]] bool RestoreBox(const MailBox& box);
  [[nodiscard]] bool UpdateBox(std::uint32_t id, const BoxSettings& settings);
  [[nodiscard]] bool RenameBox(std::uint32_t id, std::string_view name);
  // Deletes a box and its rules. The box must be empty. Its owner still gets what waits to be delivered into it.
  [[nodiscard]] bool DeleteBox(std::uint32_t id);
  enum class BoxRemoval { kFailed, kDeleted, kNotEmpty };
  // Deletes all boxes of a seat, or none of them if one isn't empty.
  [[nodiscard]] BoxRemoval DeleteSeatBoxes(std::uint16_t seat);
  // Makes sure that each seat has one default box. Returns the ids of the new boxes by seat, with 0 where none was
  // needed.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> EnsureSeatBoxes(std::uint16_t seat_count);

  // What an item gets when it is filed into a box: its owner, its access, the box's tags and the tags of the message
  // that it replies to.
  struct Delivery {
    std::vector<std::uint32_t> tags;
    std::uint16_t owner = 0;
    std::uint8_t access = 0;
  };
  // The box may name a workgroup that its user has left. Whoever knows the workgroups sets the rule.
  using OwnerRule = std::function<std::uint16_t(const MailBox&)>;
  void SetOwnerRule(OwnerRule rule) { owner_rule_ = std::move(rule); }
  std::uint16_t OwnerOfMailIn(const MailBox& box) const { return owner_rule_ ? owner_rule_(box) : box.item_owner(); }
  [[nodiscard]] std::optional<Delivery> PrepareDelivery(std::uint8_t access, std::uint16_t seat,
                                                        std::string_view in_reply_to, std::uint32_t box);

  // ---- Tags
  [[nodiscard]] Found FindTagById(std::uint32_t id, Tag& tag);
  [[nodiscard]] std::optional<std::uint32_t> FindTagByName(std::string_view name, std::uint16_t owner);
  [[nodiscard]] bool VisitTags(const std::function<bool(const Tag&)>& visit);  // in alphabetical order
  [[nodiscard]] std::optional<MadeEntry> WriteNamedEntry(std::string_view name, std::uint16_t owner,
                                                         const std::vector<std::uint16_t>& access);
  // Stores the tag under its old id.
  [[nodiscard]] bool ReplaceTag(const Tag& tag);
  [[nodiscard]] bool DeleteTag(std::uint32_t id);
  [[nodiscard]] Found FindItemWithTag(std::uint32_t id);
  // Finds or creates the news tags with these names, and adds their ids to `ids` without duplicates.
  [[nodiscard]] bool AddNewsTags(const std::vector<std::string>& names, std::vector<std::uint32_t>& ids);

  // ---- Rules
  // Replaces all rules of a box, the routeing rules or the mailing lists.
  [[nodiscard]] bool ReplaceRules(std::uint32_t owner, std::uint16_t seat, const std::vector<RuleText>& rules);
  // Replaces the rules that refuse mail by its envelope, or by its contents.
  [[nodiscard]] bool ReplaceRulePages(bool envelope_rules, const std::vector<RuleText>& rules);
  [[nodiscard]] bool LoadRules(RuleSink& rules);
  // Reloads the rules if any program has changed boxes, tags or rules since they were loaded.
  [[nodiscard]] Refreshed RefreshRules(RuleSink& rules);

  // ---- Relations between messages
  [[nodiscard]] bool AddRelationKey(std::uint32_t related, std::uint32_t message);

  // ---- Items
  [[nodiscard]] Found FindItem(std::uint32_t message, std::uint16_t recipient, StoredRecord& item);
  // Visits the items of all recipients of a message in order, until `visit` returns false.
  [[nodiscard]] bool VisitItems(std::uint32_t message, const std::function<bool(StoredRecord&)>& visit);
  // Visits all items until `visit` returns false, which counts as a failure.
  [[nodiscard]] bool VisitAllItems(const std::function<bool(const ItemRecord&)>& visit);
  [[nodiscard]] bool AddItem(std::string item);
  [[nodiscard]] bool SaveItem(StoredRecord& item);
  // The outcome of deleting an item from its waste basket.
  enum class DeleteResult {
    kFailed,
    kDeleted,
    kMirrored,  // It is kept, since it or what it was made from would be fetched again from the server.
    kGone,
  };
  [[nodiscard]] DeleteResult DeleteItem(std::uint32_t message, std::uint16_t recipient, bool force);

  enum class MoveResult {
    kFailed = -1,
    kMoved = 0,
    kGone = 1,
    kElsewhere = 2,  // another program has moved it
    kNotFiled = 3,
    kOutgoing = 4,  // can't go to a mail box
    kHeld = 5,      // being sent
    kNotAllowed = 6,
  };
  struct Move {
    ItemState from, to;
    std::uint16_t seat = 0;  // whose it is afterwards
    std::uint32_t old_box = 0, new_box = 0;
  };
  [[nodiscard]] MoveResult MoveItem(std::uint32_t message, std::uint16_t recipient, const Move& move);

  struct FlagChange {
    std::uint16_t flags = 0;                 // the new flags; 0 if there is no such item
    std::vector<std::uint32_t> other_boxes;  // that lost the item, or have it again
  };
  // Setting a flag on an item that is in several boxes claims it for `box`; clearing its flags releases the claim.
  [[nodiscard]] std::optional<FlagChange> SetItemFlags(std::uint16_t new_bits, std::uint16_t mask,
                                                       std::uint32_t message, std::uint16_t recipient,
                                                       std::uint16_t seat, std::uint32_t box);
  // The users who have these boxes.
  [[nodiscard]] std::optional<std::vector<std::uint16_t>> OwnersOf(const std::vector<std::uint32_t>& boxes);
  // The users who have the item: several until one of them claims it.
  [[nodiscard]] std::optional<std::vector<std::uint16_t>> GetHolders(const ItemRecord& item);
  // For a user who deletes an item that others have as well: it leaves that user's boxes only. Returns the number of
  // the user's own copy, which is in `box`; that of the item itself if nobody else has it, and 0 if that box doesn't
  // have it.
  [[nodiscard]] std::optional<std::uint16_t> SplitItem(std::uint32_t message, std::uint16_t recipient,
                                                       std::uint16_t seat, std::uint32_t box);
  // Keeps an item that is in several boxes in one of them. Returns kNone if that box doesn't have it.
  [[nodiscard]] Found ClaimItem(std::uint32_t message, std::uint16_t recipient, std::uint16_t seat, std::uint32_t box,
                                std::vector<std::uint32_t>& other_boxes);

  [[nodiscard]] Found ReplaceItemTags(std::uint32_t message, std::uint16_t recipient,
                                      const std::vector<std::uint32_t>& tags);
  [[nodiscard]] bool CollectItemTags(std::uint16_t seat, std::uint32_t message, std::uint16_t recipient,
                                     std::vector<std::uint32_t>& tags);
  [[nodiscard]] Found SetItemDelivery(std::uint32_t message, std::uint16_t recipient, std::uint16_t owner,
                                      std::uint8_t access);
  [[nodiscard]] std::optional<std::uint8_t> GetItemOption(std::uint32_t message);

  // ---- Out tray
  // The counters change whenever messages leave or enter the out tray.
  struct OutTrayCounters {
    std::uint32_t changes = 0, additions = 0;
  };
  [[nodiscard]] std::optional<OutTrayCounters> GetOutTrayCounters();
  static constexpr std::uint32_t kFirstWait = 60;  // seconds in which a writer can take a message back
  static bool NeedsSending(const ItemRecord& item);
  static bool HasNullSender(const ItemRecord& item);
  static void NoteSendAttempt(ItemRecord& item);
  // Seconds until the next attempt; 0 when it is due.
  static std::uint32_t SecondsUntilDue(const ItemRecord& item, std::uint32_t first_wait);
  // Joins the fragments of a set when they are complete. Should that fail, they stay as they are.
  using Reassemble = std::function<void(std::uint32_t set)>;
  // Finishes what was sent and delivers what waits for it. Returns after how many seconds to look again, or 0.
  [[nodiscard]] std::optional<std::uint32_t> ProcessOutTray(bool force, const Reassemble& reassemble,
                                                            std::uint32_t first_wait = kFirstWait);
  // Returns the out tray's items for all seats.
  [[nodiscard]] std::optional<std::vector<StoredRecord>> ReadOutTray();
  // Used by the sending program. It changes the item's envelope and sets or clears its kHeld flag; once all recipients
  // are finished, the item leaves the out tray. Returns kNone if the item isn't in the out tray.
  enum class Hold { kHold, kRelease };
  [[nodiscard]] Found UpdateOutgoing(std::uint32_t message, std::uint16_t recipient, Hold hold,
                                     const std::function<void(Envelope&)>& change = {});
  // Called when a waste basket has got something that no window put there.
  void SetWasteNotice(std::function<void()> notice) { waste_notice_ = std::move(notice); }

  // ---- Messages that are also in a mailbox on a server. Their ids end with its name: "<17.ann@mail.example.com>".
  struct ServerCopy {
    bool is_wanted = false;     // it is outside the waste baskets, or the message is that has its text now
    bool is_mirrored = false;   // and as far as is known, it is still on the server
    bool is_requested = false;  // its reader wants the whole text
  };
  [[nodiscard]] std::optional<ServerCopy> CheckServerCopy(std::uint32_t message);
  // Notes that the user goes on with `whole` in place of this copy, which is about to be deleted. As long as that one
  // is wanted, so is what the server has.
  [[nodiscard]] bool ReplaceCopy(std::uint32_t message, std::uint16_t recipient, std::uint32_t whole);
  [[nodiscard]] bool SetMirrored(const std::vector<std::uint32_t>& messages, bool on);
  // Those of the mailbox that may still be there, in their order of arrival, with their ids.
  [[nodiscard]] std::optional<std::map<std::uint32_t, std::string>> FindServerCopies(std::string_view mailbox);
  // Notes which of the mailbox's messages are still there: the others are neither mirrored nor leaving it.
  [[nodiscard]] bool UpdateMailboxIds(std::string_view mailbox, const std::vector<std::string>& message_ids);

  // ---- A user's mail, for another mail program that collects it

  struct UserMessage {
    std::uint32_t message = 0;
    std::uint16_t recipient = 0;
    std::uint32_t box = 0;
    bool is_read = false;
  };
  // What lies in the in trays of the user's mail boxes, each item once, in the order of filing.
  [[nodiscard]] std::optional<std::vector<UserMessage>> WalkUserMessages(std::uint16_t seat);
  // Deletes the copy. A mirrored one stays in the waste basket until the server drops it, and one that has been moved
  // meanwhile is left alone.
  // What others have as well stays with them.
  [[nodiscard]] bool RemoveUserCopy(const UserMessage& copy, std::uint16_t seat);

  // ---- Waste baskets. What is to go from its server stays until it has gone. It waits in nobody's basket if another
  // message has its text, since that may take years.
  struct EmptyOptions {
    std::optional<std::set<std::uint32_t>> only;     // these messages, also when they are mirrored
    std::function<bool(unsigned deleted)> progress;  // true cancels
  };
  struct Emptied {
    unsigned deleted = 0;
    bool cancelled = false;
    std::map<std::string, std::vector<std::uint32_t>> mirrored;  // messages kept, by the domain of their Message-ID
  };
  [[nodiscard]] std::optional<Emptied> EmptyWasteBasket(std::uint16_t seat, const EmptyOptions& options);

  // ---- Fragments
  [[nodiscard]] std::optional<FragmentCopy> FindFragmentCopy(std::uint32_t message, bool incoming);
  // Returns the messages of this one's fragment set, ordered by fragment number. Of several with the same number, that
  // which was sent closest to this one comes first. What was written here is never taken from another posting.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> GetFragments(std::uint32_t message, bool incoming);
  struct FragmentSet {
    std::vector<FragmentCopy> copies;
    bool is_counted_by_subject = false;  // It may hold fragments of several messages.
  };
  // Returns what was received of the set.
  [[nodiscard]] std::optional<FragmentSet> CollectFragmentSet(std::uint32_t set);
  // Moves all copies that were received of these fragments to the waste baskets, since `whole` has their text. What is
  // kept on a server stays in nobody's basket until it has gone there.
  [[nodiscard]] bool DiscardFragments(const std::vector<std::uint32_t>& messages, std::uint32_t whole);

  // Returns one line for each inconsistency in the file.
  std::vector<std::string> Check();

 protected:
  void DeclareIndexes() override;
  std::uint16_t FileVersion() const override { return 20; }
  std::size_t ChangeSerialOffset() const override { return 60; }
  void EncodeText(std::span<char> text) const override { cipher_.Encipher(text); }
  void DecodeText(std::span<char> text) const override { cipher_.Decipher(text); }
  bool OnTextsReleased(std::uint32_t message) override;

 private:
  // The id of a box or tag with this owner and name.
  template <typename Record>
  std::optional<std::uint32_t> FindOwned(unsigned names, std::uint16_t owner, std::string_view name) {
    name = name.substr(0, kLongestText);
    StoredRecord record;
    Found found = FindRecord({names, NameHash(name)}, record, [&](const StoredRecord& other) {
      Record known(other.bytes);
      return known.owner() == owner && SameName(known.name(), name);
    });
    if (found == Found::kFailed) return std::nullopt;
    return found == Found::kFound ? Record(record.bytes).id().value() : 0;
  }

  std::optional<std::uint32_t> AddBox(std::string_view name, std::uint16_t owner, bool is_default);
  bool ChangeBoxCounts(std::uint32_t id, const std::function<void(MailBoxRecord&)>& adjust);
  bool AdjustBoxCounts(std::uint32_t id, bool read, int items, int pending);
  bool RedirectWaitingMail(const MailBox& deleted);
  bool AddTagRecord(const Tag& tag);

  bool AddRulePages(std::uint32_t owner, unsigned owner_step, std::uint16_t seat, const std::vector<RulePage>& pages);
  bool DeleteRules(std::uint32_t first_owner, std::uint32_t last_owner);

  std::optional<std::uint32_t> FindRelated(std::uint32_t record);
  bool CollectDeliveryTags(std::uint16_t seat, std::uint32_t related, std::uint32_t box,
                           std::vector<std::uint32_t>& tags);
  bool GetDeliveryOptions(std::uint8_t access, std::uint32_t related, std::uint32_t box, Delivery& delivery);

  std::optional<std::vector<TrayKey>> ListTray(Tray tray, std::uint32_t owner);
  bool SetListKeys(bool add, Tray tray, std::uint32_t owner, const ItemRecord& item);
  bool SetTagKeys(bool add, const ItemRecord& item);
  bool SetAllListKeys(bool add, const ItemRecord& item);
  bool SetBoxKeys(bool add, Tray tray, std::uint32_t box, const ItemRecord& item, bool read);
  bool SetAllBoxKeys(bool add, Tray tray, const ItemRecord& item);
  bool SetTrayKeys(bool add, const ItemRecord& item);
  bool SetOutTrayKey(bool add, const ItemRecord& item);
  bool AdjustCounts(bool send_later, int step);

  bool ReplaceTags(StoredRecord& item, std::vector<std::uint32_t> tags);
  MoveResult MoveRecord(StoredRecord& item, const Move& move);
  Found ClaimRecord(std::uint16_t seat, std::uint32_t box, bool was_read, StoredRecord& item,
                    std::vector<std::uint32_t>& other_boxes);
  Found ReleaseClaim(std::uint32_t box, StoredRecord& item, std::vector<std::uint32_t>& other_boxes);
  bool TakeOffBoxes(StoredRecord& item, std::uint16_t seat);
  bool MakeOwnItem(StoredRecord& item, std::uint16_t seat, std::uint32_t box);
  bool AddReferencesOf(const ItemRecord& item);
  bool ReleaseReferencesOf(const ItemRecord& item);
  Found LeaveToNobody(const TrayKey& wasted);

  // Copies, as message and recipient, by the message that has their text now.
  using Replaced = std::multimap<std::uint32_t, std::pair<std::uint32_t, std::uint16_t>>;
  std::optional<Replaced> ListReplaced();
  // Before a copy is deleted that was itself replaced, those that name its message get to name the next one. Returns
  // kFound if the copy must stay, since other copies of its message may have been replaced by something else.
  // `replaced` is filled when it is first needed, and good for one transaction.
  Found PassOnText(const ItemRecord& leaving, std::optional<Replaced>& replaced);
  DeleteResult DeleteItem(std::uint32_t message, std::uint16_t recipient, bool force,
                          std::optional<Replaced>& replaced);
  Found FindOnServer(const ItemRecord& item);
  bool DeleteWaitingCopy(std::uint32_t message, std::optional<Replaced>& replaced);

  // `wasted` becomes the seat in whose waste basket the item ended.
  bool UpdateOutTrayItem(StoredRecord& item, std::optional<std::uint16_t>& wasted);
  bool FinishOutTrayItem(StoredRecord& item, std::optional<std::uint16_t>& wasted);
  bool DeliverOutTrayItem(StoredRecord& item);
  bool DeleteStoredCopy(std::uint32_t message);

  std::optional<std::vector<FragmentCopy>> GetSet(std::uint32_t set, std::uint32_t message, bool incoming);

  const RecordCipher& cipher_;
  std::optional<std::uint32_t> seen_rules_;
  std::function<void()> waste_notice_;
  OwnerRule owner_rule_;
  std::uint32_t released_id_ = 0, released_set_ = 0;  // named by the item that was deleted last
};

}  // namespace store
