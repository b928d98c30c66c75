// The place that the user dials from, and what is dialled from there.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

struct RASENTRY;

struct DiallingLocation {
  DWORD country = 0;
  std::string area_code;
  std::string outside_access;  // dialled first, for an outside line
};

// It stands in the registry, below "Telephony\Locations". There is none until the user has given one.
std::optional<DiallingLocation> GetDiallingLocation();
[[nodiscard]] bool SetDiallingLocation(const DiallingLocation& location);

// Without a location the area code and the number are dialled as they stand.
std::string NumberToDial(DWORD country, std::string_view area_code, std::string_view number);
std::string NumberToDial(const RASENTRY& entry);
