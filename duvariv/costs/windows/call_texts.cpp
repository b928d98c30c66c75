#include "duvariv/costs/windows/call_texts.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/windows/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

using State = CallRecord::State;

constexpr int kMinute = 60, kHour = 3600;

std::string MinutesAndSeconds(std::int64_t seconds) {
  return FormatStr(":%1!.2lu!:%2!.2lu!", static_cast<int>(seconds % kHour / kMinute),
                   static_cast<int>(seconds % kMinute));
}

std::string CallDuration(std::int32_t seconds) {
  if (seconds < kSecondsPerDay) return FormatTotalDuration(seconds);
  return FormatStr("%1!lu!:%2!.2lu!", seconds / kSecondsPerDay, seconds % kSecondsPerDay / kHour) +
         MinutesAndSeconds(seconds);
}

unsigned StateText(State state) {
  switch (state) {
    case State::kDialled:
      return text::kCallDialled;
    case State::kConnected:
      return text::kCallIncomplete;
    case State::kCompleted:
      return text::kCallCompleted;
    case State::kNoCharge:
      return text::kCallNotCharged;
    default:
      return text::kCallStateUnknown;
  }
}

}  // namespace

std::string FormatTotalDuration(std::int64_t seconds) {
  return std::to_string(seconds / kHour) + MinutesAndSeconds(seconds);
}

std::string FormatCost(double cost, bool is_lower_bound) {
  constexpr double kMinorUnits = 100;
  return FormatStr(is_lower_bound ? ">%1!#.3f!" : "%1!#.3f!", cost / kMinorUnits);
}

DateDisplay DateOnly(DateDisplay display) {
  display.show_time = display.show_day = false;
  return display;
}

std::string CallTexts::Cell(const CallRecord& record, SortKey column) const {
  switch (column) {
    case SortKey::kState:
      if (record.IsCall()) return LoadString(StateText(record.state));
      return DateOnly(dates).Format(record.LocalPeriodStart(), '\t', 0) + " ->";
    case SortKey::kNumber:
      return record.number;
    case SortKey::kDuration:
      return record.IsCall() ? CallDuration(record.duration) : FormatTotalDuration(record.duration);
    case SortKey::kCost:
      if (record.state == State::kNoCharge) return "--- ";
      return record.HasCost() ? FormatCost(record.cost, !record.HasFullCost()) : "?";
    case SortKey::kUser:
      return UserText(record.seat);
    case SortKey::kCarrier:
      return CarrierText(record.carrier);
    default:
      return DateText(record);
  }
}

std::string CallTexts::DateText(const CallRecord& record) const {
  if (record.IsCall()) return dates.Format(record.LocalStart(), '\t', 0);
  const std::string last_day = DateOnly(dates).Format(record.LocalStart(), '\t', 0);
  if (record.kind == CallRecord::Kind::kShownSummary) return last_day;
  return last_day + "\t " + LoadString(record.IsStoredSummary() ? text::kSummaryRow : text::kSubtotalRow);
}

std::string CallTexts::UserText(std::uint16_t seat) const {
  if (seat == kAllSeats) return sort == SortKey::kDate ? LoadString(text::kAllUsers) : "";
  const std::string name = name_of(seat);
  return name.empty() ? FormatRes(text::kNamelessSeat, seat) : name;
}

std::string CallTexts::CarrierText(CarrierId carrier) const {
  if (carrier == kNoCarrier) return {};
  const std::string name = carriers.NameOf(carrier);
  return name.empty() ? LoadString(text::kNamelessCarrier) : name;
}

std::string CallTexts::CopiedLine(const CallRecord& record) const {
  std::string line;
  for (int column = 0; column < kCallColumns; ++column) {
    std::string cell = Cell(record, static_cast<SortKey>(column));
    if (static_cast<SortKey>(column) <= SortKey::kDate) CollapseBlanks(cell, Blanks::kSingle);
    if (!cell.empty()) line += cell + '\t';
  }
  return line + "\r\n";
}

}  // namespace duvariv
