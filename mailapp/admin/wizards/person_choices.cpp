#include "mailapp/admin/wizards/person_choices.h"

namespace mailapp {

// TODO(admin): these two need the address book.
std::vector<ListedPerson> ListPersons() { return {}; }
void OpenMessagesOfPerson(std::uint32_t) {}

}  // namespace mailapp
