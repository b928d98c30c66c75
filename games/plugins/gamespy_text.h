// Replies of the form \key\value\key\value\..., in which several games answer.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "games/plugins/query_session.h"

class GamespyText {
 public:
  explicit GamespyText(std::string_view text) : text_(text) {}

  // Returns the key's value if its closing backslash has arrived. Reading continues after it.
  std::optional<std::string_view> Find(std::string_view key);

  struct Pair {
    std::string_view key, value;
  };
  std::vector<Pair> Rest() const;  // the complete pairs from here on

 private:
  std::string_view text_;
  std::size_t at_ = 0;  // of the backslash in front of the next key
};

struct GamespyServer {
  std::string path;  // of the server's node, or of the game's for a server without a name
  int players = 0;
};
// Queries the details and rules, which all games of this format have, and reports them and the game's own attributes to
// the browser. Returns nothing if the server doesn't reply.
std::optional<GamespyServer> ReportServer(QuerySession& session, const std::string& game);
