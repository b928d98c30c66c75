// The open address book, for the windows that show and change it.
#pragma once

#include <cstdint>
#include <vector>

#include "store/addresses/address_book_file.h"

namespace mailapp {

store::AddressBookFile& GetAddressBook();

// Tells every window that these entries were added, altered or removed.
void NotifyEntriesChanged(const std::vector<std::uint32_t>& entries);

// Opens the list of a person's messages. Nothing happens for a list, or for a person without an address.
void OpenMessagesOfPerson(std::uint32_t entry);

}  // namespace mailapp
