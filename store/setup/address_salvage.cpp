/*
 * Keeps a sound address book and rebuilds any other. A sound one is only attached to the current
 * mail base. Otherwise the entries that can still be read go into a new book, which is built in a
 * folder of its own and replaces the old one when it is complete. Without a result, a step has
 * failed or the user has declined.
 */
#include "store/setup/address_salvage.h"

#include "core/base/format.h"
#include "core/file/path_names.h"
#include "store/addresses/address_book_file.h"
#include "store/mail/mail_base.h"
#include "store/setup/kit_cipher.h"
#include "store/setup/rebuilt_files.h"
#include "store/setup/salvage_steps.h"
#include "store/setup/strings.h"
#include "store/spool/mail_spool.h"

namespace store {
namespace {

// A sound book belongs to this mail base afterwards.
bool KeepIfSound(const std::string& path, MailBase& base, RecordEngine& engine) {
  AddressBookFile book(engine);
  // Attach() looks at no more than the header, so Check() has to go through the contents.
  const bool is_sound = book.Attach(path, base, IndexedFile::kCommit | IndexedFile::kQuiet) && book.Check().empty();
  return is_sound && book.Close();
}

}  // namespace

std::optional<SalvagedAddresses> SalvageAddresses(const DataPaths& paths, RecordEngine& engine) {
  KitCipher cipher;
  MailSpool spool(engine);
  MailBase base(cipher, engine);
  const std::string path = paths.AddressBook();
  RebuiltFiles rebuilt(paths.mail, "ADDRBOOK");
  if (!rebuilt.PutInPlace() || !base.Open(paths.MailBase(), IndexedFile::kCommit, spool)) return std::nullopt;
  if (PathExists(path) && KeepIfSound(path, base, engine))
    return base.Close() ? std::optional(SalvagedAddresses{}) : std::nullopt;

  // If there is no book at all, the list stays empty and a book without entries is made.
  std::vector<AddressEntry> found;
  if (PathExists(path)) {
    XFile probe;  // It opens only while no other program has the book open.
    if (!probe.Open(path, GENERIC_READ, 0, OPEN_EXISTING)) return std::nullopt;
    // Lets go of the file, which ReadRemains() has to open next.
    probe.Abort();
    AddressBookFile old(engine);
    found = old.ReadRemains(path, kSalvageFlags);
    // Asked before Begin(), so a refusal leaves the old book where it is.
    if (HasUnread(old) &&
        !AskToLeaveOutUnread(path, FormatRes(text::kEntriesLeft, static_cast<unsigned>(found.size()))))
      return std::nullopt;
  }

  AddressBookFile fresh(engine);
  const bool is_made = rebuilt.Begin() && fresh.Create(rebuilt.folder() + "ADDRBOOK", base);
  const std::optional<unsigned> kept = is_made ? fresh.Restore(found) : std::nullopt;
  if (!kept || !fresh.Close() || !rebuilt.Complete() || !rebuilt.PutInPlace() || !base.Close()) return std::nullopt;
  return SalvagedAddresses{.was_damaged = true, .entries = *kept};
}

}  // namespace store
