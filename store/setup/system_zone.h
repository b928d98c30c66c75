// The time zone that the system runs in, as the site's settings name it (store/admin/site_settings.h).
#pragma once

#include <functional>
#include <string>

#include "core/base/time_value.h"
#include "store/namespace.h"

namespace store {

// "+0100, eu". Where no known rule fits, it names the next change only, and has to be renewed after that.
std::string SystemZoneText(TimeValue now, const std::function<int(TimeValue)>& offset_at);
std::string SystemZoneText();

}  // namespace store
