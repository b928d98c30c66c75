// The tariffs in the program's folder: settings texts whose names end in ".CST".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/file/profile_store.h"
#include "duvariv/namespace.h"

namespace duvariv {

// Returns an empty store, without an error message, if the file can't be read.
ProfileStore ReadTariffFile(std::string_view path);
// The name of the carrier; "" when the file has none.
std::string ReadTariffTitle(std::string_view path);
// The name of the first file with that title, in any case; "" when there is none. The user's own files come before the
// installed ones: a sample whose prices were changed keeps its title.
std::string FindTariffFile(const std::string& folder, std::string_view carrier);
// Returns the titles of all tariffs in the folder, sorted and without duplicates, "(free)" and "(unknown)".
std::vector<std::string> ListTariffTitles(const std::string& folder);

}  // namespace duvariv
