// Access scripts, tariffs and the universal modem's file come to the program's folder from bundles beside the program.
// Each is written with a stamp.
#pragma once

#include <string>
#include <string_view>

#include "core/kit/bundle_file.h"
#include "duvariv/costs/file_stamp.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

inline constexpr char kAccessBundle[] = "ACCESS.RVN", kTariffBundle[] = "TARIFF.RVN", kModemBundle[] = "MODEM.RVN";

// An older copy is replaced, and the user's own file of that name is moved aside; the user is then asked, under the
// text `title`, whether to keep it. Any other stamped file stays.
[[nodiscard]] bool InstallEntry(const std::string& folder, unsigned title, BundleFile& bundle,
                                const BundleEntry& entry);
// True also when the bundle has no such file.
[[nodiscard]] bool UpdateFromBundle(const std::string& folder, unsigned title, std::string_view file_name,
                                    BundleFile& bundle);

// These run at every start.
void UpdateAccessScripts(const Configuration& configuration);
bool UpdateTariffs(const Configuration& configuration);
void RemoveFromRunList(const Configuration& configuration);

}  // namespace duvariv
