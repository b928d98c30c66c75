// The first line of a file that was installed from a bundle. It tells an installed copy from the user's own work, and
// an old copy from a newer one:
//
//   ;==DIGEST NAME.EXT      4 Mar 1999  0:00:00      the MD5 digest, in Base64, of all that follows it
//   IDENT <tab> the entry's identity
//   the entry's text
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/kit/bundle_file.h"
#include "duvariv/namespace.h"

namespace duvariv {

inline constexpr std::size_t kInstalledNameLength = 12;  // the most that the stamp has room for

struct FileStamp {
  std::string name;
  TimeValue time;
};
// None for a file that has no stamp or was changed since.
std::optional<FileStamp> ReadStamp(std::string_view contents);
std::string StampedText(const BundleEntry& entry, std::string_view text);

}  // namespace duvariv
