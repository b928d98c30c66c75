// Dates and zones as message headers have them: "Tue, 15 Dec 1998 13:45:10 +0100", and what old mailers made of it.
#pragma once

#include <optional>
#include <string_view>

#include "core/base/time_value.h"
#include "core/text/header_tokenizer.h"

namespace core {

struct HeaderDate {
  TimeValue time;  // universal
  int zone = 0;    // as written; the local one when it isn't known
};

// Leaves the token behind the date. The month-first form of ctime is read too, but counts as an error.
HeaderDate ParseDateValue(HeaderTokenizer& tokenizer, std::string_view value);
TimeValue ParseDateText(std::string_view text);
// "+0100", "EST" or a military letter, in seconds east of universal time.
std::optional<int> ParseZoneText(std::string_view text);

}  // namespace core
