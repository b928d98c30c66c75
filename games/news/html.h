// The client's pages: "file:///" and the name of an entry of "tessaril.ff". Where the archive has that name also under
// the code of the player's language, such as "nl/help.htm", that one is taken.
#pragma once

#include <optional>
#include <string>

#include "outside/pages/archive.h"
#include "outside/pages/page.h"

namespace games {

// "file:///" and the name, with ".htm" when it has no dot.
std::string PageAddress(std::string_view name);

class CHtml {
 public:
  // Loads a page with its pictures. If it is missing, the result is a page that says so.
  pages::Page Load(const std::string& address);

 private:
  const std::string* Find(std::string_view address);

  std::optional<pages::Archive> archive_;  // read when it is first needed
};

}  // namespace games
