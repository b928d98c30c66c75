// How a list shows dates: which of date, weekday and time, in which order, and how each is written.
#pragma once

#include <string>
#include <string_view>

#include "core/base/time_value.h"
#include "core/file/profile_store.h"
#include "uikit/namespace.h"

namespace uikit {

struct DateDisplay {
  int order = 0;       // of date, weekday (Y) and time: DYT, DTY, YTD, YDT, TDY, TYD
  int date_order = 0;  // DMY, MDY, YMD
  bool show_time = true, show_day = false;
  bool hours24 = true;
  bool month_text = false;
  bool operator==(const DateDisplay&) const = default;

  // The keys begin with the prefix. Settings from before there were prefixes are read, too, and replaced when saved.
  // With defaults, only what differs from them is kept.
  void Load(const ProfileStore& store, std::string_view section, std::string_view sub, std::string_view prefix);
  void Save(ProfileStore& store, std::string_view section, std::string_view sub, std::string_view prefix,
            const DateDisplay* defaults = nullptr) const;

  // Puts the separator before everything that may become a column of its own, including the padding of a one-digit hour
  // or day. Returns "" for an unset time.
  std::string Format(TimeValue time, char separator, int zone = kLocalZone) const;
};

}  // namespace uikit
