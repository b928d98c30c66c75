// Turns what a server sends, or what is shipped, into a page.
#pragma once

#include <optional>
#include <string>

#include "outside/pages/archive.h"
#include "outside/pages/page.h"

namespace games {

// HTML, a picture or plain text; nothing for anything else. The type is the server's, and may be empty.
std::optional<pages::Page> MakePage(const std::string& address, std::string_view type, std::string bytes);

// "file:///" addresses name the entries of the pages' archive, never the user's own files. Where a page exists in the
// language that the games client is set to, that one is taken.
class LocalPages {
 public:
  LocalPages();
  const std::string* Find(std::string_view address) const;  // null when there is none

 private:
  std::optional<pages::Archive> archive_;
  std::string language_;
};

}  // namespace games
