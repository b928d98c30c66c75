/*
 * Words the cells of calls and summaries, which take separate ways through the state, the date and
 * the duration. The line for copying is built from the same methods by way of the column table, so
 * it follows what the columns say. Durations put hours, or days and hours, before a shared tail of
 * minutes and seconds.
 */
#include "duvariv/costs/windows/call_texts.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/windows/call_columns.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr int kMinute = 60, kHour = 3600;

// Gives only what is below the hour, with a leading colon: 3725 seconds become ":02:05".
std::string MinutesAndSeconds(std::int64_t seconds) {
  return FormatStr(":%1!.2lu!:%2!.2lu!", static_cast<int>(seconds % kHour / kMinute),
                   static_cast<int>(seconds % kMinute));
}

std::string CallDuration(std::int32_t seconds) {
  // Days are split off from one full day on: 86399 seconds give "23:59:59", 90000 give
  // "1:01:00:00".
  if (seconds < kSecondsPerDay) return FormatTotalDuration(seconds);
  return FormatStr("%1!lu!:%2!.2lu!", seconds / kSecondsPerDay, seconds % kSecondsPerDay / kHour) +
         MinutesAndSeconds(seconds);
}

unsigned StateText(CallRecord::State state) {
  using enum CallRecord::State;
  switch (state) {
    case kDialled:
      return text::kCallDialled;
    case kConnected:
      return text::kCallIncomplete;
    case kCompleted:
      return text::kCallCompleted;
    case kNoCharge:
      return text::kCallNotCharged;
    default:
      return text::kCallStateUnknown;
  }
}

}  // namespace

// A total never splits off days, so 90000 seconds give "25:00:00".
std::string FormatTotalDuration(std::int64_t seconds) {
  return std::to_string(seconds / kHour) + MinutesAndSeconds(seconds);
}

// The cost comes in hundredths of the unit shown: 1250 reads "12.500", or ">12.500" as a lower
// bound.
std::string FormatCost(double cost, bool is_lower_bound) {
  constexpr double kMinorUnits = 100;
  return FormatStr(is_lower_bound ? ">%1!#.3f!" : "%1!#.3f!", cost / kMinorUnits);
}

// Works on its own copy, so the caller's format keeps its time and day.
DateDisplay DateOnly(DateDisplay display) {
  display.show_time = display.show_day = false;
  return display;
}

std::string CallTexts::State(const CallRecord& record) const {
  if (record.IsCall()) return LoadString(StateText(record.state));
  // The arrow leads on to Date, which gives the last day of the same summary.
  return DateOnly(dates).Format(record.LocalPeriodStart(), '\t', 0) + " ->";
}

std::string CallTexts::Date(const CallRecord& record) const {
  if (record.IsCall()) return dates.Format(record.LocalStart(), '\t', 0);
  const std::string last_day = DateOnly(dates).Format(record.LocalStart(), '\t', 0);
  if (record.kind == CallRecord::Kind::kShownSummary) return last_day;
  return last_day + "\t " + LoadString(record.IsStoredSummary() ? text::kSummaryRow : text::kSubtotalRow);
}

std::string CallTexts::Duration(const CallRecord& record) const {
  return record.IsCall() ? CallDuration(record.duration) : FormatTotalDuration(record.duration);
}

std::string CallTexts::Cost(const CallRecord& record) const {
  // This is tested before the cost, so a call without charge never reads "?".
  if (record.state == CallRecord::State::kNoCharge) return "--- ";
  return record.HasCost() ? FormatCost(record.cost, !record.HasFullCost()) : "?";
}

std::string CallTexts::User(const CallRecord& record) const {
  // Only the order by date spells out that a row covers all users; otherwise the cell stays empty.
  if (record.seat == kAllSeats) return sort == SortKey::kDate ? LoadString(text::kAllUsers) : "";
  const std::string name = name_of(record.seat);
  return name.empty() ? FormatRes(text::kNamelessSeat, record.seat) : name;
}

std::string CallTexts::Carrier(const CallRecord& record) const {
  if (record.carrier == kNoCarrier) return {};
  const std::string name = carriers.NameOf(record.carrier);
  return name.empty() ? LoadString(text::kNamelessCarrier) : name;
}

std::string CallTexts::CopiedLine(const CallRecord& record) const {
  std::string line;
  for (const CallColumn& column : kCallColumns) {
    std::string cell = (this->*column.text)(record);
    // A tab ends a cell in the copied line, so the tabs between the fields of a date can't stay.
    if (column.style == CellStyle::kDate) CollapseBlanks(cell, Blanks::kSingle);
    if (!cell.empty()) line += cell + '\t';
  }
  return line + "\r\n";
}

}  // namespace duvariv
