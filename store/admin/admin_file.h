// LARKMOOR.USR: who uses this installation, and what all of them share. Both programs and all users have it open.
//
// Each user's entry holds the installation's key, sealed with his password: without this file, no stored mail can be
// read. So it is copied whole to LARKMOOR.BAK beside it after each change.
//
//   header's own fields (AdminHeader)
//   index 2  the site's settings, under the value 1
//         3  entries by number: users 1 to 99, workgroups from 0xC000, 0xFFFF for everyone, 0 for dead letters
//         4  entries by the hash of their name: users, workgroups, e-mail names
//
//   settings record:   0  u16  n        11  n  sealed (KitSeal): the text, with a NUL behind it
//
// A user's entry names his workgroups, and a workgroup's its members; every operation keeps both in step.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "store/admin/admin_entry.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/record_file.h"
#include "store/records/refreshed.h"

namespace store {

struct SignOn {
  std::string_view name, password;
  bool quiet = false;       // shows no error message
  bool only_alone = false;  // with quiet: only a user who signs on without the dialog
};

class AdminFile : public RecordFile {
 public:
  using RecordFile::RecordFile;

  // Creates the file with a new key and the user "larkmoor", who has no password and is then signed on.
  [[nodiscard]] bool Create(std::string_view path);
  // Returns the user's number. The flags are those of IndexedFile, besides kCommit.
  [[nodiscard]] std::optional<std::uint16_t> Open(std::string_view path, std::uint16_t flags, const SignOn& who,
                                                  bool* not_found = nullptr);
  // Opens the file without signing on. Names can then be read, but entries can't.
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, bool quiet = false, bool* not_found = nullptr);
  // Whether something in the file couldn't be read when it was opened or changed. From then on the copy stays as it is.
  bool HasDamage() const { return is_damaged() || has_damaged_record_; }
  // Checks somebody else's name and password, without showing errors or signing on. Returns kNone if either is wrong.
  [[nodiscard]] Found CheckSignOn(std::string_view name, std::string_view password, std::uint16_t& user);
  // After signing on: notes when that was, if the disk allows, and returns what the user may do.
  [[nodiscard]] std::optional<std::uint32_t> BeginSession(std::uint16_t user);
  // Whether a LARKMOOR runs for this user.
  bool IsUserSignedOn(std::uint16_t user);
  // The stamp records which build of which program last maintained the file.
  [[nodiscard]] bool StampBuild(std::string_view date, std::string_view time);
  bool IsBuildStamped();

  [[nodiscard]] bool LoadTables(SeatTables& tables);
  [[nodiscard]] bool LoadSettings(SiteSettings& settings);
  // Reloads both if any program has changed the file since the last call.
  [[nodiscard]] Refreshed Refresh(SeatTables& tables, SiteSettings& settings);
  [[nodiscard]] bool WriteSettings(std::string_view text);  // lines ended by CR
  // Reads the stored settings, lets `change` alter them and writes them back, all under one lock, so that no other
  // program's change is lost. `settings` then has the result.
  [[nodiscard]] bool ChangeSettings(SiteSettings& settings, const std::function<void(ProfileStore&)>& change);

  [[nodiscard]] Found ReadEntry(std::uint16_t number, AdminEntry& entry);
  [[nodiscard]] Found FindEntry(std::string_view name, AdminEntry::Kind kind, AdminEntry& entry);
  // Users, workgroups and e-mail names. A damaged entry is left out.
  [[nodiscard]] std::optional<std::vector<AdminEntry>> ReadEntries();
  [[nodiscard]] std::optional<std::uint32_t> ReadRights(std::uint16_t user);  // with those of his workgroups
  // These return 0 if all numbers are taken.
  [[nodiscard]] std::optional<std::uint16_t> FindFreeUser() { return FindFreeNumber(1, kLastUser); }
  // A number that no workgroup has had before: an unsent letter or a stored copy may still name one that is gone.
  [[nodiscard]] std::optional<std::uint16_t> FindFreeWorkgroup();
  // Looks for an entry that has this name. The one with `own_number` doesn't count; all e-mail names have the number 0.
  [[nodiscard]] Found FindNameConflict(std::string_view name, std::optional<std::uint16_t> own_number);

  // Each replaces the old entry of that number or name. A user's workgroups are kept, whatever his ids say.
  [[nodiscard]] bool WriteUser(AdminEntry user);
  [[nodiscard]] bool WriteUser(AdminEntry user, std::string_view new_password);
  [[nodiscard]] bool WriteWorkgroup(AdminEntry workgroup);
  [[nodiscard]] bool WriteEmailName(std::string_view name, const Seats& seats);
  // For a user or a workgroup with a new e-mail name: whoever writes to the former one still reaches them. It becomes
  // an e-mail name of its own, which can be removed.
  [[nodiscard]] bool KeepFormerName(std::string_view former, std::string_view name, std::uint16_t number);
  // Whether this is an e-mail name of that user or workgroup alone.
  [[nodiscard]] bool IsOwnEmailName(std::string_view name, std::uint16_t number);
  [[nodiscard]] bool WriteDeadLetterRecipients(const Seats& seats);
  [[nodiscard]] bool SetFullName(std::uint16_t user, std::string_view full_name);

  [[nodiscard]] bool DeleteEntry(std::uint16_t number);
  [[nodiscard]] bool DeleteEmailName(std::string_view name);

  bool EndWrite() override;

 private:
  void DeclareIndexes() override;

  template <typename Operation>
  bool Store(Operation operation);
  std::uint16_t NextWorkgroup();
  std::optional<std::uint16_t> FindFreeNumber(std::uint16_t first, std::uint16_t last);
  Found FindStored(std::string_view name, AdminEntry::Kind kind, StoredRecord& record);
  bool AddEntry(const AdminEntry& entry);
  bool Replace(const AdminEntry& entry);  // the one of that number
  bool Erase(std::uint16_t number);
  bool SetMembership(const Seats& users, std::uint16_t workgroup, const Seats& members);
  std::optional<std::string> ReadSettingsText();
  bool NoteSignOn(std::uint16_t user);
  bool LimitRights();
  // Returns false if a key can't be read, or as soon as `visit` does.
  bool VisitKeys(unsigned index, const std::function<bool(std::uint32_t record)>& visit);
  void CheckRecords();
  void CopyToBackup();

  unsigned fault_ = 0;                // the id of the message that says why an entry can't be written
  bool second_time_is_used_ = false;  // by something else than the last use
  bool has_damaged_record_ = false;
  static constexpr std::uint32_t kUnknownCounter = 0xFFFFFFFF;
  std::uint32_t known_counter_ = kUnknownCounter;   // the change counter when the tables were loaded
  std::uint32_t copied_counter_ = kUnknownCounter;  // the change counter when the backup was made
};

}  // namespace store
