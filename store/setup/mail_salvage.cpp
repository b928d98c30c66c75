#include "store/setup/mail_salvage.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/base/format.h"
#include "core/file/path_names.h"
#include "core/records/file_transaction.h"
#include "message/body/chunk_reader.h"
#include "platform/base/resources.h"
#include "store/mail/strings.h"
#include "store/records/packed_key.h"
#include "store/setup/finish_rebuilds.h"
#include "store/setup/kit_cipher.h"
#include "store/setup/old_mail.h"
#include "store/setup/spool_salvage.h"
#include "store/setup/strings.h"
#include "store/spool/item_copy.h"
#include "store/spool/mail_block.h"
#include "store/spool/mail_spool.h"

namespace store {

namespace {

using Ids = std::vector<std::uint32_t>;
using Copies = std::vector<std::string>;  // items, one for each copy of a message

// As they were when the message was stored. Of those that waited for delivery it is known which were taken back.
Copies CopiesOf(std::string& header) {
  const std::string common(MailBlock(header).common_item());
  Copies copies;
  for (const std::span<char> copy : CopiesIn(header))
    copies.push_back(common + std::string(copy.begin() + ItemRecord::kHeadLength, copy.end()));
  return copies;
}

// What the stored copies say of mail boxes and numbers, for want of the old index.
class Traces {
 public:
  explicit Traces(const MailBase::LastNumbers& known) : last_(known) {}

  void Add(Copies& copies) {
    for (std::string& copy : copies) {
      const ItemRecord item(copy);
      for (std::uint32_t number :
           {item.message().value(), item.id_reference().value(), item.reply_reference().value(), item.set().value()})
        last_.message = std::max(last_.message, number);
      const Ids tags = item.tags(), boxes = item.boxes();
      for (std::uint32_t tag : tags) last_.tag = std::max(last_.tag, tag);
      for (std::uint32_t box : boxes) last_.box = std::max(last_.box, box);
      last_.box = std::max(last_.box, item.box().value());
      if (item.Is(ItemRecord::kOutgoing) || item.state() == ItemState::kWasteBasket) continue;
      if (item.box()) {
        owners_.emplace(item.box(), item.seat());
      } else if (!boxes.empty()) {
        if (item.seat() && !item.Is(ItemRecord::kSeatFromClaim))
          for (std::uint32_t box : boxes) owners_.emplace(box, item.seat());
        else
          shared_.insert(boxes);
      }
    }
  }

  // A box that only shared messages name could be anybody's, so it is left out. Where a message would then be in no
  // box, the first user gets it.
  std::map<std::uint32_t, std::uint16_t> Owners() const {
    std::map<std::uint32_t, std::uint16_t> owners = owners_;
    std::erase_if(owners, [](const auto& box) { return box.second == 0 || box.second > kLastUser; });
    for (const Ids& boxes : shared_)
      if (std::ranges::none_of(boxes, [&](std::uint32_t box) { return owners.contains(box); }))
        owners.emplace(boxes.front(), std::uint16_t{1});
    return owners;
  }

  // Users' files may name what was deleted since, so the new numbers begin far above the known ones.
  MailBase::LastNumbers LastNumbers() const {
    constexpr std::uint32_t kMessagesBetween = 1'000'000, kOthersBetween = 1000;
    return {last_.message + kMessagesBetween, last_.box + kOthersBetween, last_.tag + kOthersBetween};
  }

 private:
  std::map<std::uint32_t, std::uint16_t> owners_;
  std::set<Ids> shared_;
  MailBase::LastNumbers last_;
};

class MailSalvage : public SpoolSalvage<MailBase, MailSpool> {
 public:
  MailSalvage(const DataPaths& paths, RecordEngine& engine)
      : SpoolSalvage(paths, engine, {paths.mail, "MAILBASE", "MSPOOL", ScanMailSpool, FinishMailRebuild}),
        spool_(engine),
        texts_(cipher_, engine),
        old_(cipher_, engine),
        new_spool_(engine),
        new_base_(cipher_, engine) {}

