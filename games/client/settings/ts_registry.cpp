// The questions that the windows ask of the settings.
#include "games/client/settings/ts_registry.h"

#include <algorithm>
#include <ctime>

#include "core/base/text.h"
#include "platform/base/process.h"

namespace games {
namespace {

struct LocalTime {
  explicit LocalTime(std::int64_t seconds) {
    constexpr int kSecondsPerDay = 24 * 60 * 60;
    constexpr int kFirstWeekday = 3;  // 1 January 1970 was a Thursday
    constexpr int kSaturday = 5;
    const std::time_t time = seconds;
    std::tm fields{};
    localtime_r(&time, &fields);
    day = (seconds + fields.tm_gmtoff) / kSecondsPerDay;
    week = (day + kFirstWeekday) / 7;
    weekend = (day + kFirstWeekday) % 7 >= kSaturday;
    minute = fields.tm_hour * 60 + fields.tm_min;
  }

  std::int64_t day, week;  // since 1970; a week begins on Monday
  bool weekend;
  int minute;
};

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

}  // namespace

bool CTSRegistry::AddUser(std::string_view nickname, std::string_view password) {
  if (user_names.GetIndex(nickname) >= 0) return false;
  const int index = user_names.SortInsert(nickname);
  user_passwords.emplace(user_passwords.begin() + index, password);
  return true;
}

bool CTSRegistry::RemoveUser(std::string_view nickname) {
  const int index = user_names.GetIndex(nickname);
  if (index < 0) return false;
  user_names.erase(user_names.begin() + index);
  user_passwords.erase(user_passwords.begin() + index);
  return true;
}

bool CTSRegistry::CheckGameExists(std::string_view code) const {
  const CTSGame* game = games.GetGame(code);
  return game && CFolder::ProgramExists(game->path);
}

bool CTSRegistry::CheckLauncherExists(std::string_view code) const {
  const CTSGame* game = games.GetGame(code);
  if (!game) return false;
  if (game->launcher.empty()) return true;
  const int index = launcher_names.GetIndex(game->launcher);
  if (index < 0) return false;
  const std::vector<std::string> command = SplitCommandLine(launcher_commands[std::size_t(index)]);
  // Without a program, or with "%G" in its place, the game itself is started.
  return command.empty() || Contains(command.front(), "%") || CFolder::ProgramExists(command.front());
}

bool CTSRegistry::GameRatingOk(const CTSGame& game) const {
  return parental.password.empty() || game.rating <= parental.allowed_rating;
}

const CTSProtocol* CTSRegistry::GetConnection(std::string_view preferences) const {
  if (channels.empty() && !connection_.empty()) {
    const auto named = std::ranges::find(connections, connection_, &CTSProtocol::name);
    return named == connections.end() ? nullptr : &*named;
  }
  for (const std::string& wanted :
       SplitFields(preferences.empty() ? protocol : std::string(preferences) + "," + protocol))
    for (const CTSProtocol& connection : connections)
      if (connection.protocol == wanted && connection.billing == billing) return &connection;
  return nullptr;
}

const CTSChannel* CTSRegistry::GetChannel() const {
  const auto found = std::ranges::find(channels, channel, &CTSChannel::name);
  return found == channels.end() ? nullptr : &*found;
}

std::string CTSRegistry::GetProtocol() const { return SplitFields(protocol).front(); }

bool CTSRegistry::BillingSupport(std::string_view list) const { return list == kAny || Contains(list, billing); }

bool CTSRegistry::ProtocolSupport(std::string_view list) const {
  if (protocol.empty()) return false;
  return list == kAny ||
         std::ranges::any_of(SplitFields(protocol), [&](const std::string& entry) { return Contains(list, entry); });
}

bool CTSRegistry::GetNoticeboard(std::string_view name, std::string& host, std::string& port) const {
  for (std::size_t i = 0; i < noticeboard_names.size(); i++) {
    const std::string& address = noticeboard_addresses[i];
    const std::size_t comma = address.find(',');
    if (noticeboard_names[i] != name || comma == address.npos) continue;
    host = address.substr(0, comma);
    port = address.substr(comma + 1);
    return true;
  }
  return false;
}

std::string CTSRegistry::GetChapID(std::string_view dial_up_entry) const {
  if (!chap_user.empty() || protocol != kInternetProtocol) return chap_user;
  CIFRegKeySvrFactory factory;
  std::string user;
  factory.CreateObject(HKEY_CURRENT_USER)
      .OpenKey("RemoteAccess\\Profile")
      .OpenKey(dial_up_entry)
      .GetString("User", user);
  return user;
}

std::string CTSRegistry::GetClientType() const {
  const CTSStringArray words = SplitFields(version, ' ');
  const std::string major = words.size() > 1 ? words.front() : "";
  return "Win95 " + major + "." + std::to_string(core::ParseNumber(words[std::min<std::size_t>(2, words.size() - 1)]));
}

ParentalAccess CTSRegistry::UpdateParentalAccess(std::int64_t now) {
  const LocalTime previous(parental.last_access), local(now);
  parental.last_access = DWORD(now);
  if (local.week != previous.week) parental.weekly_used = 0;
  if (local.day != previous.day) parental.daily_used = 0;

  if (parental.password.empty()) return ParentalAccess::kAllowed;
  if (parental.options & ParentalControl::kWeekendsOnly && !local.weekend) return ParentalAccess::kNotWeekend;
  const bool begun = local.minute >= parental.allowed_from, not_over = local.minute < parental.allowed_until;
  const bool over_midnight = parental.allowed_from >= parental.allowed_until;
  if (!(over_midnight ? begun || not_over : begun && not_over)) return ParentalAccess::kWrongTime;
  if (parental.daily_limit && parental.daily_used >= parental.daily_limit) return ParentalAccess::kDailyQuotaUsed;
  if (parental.weekly_limit && parental.weekly_used >= parental.weekly_limit) return ParentalAccess::kWeeklyQuotaUsed;
  return ParentalAccess::kAllowed;
}

bool CTSRegistry::UpdateUsedQuota(unsigned minutes) {
  parental.daily_used = WORD(parental.daily_used + minutes);
  parental.weekly_used = WORD(parental.weekly_used + minutes);
  return SaveParental();
}

int CTSRegistry::RemainingMinutes() const {
  const int today = std::max(parental.daily_limit - parental.daily_used, 0);
  const int this_week = std::max(parental.weekly_limit - parental.weekly_used, 0);
  if (!parental.daily_limit) return this_week;
  return parental.weekly_limit ? std::min(today, this_week) : today;
}

}  // namespace games
