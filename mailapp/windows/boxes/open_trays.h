// Opens the windows that list mail. Each function returns null after it has told the user why it failed.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace items {
class MessageItem;
}

namespace mailapp {

class DocMailBox;
class DocTray;

DocMailBox* OpenMailBox(const std::string& name);  // a box that the base doesn't have is made
DocTray* OpenOutTray();
DocTray* OpenWasteBasket();
DocTray* OutTrayDoc();  // the open one; null only during start-up and exit
// The out tray if this letter of the user's waits there, else null. Whoever edits it again has to take it back, or its
// recipients get both.
DocTray* OutTrayOf(const items::MessageItem& letter);

// New filed lists.
DocTray* OpenMailroomView();
DocTray* OpenTagList(const std::vector<std::uint32_t>& tags);
// The messages of an entry of the address book. `entries` are the numbers under which the mail base lists them.
DocTray* OpenMessageList(const std::string& title, std::uint32_t entry, const std::vector<std::uint32_t>& entries);

// A filed list of the last session, by its section of the settings.
DocTray* RestoreFiledList(const std::string& section, const std::string& name);

}  // namespace mailapp
