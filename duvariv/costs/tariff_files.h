// The tariffs in the program's folder: settings texts whose names end in ".CST".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "duvariv/names.h"

namespace duvariv {

// The name of the carrier; "" when the file has none.
std::string ReadTariffTitle(std::string_view path);
// Of all tariffs in the folder, sorted, without "(free)" and "(unknown)".
std::vector<std::string> ListTariffTitles(const std::string& folder);

}  // namespace duvariv
