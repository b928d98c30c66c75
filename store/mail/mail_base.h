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
// Each operation is stored whole or not at all. Ids stay; record numbers don't, so nothing keeps them from one lock to
// the next. Answers that may be absent: none at all after a failure, 0 or kNone when nothing is there.
#pragma once

#include <functional>
#include <map>
#include <set>

#include "store/mail/mail_box.h"
#include "store/mail/tag.h"
#include "store/mail/tray_key.h"
#include "store/records/base_file.h"
#include "store/records/record_cipher.h"
#include "store/records/rule_page.h"

namespace store {

namespace mail_index {
constexpr unsigned kTagNames = 9, kTagIds = 10, kTagOrder = 11, kItems = 12, kBoxNames = 20, kBoxIds = 21,
                   kBoxOwners = 22, kRules = 23, kRelations = 24, kKeptTexts = 26;
}

class MailBase : public BaseFile {
 public:
  explicit MailBase(const RecordCipher& cipher, RecordEngine& engine = SharedEngine())
      : BaseFile(engine), cipher_(cipher) {}

  [[nodiscard]] bool Create(std::string_view path, std::uint16_t flags, PairedSpool& spool);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, PairedSpool& spool, bool* not_found = nullptr);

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
  struct MadeEntry {
    std::uint32_t id = 0;
    bool created = false;  // it was not there before
  };
  [[nodiscard]] std::optional<MadeEntry> CreateBox(std::string_view name, std::uint16_t owner);
  // One of another base, under its old id. Its counts begin at 0.
  [[nodiscard]] bool RestoreBox(const MailBox& box);
  [[nodiscard]] bool UpdateBox(std::uint32_t id, const BoxSettings& settings);
  [[nodiscard]] bool RenameBox(std::uint32_t id, std::string_view name);
  // Only an empty one, with its rules.
  [[nodiscard]] bool DeleteBox(std::uint32_t id);
  // All boxes of a seat, or none when one isn't empty: then the answer is false.
  [[nodiscard]] std::optional<bool> DeleteSeatBoxes(std::uint16_t seat);
  // Sees to it that each seat has one default box. Answers the ids of the boxes made, by seat; 0 where none was.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> EnsureSeatBoxes(std::uint16_t seat_count);

  // What an item gets when it is filed into a box: the tags of the message that it answers and those of the box; and
  // whose it is, and who may see it.
  struct Delivery {
    std::vector<std::uint32_t> tags;
    std::uint16_t owner = 0;
    std::uint8_t access = 0;
  };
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
  [[nodiscard]] std::optional<bool> IsTagInUse(std::uint32_t id);
  // Tags of the newsgroups' owner; their ids are added once.
  [[nodiscard]] bool AddNewsTags(const std::vector<std::string>& names, std::vector<std::uint32_t>& ids);

  // ---- Rules
  // Replaces all rules of a box, the routeing rules or the mailing lists.
  [[nodiscard]] bool ReplaceRules(std::uint32_t owner, std::uint16_t seat, const std::vector<RuleText>& rules);
  // Replaces the rules that refuse mail by its envelope, or by its contents.
  [[nodiscard]] bool ReplaceRulePages(bool envelope_rules, const std::vector<RuleText>& rules);
  [[nodiscard]] bool LoadRules(RuleSink& rules);
  // Loads them again when boxes, tags or rules have changed in any program since. Answers whether it did.
  [[nodiscard]] std::optional<bool> RefreshRules(RuleSink& rules);

  // ---- Relations between messages
  [[nodiscard]] bool AddRelationKey(std::uint32_t related, std::uint32_t message);

  // ---- Items
  [[nodiscard]] Found FindItem(std::uint32_t message, std::uint16_t recipient, StoredRecord& item);
  // Of all recipients of a message, in their order, until `visit` answers false.
  [[nodiscard]] bool VisitItems(std::uint32_t message, const std::function<bool(StoredRecord&)>& visit);
  [[nodiscard]] bool AddItem(std::string item);
  [[nodiscard]] bool SaveItem(StoredRecord& item);
  // From its waste basket.
  enum class DeleteResult {
    kFailed,
    kDeleted,
    kMirrored,  // kept, since the server decides about it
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
    std::uint16_t flags = 0;                 // after it; 0 without an item
    std::vector<std::uint32_t> other_boxes;  // that lost the item, or have it again
  };
  // To set a flag of an item that is in several boxes claims it for the given one; to clear its flags gives it back.
  [[nodiscard]] std::optional<FlagChange> SetItemFlags(std::uint16_t new_bits, std::uint16_t mask,
                                                       std::uint32_t message, std::uint16_t recipient,
                                                       std::uint16_t seat, std::uint32_t box);
  // Keeps an item that is in several boxes in one of them. kNone when that box doesn't have it.
  [[nodiscard]] Found ClaimItem(std::uint32_t message, std::uint16_t recipient, std::uint16_t seat, std::uint32_t box,
                                std::vector<std::uint32_t>& other_boxes);

  [[nodiscard]] Found ReplaceItemTags(std::uint32_t message, std::uint16_t recipient,
                                      const std::vector<std::uint32_t>& tags);
  [[nodiscard]] bool CollectItemTags(std::uint16_t seat, std::uint32_t message, std::uint16_t recipient,
                                     std::vector<std::uint32_t>& tags);
  [[nodiscard]] Found SetItemDelivery(std::uint32_t message, std::uint16_t recipient, std::uint16_t owner,
                                      std::uint8_t access);
  [[nodiscard]] std::optional<std::uint8_t> GetItemOption(std::uint32_t message);
  [[nodiscard]] std::optional<bool> IsMailListInUse(std::uint32_t list);

