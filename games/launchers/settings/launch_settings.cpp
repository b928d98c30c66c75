/*
 * Turns the words of a command line into settings, and derives the start page, the launch address
 * and a file's helper from them. Options first sorts the words into a map, and the LaunchSettings
 * constructor then fills its fields from that map. The later questions use those fields alone, so
 * the command line is not read again.
 */
#include "games/launchers/settings/launch_settings.h"

#include <algorithm>
#include <map>

#include "core/base/text.h"
#include "games/launchers/web/address.h"

namespace games {
namespace {

// Words after the 49th are dropped, so an option in the last place loses its value.
constexpr std::size_t kMostArguments = 49;
constexpr std::string_view kOptionsWithValue[] = {"-tsrefresh", "-tsapp", "-tsuser", "-tsid", "-tsnurl", "-tslurl",
                                                  "-tsnsv",     "-tsnpt", "-tsn1",   "-tsn2", "-tsn3",   "-tslsv",
                                                  "-tslpt",     "-tsl1",  "-tsl2",   "-tsl3", "-tscgi",  "-tsfile"};

// An option with a value takes the next word whatever it looks like: "-tsid -tsd" sets the id to
// "-tsd" and leaves debugging off. At the end of the line it is ignored, and when repeated, its
// last value wins. Other words count as flags.
class Options {
 public:
  explicit Options(std::span<const std::string> arguments) {
    arguments = arguments.first(std::min(arguments.size(), kMostArguments));
    for (auto word = arguments.begin(); word != arguments.end(); ++word) {
      const std::string& name = *word;
      if (!std::ranges::count(kOptionsWithValue, name))
        values_.try_emplace(name);
      else if (word + 1 != arguments.end())
        values_[name] = *++word;
    }
  }

  bool Has(const std::string& name) const { return values_.contains(name); }
  std::string Get(const std::string& name, const std::string& otherwise = {}) const {
    return Has(name) ? values_.at(name) : otherwise;
  }

  // The options of the start page begin with "-tsn", those of the launch base with "-tsl".
  std::string Server(const std::string& prefix) const {
    return "http://" + Get(prefix + "sv") + (Has(prefix + "pt") ? ":" + Get(prefix + "pt") : "");
  }
  std::string Path(const std::string& prefix) const {
    std::string path;
    // Parts that are not given leave no empty step: "-tsn1 a -tsn3 c.htm" becomes "/a/c.htm".
    for (const char part : {'1', '2', '3'})
      if (Has(prefix + part)) path += "/" + Get(prefix + part);
    return path;
  }

 private:
  std::map<std::string, std::string> values_;
};

}  // namespace

LaunchSettings::LaunchSettings(std::span<const std::string> arguments) {
  const Options options(arguments);
  user_name = options.Get("-tsuser");
  player_id = options.Get("-tsid");
  application = options.Get("-tsapp");
  // A value with a leading dash leaves the interval at 0, which means never.
  if (const std::string interval = options.Get("-tsrefresh"); !interval.starts_with('-'))
    refresh_milliseconds = core::ParseNumber(interval);
  card_start_page = options.Has("-tsCCURL");
  launch_once = options.Has("-tslonce");
  takes_line = options.Has("-tsr");
  debug_controls = options.Has("-tsd");
  reload_button = options.Has("-tsreload");
  dial = options.Has("-tsdial");

  // Without -tslsv the launch base borrows the start page's server and port, but keeps its own
  // path. The whole block depends on -tsnsv.
  if (options.Has("-tsnsv")) {
    start_page = options.Server("-tsn") + options.Path("-tsn");
    launch_base = options.Server(options.Has("-tslsv") ? "-tsl" : "-tsn") + options.Path("-tsl");
  }
  // A full address replaces the one built from parts, which serves only as the fallback.
  start_page = options.Get("-tsnurl", start_page);
  launch_base = options.Get("-tslurl", launch_base);

  // This follows the choice of the base, since the name is appended to it. With both options
  // given, -tsfile wins.
  if (options.Has("-tsfile")) {
    mode = Mode::kFile;
    launch_base += "/" + options.Get("-tsfile");
  } else if (options.Has("-tscgi")) {
    mode = Mode::kCgi;
    launch_base += "/" + options.Get("-tscgi");
    launch_query =
        "NAME=" + PercentEncode(options.Get("-tsuser", "NULL")) + "&ID=" + PercentEncode(options.Get("-tsid", "0"));
  }
  // A special launch has nothing to fetch or to start.
  launch_allowed = mode != Mode::kSpecial && !options.Has("-tsnlb");
}

std::string LaunchSettings::StartPage(bool card_billing) const {
  if (start_page.empty()) return "file:///quorwgl.htm";
  if (!card_start_page || !card_billing) return start_page;
  const std::size_t dot = start_page.rfind('.');
  return std::string(start_page).insert(dot == start_page.npos ? 0 : dot, "cc");
}

std::string LaunchSettings::LaunchAddress() const {
  if (mode == Mode::kSpecial) return std::string(kSpecialLaunch);
  return mode == Mode::kCgi ? launch_base + "?" + launch_query : launch_base;
}

// With an application set, the launch address itself gets no helper. This cannot be const, because
// CommandFor stores what it looks up.
std::string LaunchSettings::HelperOf(std::string_view address) {
  return !application.empty() && address == LaunchAddress() ? "" : helpers.CommandFor(address);
}

}  // namespace games
