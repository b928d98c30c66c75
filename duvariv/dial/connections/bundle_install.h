// Access scripts, tariffs and the universal modem's file come to the program's folder from bundles beside the program.
// Each file is written with a stamp, which tells an installed copy from the user's own work, and an old copy from a
// newer one:
//
//   ;==DIGEST NAME.EXT      4 Mar 1999  0:00:00      the MD5 digest, in Base64, of all that follows it
//   IDENT <tab> the entry's identity
//   the entry's text
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/kit/bundle_file.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

inline constexpr char kAccessBundle[] = "ACCESS.RVN", kTariffBundle[] = "TARIFF.RVN", kModemBundle[] = "MODEM.RVN";

struct FileStamp {
  std::string name;
  TimeValue time;
};
// None for a file that has no stamp or was changed since.
std::optional<FileStamp> ReadStamp(std::string_view contents);
std::string StampedText(const BundleEntry& entry, std::string_view text);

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
