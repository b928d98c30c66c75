#include "games/plugins/gamespy_text.h"

std::optional<std::string_view> GamespyText::Find(std::string_view key) {
  const std::size_t found = text_.find(std::string(key) + '\\');
  if (found == std::string_view::npos) return {};
  const std::size_t start = found + key.size() + 1, end = text_.find('\\', start);
  if (end == std::string_view::npos) return {};
  at_ = end;
  return text_.substr(start, end - start);
}

std::vector<GamespyText::Pair> GamespyText::Rest() const {
  std::vector<Pair> pairs;
  for (std::size_t key = text_.find('\\', at_); key != std::string_view::npos;) {
    const std::size_t value = text_.find('\\', key + 1);
    if (value == std::string_view::npos) break;
    const std::size_t end = text_.find('\\', value + 1);
    if (end == std::string_view::npos) break;
    pairs.push_back({text_.substr(key + 1, value - key - 1), text_.substr(value + 1, end - value - 1)});
    key = end;
  }
  return pairs;
}

GamespyDetails ReportDetails(const QuerySession& session, const std::string& game, std::string_view reply) {
  GamespyDetails details{game};
  GamespyText text(reply);
  const auto name = text.Find("hostname");
  if (!name) return details;
  details.path += "/" + std::string(*name);
  session.PruneTree(details.path);
  const auto port = text.Find("hostport");
  if (!port) return details;
  session.SetAttribute(details.path, "server", session.host());
  session.SetAttribute(details.path, "port", *port);
  session.SetLaunch(details.path, NumberOf(*port));
  for (const auto& [key, value] : text.Rest()) {
    if (key == "queryid" || key == "gamemode" || key == "final") continue;
    if (key.starts_with("numplayers")) details.players = NumberOf(value);
    session.SetAttribute(details.path, key, value);
  }
  return details;
}

void ReportRules(const QuerySession& session, const std::string& path, std::string_view reply) {
  if (reply.find("\\final\\") == std::string_view::npos) return;
  for (const auto& [key, value] : GamespyText(reply).Rest())
    if (key != "final") session.SetAttribute(path, key, value);
}
