// What the main window's dashboard says: a line for the connection, and one for each kind of transfer.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "duvariv/costs/call_record.h"
#include "duvariv/dial/connections/dialler.h"
#include "duvariv/net/session/net_status.h"

namespace duvariv {

struct DashboardLine {
  enum class Lamp { kIdle, kReady, kBusy, kFailed };

  Lamp lamp = Lamp::kIdle;
  std::string title, state, detail;
  std::string failure;  // stays until the next success

  bool operator==(const DashboardLine&) const = default;
};

struct DashboardFacts {
  enum class Link { kOffline, kDialling, kHangingUp, kOnline };

  Link link = Link::kOffline;
  std::string connection;
  std::optional<CallRecord> call;  // in progress, or else the last one; with its cost
  std::optional<LineCounters> counters;
  unsigned idle_seconds_left = 0;
  bool has_files = true;
  NetStatus transfers;
};

std::vector<DashboardLine> DescribeDashboard(const DashboardFacts& facts);

}  // namespace duvariv