  const SalvagedMail& result() const { return result_; }

 private:
  Files files() override { return {texts_, spool_, new_base_, new_spool_}; }
  void ReadOldBase() override {
    old_.Read(paths_.MailBase(), spool_);
    result_.has_old_base = old_.is_known();
    if (result_.has_old_base) result_.lost = CountMissingTexts(old_.base(), messages_);
  }
  bool Restore() override { return RestoreAll() && MayLeaveOutUnread(old_.base(), result_.messages, result_.lost); }
  void CloseOthers() override { old_.Close(); }

  // Nobody misses the new files after a crash, and what is appended needs no journal, so all is one transaction.
  bool RestoreAll() {
    FileTransaction transaction({&new_base_, &new_spool_});
    return transaction && RestoreSettings() &&
           std::ranges::all_of(messages_, [this](std::uint32_t message) { return RestoreMessage(message); }) &&
           new_base_.EnsureSeatBoxes(LastUser()) && transaction.Commit();
  }

  // ---- Mail boxes, tags and rules

  bool RestoreSettings() {
    Traces traces(old_.FindHighestNumbers());
    if (!old_.last_numbers() || !old_.knows_all_boxes()) {
      for (std::uint32_t message : messages_) {
        std::string header = spool_.ReadHeader(message).value_or("");
        Copies copies = CopiesOf(header);
        traces.Add(copies);
      }
    }
    if (!new_base_.SkipNumbers(old_.last_numbers().value_or(traces.LastNumbers()))) return false;
    for (const auto& [id, tag] : old_.tags())
      if (!new_base_.ReplaceTag(tag)) return false;
    for (const auto& [id, box] : old_.boxes())
      if (!RestoreBox(box)) return false;
    if (!old_.knows_all_boxes())
      for (const auto& [id, owner] : traces.Owners())
        if (!boxes_.contains(id) && !RestoreBox(NamelessBox(id, owner))) return false;
    for (const auto& [owner, rules] : old_.rules()) {
      const bool is_page = owner == RuleSink::kFirstEnvelopePage || owner == RuleSink::kFirstMailPage;
      if (is_page ? !new_base_.ReplaceRulePages(owner == RuleSink::kFirstEnvelopePage, rules.texts)
                  : !new_base_.ReplaceRules(owner, rules.seat, rules.texts))
        return false;
    }
    return true;
  }

  bool RestoreBox(MailBox box) {
    KeepKnown(box.settings.tags, old_.tags());
    owners_.insert(box.owner);
    return boxes_.emplace(box.id, box.owner).second && new_base_.RestoreBox(box);
  }

  // A user's first box gets the usual name, since LARKMOOR finds a box's window by its name.
  MailBox NamelessBox(std::uint32_t id, std::uint16_t owner) {
    MailBox box{.id = id, .owner = owner, .is_default = !owners_.contains(owner)};
    box.name = box.is_default ? LoadString(text::kDefaultBoxName) : FormatRes(text::kRecoveredBoxName, id);
    box.settings.item_owner = owner;
    return box;
  }

  // Each user needs a box, and has a folder.
  std::uint16_t LastUser() const {
    std::uint16_t last = 1;
    for (std::uint16_t user = 1; user <= kLastUser; ++user)
      if (owners_.contains(user) || IsDirectory(paths_.UserFolder(user))) last = user;
    return last;
  }

  template <typename Known>
  static void KeepKnown(Ids& ids, const Known& known) {
    std::erase_if(ids, [&](std::uint32_t id) { return !known.contains(id); });
  }

  // ---- Messages

  struct OldText {
    std::string header;  // of its blocks
    PackedText packed;
    ChunkList lines;
  };
  // Nothing if it is damaged.
  std::optional<OldText> ReadText(std::uint32_t message, bool stored_copy) {
    OldText text;
    std::vector<PackedText> packed;
    if (spool_.ReadPacked(message, stored_copy, text.header, packed) != Found::kFound || packed.size() != 1 ||
        !SpoolFile::Expand(packed.front(), text.lines))
      return std::nullopt;
    text.packed = std::move(packed.front());
    return text;
  }

