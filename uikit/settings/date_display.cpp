#include "uikit/settings/date_display.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "core/base/format.h"

namespace uikit {
namespace {

constexpr std::string_view kOrders[] = {"DYT", "DTY", "YTD", "YDT", "TDY", "TYD"};
constexpr std::string_view kDateOrders[] = {"DMY", "MDY", "YMD"};
constexpr std::string_view kOrderKey = "Display", kDateOrderKey = "Dates";

struct Switch {
  std::string_view key;
  bool DateDisplay::*value;
};
constexpr Switch kSwitches[] = {{"Show time", &DateDisplay::show_time},
                                {"Show day", &DateDisplay::show_day},
                                {"24 hours", &DateDisplay::hours24},
                                {"Month text", &DateDisplay::month_text}};

std::string Join(std::string_view prefix, std::string_view key) { return std::string(prefix) + std::string(key); }

void Choose(std::span<const std::string_view> texts, std::string_view text, int& chosen) {
  if (const auto found = std::ranges::find(texts, text); found != texts.end()) chosen = int(found - texts.begin());
}

// Without a leading zero, but as wide as with one.
std::string Padded(int number, char separator) {
  const std::string text = std::to_string(number);
  return number < 10 ? separator + text : text;
}

}  // namespace

void DateDisplay::Load(const ProfileStore& store, std::string_view section, std::string_view sub,
                       std::string_view prefix) {
  if (!store.GetString(section, sub, kOrderKey).empty()) prefix = {};
  Choose(kOrders, store.GetString(section, sub, Join(prefix, kOrderKey)), order);
  Choose(kDateOrders, store.GetString(section, sub, Join(prefix, kDateOrderKey)), date_order);
  for (const auto& [key, value] : kSwitches)
    this->*value = store.GetBool(section, sub, Join(prefix, key), this->*value);
}

void DateDisplay::Save(ProfileStore& store, std::string_view section, std::string_view sub, std::string_view prefix,
                       const DateDisplay* defaults) const {
  store.SetStringOrDefault(section, sub, Join(prefix, kOrderKey), kOrders[order],
                           defaults ? kOrders[defaults->order] : "");
  store.SetStringOrDefault(section, sub, Join(prefix, kDateOrderKey), kDateOrders[date_order],
                           defaults ? kDateOrders[defaults->date_order] : "");
  for (const auto& [key, value] : kSwitches)
    store.SetBoolOrDefault(section, sub, Join(prefix, key), this->*value,
                           defaults ? defaults->*value : !(this->*value));
  if (prefix.empty()) return;
  store.DeleteKey(section, sub, kOrderKey);
  store.DeleteKey(section, sub, kDateOrderKey);
  for (const Switch& old : kSwitches) store.DeleteKey(section, sub, old.key);
}

std::string DateDisplay::Format(TimeValue time, char separator, int zone) const {
  const auto fields = time.ToLocalFields(zone);
  if (!fields) return {};

  auto date = [&] {
    std::string text;
    for (char part : kDateOrders[date_order]) {
      if (!text.empty()) text += month_text ? separator : '/';
      if (part == 'Y')
        text += FormatStr("%1!02d!", fields->year % 100);
      else if (part == 'M')
        text += month_text ? std::string(kMonthNames[fields->month - 1]) : FormatStr("%1!02d!", fields->month);
      else
        text += month_text ? Padded(fields->day, separator) : FormatStr("%1!02d!", fields->day);
    }
    return text;
  };
  auto clock = [&] {
    const bool afternoon = fields->hour > 11;
    const int hour = !hours24 && fields->hour > 12 ? fields->hour - 12 : fields->hour;
    return Padded(hour, separator) + FormatStr(":%1!02d!", fields->minute) + (hours24 ? "" : afternoon ? "pm" : "am");
  };

  std::string text;
  for (char part : kOrders[order]) {
    if ((part == 'T' && !show_time) || (part == 'Y' && !show_day)) continue;
    if (!text.empty()) text += separator;
    text += part == 'D' ? date() : part == 'T' ? clock() : std::string(kWeekdayNames[fields->weekday]);
  }
  return text;
}

}  // namespace uikit
