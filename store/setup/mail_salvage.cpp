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
#include "store/setup/address_salvage.h"
#include "store/setup/kit_cipher.h"
#include "store/setup/salvage_steps.h"
#include "store/setup/spool_scan.h"
#include "store/setup/strings.h"
#include "store/spool/item_copy.h"
#include "store/spool/mail_block.h"
#include "store/spool/mail_spool.h"

namespace store {

namespace {

// The rules of a base, by their owners.
struct RuleCollector : RuleSink {
  struct Rules {
    std::uint16_t seat = 0;
    std::vector<RuleText> texts;
  };
  void BeginRules() override {}
  void AddRule(std::uint32_t owner, std::uint16_t seat, const RuleText& rule) override {
    if (owner >= kFirstMailPage && owner < kMailingLists)
      owner = owner >= kFirstEnvelopePage ? kFirstEnvelopePage : kFirstMailPage;
    rules[owner].seat = seat;
    rules[owner].texts.push_back(rule);
  }
  void AddDefaultBox(std::uint16_t, std::uint32_t) override {}
  void EndRules() override {}

  std::map<std::uint32_t, Rules> rules;
};

class Salvage {
 public:
  Salvage(const DataPaths& paths, RecordEngine& engine)
      : paths_(paths),
        engine_(engine),
        spool_(engine),
        texts_(cipher_, engine),
        base_(cipher_, engine),
        new_spool_(engine),
        new_base_(cipher_, engine) {}

  std::optional<SalvagedMail> Run() {
    bool done = OpenOld() && new_base_.Create(paths_.MailBase() + ".new", IndexedFile::kCommit, new_spool_) &&
                new_spool_.Create(paths_.MailSpool() + ".new", new_base_) && CopySettings() && CopyMessages();
    done = done && NameOnlyBoxes() && new_base_.EnsureSeatBoxes(highest_seat_);
    if (base_.IsOpen()) base_.Abandon();
    if (spool_.IsOpen()) spool_.Abandon();
    if (texts_.IsOpen()) static_cast<void>(texts_.Remove());
    done = done && new_spool_.Close() && new_base_.Close() && PutInPlace();
    if (!done) {
      for (IndexedFile* file : {static_cast<IndexedFile*>(&new_spool_), static_cast<IndexedFile*>(&new_base_)})
        if (file->IsOpen()) static_cast<void>(file->Remove());
      DeleteFile(paths_.MailBase() + ".new");
      DeleteFile(paths_.MailSpool() + ".new");
      return std::nullopt;
    }
    return result_;
  }

 private:
  using Copies = std::vector<std::string>;  // items

  // The texts are found by an index made anew.
  bool OpenOld() {
    if (!PrepareSpool(paths_.MailSpool(), engine_)) return false;
    std::optional<std::vector<TextKey>> keys = ScanMailSpool(paths_.MailSpool());
    if (!keys || !texts_.Create(paths_.MailBase() + ".scan", 0, spool_)) return false;
    FileWriteLock lock(texts_);
    if (!lock) return false;
    for (const TextKey& key : *keys) {
      if (!texts_.AddTextEntry(key)) return false;
      messages_.insert(key.message());
    }
    if (!lock.End()) return false;
    if (!spool_.Open(paths_.MailSpool(), kSalvageFlags, texts_))
      return ReportSalvageFailure(paths_.MailSpool(), text::kSpoolUnreadable);
    result_.has_old_base =
        PathExists(paths_.MailBase()) && base_.Open(paths_.MailBase(), kSalvageFlags, spool_) && base_.HasIndexes();
    if (result_.has_old_base) result_.lost = CountMissingTexts(base_, messages_);
    return true;
  }

  bool CopySettings() {
    if (!result_.has_old_base) return true;
    // Ids are given out one after the other. Each is looked up, since the lists of them may be damaged.
    constexpr std::uint32_t kMostIds = 10000;
    FileTransaction transaction({&new_base_});
    if (!transaction) return false;
    for (std::uint32_t id = 1; id <= kMostIds; ++id) {
      MailBox box;
      Tag tag;
      if (base_.FindBox(id, box) == Found::kFound && !AddBox(box)) return false;
      if (base_.FindTagById(id, tag) == Found::kFound && !new_base_.ReplaceTag(tag)) return false;
    }
    RuleCollector old;
    if (base_.LoadRules(old)) {
      for (const auto& [owner, rules] : old.rules) {
        const bool is_page = owner == RuleSink::kFirstEnvelopePage || owner == RuleSink::kFirstMailPage;
        if (is_page ? !new_base_.ReplaceRulePages(owner == RuleSink::kFirstEnvelopePage, rules.texts)
                    : !new_base_.ReplaceRules(owner, rules.seat, rules.texts))
          return false;
      }
    }
    return transaction.Commit();
  }

