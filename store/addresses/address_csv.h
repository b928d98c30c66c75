// The persons of the address book as comma-separated rows, for other programs and from them.
//
//   Ben Harlow,ben@example.org,Plans the walks
//   Cleo Marsh,"cleo@example.net, cleo@work.example",
//   Dora Finch,dora@example.org,,automatic
//
// The program has added Dora by itself, when she was written to.
// Files are written in UTF-8. One that isn't UTF-8 is read as Windows-1252.
#pragma once

#include <optional>
#include <string>

namespace store {

class AddressBookFile;

// Returns the number of persons. Lists are not written.
[[nodiscard]] std::optional<unsigned> ExportAddresses(AddressBookFile& book, const std::string& path, bool append);

struct ImportedAddresses {
  unsigned added = 0;    // persons
  unsigned known = 0;    // addresses that the book already had, and persons without one
  unsigned invalid = 0;  // invalid addresses, and rows that name nobody or have other columns than these
  bool operator==(const ImportedAddresses&) const = default;
};
// After a failure nothing is added.
[[nodiscard]] std::optional<ImportedAddresses> ImportAddresses(AddressBookFile& book, const std::string& path);

}  // namespace store
