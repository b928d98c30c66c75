#include "store/setup/address_salvage.h"

#include "core/file/path_names.h"
#include "store/addresses/address_book_file.h"
#include "store/mail/mail_base.h"
#include "store/setup/kit_cipher.h"
#include "store/setup/salvage_steps.h"
#include "store/spool/mail_spool.h"

namespace store {
namespace {

// A sound book belongs to this mail base afterwards.
bool KeepIfSound(const std::string& path, MailBase& base, RecordEngine& engine) {
  AddressBookFile book(engine);
  const bool is_sound = book.Attach(path, base, IndexedFile::kCommit | IndexedFile::kQuiet) && book.Check().empty();
  return is_sound && book.Close();
}

bool RenameToOld(const std::string& path) {
  return !PathExists(path) || RenameFile(path, UnusedFileName(path + ".old")) == RenameResult::kDone;
}

}  // namespace

std::optional<SalvagedAddresses> SalvageAddresses(const DataPaths& paths, RecordEngine& engine) {
  KitCipher cipher;
  MailSpool spool(engine);
  MailBase base(cipher, engine);
  const std::string path = paths.AddressBook(), fresh_path = path + ".new";
  if (!base.Open(paths.MailBase(), IndexedFile::kCommit, spool)) return std::nullopt;
  if (PathExists(path) && KeepIfSound(path, base, engine))
    return base.Close() ? std::optional(SalvagedAddresses{}) : std::nullopt;

  std::vector<AddressEntry> found;
  if (PathExists(path)) {
    XFile probe;  // It opens only while no other program has the book open.
    if (!probe.Open(path, GENERIC_READ, 0, OPEN_EXISTING)) return std::nullopt;
    probe.Abort();
    found = AddressBookFile(engine).ReadRemains(path, kSalvageFlags);
  }

  // The old book stays in its place until the new one is whole.
  AddressBookFile fresh(engine);
  const std::optional<unsigned> kept = fresh.Create(fresh_path, base) ? fresh.Restore(found) : std::nullopt;
  if (!kept || !fresh.Close() || !RenameToOld(path) || RenameFile(fresh_path, path) != RenameResult::kDone ||
      !base.Close())
    return std::nullopt;
  return SalvagedAddresses{.was_damaged = true, .entries = *kept};
}

}  // namespace store
