/*
 * Turns a snapshot of the program's state into the text and lamps of the dashboard, without
 * touching a window or keeping anything between calls. DescribeDashboard puts the connection first
 * and then goes through the table of services, whose rows supply the texts for one shared
 * function. Lines start from a normal state, which activity or a fault then overrides, and extra
 * counts are added to the detail only when they aren't zero.
 */
#include "duvariv/shell/frame/dashboard.h"

#include "core/base/format.h"
#include "duvariv/shell/frame/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

using Lamp = DashboardLine::Lamp;
using Link = DashboardFacts::Link;

struct ServiceTexts {
  Service service;
  unsigned title, working, count;
};
// The order of the rows is the order of the lines on the dashboard.
constexpr ServiceTexts kServiceTexts[] = {
    {Service::kMailIn, text::kMailInLine, text::kStateFetching, text::kCountFetched},
    {Service::kMailOut, text::kMailOutLine, text::kStateSending, text::kCountSent},
    {Service::kNewsIn, text::kNewsInLine, text::kStateFetching, text::kCountFetched},
    {Service::kNewsOut, text::kNewsOutLine, text::kStatePosting, text::kCountPosted},
    {Service::kExpiry, text::kExpiryLine, text::kStateExpiring, text::kCountExpired},
};

std::string DescribeCall(const CallRecord& call) {
  constexpr int kMinute = 60, kHour = 3600;
  constexpr double kMinorUnits = 100;
  // 3725 seconds become 1 hour, 2 minutes and 5 seconds.
  std::string text =
      FormatRes(text::kCallTime, call.duration / kHour, call.duration % kHour / kMinute, call.duration % kMinute);
  // A free carrier comes before the cost, whatever that is. A negative cost adds nothing, while
  // 250 is shown as 2.5; kMinorUnits is a double so that the fraction isn't lost.
  if (call.carrier == kFreeCarrier)
    text += LoadString(text::kCallIsFree);
  else if (call.cost >= 0)
    text += FormatRes(text::kCallCost, call.cost / kMinorUnits);
  return text;
}

DashboardLine DescribeConnection(const DashboardFacts& facts) {
  // In the order of Link.
  static constexpr std::pair<Lamp, unsigned> kStates[] = {{Lamp::kIdle, text::kStateOffline},
                                                          {Lamp::kBusy, text::kStateDialling},
                                                          {Lamp::kBusy, text::kStateHangingUp},
                                                          {Lamp::kReady, text::kStateOnline}};
  // The link is the index, so a new value of Link needs a row at the same place.
  const auto& [lamp, state] = kStates[static_cast<int>(facts.link)];
  DashboardLine line{lamp, LoadString(text::kConnectionLine), LoadString(state), facts.connection};
  if (facts.call) {
    const std::string call = DescribeCall(*facts.call);
    // Only when offline is the call presented as the last one; in the other states it is shown
    // plainly.
    line.detail += ", " + (facts.link == Link::kOffline ? FormatRes(text::kLastCall, call) : call);
  }
  if (facts.counters) line.detail += FormatRes(text::kLineCounters, facts.counters->received, facts.counters->sent);
  if (facts.idle_seconds_left) line.detail += FormatRes(text::kIdleSeconds, facts.idle_seconds_left);
  // Comes last, so that closed files turn the lamp to failed whatever the link is doing. The state
  // still tells of the link.
  if (!facts.has_files) {
    line.lamp = Lamp::kFailed;
    line.failure = LoadString(text::kFilesNotOpen);
  }
  return line;
}

DashboardLine DescribeService(const ServiceTexts& texts, const DashboardFacts& facts) {
  const ServiceStatus& status = facts.transfers[texts.service];
  DashboardLine line{facts.link == Link::kOnline ? Lamp::kReady : Lamp::kIdle, LoadString(texts.title),
                     LoadString(text::kStateIdle), FormatRes(texts.count, status.done), status.failure};
  // Activity goes before an old failure: the lamp shows busy during a new attempt, though the
  // failure's text stays in the line.
  if (status.activity != ServiceStatus::Activity::kIdle) {
    line.lamp = Lamp::kBusy;
    line.state =
        LoadString(status.activity == ServiceStatus::Activity::kWorking ? texts.working : text::kStateConnecting);
  } else if (!status.failure.empty()) {
    line.lamp = Lamp::kFailed;
    line.state = LoadString(text::kStateFailed);
  }
  if (status.waiting) line.detail += FormatRes(text::kCountWaiting, status.waiting);
  if (status.rejected) line.detail += FormatRes(text::kCountRejected, status.rejected);
  // The lines of the group list belong to incoming news alone.
  if (texts.service == Service::kNewsIn && facts.transfers.group_list_lines)
    line.detail += FormatRes(text::kCountGroups, facts.transfers.group_list_lines);
  return line;
}

}  // namespace

std::vector<DashboardLine> DescribeDashboard(const DashboardFacts& facts) {
  std::vector<DashboardLine> lines{DescribeConnection(facts)};
  for (const ServiceTexts& texts : kServiceTexts) lines.push_back(DescribeService(texts, facts));
  return lines;
}

}  // namespace duvariv
