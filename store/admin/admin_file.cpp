/*
 * Keeps users, workgroups, e-mail names, dead-letter recipients and the site's settings in one
 * indexed file that several programs share. Entries are found by number or by the hash of their
 * name and then decoded, which takes a sign-on first, by Create or by Open with a SignOn. Changes
 * run in a transaction, and most of them go through Replace, which erases the entry of a number
 * and adds it anew. When the outermost write ends, EndWrite checks the records and copies the
 * file. Two stored change counters tell whether the caller's tables and the copy are out of date.
 */
#include "store/admin/admin_file.h"

#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/noted_alerts.h"
#include "core/base/prompts.h"
#include "core/records/file_locks.h"
#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "platform/base/resources.h"
#include "store/admin/strings.h"
#include "store/records/id_list.h"

namespace store {

namespace {

enum : unsigned { kSettingsIndex = 2, kNumberIndex = 3, kNameIndex = 4, kIndexCount = 5 };
constexpr std::uint16_t kSettingsValue = 1, kFormat = 5, kSecondFormat = 8, kLockOrder = 64;
constexpr std::size_t kLongestSettings = 8192;

// Older programs gave each new workgroup the lowest free number. Letters may still name groups that are gone, so these
// files go on well above all numbers that were ever in use.
constexpr std::uint16_t kFirstWorkgroupOfOlderFiles = kFirstWorkgroup + 0x1000;

//    0  u16  format, 5
//    2  u16  second format, 8
//    4  u32  when the file was made
//   63  u32  build of the program that looked after it last; 0 is none
//   67  u8   kind of that program
//   68  u32  the installation's word (core/kit/kit.h)
//   72  u16  the next new workgroup's number; 0 in older files, which didn't note it
class AdminHeader : public RecordView {
 public:
  static constexpr std::uint16_t kSize = 128;

  using RecordView::RecordView;
  auto format() const { return At<std::uint16_t>(0); }
  auto second_format() const { return At<std::uint16_t>(2); }
  auto created() const { return At<TimeValue>(4); }
  auto build() const { return At<TimeValue>(63); }
  auto program() const { return At<std::uint8_t>(67); }
  auto installation() const { return At<std::uint32_t>(68); }
  auto next_workgroup() const { return At<std::uint16_t>(72); }
};

class SettingsRecord : public RecordView {
 public:
  static constexpr std::size_t kHeadLength = 11;

