// Makes new news files from damaged ones, as mail_salvage.h does for mail.
//
// Articles, groups and rating services keep their numbers, so that the users' read marks and limits stay valid. What
// the old base still tells of groups, readers, rules, servers and requests is kept; without it, the groups are those
// that the articles name.
//
// The old files stay until the new ones are complete, and then in the folder NEWSBASE.old.
#pragma once

#include <optional>

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

struct SalvagedNews {
  unsigned articles = 0;           // the number of articles recovered
  unsigned lost = 0;               // whose texts are damaged
  bool has_old_base = false;       // If false, readers, servers, ratings or rules are lost.
  bool has_lost_settings = false;  // Some groups keep their articles for the longest time now.
};

// No program may have the news files open.
[[nodiscard]] std::optional<SalvagedNews> SalvageNews(const DataPaths& paths, RecordEngine& engine = SharedEngine());

}  // namespace store
