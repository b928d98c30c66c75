// What the wizard for a new mail list needs of the address book.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace mailapp {

struct ListedPerson {
  std::uint32_t entry = 0;
  std::string text;  // name and address
};
std::vector<ListedPerson> ListPersons();  // by name
void OpenMessagesOfPerson(std::uint32_t entry);

}  // namespace mailapp
