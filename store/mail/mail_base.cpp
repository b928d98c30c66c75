/*
 * Lays out the mail base on top of BaseFile, which does the work on the file: the indexes, the
 * tables for subjects and senders, and the numbers given out. Relation keys lead from a message
 * record to the messages that name it. AddRelationKey writes them, FindRelated reads them, and
 * OnTextsReleased takes them away again.
 */
#include "store/mail/mail_base.h"

namespace store {

namespace {
constexpr unsigned kIndexCount = 32;
constexpr std::uint16_t kLockOrder = 1;
// The first two numbers of each are its indexes, by text and by id.
constexpr RecordFile::TextTable kSubjects{5, 6, 32, true}, kSenders{7, 8, 28};
}  // namespace

// The position in the table is the number of the index: the items, index 12, have length 10. Both
// indexes of a tray have the same length, as 13 and 27 with 15.
void MailBase::DeclareIndexes() {
  static constexpr std::uint8_t kLengths[kIndexCount] = {0,  0,  12, 8,  8, 8, 8, 8, 8, 8,  8,  9,  10, 15, 15, 11,
                                                         11, 15, 8,  13, 8, 8, 6, 8, 8, 15, 16, 15, 15, 15, 13, 15};
  for (unsigned index = 2; index < kIndexCount; ++index) DeclareIndex(index, kLengths[index]);
}

bool MailBase::Create(std::string_view path, std::uint16_t flags, PairedSpool& spool) {
  // What was seen in another file says nothing about this one, so the rules have to be loaded
  // anew.
  seen_rules_.reset();
  return CreateBase(path, "Larkmoor Mail Base File", kIndexCount, flags, kLockOrder, spool);
}

bool MailBase::Open(std::string_view path, std::uint16_t flags, PairedSpool& spool, bool* not_found) {
  seen_rules_.reset();
  return OpenBase(path, kIndexCount, flags, kLockOrder, spool, not_found);
}

std::optional<MailBase::LastNumbers> MailBase::GetLastNumbers() {
  // One lock covers all three numbers, so that they belong to the same state of the file.
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  StoreHeader header = own_header();
  return LastNumbers{header.last_message(), header.counter(mail_index::kLastBox), header.counter(mail_index::kLastTag)};
}

bool MailBase::SkipNumbers(const LastNumbers& last) {
  FileWriteLock lock(*this);
  if (!lock) return false;
  StoreHeader header = own_header();
  auto box = header.counter(mail_index::kLastBox), tag = header.counter(mail_index::kLastTag);
  // Counters are raised but not lowered: with 12 in the header, 9 leaves 12 and 15 gives 15.
  box = std::max(box.value(), last.box);
  tag = std::max(tag.value(), last.tag);
  return BaseFile::SkipNumbers(last.message) && lock.End();
}

// ---- Subjects and senders

std::optional<std::uint32_t> MailBase::InternSubject(std::string_view subject, int uses) {
  return InternText(kSubjects, subject, uses);
}
bool MailBase::GetSubject(std::uint32_t id, std::string& subject) { return GetText(kSubjects, id, subject); }
bool MailBase::ReleaseSubject(std::uint32_t id) { return ReleaseText(kSubjects, id); }

std::optional<std::uint32_t> MailBase::InternSender(const TextPair& name_and_address, int uses) {
  return InternPair(kSenders, name_and_address, uses);
}
bool MailBase::ReadNamePair(std::uint32_t id, TextPair& pair) { return GetPair(kSenders, id, pair); }
bool MailBase::ReleaseSender(std::uint32_t id) { return ReleasePair(kSenders, id); }

// ---- Relations

bool MailBase::AddRelationKey(std::uint32_t related, std::uint32_t message) {
  // The message is part of the key, so several messages can name the same record.
  return IndexKey(related, message).Add(*this, mail_index::kRelations);
}

// The first message that names this message record; 0 for none.
std::optional<std::uint32_t> MailBase::FindRelated(std::uint32_t record) {
  IndexKey key(record);
  // Record 0 stands for no record, so it isn't looked up.
  Found found = record ? key.SeekEqual(*this, mail_index::kRelations) : Found::kNone;
  if (found == Found::kFailed) return std::nullopt;
  return found == Found::kFound ? key.record() : 0;
}

bool MailBase::OnTextsReleased(std::uint32_t message) {
  // Either number is 0 when the deleted item named no such record, and then there is no key to
  // delete.
  for (std::uint32_t related : {released_id_, released_set_})
    if (related && !IndexKey(related, message).Delete(*this, mail_index::kRelations)) return false;
  return true;
}

}  // namespace store