  using RecordView::RecordView;
  auto length() const { return At<std::uint16_t>(0); }
  std::string_view sealed() const { return Bytes(kHeadLength, length()); }
};

void Report(unsigned title, unsigned message) {
  Alert alert;
  alert.title = LoadString(title);
  alert.lines = {LoadString(message)};
  GetPrompts().Show(alert);
}

// Adding and deleting a record must give the same keys, so both take them from here. E-mail names
// all have the number 0 and get no number key. The dead-letter entry gets no name key, so
// ReadEntries, which walks the names, doesn't return it.
RecordKeys KeysOf(const AdminEntryHead& entry) {
  RecordKeys keys;
  if (entry.kind != AdminEntry::kEmailName) keys.emplace_back(kNumberIndex, entry.number);
  if (entry.kind != AdminEntry::kDeadLetter) keys.emplace_back(kNameIndex, NameHash(entry.name));
  return keys;
}

// Stored rights 0x7 under a mask of 0x5 would give 0x5. LoadTables takes such a difference as the
// sign that the file needs LimitRights.
std::uint32_t LimitedRights(const AdminEntry& entry) {
  return entry.rights & (entry.kind == AdminEntry::kWorkgroup ? kWorkgroupRights : kUserRights);
}

}  // namespace

// ---- The file

void AdminFile::DeclareIndexes() {
  DeclareIndexWithRecord(kSettingsIndex, 2);
  DeclareIndexWithRecord(kNumberIndex, 2);
  DeclareIndexWithRecord(kNameIndex, 4, true);
}

bool AdminFile::Create(std::string_view path) {
  if (!IndexedFile::Create(path, "Larkmoor Admin file", kIndexCount, AdminHeader::kSize, kCommit, kLockOrder))
    return false;
  AdminHeader header(own_fields());
  header.format() = kFormat;
  header.second_format() = kSecondFormat;
  header.created() = CurrentTime();
  // The installation must exist before the first secret is made and the first entry sealed below.
  // Open hands the stored word back to the kit.
  header.installation() = KitNewInstallation();
  header.next_workgroup() = kFirstWorkgroup;
  second_time_is_used_ = false;
  // With no known counter, the EndWrite below makes the first copy, and the first Refresh reloads.
  copied_counter_ = known_counter_ = kUnknownCounter;
  SetSignedOnSeat(1);

  AdminEntry user, everyone, dead_letters;
  user.number = 1;
  user.name = "larkmoor";
  user.is_email_name = user.signs_on_alone = true;
  user.rights = DefaultRights(1);
  user.secret = KitMakeUserSecret("", 1);
  everyone.kind = AdminEntry::kWorkgroup;
  everyone.number = kEveryone;
  everyone.name = " all";
  dead_letters.kind = AdminEntry::kDeadLetter;
  dead_letters.name = "dead";
  dead_letters.ids = {1};
  // AddEntry is called without Store here, since the new file is still in its first write, which
  // EndWrite ends. After a failed step the later ones aren't tried.
  if (AddEntry(user) && AddEntry(everyone) && AddEntry(dead_letters) && EndWrite() && ClaimSlot()) return true;
  Abandon();
  return false;
}

bool AdminFile::Open(std::string_view path, std::uint16_t flags, bool quiet, bool* not_found) {
  // A value left from an earlier opening would keep CheckRecords from looking at anything, as its
  // loop ends at the first damage.
  has_damaged_record_ = false;
  if (!IndexedFile::Open(path, kIndexCount, flags | kCommit, kLockOrder, not_found)) return false;
  AdminHeader header(own_fields());
  if (header.format() != kFormat || header.second_format() != kSecondFormat) {
    if (!quiet) ReportError(text::kBadAdminFile);
    Abandon();
    return false;
  }
  KitSetInstallation(header.installation());
  copied_counter_ = known_counter_ = kUnknownCounter;
  // Damage doesn't prevent the opening; it only keeps EndWrite from copying.
  CheckRecords();
  return EndRead();
}

std::optional<std::uint16_t> AdminFile::Open(std::string_view path, std::uint16_t flags, const SignOn& who,
                                             bool* not_found) {
  if (!Open(path, flags, who.quiet, not_found)) return std::nullopt;
  StoredRecord record;
  Found found = FindStored(who.name, AdminEntry::kUser, record);
  AdminEntryHead user = DecodeHead(record.bytes);
  // Besides a name that isn't found, this refuses one case: a quiet sign-on with only_alone, for a
  // user who doesn't sign on alone.
  bool allowed = found == Found::kFound && (user.signs_on_alone || !who.quiet || !who.only_alone);
  if (allowed && KitCheckUserSecret(who.password, user.number, user.secret)) {
    // The seat is set before the slot is claimed, as in Create. Without a slot the sign-on fails,
    // and no message comes from here.
    SetSignedOnSeat(user.number);
    if (ClaimSlot(who.quiet)) return user.number;
  } else if (found != Found::kFailed && !who.quiet) {
    // An unknown name and a wrong password give the same message. A failed read isn't reported as
    // a wrong password.
    Report(text::kLoginFailed, text::kWrongPassword);
  }
  Abandon();
  return std::nullopt;
}

Found AdminFile::CheckSignOn(std::string_view name, std::string_view password, std::uint16_t& user) {
  StoredRecord record;
  const Found found = FindStored(name, AdminEntry::kUser, record);
  if (found != Found::kFound) return found;
  const AdminEntryHead head = DecodeHead(record.bytes);
  // The number is filled in even if the password turns out wrong, so the caller must go by the
  // result.
  user = head.number;
  return KitIsUserPassword(password, head.number, head.secret) ? Found::kFound : Found::kNone;
}

// A full disk must not keep anybody from reading mail, so the sign-on stands even if it can't be noted.
std::optional<std::uint32_t> AdminFile::BeginSession(std::uint16_t user) {
  // If nothing could be noted and the file has no stamp, it still holds the rights that NoteSignOn
  // would have replaced. The usual ones are returned in their place.
  if (NoteSignOn(user) || IsBuildStamped()) return ReadRights(user);
  return DefaultRights(user);
}

bool AdminFile::IsUserSignedOn(std::uint16_t user) {
  // A running LARKMOOR holds its user's own slot, so that a claim gets another one.
  const std::optional<std::uint64_t> slot = ClaimUserSlot(user, true);
  if (slot) ReleaseUserSlot(*slot);
  // For user 3 the own slot is kUserSlots + 2. Getting another one means that it is held. An empty
  // optional differs from every number, so a failed claim counts as signed on too.
  return slot != core::FileLocks::kUserSlots + user - 1;
}

bool AdminFile::NoteSignOn(std::uint16_t user) {
  FileTransaction transaction({this});
  std::optional<std::vector<AdminEntry>> entries = transaction ? ReadEntries() : std::nullopt;
  if (!entries) return false;
  // This must look at the entries before last_use changes below. Once the two times differ in any
  // entry, AddEntry no longer copies last_use over second_time.
  second_time_is_used_ =
      std::ranges::any_of(*entries, [](const AdminEntry& entry) { return entry.last_use != entry.second_time; });
  bool is_stamped = IsBuildStamped();
  for (AdminEntry& entry : *entries) {
    // E-mail names share the number 0 with the dead-letter entry. Replace would erase that entry
    // and leave the old e-mail name where it is.
    if (entry.kind == AdminEntry::kEmailName) continue;
    // What a workgroup had, nobody could take from its members, and everybody belongs to one.
    const std::uint32_t usual = entry.kind == AdminEntry::kWorkgroup ? 0 : DefaultRights(entry.number);
    // Without a stamp, the rights of all users and workgroups are reset, not just those of the
    // user who signs on.
    const std::uint32_t rights = is_stamped ? entry.rights : usual;
    bool signs_on = entry.number == user;
    // Entries that stay the same aren't written. The user's own always is, for the time.
    if (rights == entry.rights && !signs_on) continue;
    entry.rights = rights;
    if (signs_on) entry.last_use = CurrentTime();
    if (!Replace(entry)) return false;
  }
  return transaction.Commit();
}

bool AdminFile::StampBuild(std::string_view date, std::string_view time) {
  FileWriteLock lock(*this);
  if (!lock) return false;
  AdminHeader header(own_fields());
  // Once this is set, NoteSignOn leaves the stored rights as they are.
  header.build() = TimeValue::FromBuildStamp(date, time);
  header.program() = static_cast<std::uint8_t>(GetProgramKind());
  return lock.End();
}

bool AdminFile::IsBuildStamped() {
  FileReadLock lock(*this);
  // If the lock fails, the file counts as not stamped.
  return lock && AdminHeader(own_fields()).build().value() != TimeValue(0);
}

// ---- The copy

void AdminFile::CheckRecords() {
  // Records are loaded but not decoded, so this works before a sign-on. A failed lock or an
  // unreadable key counts as damage too.
  StoredRecord record;
  for (unsigned index = 0; index < kIndexCount && !HasDamage(); ++index)
    has_damaged_record_ = !VisitKeys(index, [&](std::uint32_t number) {
      return index < kSettingsIndex || LoadRecord(number, record);  // the first two list the free space
    });
}

// The writer lock is kept until the copy is made, so that two programs don't copy at once. A damaged file never
// replaces the sound copy. All other programs wait for the lock, so no box is open meanwhile.
bool AdminFile::EndWrite() {
  // Declared before the guard and so destroyed after it: what it holds back comes out when the
  // guard has let go.
  const LaterAlerts later;
  std::lock_guard guard(lock());
  // This read has to begin before the write ends; otherwise another program could get in between
  // the change and its copy.
  bool copies = BeginRead() == LockResult::kLocked;
  bool done = RecordFile::EndWrite();
  if (copies) {
    // While an outer write is still open, nothing is copied yet. An equal counter means that the
    // copy already has this state.
    if (done && !IsWriting() && GetChangeCounter() != copied_counter_) {
      CheckRecords();
      if (!HasDamage()) CopyToBackup();
    }
    EndRead();
  }
  return done;
}

// When this fails, the user has been told; the change itself is stored all the same.
void AdminFile::CopyToBackup() {
  std::string path = GetFilePath();
  // LARKMOOR.USR becomes LARKMOOR.BAK in the same directory.
  path = path.substr(0, path.rfind('.')) + ".BAK";
  XFile copy;
  // For a file that others may write, nobody is asked for space on a full disk.
  if (!copy.Open(path + ".new", GENERIC_WRITE, FILE_SHARE_WRITE, CREATE_ALWAYS)) return;
  // The new copy gets its final name only when it is complete, so the former one stays until then.
  if (CopyTo(copy) && copy.PutInPlaceOf(path)) {
    // The counter is noted only after a good close. Until then it differs, and the next EndWrite
    // tries again.
    if (copy.Close()) copied_counter_ = GetChangeCounter();
  } else if (!copy.Remove()) {
    copy.Abort();
  }
}

// ---- The tables

bool AdminFile::LoadTables(SeatTables& tables) {
  std::optional<std::vector<AdminEntry>> entries = ReadEntries();
  AdminEntry dead_letters;
  // The dead-letter entry must be read by its number, since ReadEntries doesn't return it. If
  // there is none, nobody is listed as a recipient.
  if (!entries || ReadEntry(0, dead_letters) == Found::kFailed) return false;
  SeatLists lists;
  lists.dead_letter_recipients = dead_letters.ids;
  bool has_wrong_rights = false;
  for (const AdminEntry& entry : *entries) {
    bool is_user = entry.kind == AdminEntry::kUser;
    // A user's name leads to himself, a workgroup's to its members, and a separate e-mail name to
    // the seats in its entry.
    if (entry.is_email_name)
      lists.email_names.push_back({entry.name, entry.number, is_user ? Seats{entry.number} : entry.ids});
    std::uint32_t rights = LimitedRights(entry);
    if (is_user)
      lists.users.push_back({entry.number, entry.name, entry.full_name.empty() ? entry.name : entry.full_name, rights});
    else if (entry.kind == AdminEntry::kWorkgroup && entry.number != kEveryone)
      lists.workgroups.push_back({entry.number, entry.name, rights, entry.ids});
    has_wrong_rights |= entry.kind != AdminEntry::kEmailName && rights != entry.rights;
  }
  tables.Replace(std::move(lists));
  // The tables already hold the limited rights at this point. False can therefore also mean that
  // they are loaded but the file couldn't be corrected.
  return !has_wrong_rights || LimitRights();
}

bool AdminFile::LimitRights() {
  FileTransaction transaction({this});
  std::optional<std::vector<AdminEntry>> entries = transaction ? ReadEntries() : std::nullopt;
  if (!entries) return false;
  for (AdminEntry& entry : *entries) {
    // E-mail names must not reach Replace, for the reason given in NoteSignOn.
    if (entry.kind == AdminEntry::kEmailName || entry.rights == LimitedRights(entry)) continue;
    entry.rights = LimitedRights(entry);
    if (!Replace(entry)) return false;
  }
  return transaction.Commit();
}

// Nothing means that the settings couldn't be read or unsealed. A file without a settings record,
// such as a new one, gives an empty text.
std::optional<std::string> AdminFile::ReadSettingsText() {
  StoredRecord record;
  Found found = FindRecord({kSettingsIndex, kSettingsValue}, record);
  if (found == Found::kFailed) return std::nullopt;
  if (found != Found::kFound) return "";
  std::optional<std::string> opened = KitUnseal(SettingsRecord(record.bytes).sealed());
  if (!opened) return std::nullopt;
  return opened->substr(0, opened->find('\0'));
}

bool AdminFile::LoadSettings(SiteSettings& settings) {
  const std::optional<std::string> text = ReadSettingsText();
  if (text) settings.Load(*text);
  return text.has_value();
}

bool AdminFile::ChangeSettings(SiteSettings& settings, const std::function<void(ProfileStore&)>& change) {
  FileTransaction transaction({this});
  const std::optional<std::string> old_text = transaction ? ReadSettingsText() : std::nullopt;
  if (!old_text) return false;
  ProfileStore profile = ParseSiteText(*old_text);
  change(profile);
  const std::string new_text = FormatSiteText(profile);
  // Text that comes out the same isn't written again. The caller's settings are loaded only after
  // the commit, so they don't show a change that wasn't stored.
  if ((new_text != *old_text && !WriteSettings(new_text)) || !transaction.Commit()) return false;
  settings.Load(new_text);
  return true;
}

bool AdminFile::WriteSettings(std::string_view text) {
  std::string sealed = KitSeal(std::string(text) + '\0');
  StoredRecord record;
  // With 8 bytes for the seal and one for the NUL, the longest text has 8172 bytes: 11 + 8172 + 1
  // + 8 = 8192.
  if (SettingsRecord::kHeadLength + sealed.size() > kLongestSettings) {
    Report(text::kAdministrationTitle, text::kSettingsTooLong);
    return false;
  }
  FileTransaction transaction({this});
  if (!transaction) return false;
  // The search fills in the record to be overwritten. If there is none, the same variable becomes
  // a new record.
  Found found = FindRecord({kSettingsIndex, kSettingsValue}, record);
  if (found == Found::kFailed) return false;
  record.bytes.assign(SettingsRecord::kHeadLength, '\0');
  SettingsRecord(record.bytes).length() = static_cast<std::uint16_t>(sealed.size());
  record.bytes += sealed;
  RecordKeys keys{{kSettingsIndex, kSettingsValue}};
  return (found == Found::kFound ? SaveRecord(record, keys) : AppendRecord(record, keys)) && transaction.Commit();
}

Refreshed AdminFile::Refresh(SeatTables& tables, SiteSettings& settings) {
  std::optional<Update> update = CheckForUpdate(0, 0, known_counter_);
  if (!update) return Refreshed::kFailed;
  if (!update->changed) return Refreshed::kUnchanged;
  if (EndRead() && LoadSettings(settings) && LoadTables(tables)) return Refreshed::kReloaded;
  // Forgetting the counter makes the next call load again; otherwise the file could pass for
  // unchanged although the reload failed. The settings may be new by now while the tables are
  // still the old ones.
  known_counter_ = kUnknownCounter;
  return Refreshed::kFailed;
}

// ---- Reading entries

Found AdminFile::ReadEntry(std::uint16_t number, AdminEntry& entry) {
  StoredRecord record;
  // A record that can't be decoded doesn't count as a match, so a damaged entry is passed over.
  // The caller's entry is changed only by a successful decoding.
  Found found = FindRecord({kNumberIndex, number}, record, [&](const StoredRecord& stored) {
    std::optional<AdminEntry> decoded = DecodeEntry(stored.bytes);
    if (decoded) entry = std::move(*decoded);
    return decoded.has_value();
  });
  return found;
}

Found AdminFile::FindStored(std::string_view name, AdminEntry::Kind kind, StoredRecord& record) {
  // Different names can have the same hash, and an e-mail name can be spelled like a user's, so
  // kind and name are compared as well. Only the head is read, which lets Open find the user
  // before he has signed on.
  return FindRecord({kNameIndex, NameHash(name)}, record, [&](const StoredRecord& stored) {
    AdminEntryHead head = DecodeHead(stored.bytes);
    return head.kind == kind && SameName(head.name, name);
  });
}

Found AdminFile::FindEntry(std::string_view name, AdminEntry::Kind kind, AdminEntry& entry) {
  StoredRecord record;
  Found found = FindStored(name, kind, record);
  if (found != Found::kFound) return found;
  std::optional<AdminEntry> decoded = DecodeEntry(record.bytes);
  if (decoded) entry = std::move(*decoded);
  // A damaged entry is reported as missing, not as a failed read.
  return decoded ? Found::kFound : Found::kNone;
}

bool AdminFile::VisitKeys(unsigned index, const std::function<bool(std::uint32_t record)>& visit) {
  FileReadLock lock(*this);
  if (!lock) return false;
  // The key found is also the place from which NextKey goes on. Its first four bytes are the
  // record's number. An index without keys counts as a success.
  std::string key(KeyLength(index), '\0');
  Found found = FirstKey(index, key);
  for (; found == Found::kFound; found = NextKey(index, key))
    if (!visit(LoadLittle<std::uint32_t>(key.data()))) return false;
  return found != Found::kFailed;
}

std::optional<std::vector<AdminEntry>> AdminFile::ReadEntries() {
  std::vector<AdminEntry> entries;
  StoredRecord record;
  const bool done = VisitKeys(kNameIndex, [&](std::uint32_t number) {
    // A record that can't be loaded makes the whole reading fail, while one that loads but can't
    // be decoded is left out.
    if (!LoadRecord(number, record)) return false;
    if (std::optional<AdminEntry> entry = DecodeEntry(record.bytes)) entries.push_back(std::move(*entry));
    return true;
  });
  return done ? std::optional(std::move(entries)) : std::nullopt;
}

std::optional<std::uint32_t> AdminFile::ReadRights(std::uint16_t user) {
  FileReadLock lock(*this);
  AdminEntry entry;
  if (!lock || ReadEntry(user, entry) != Found::kFound) return std::nullopt;
  // Rights and workgroups are taken out first, because the loop reads each workgroup into the same
  // entry.
  std::uint32_t rights = entry.rights;
  Seats workgroups = std::move(entry.ids);
  workgroups.push_back(kEveryone);
  for (std::uint16_t workgroup : workgroups) {
    Found found = ReadEntry(workgroup, entry);
    if (found == Found::kFailed) return std::nullopt;
    // Rights add up: 0x1 of his own and 0x4 from a workgroup give 0x5. A workgroup that no longer
    // exists adds nothing, but a failed read gives no result at all.
    if (found == Found::kFound) rights |= LimitedRights(entry);
  }
  return rights;
}

std::uint16_t AdminFile::NextWorkgroup() {
  // Reads the header directly, so the caller must hold a lock, as FindFreeWorkgroup and
  // WriteWorkgroup do.
  const std::uint16_t noted = AdminHeader(own_fields()).next_workgroup();
  return noted ? noted : kFirstWorkgroupOfOlderFiles;
}

std::optional<std::uint16_t> AdminFile::FindFreeWorkgroup() {
  FileReadLock lock(*this);
  return lock ? FindFreeNumber(NextWorkgroup(), kNewsOwner - 1) : std::nullopt;
}

std::optional<std::uint16_t> AdminFile::FindFreeNumber(std::uint16_t first, std::uint16_t last) {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  std::uint16_t free = first;
  ShortIndexKey key(first);
  Found found = key.Seek(*this, kNumberIndex);
  // The keys come in ascending order, so the first one above `free` shows a gap. With 1, 2 and 4
  // taken, `free` goes from 1 to 3 and the 4 ends the loop. A number that occurs twice is passed
  // over.
  for (; found == Found::kFound && key.value() <= free; found = key.Next(*this, kNumberIndex))
    if (key.value() == free) ++free;
  if (found == Found::kFailed) return std::nullopt;
  // With users 1 to 99 all taken, `free` is 100 and the result 0. The number isn't reserved by
  // this; it is taken only when an entry with it is written.
  return free > last ? std::uint16_t{0} : free;
}

Found AdminFile::FindNameConflict(std::string_view name, std::optional<std::uint16_t> own_number) {
  StoredRecord record;
  return FindRecord({kNameIndex, NameHash(name)}, record, [&](const StoredRecord& stored) {
    AdminEntryHead head = DecodeHead(stored.bytes);
    // Without an own number the comparison is true for every entry. With 0, no e-mail name counts
    // as a conflict.
    return SameName(head.name, name) && head.number != own_number;
  });
}

// ---- Writing entries

// Runs the operation in one transaction. An error is shown only after it has ended, so that other programs don't wait
// for the user.
template <typename Operation>
bool AdminFile::Store(Operation operation) {
  unsigned fault = 0;
  {
    FileTransaction transaction({this});
    if (!transaction) return false;
    fault_ = 0;
    // Leaving the block without a commit is how an operation that returns false gives up its
    // changes.
    if (operation() && transaction.Commit()) return true;
    // Without a fault, the failure is passed on with no message from here.
    fault = fault_;
  }
  if (fault) Report(text::kAdministrationTitle, fault);
  return false;
}

bool AdminFile::AddEntry(const AdminEntry& entry) {
  AdminEntry complete = entry;
  // Keeps both times equal as long as no entry was seen where they differ.
  if (!second_time_is_used_) complete.second_time = complete.last_use;
  StoredRecord record;
  record.bytes = EncodeEntry(complete);
  if (record.bytes.size() > AdminEntry::kLongest) {
    constexpr unsigned kMessages[] = {text::kSeatRecordTooLong, text::kWorkgroupRecordTooLong,
                                      text::kEmailNameRecordTooLong, text::kDeadLetterRecordTooLong};
    // The messages stand in the order of AdminEntry::Kind, so a new kind needs one at its place.
    // Exactly 3000 bytes are still accepted.
    fault_ = kMessages[entry.kind];
    return false;
  }
  // The keys are made from the encoded record, just as Erase makes them later, so that both agree.
  return AppendRecord(record, KeysOf(DecodeHead(record.bytes)));
}

bool AdminFile::Erase(std::uint16_t number) {
  StoredRecord record;
  for (;;) {
    // Goes on until no record has the number, so duplicates disappear as well, and a number that
    // nobody has is a success. The keys come from the stored record: after a renaming, it is the
    // old name's key that must go.
    Found found = FindRecord({kNumberIndex, number}, record);
    if (found != Found::kFound) return found == Found::kNone;
    if (!DeleteRecord(record, KeysOf(DecodeHead(record.bytes)))) return false;
  }
}

// If adding fails, for instance because the entry is too long, the old one is already erased. So
// this must run in a transaction that isn't committed on false.
bool AdminFile::Replace(const AdminEntry& entry) { return Erase(entry.number) && AddEntry(entry); }

bool AdminFile::WriteUser(AdminEntry user) {
  user.kind = AdminEntry::kUser;
  return Store([&] {
    std::optional<std::vector<AdminEntry>> entries = ReadEntries();
    if (!entries) return false;
    // The workgroups' member lists decide, not the caller's ids. If 0xC000 and 0xC002 list the
    // user, he gets just these two; the group of everyone isn't noted. The secret is written as
    // the caller gives it, so it must come from the stored entry or be a new one.
    user.ids.clear();
    for (const AdminEntry& entry : *entries)
      if (entry.kind == AdminEntry::kWorkgroup && entry.number != kEveryone && ContainsId(entry.ids, user.number))
        user.ids.push_back(entry.number);
    return Replace(user);
  });
}

bool AdminFile::WriteUser(AdminEntry user, std::string_view new_password) {
  // The number goes into the secret, so it must be final before this call.
  user.secret = KitMakeUserSecret(new_password, user.number);
  return WriteUser(std::move(user));
}

bool AdminFile::SetMembership(const Seats& users, std::uint16_t workgroup, const Seats& members) {
  for (std::uint16_t number : users) {
    AdminEntry user;
    Found found = ReadEntry(number, user);
    if (found == Found::kFailed) return false;
    // A number without a user is skipped, not treated as an error.
    if (found == Found::kNone || user.kind != AdminEntry::kUser) continue;
    // Removing the workgroup first keeps it from being listed twice. If the members change from 1
    // and 2 to 2 and 3, user 1 loses it, 2 keeps it and 3 gets it.
    std::erase(user.ids, workgroup);
    if (ContainsId(members, number)) user.ids.push_back(workgroup);
    if (!Replace(user)) return false;
  }
  return true;
}

bool AdminFile::WriteWorkgroup(AdminEntry workgroup) {
  workgroup.kind = AdminEntry::kWorkgroup;
  return Store([&] {
    AdminEntry old;
    if (ReadEntry(workgroup.number, old) == Found::kFailed) return false;
    // The noted number only rises, so a deleted workgroup's number isn't given out again. At
    // 0xC003, writing 0xC005 moves it to 0xC006, and writing 0xC002 leaves it. The group of
    // everyone lies outside this range.
    if (workgroup.number < kNewsOwner && workgroup.number >= NextWorkgroup())
      AdminHeader(own_fields()).next_workgroup() = static_cast<std::uint16_t>(workgroup.number + 1);
    // Former and new members both have to be visited, or those who were removed would still name
    // the workgroup. For a new workgroup the old list is empty.
    Seats users = std::move(old.ids);
    AddIds(users, workgroup.ids);
    return SetMembership(users, workgroup.number, workgroup.ids) && Replace(workgroup);
  });
}

bool AdminFile::WriteEmailName(std::string_view name, const Seats& seats) {
  AdminEntry entry;
  entry.kind = AdminEntry::kEmailName;
  entry.is_email_name = true;
  entry.name = name;
  entry.ids = seats;
  // An e-mail name can't be replaced by number, so the old one is deleted by name. Both steps
  // share the outer transaction.
  return Store([&] { return DeleteEmailName(name) && AddEntry(entry); });
}

bool AdminFile::IsOwnEmailName(std::string_view name, std::uint16_t number) {
  AdminEntry entry;
  // The list must be exactly this one number: for 5, a name for 5 and 7 doesn't qualify.
  return FindEntry(name, AdminEntry::kEmailName, entry) == Found::kFound && entry.ids == Seats{number};
}

bool AdminFile::KeepFormerName(std::string_view former, std::string_view name, std::uint16_t number) {
  return Store([&] {
    // Going back to an earlier name finds it as an e-mail name of its own. That one is removed,
    // since the entry itself has the name again.
    if (IsOwnEmailName(name, number) && !DeleteEmailName(name)) return false;
    StoredRecord record;
    const Found taken = FindRecord({kNameIndex, NameHash(former)}, record, [&](const StoredRecord& stored) {
      return SameName(DecodeHead(stored.bytes).name, former);
    });
    // The entry must already have its new name. If it still had the former one, the search would
    // find it and nothing would be kept. A former name that somebody else has by now is left to
    // him, which counts as a success.
    return taken == Found::kNone ? WriteEmailName(former, {number}) : taken == Found::kFound;
  });
}

bool AdminFile::WriteDeadLetterRecipients(const Seats& seats) {
  AdminEntry entry;
  entry.kind = AdminEntry::kDeadLetter;
  entry.name = "dead";
  entry.ids = seats;
  // The number stays 0, which is where Erase finds the old list.
  return Store([&] { return Replace(entry); });
}

bool AdminFile::SetFullName(std::uint16_t number, std::string_view full_name) {
  return Store([&] {
    // Reading the entry within the transaction keeps its other fields, the secret among them, as
    // they are stored at that moment.
    AdminEntry user;
    Found found = ReadEntry(number, user);
    if (found == Found::kFailed) return false;
    if (found == Found::kNone || user.kind != AdminEntry::kUser) {
      fault_ = text::kSeatRecordMissing;
      return false;
    }
    user.full_name = full_name;
    return Replace(user);
  });
}

bool AdminFile::DeleteEntry(std::uint16_t number) {
  return Store([&] {
    std::optional<std::vector<AdminEntry>> entries = ReadEntries();
    if (!entries) return false;
    for (AdminEntry& entry : *entries) {
      if (entry.number == number || entry.kind == AdminEntry::kEmailName) continue;
      // One removal serves both directions, since a user's ids are workgroups and a workgroup's
      // ids are users, and their numbers don't overlap. Entries that didn't name the number aren't
      // written.
      if (std::erase(entry.ids, number) > 0 && !Replace(entry)) return false;
    }
    return Erase(number);
  });
}

bool AdminFile::DeleteEmailName(std::string_view name) {
  return Store([&] {
    StoredRecord record;
    Found found = FindStored(name, AdminEntry::kEmailName, record);
    // A name that doesn't exist is a success, which WriteEmailName needs when the name is new.
    if (found != Found::kFound) return found == Found::kNone;
    return DeleteRecord(record, KeysOf(DecodeHead(record.bytes)));
  });
}

}  // namespace store