  // False only when the new files can't be written.
  bool RestoreMessage(std::uint32_t message) {
    std::optional<OldText> text = ReadText(message, false);
    Copies copies = text ? CopiesOf(text->header) : Copies();
    const bool is_kept_text = !copies.empty() && ItemRecord(copies.front()).recipient() == 0;
    std::vector<std::string> lines;
    if (copies.empty() || (!is_kept_text && !ChunkReader(text->lines).ReadHeaderLines(lines, true))) {
      ++result_.lost;
      return true;
    }
    ++result_.messages;
    if (is_kept_text) return RestoreKeptText(copies.front(), text->packed);

    MessageHeader header;
    header.ParseHeaders(lines);
    BringUpToDate(copies);
    const ItemRecord common(copies.front());
    header.flags = common.second_flags();
    header.received_time = common.arrival();
    header.received_zone = ZoneHalfHoursToOffset(common.arrival_zone());
    header.resent.date = TimeValue();
    header.date = common.sent();
    header.date_zone = ZoneHalfHoursToOffset(common.sent_zone());

    MailFiling filing;
    filing.header = &header;
    filing.text.packed = &text->packed;
    filing.is_whole = common.Is(ItemRecord::kHasText);
    filing.signature_lines = common.signature_lines();
    filing.counted_by_subject = common.set() ? MailFiling::Counting::kAlways : MailFiling::Counting::kNever;
    filing.old_numbers = {common.message(), common.id_reference(), common.reply_reference(), common.set()};
    const bool has_draft = spool_.FindStoredCopy(message) == Found::kFound;
    const std::optional<OldText> draft = has_draft ? ReadText(message, true) : std::nullopt;
    if (draft) filing.text.stored_copy = &draft->lines;
    for (std::string& copy : copies) AddCopy(copy, header, filing);
    return new_spool_.AddMessage(filing).has_value();
  }

  // A copy that the old base doesn't have any more was deleted, if the base has others of this message. Where it can't
  // be read, a copy comes back rather than being lost.
  void BringUpToDate(Copies& copies) {
    Copies current, lost, shared;
    const std::uint16_t sender = ItemRecord(copies.front()).seat();  // if it was written in this household
    for (std::string& copy : copies) {
      std::string item;
      const Found found = old_.FindItem(copy, item);
      if (found == Found::kFound) current.push_back(std::move(item));
      if (found == Found::kFailed) lost.push_back(copy);
      // What one user had for himself and has deleted since is nothing that others could miss.
      const bool was_open_to_all = ItemRecord(copy).Is(ItemRecord::kSeveralBoxes);
      if (found == Found::kFound || (found == Found::kNone && was_open_to_all)) shared.push_back(copy);
    }
    const Copies later = old_.FindLaterItems(copies.back());
    current.insert(current.end(), later.begin(), later.end());
    const std::optional<std::size_t> had = old_.CountItems(ItemRecord(copies.front()).message());
    if (had == current.size()) lost.clear();  // Only the index is damaged: these were deleted.
    const bool is_one_lost = !lost.empty() || !had || *had > current.size();
    const bool was_divided = !later.empty() || had.value_or(0) > current.size() + lost.size();

    if (current.empty()) lost = copies;
    if (was_divided) {
      // If it came back to all of its users together, one of them could take it from another who had his own.
      const auto divided =
          std::ranges::stable_partition(lost, [this](const std::string& copy) { return !IsShared(copy); });
      shared.insert(shared.end(), divided.begin(), divided.end());
      lost.erase(divided.begin(), divided.end());
    }
    for (const std::string& copy : lost) current.push_back(AsDelivered(copy, sender));
    std::ranges::sort(current, {}, NumberOf);
    if (is_one_lost) GiveOwnCopies(shared, NumberOf(copies.back()), current);
    copies = std::move(current);
  }