  // ---- Out tray
  // They move whenever messages leave it, or come into it.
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
  // Finishes what was sent and delivers what waits for it. Answers after how many seconds to look again, or 0.
  [[nodiscard]] std::optional<std::uint32_t> ProcessOutTray(bool force, const Reassemble& reassemble,
                                                            std::uint32_t first_wait = kFirstWait);
  // All its items, of all seats.
  [[nodiscard]] std::optional<std::vector<StoredRecord>> ReadOutTray();
  // For who sends an item: changes its envelope, and sets or clears its kHeld flag. Once all its recipients are
  // finished it leaves the out tray. kNone when it isn't there.
  enum class Hold { kHold, kRelease };
  [[nodiscard]] Found UpdateOutgoing(std::uint32_t message, std::uint16_t recipient, Hold hold,
                                     const std::function<void(Envelope&)>& change = {});
  // Called when a waste basket has got something that no window put there.
  void SetWasteNotice(std::function<void()> notice) { waste_notice_ = std::move(notice); }

  // ---- Messages that are also in a mailbox on a server. Their ids end with its name: "<17.ann@mail.example.com>".
  struct ServerCopy {
    bool is_kept = false;       // its copy there stays: a copy outside the waste baskets mirrors it
    bool is_requested = false;  // its reader wants the whole text
  };
  [[nodiscard]] std::optional<ServerCopy> CheckServerCopy(std::uint32_t message);
  // Notes which of the mailbox's messages are still there: the others are no longer mirrored.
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
  // Deletes it; a mirrored one waits in the waste basket for its server. One that has been moved meanwhile stays.
  [[nodiscard]] bool RemoveUserCopy(const UserMessage& copy, std::uint16_t seat);

  // ---- Waste baskets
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
  struct FragmentCopy {
    std::uint32_t message = 0;
    std::uint16_t recipient = 0;  // 0 when the message has no such copy
    std::uint16_t number = 0;
    bool is_last = false;
    std::uint32_t set = 0;
    std::uint32_t sender = 0;
    TimeValue arrival;
  };
  [[nodiscard]] std::optional<FragmentCopy> FindFragmentCopy(std::uint32_t message, bool incoming);
  // All messages of the set that this one belongs to, by their places.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> GetFragments(std::uint32_t message, bool incoming);
  struct FragmentSet {
    std::vector<std::uint32_t> messages;     // by their places; none unless the set is complete
    bool has_introduction = false;           // the first one is number 0
    std::uint16_t earliest = 0, latest = 0;  // numbers of the fragments that arrived first and last
  };
  [[nodiscard]] std::optional<FragmentSet> CollectFragmentSet(std::uint32_t set, bool incoming, bool replace_duplicates,
                                                              bool with_introduction);
  // Moves all copies that were received to the waste baskets.
  [[nodiscard]] bool DiscardMessages(const std::vector<std::uint32_t>& messages);

  // What doesn't fit together, one line each; nothing in a sound file.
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
  bool AddTagRecord(const Tag& tag);

  bool AddRulePages(std::uint32_t owner, unsigned owner_step, std::uint16_t seat, const std::vector<RulePage>& pages);
  bool DeleteRules(std::uint32_t first_owner, std::uint32_t last_owner);

  std::optional<std::uint32_t> FindRelated(std::uint32_t record);
  bool CollectDeliveryTags(std::uint16_t seat, std::uint32_t related, std::uint32_t box,
                           std::vector<std::uint32_t>& tags);
  bool GetDeliveryOptions(std::uint8_t access, std::uint32_t related, std::uint32_t box, Delivery& delivery);

  std::optional<std::vector<TrayKey>> ListTray(Tray tray, std::uint32_t owner);
  std::optional<bool> IsListed(Tray tray, std::uint32_t owner);
  bool SetListKeys(bool add, Tray tray, std::uint32_t owner, const ItemRecord& item);
  bool SetTagKeys(bool add, const ItemRecord& item);
  bool SetAllListKeys(bool add, const ItemRecord& item);
  bool SetBoxKeys(bool add, Tray tray, std::uint32_t box, const ItemRecord& item, bool read);
  bool SetAllBoxKeys(bool add, Tray tray, const ItemRecord& item);
  bool SetOutTrayKey(bool add, const ItemRecord& item);
  bool AdjustCounts(bool send_later, int step);

  bool ReplaceTags(StoredRecord& item, std::vector<std::uint32_t> tags);
  MoveResult MoveRecord(StoredRecord& item, const Move& move);
  Found ClaimRecord(std::uint16_t seat, std::uint32_t box, bool was_read, StoredRecord& item,
                    std::vector<std::uint32_t>& other_boxes);
  Found ReleaseClaim(std::uint32_t box, StoredRecord& item, std::vector<std::uint32_t>& other_boxes);

  // `wasted` becomes the seat in whose waste basket the item ended.
  bool UpdateOutTrayItem(StoredRecord& item, std::optional<std::uint16_t>& wasted);
  bool FinishOutTrayItem(StoredRecord& item, std::optional<std::uint16_t>& wasted);
  bool DeliverOutTrayItem(StoredRecord& item);
  bool DeleteStoredCopy(std::uint32_t message);

  std::optional<std::vector<FragmentCopy>> GetSet(std::uint32_t set, bool incoming);
  std::optional<bool> IsCountedBySubject(std::uint32_t set);

  const RecordCipher& cipher_;
  std::optional<std::uint32_t> seen_rules_;
  std::function<void()> waste_notice_;
  std::uint32_t released_id_ = 0, released_set_ = 0;  // named by the item that was deleted last
};

}  // namespace store