  bool AddBox(const MailBox& box) {
    if (box.owner <= kLastUser) highest_seat_ = std::max(highest_seat_, box.owner);
    return boxes_.insert(box.id).second ? new_base_.RestoreBox(box) : true;
  }
  bool NeedBox(std::uint32_t id, std::uint16_t seat) {
    if (id == 0 || boxes_.contains(id)) return true;
    MailBox box;
    box.id = id;
    box.owner = box.settings.item_owner = seat ? seat : std::uint16_t{1};
    box.name = FormatRes(text::kRecoveredBoxName, id);
    nameless_.insert(id);
    return AddBox(box);
  }

  // A user's only box gets the usual name, since LARKMOOR finds a box's window by its name.
  bool NameOnlyBoxes() {
    for (std::uint16_t seat = 1; seat <= highest_seat_; ++seat) {
      const std::optional<std::vector<MailBox>> boxes = new_base_.GetSeatBoxes(seat);
      if (!boxes) return false;
      if (boxes->size() == 1 && nameless_.contains(boxes->front().id) &&
          !new_base_.RenameBox(boxes->front().id, LoadString(text::kDefaultBoxName)))
        return false;
    }
    return true;
  }

  bool CopyMessages() {
    constexpr std::size_t kBatch = 50;
    for (auto next = messages_.begin(); next != messages_.end();) {
      FileTransaction transaction({&new_base_, &new_spool_});
      if (!transaction) return false;
      for (std::size_t i = 0; i < kBatch && next != messages_.end(); ++i, ++next)
        if (!CopyMessage(*next)) return false;
      if (!transaction.Commit()) return false;
    }
    return true;
  }

  // False only when the new files can't be written.
  bool CopyMessage(std::uint32_t message) {
    std::optional<StoredText> text = spool_.ReadMessage(message), draft = spool_.ReadMessage(message, true);
    const bool has_draft = draft && draft->found && KindOf(*draft) == TextKind::kStoredCopy;
    if (!text || !text->found) {
      ++result_.lost;
      return true;
    }
    Copies copies = CopiesOf(text->header);
    if (copies.empty()) {
      ++result_.lost;
      return true;
    }
    ++result_.messages;
    if (ItemRecord(copies.front()).recipient() == 0) return CopyKeptText(copies.front(), text->lines);

    ChunkReader reader(text->lines);
    std::vector<std::string> lines;
    if (!reader.ReadHeaderLines(lines, true)) {
      --result_.messages;
      ++result_.lost;
      return true;
    }
    ChunkList body = reader.TakeRest();
    MessageHeader header;
    header.ParseHeaders(lines);
    BringUpToDate(copies);
    ItemRecord common(copies.front());
    header.flags = common.second_flags();
    header.received_time = common.arrival();
    header.received_zone = ZoneHalfHoursToOffset(common.arrival_zone());
    header.resent.date = TimeValue();
    header.date = common.sent();
    header.date_zone = ZoneHalfHoursToOffset(common.sent_zone());

    MailFiling filing;
    filing.header = &header;
    filing.text = {.header = lines, .has_empty_line = true, .body = &body};
    filing.is_whole = common.Is(ItemRecord::kHasText);
    filing.signature_lines = common.signature_lines();
    if (has_draft) filing.text.stored_copy = &draft->lines;
    filing.counted_by_subject = common.set() ? MailFiling::Counting::kAlways : MailFiling::Counting::kNever;
    for (const std::string& copy : copies)
      if (!AddCopy(copy, header, filing)) return false;
    return new_spool_.AddMessage(filing).has_value();
  }

  static TextKind KindOf(StoredText& text) {
    if (text.header.size() < MailBlock::kFixedLength) return TextKind::kHeader;
    return ItemRecord(text.header.data() + MailBlock::kItems, ItemRecord::kHeadLength).text_kind();
  }

  // As they were when the message was stored.
  static Copies CopiesOf(std::string& header) {
    Copies copies;
    if (header.size() < MailBlock::kFixedLength) return copies;
    MailBlock block(header);
    const std::string common(block.common_item());
    std::size_t at = MailBlock::kFixedLength;
    for (int count = block.copies(); count > 0; --count) {
      std::string bytes = common + header.substr(at);
      if (bytes.size() < ItemRecord::kFixedLength) return {};
      ItemRecord item(bytes);
      const std::size_t length = ItemRecord::kFixedLength + item.envelope_length() +
                                 4u * (item.tag_count() + item.mail_list_count() + item.box_count());
      if (length > bytes.size()) return {};
      bytes.resize(length);
      copies.push_back(std::move(bytes));
      at += length - common.size();
    }
    return copies;
  }