  static std::uint16_t NumberOf(const std::string& copy) { return ItemRecord(copy).recipient(); }
  // Whether it has been in several boxes, of which one is still known. What its sender has taken back never was there.
  bool IsShared(const std::string& copy) const {
    const ItemRecord item(copy);
    const bool is_withdrawn = item.Is(ItemRecord::kAwaitsDelivery) && item.state() == ItemState::kWasteBasket;
    return !is_withdrawn &&
           std::ranges::any_of(item.boxes(), [this](std::uint32_t box) { return boxes_.contains(box); });
  }

  // A user who deletes or imports what others have as well gets a copy of his own, and the shared one leaves his boxes.
  // The stored copies don't know that. Whoever shared one of them and has nothing now gets another copy.
  void GiveOwnCopies(const Copies& shared, std::uint16_t last, Copies& current) {
    std::set<std::uint16_t> holders;
    for (const std::string& copy : current) {
      const ItemRecord item(copy);
      last = std::max(last, NumberOf(copy));
      if (item.Is(ItemRecord::kOutgoing)) continue;
      holders.insert(item.seat());
      for (const std::uint32_t box : item.boxes())
        if (boxes_.contains(box)) holders.insert(boxes_[box]);
    }
    for (const std::string& copy : shared)
      for (const std::uint32_t box : ItemRecord(copy).boxes())
        if (IsShared(copy) && boxes_.contains(box) && holders.insert(boxes_[box]).second)
          current.push_back(OwnCopy(copy, ++last, box));
  }

  // Somebody else may have read the shared one and put it under his tags.
  std::string OwnCopy(std::string copy, std::uint16_t number, std::uint32_t box) {
    ItemLists lists;
    lists.mail_lists = ItemRecord(copy).mail_lists();
    lists.PutInto(copy);
    ItemRecord item(copy);
    item.whole() = 0;
    item.recipient() = number;
    item.flags() &= ItemRecord::kNoReceipt;
    item.state() = ItemState::kInTray;
    item.box() = box;
    item.seat() = boxes_[box];
    return AsDelivered(std::move(copy), item.seat());
  }

  // What was written for somebody in this household was stored before it was delivered, unless its sender has taken it
  // back into his waste basket. Anything else that an earlier rebuild found in a waste basket may have been taken out
  // since, and waste baskets are emptied without a question. What was public may have been made private since, and what
  // belonged to a workgroup may have been taken from it.
  std::string AsDelivered(std::string copy, std::uint16_t sender) {
    ItemRecord item(copy);
    item.second_flags() &= static_cast<std::uint16_t>(~ItemRecord::kLeavingServer);  // It has left long ago.
    const bool is_waste = item.state() == ItemState::kWasteBasket, awaits = item.Is(ItemRecord::kAwaitsDelivery);
    if (item.Is(ItemRecord::kOutgoing)) {
      item.state() = StateOfSent(item);
    } else if (is_waste && awaits) {
      item.seat() = sender;
    } else if (is_waste) {
      item.state() = ItemState::kFiled;
      if (item.seat() == 0 && item.owner() == 0) item.owner() = kNewsOwner;  // It was in nobody's, not everybody's.
    } else if (awaits) {
      item.flags() &= static_cast<std::uint16_t>(~ItemRecord::kAwaitsDelivery);
      if (item.box() != 0 || item.box_count() > 0) item.state() = ItemState::kInTray;
    }
    if (item.seat() != 0 && !item.Is(ItemRecord::kSeveralBoxes)) item.owner() = item.seat();
    if (item.owner() != 0) item.access() = kPrivateAccess;
    return copy;
  }

