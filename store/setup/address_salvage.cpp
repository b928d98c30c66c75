#include "store/setup/address_salvage.h"

#include "core/file/path_names.h"
#include "store/mail/mail_base.h"
#include "store/setup/address_file.h"
#include "store/setup/kit_cipher.h"
#include "store/spool/mail_spool.h"

namespace store {

std::optional<SalvagedAddresses> SalvageAddresses(const DataPaths& paths, RecordEngine& engine) {
  KitCipher cipher;
  MailSpool spool(engine);
  MailBase base(cipher, engine);
  AddressFile addresses(engine);
  const std::string path = paths.AddressBook();
  if (!base.Open(paths.MailBase(), IndexedFile::kCommit, spool)) return std::nullopt;

  // TODO(addresses): also rebuild a book that opens but fails its check, and copy the readable entries of the old file
  // with their numbers.
  const SalvagedAddresses result{.was_damaged = !PathExists(path) || !addresses.Attach(path, base)};
  if (result.was_damaged) {
    if (PathExists(path) && RenameFile(path, UnusedFileName(path + ".old")) != RenameResult::kDone) return std::nullopt;
    if (!addresses.Create(path, base)) return std::nullopt;
  }
  return addresses.Close() && base.Close() ? std::optional(result) : std::nullopt;
}

}  // namespace store