  // A copy that the old base doesn't have was deleted, if the base has others of this message.
  void BringUpToDate(Copies& copies) {
    if (!result_.has_old_base) return TakeAsDelivered(copies);
    constexpr std::size_t kUnchanged = 28;  // from the message's number to its dates
    Copies current;
    for (const std::string& copy : copies) {
      std::string bytes = copy;
      ItemRecord item(bytes);
      StoredRecord record;
      if (base_.FindItem(item.message(), item.recipient(), record) == Found::kFound &&
          record.bytes.size() >= ItemRecord::kFixedLength &&
          record.bytes.compare(0, kUnchanged, copy, 0, kUnchanged) == 0)
        current.push_back(std::move(record.bytes));
    }
    if (current.empty()) return TakeAsDelivered(copies);
    copies = std::move(current);
  }

  // What was written for somebody in this household was stored before it was delivered.
  static void TakeAsDelivered(Copies& copies) {
    for (std::string& copy : copies) {
      ItemRecord item(copy);
      if (!item.Is(ItemRecord::kAwaitsDelivery)) continue;
      item.flags() &= static_cast<std::uint16_t>(~ItemRecord::kAwaitsDelivery);
      if (item.box() != 0 || item.box_count() > 0) item.state() = ItemState::kInTray;
    }
  }

  TextPair ReadAddress(std::uint32_t id) {
    TextPair address;
    if (id == 0 || !result_.has_old_base || !base_.ReadNamePair(id, address)) return {};
    return address;
  }

  bool AddCopy(std::string bytes, const MessageHeader& header, MailFiling& filing) {
    ItemRecord item(bytes);
    MailCopy copy = ToMailCopy(item);
    copy.address = ReadAddress(item.address());
    const Correspondence& sent = header.has_resent_recipients ? header.resent : header;
    if (copy.address == TextPair() && !sent.to.empty()) copy.address = {sent.to.front().name, sent.to.front().address};
    if (!NeedBox(copy.box, copy.seat)) return false;
    for (std::uint32_t box : copy.boxes)
      if (!NeedBox(box, copy.seat)) return false;

    if (copy.flags & ItemRecord::kOutgoing) {
      Envelope envelope(item.envelope());
      Mailboxes named = sent.to;
      named.insert(named.end(), sent.cc.begin(), sent.cc.end());
      named.insert(named.end(), sent.bcc.begin(), sent.bcc.end());
      filing.envelope_sender = envelope.sender;
      for (std::size_t i = 0; i < envelope.recipients.size(); ++i) {
        TextPair address = ReadAddress(envelope.recipients[i].address);
        if (address == TextPair() && named.size() == envelope.recipients.size())
          address = {named[i].name, named[i].address};
        // A message is not sent if one of its recipients can't be recovered.
        if (address == TextPair() && envelope.recipients[i].address && copy.state == ItemState::kOutTray)
          copy.state = ItemState::kFiled;
        filing.recipients.push_back({address, envelope.recipients[i]});
      }
    }
    filing.copies.push_back(std::move(copy));
    return true;
  }

  // What a writer has kept for later isn't a message yet.
  bool CopyKeptText(std::string bytes, ChunkList& text) {
    constexpr std::size_t kLastMessage = 24;
    ItemRecord item(bytes);
    const std::uint16_t seat = item.seat();
    item.message() = new_base_.NextSerial(kLastMessage);
    std::string key = PackKey(item.message().value(), seat);
    key.resize(new_base_.KeyLength(mail_index::kKeptTexts));
    return new_base_.AddKey(mail_index::kKeptTexts, key) && new_spool_.WriteMessageTexts({bytes}, {.body = &text});
  }

  // If either new file can't be moved into place, the old files are restored.
  bool PutInPlace() {
    const std::string base = paths_.MailBase(), spool = paths_.MailSpool();
    const std::string old_base = UnusedFileName(base + ".old"), old_spool = UnusedFileName(spool + ".old");
    const bool had_base = PathExists(base);
    auto move = [](const std::string& from, const std::string& to) {
      return RenameFile(from, to) == RenameResult::kDone;
    };
    if (had_base && !move(base, old_base)) return ReportSalvageFailure(base, text::kSalvageNotPutInPlace);
    if (move(spool, old_spool)) {
      if (move(spool + ".new", spool)) {
        if (move(base + ".new", base)) return Reattach();
        static_cast<void>(move(spool, spool + ".new"));
      }
      static_cast<void>(move(old_spool, spool));
    }
    if (had_base) static_cast<void>(move(old_base, base));
    return ReportSalvageFailure(spool, text::kSalvageNotPutInPlace);
  }

  // The address book belongs to the new base from now on.
  bool Reattach() { return SalvageAddresses(paths_, engine_).has_value(); }

  const DataPaths& paths_;
  RecordEngine& engine_;
  KitCipher cipher_;
  MailSpool spool_;
  MailBase texts_, base_;
  MailSpool new_spool_;
  MailBase new_base_;
  std::set<std::uint32_t> messages_, boxes_, nameless_;
  std::uint16_t highest_seat_ = 1;
  SalvagedMail result_;
};

}  // namespace

std::optional<SalvagedMail> SalvageMail(const DataPaths& paths, RecordEngine& engine) {
  return Salvage(paths, engine).Run();
}

}  // namespace store