  // The out tray's list always changes together with the item. A letter that it still names stays there if only one
  // recipient was left. Of several, some may have got it since, and only the lost item knew which.
  ItemState StateOfSent(const ItemRecord& item) {
    const auto unsent = std::ranges::count_if(Envelope(item.envelope()).recipients, &Envelope::Recipient::IsUnsent);
    const Found waiting = unsent > 0 ? old_.FindWaiting(item) : Found::kNone;
    if (waiting == Found::kFound && unsent == 1) return ItemState::kOutTray;
    if (waiting != Found::kNone) result_.has_filed_unsent = true;
    return ItemState::kFiled;
  }

  // Boxes and tags that are gone must not come back under a number that somebody else gets. Without a box, it is filed.
  void KeepKnownPlaces(MailCopy& copy) {
    KeepKnown(copy.tags, old_.tags());
    KeepKnown(copy.boxes, boxes_);
    if (!boxes_.contains(copy.box)) copy.box = 0;
    if (copy.boxes.empty() && copy.flags & ItemRecord::kSeveralBoxes) {
      copy.flags &= static_cast<std::uint16_t>(~ItemRecord::kSeveralBoxes);
      // It would have got its owner from one of them, and must not be everybody's for want of that.
      copy.owner = copy.seat != 0 ? copy.seat : kNewsOwner;
      copy.access = kPrivateAccess;
    }
    const bool is_in_box = copy.state == ItemState::kInTray || copy.state == ItemState::kPending;
    if (is_in_box && copy.box == 0 && !(copy.flags & ItemRecord::kSeveralBoxes)) copy.state = ItemState::kFiled;
  }

  void AddCopy(std::string& bytes, const MessageHeader& header, MailFiling& filing) {
    const ItemRecord item(bytes);
    MailCopy copy = ToMailCopy(item);
    copy.number = item.recipient();
    copy.whole = item.whole();
    copy.address = old_.ReadAddress(item.address());
    KeepKnownPlaces(copy);
    const Correspondence& sent = header.has_resent_recipients ? header.resent : header;
    if (copy.address == TextPair() && !sent.to.empty()) copy.address = {sent.to.front().name, sent.to.front().address};

    if (copy.flags & ItemRecord::kOutgoing) {
      Envelope envelope(item.envelope());
      Mailboxes named = sent.to;
      named.insert(named.end(), sent.cc.begin(), sent.cc.end());
      named.insert(named.end(), sent.bcc.begin(), sent.bcc.end());
      filing.envelope_sender = envelope.sender;
      for (std::size_t i = 0; i < envelope.recipients.size(); ++i) {
        TextPair address = old_.ReadAddress(envelope.recipients[i].address);
        if (address == TextPair() && named.size() == envelope.recipients.size())
          address = {named[i].name, named[i].address};
        // A message is not sent if one of its recipients can't be recovered.
        if (address == TextPair() && envelope.recipients[i].address && copy.state == ItemState::kOutTray) {
          copy.state = ItemState::kFiled;
          result_.has_filed_unsent = true;
        }
        filing.recipients.push_back({address, envelope.recipients[i]});
      }
    }
    filing.copies.push_back(std::move(copy));
  }

  // What a writer has kept for later isn't a message yet.
  bool RestoreKeptText(const std::string& bytes, const PackedText& text) {
    const ItemRecord item(bytes);
    std::string key = PackKey(item.message().value(), item.seat().value());
    key.resize(new_base_.KeyLength(mail_index::kKeptTexts));
    return new_base_.AddKey(mail_index::kKeptTexts, key) && new_spool_.WriteMessageTexts({bytes}, {.packed = &text});
  }

  KitCipher cipher_;
  MailSpool spool_;
  MailBase texts_;
  OldMail old_;
  MailSpool new_spool_;
  MailBase new_base_;
  std::map<std::uint32_t, std::uint16_t> boxes_;  // with their owners
  std::set<std::uint16_t> owners_;
  SalvagedMail result_;
};

}  // namespace

std::optional<SalvagedMail> SalvageMail(const DataPaths& paths, RecordEngine& engine) {
  MailSalvage salvage(paths, engine);
  return salvage.Run() ? std::optional(salvage.result()) : std::nullopt;
}

}  // namespace store
