/*
 * Turns replies made of keys and values between backslashes into attributes for the browser.
 * ReportServer asks for the details first and then for the rules, because the details give the
 * path under which both are reported. GamespyText holds a view of the reply and an offset that
 * Find moves and Rest starts from. The views it returns point into the reply, which has to outlive
 * them.
 */
#include "games/plugins/gamespy_text.h"

namespace {

GamespyServer ReportDetails(const QuerySession& session, const std::string& game, std::string_view reply) {
  GamespyServer server{game};
  GamespyText text(reply);
  const auto name = text.Find("hostname");
  if (!name) return server;
  server.path += "/" + std::string(*name);
  session.PruneTree(server.path);
  // Looked up last, so that Rest begins behind the port and doesn't report name and port again.
  const auto port = text.Find("hostport");
  if (!port) return server;
  session.SetAttribute(server.path, "server", session.host());
  session.SetAttribute(server.path, "port", *port);
  session.SetLaunch(server.path, NumberOf(*port));
  for (const auto& [key, value] : text.Rest()) {
    if (key == "queryid" || key == "gamemode" || key == "final") continue;
    if (key.starts_with("numplayers")) server.players = NumberOf(value);
    session.SetAttribute(server.path, key, value);
  }
  return server;
}

void ReportRules(const QuerySession& session, const std::string& path, std::string_view reply) {
  // Rules without the end mark are not reported at all.
  if (reply.find("\\final\\") == std::string_view::npos) return;
  for (const auto& [key, value] : GamespyText(reply).Rest())
    if (key != "final") session.SetAttribute(path, key, value);
}

}  // namespace

std::optional<std::string_view> GamespyText::Find(std::string_view key) {
  const std::size_t found = text_.find(std::string(key) + '\\');
  if (found == std::string_view::npos) return {};
  const std::size_t start = found + key.size() + 1, end = text_.find('\\', start);
  if (end == std::string_view::npos) return {};
  at_ = end;
  return text_.substr(start, end - start);
}

// A value counts only with its closing backslash, which is also the start of the next key:
// \a\1\b\2 gives a=1 and leaves b out.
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

std::optional<GamespyServer> ReportServer(QuerySession& session, const std::string& game) {
  const auto details = session.Ask("\\info\\\n");
  if (!details) return {};
  session.ReportGame();
  GamespyServer server = ReportDetails(session, game, *details);
  const auto rules = session.Ask("\\rules\\\n");
  if (!rules) return {};
  ReportRules(session, server.path, *rules);
  return server;
}
