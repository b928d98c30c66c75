/*
 * Keeps one record for each known message, reached by its number or by the hash of its Message-ID,
 * and counts in it who holds the message and who mentions it. Adding a message or a mention goes
 * through StoreMessageRecord, and ReleaseMessage counts down again and deletes what is no longer
 * needed. A third index lists the blocks of a message's texts in the spool, so deleting texts
 * changes both files in one transaction. CreateBase or OpenBase must come first, as they set the
 * spool and the creation time by which companion files are checked.
 */
#include "store/records/base_file.h"

#include "core/records/file_transaction.h"
#include "store/records/strings.h"

namespace store {

namespace {

constexpr unsigned kByMessageId = 3, kByNumber = 4;
constexpr std::uint16_t kBaseKind = 1;
// Handed to NextSerial as the place of the last number given out. It must be the same field as
// last_message() of the header, which NumberFor and SkipNumbers raise.
constexpr std::size_t kLastMessage = 24;

// The keys are built from the record itself, so deleting finds the same ones that were added, as
// long as number and Message-ID never change.
RecordKeys KeysOf(const MessageRecord& message) {
  return {{kByNumber, message.number().value()}, {kByMessageId, AddressHash(message.id())}};
}

}  // namespace

bool BaseFile::CreateBase(std::string_view path, std::string_view title, unsigned index_count, std::uint16_t flags,
                          std::uint16_t lock_order, PairedSpool& spool) {
  std::lock_guard guard(lock());
  spool_ = &spool;
  if (!Create(path, title, index_count, StoreHeader::kSize, flags, lock_order)) return false;
  bool claimed = ClaimSlot();
  StoreHeader header = own_header();
  header.kind() = kBaseKind;
  header.version() = FileVersion();
  header.created() = created_ = CurrentTime();
  // If no slot could be claimed, the header is still written before the failure is returned.
  return EndWrite() && claimed;
}

bool BaseFile::OpenBase(std::string_view path, unsigned index_count, std::uint16_t flags, std::uint16_t lock_order,
                        PairedSpool& spool, bool* not_found) {
  std::lock_guard guard(lock());
  spool_ = &spool;
  if (!Open(path, index_count, flags, lock_order, not_found)) return false;
  bool sound = EndRead();
  StoreHeader header = own_header();
  // A quiet opening skips the check of the kind and the companion check below, but not that of the
  // version.
  if (!(flags & kQuiet) && header.kind() != kBaseKind) sound = ReportError(text::kBadBaseFile);
  // Older versions are let through, only newer ones are refused. A damaged file isn't also
  // reported as having the wrong version.
  if (header.version() > FileVersion() && !is_damaged()) sound = ReportWrongVersion();
  created_ = header.created();
  // created_ must be set by now. The base is compared with itself here, so time and counter agree
  // and what remains of the check is claiming the slot.
  if (sound && !(flags & kQuiet)) sound = CheckCompanion(*this, created_, GetChangeCounter());
  if (!sound) Abandon();
  return sound;
}

TimeValue BaseFile::GetCreationTime() const {
  std::lock_guard guard(lock());
  return created_;
}

// A different creation time means another base. A companion that has seen a higher counter than
// the base now has was used with a later state of it, so this base is an older copy.
bool BaseFile::CheckCompanion(IndexedFile& companion, TimeValue created, std::uint32_t change_counter) {
  constexpr std::uint32_t kWrapped = 0x7FFFFFF;
  std::lock_guard guard(lock());
  if (!FileReadLock(*this)) return false;
  if (created != created_) return companion.ReportError(text::kOtherBaseFile);
  std::uint32_t own_counter = GetChangeCounter();
  // Recorded 100 against 90 is 10 ahead and refused. Recorded 0xFFFFFFF0 against 5 is ahead by
  // 0xFFFFFFEB, more than kWrapped, so the base's counter has passed its end and the companion is
  // accepted.
  if (change_counter > own_counter && change_counter - own_counter < kWrapped)
    return companion.ReportError(text::kOldBaseFile);
  return companion.ClaimSlot();
}

// ---- Changes that programs follow

bool BaseFile::BumpChangeSerial() {
  FileWriteLock lock(*this);
  if (!lock) return false;
  NextSerial(ChangeSerialOffset());
  return lock.End();
}

std::optional<std::uint32_t> BaseFile::ReadChangeSerial() {
  FileReadLock lock(*this);
  return lock ? std::optional(own_header().counter(ChangeSerialOffset()).value()) : std::nullopt;
}

// ---- Messages

Found BaseFile::FindMessageId(std::string_view bare_id, StoredRecord& record) {
  // Different Message-IDs can share a hash, so each candidate's own text is compared.
  return FindRecord({kByMessageId, AddressHash(bare_id)}, record, [&](const StoredRecord& other) {
    return SameAddressText(MessageRecord(other.bytes).id(), bare_id);
  });
}

std::optional<BaseFile::KnownMessage> BaseFile::FindByMessageId(std::string_view message_id) {
  StoredRecord record;
  Found found = FindMessageId(BareMessageId(message_id), record);
  if (found == Found::kFailed) return std::nullopt;
  // An unknown message is no failure: it gives number 0, while nullopt means that the search
  // failed.
  if (found == Found::kNone) return KnownMessage();
  MessageRecord message(record.bytes);
  return KnownMessage{message.number(), message.flags(), message.time()};
}

std::uint32_t BaseFile::NumberFor(std::uint32_t old_number) {
  // A failed seek is treated like a number already taken, so the old number is reused only if it
  // is surely free.
  if (old_number == 0 || IndexKey(old_number).SeekEqual(*this, kByNumber) != Found::kNone)
    return NextSerial(kLastMessage);
  auto last = own_header().last_message();
  // Keeps later numbers above the reused one. With 10 as the last number, an old number 50 raises
  // it to 50, while an old 7 leaves it at 10.
  last = std::max(last.value(), old_number);
  return old_number;
}

// Finds the message or builds a new record, lets `change` edit it, and stores it, all under one
// write lock. `change` must leave number and Message-ID alone, because a known record is saved
// without touching its keys.
std::optional<BaseFile::KnownMessage> BaseFile::StoreMessageRecord(std::string_view message_id,
                                                                   std::uint32_t old_number,
                                                                   const std::function<void(MessageRecord&)>& change) {
  std::string_view id = BareMessageId(message_id);
  FileWriteLock lock(*this);
  if (!lock) return std::nullopt;
  StoredRecord record;
  Found found = FindMessageId(id, record);
  if (found == Found::kFailed) return std::nullopt;
  bool is_new = found == Found::kNone;
  if (is_new) {
    // The zeros start both counts and the flags at 0, so that `change` can add to them.
    record.bytes = std::string(MessageRecord::kFixedLength, '\0') + std::string(id);
    MessageRecord fresh(record.bytes);
    fresh.number() = NumberFor(old_number);
    fresh.time() = TimeValue();
    fresh.id_length() = static_cast<std::uint8_t>(id.size());
  }
  MessageRecord message(record.bytes);
  change(message);
  if (!(is_new ? AppendRecord(record, KeysOf(message)) : SaveRecord(record, {})) || !lock.End()) return std::nullopt;
  return KnownMessage{message.number(), message.flags(), message.time()};
}

std::optional<BaseFile::KnownMessage> BaseFile::AddMessage(std::string_view message_id, std::uint16_t flags,
                                                           int holders, TimeValue time, std::uint32_t old_number) {
  // Holders add up over several calls, but flags and time are replaced by the latest ones.
  return StoreMessageRecord(message_id, old_number, [&](MessageRecord& message) {
    message.holders() += static_cast<std::uint32_t>(holders);
    message.flags() = flags;
    message.time() = time;
  });
}

std::optional<BaseFile::KnownMessage> BaseFile::AddReference(std::string_view message_id, int mentions,
                                                             std::uint32_t old_number) {
  // A message known only from mentions has flags 0 and no holder until AddMessage supplies them.
  return StoreMessageRecord(message_id, old_number, [&](MessageRecord& message) {
    message.mentions() += static_cast<std::uint32_t>(mentions);
  });
}

bool BaseFile::SkipNumbers(std::uint32_t last) {
  FileWriteLock lock(*this);
  if (!lock) return false;
  auto own = own_header().last_message();
  // Only ever raises the number, so a smaller `last` changes nothing.
  own = std::max(own.value(), last);
  return lock.End();
}

Found BaseFile::FindMessageNumber(std::uint32_t number, StoredRecord& record) {
  return FindRecord({kByNumber, number}, record);
}

std::optional<BaseFile::MessageIdText> BaseFile::GetMessageIdText(std::uint32_t number) {
  StoredRecord record;
  Found found = FindMessageNumber(number, record);
  if (found == Found::kFailed) return std::nullopt;
  if (found == Found::kNone) return MessageIdText();
  MessageRecord message(record.bytes);
  return MessageIdText{"<" + std::string(message.id()) + ">", message.flags()};
}

bool BaseFile::ReleaseMessage(bool with_text, std::uint32_t number) {
  // The spool takes part because the last holder's release deletes texts there.
  FileTransaction transaction({this, &spool_->file()});
  if (!transaction) return false;
  StoredRecord record;
  Found found = FindMessageNumber(number, record);
  if (found == Found::kFailed) return false;
  // Releasing a message that is already gone succeeds.
  if (found == Found::kNone) return transaction.Commit();

  MessageRecord message(record.bytes);
  // The field refers into the record's bytes, so counting down changes the record itself. The test
  // for 0 keeps the count from wrapping round.
  auto count = with_text ? message.holders() : message.mentions();
  if (count > 0) --count;
  // Must follow the countdown. With one holder and two mentions, releasing the holder saves the
  // record with flags 0 and deletes the texts; the record itself goes with the second mention.
  bool unused = message.holders() == 0 && message.mentions() == 0;
  if (message.holders() == 0) message.flags() = 0;
  bool done = unused ? DeleteRecord(record, KeysOf(message)) && OnMessageReleased(number) : SaveRecord(record, {});
  if (with_text && message.holders() == 0) done = done && DeleteMessageTexts(number) && OnTextsReleased(number);
  return done && transaction.Commit();
}

// ---- Texts

Found BaseFile::FindMessageText(std::uint32_t number, bool prefer_stored, TextKey& key) {
  if (prefer_stored) {
    key = TextKey(number, TextKind::kStoredCopy);
    Found found = key.Seek(*this, kTextIndex);
    if (found == Found::kFailed) return found;
    // Without a stored copy the search goes on below for the ordinary text.
    if (found == Found::kFound && key.message() == number) return found;
  }
  key = TextKey(number);
  Found found = key.Seek(*this, kTextIndex);
  if (found != Found::kFound) return found;
  // The seek lands on the next key there is, which may belong to another message or be the stored
  // copy that the caller didn't ask for.
  return key.message() == number && key.kind() != TextKind::kStoredCopy ? Found::kFound : Found::kNone;
}

Found BaseFile::NextMessageText(TextKey& key) {
  TextKey last = key;
  // Asks for the block after the last one. If the header ends with block 2, the seek for its block
  // 3 can land on the first block of the body.
  key = TextKey(last.message(), last.kind(), static_cast<std::uint16_t>(last.block() + 1));
  Found found = key.Seek(*this, kTextIndex);
  if (found != Found::kFound) return found;
  // Only the step from header to body is allowed; any other change of kind ends the text.
  bool goes_on = last.kind() == TextKind::kHeader && key.kind() == TextKind::kBody;
  return key.message() == last.message() && (key.kind() == last.kind() || goes_on) ? Found::kFound : Found::kNone;
}

bool BaseFile::DeleteMessageTexts(std::uint32_t number) {
  FileTransaction transaction({this, &spool_->file()});
  if (!transaction) return false;
  bool counted = false;
  TextKey key(number);
  Found found = key.Seek(*this, kTextIndex);
  // Next starts from the key's value, so it works although the entry has just been deleted.
  for (; found == Found::kFound && key.message() == number; found = key.Next(*this, kTextIndex)) {
    // A block that the spool no longer has is no error, and its entry is deleted all the same.
    // Only a block really deleted makes the message be uncounted.
    const Found deleted = spool_->DeleteBlock(key);
    if (deleted == Found::kFailed || !key.Delete(*this, kTextIndex)) return false;
    // A message counts once in the spool, however many texts it has.
    if (deleted == Found::kFound && !std::exchange(counted, true) && !spool_->UncountMessage()) return false;
  }
  // Reaching another message's key or the end of the index is the normal finish; a failed seek
  // leaves the transaction uncommitted.
  return found != Found::kFailed && transaction.Commit();
}

}  // namespace store
