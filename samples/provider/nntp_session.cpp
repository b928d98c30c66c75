#include <algorithm>
#include <cstdint>
#include <ctime>

#include "core/base/text.h"
#include "samples/provider/message_text.h"
#include "samples/provider/sample_messages.h"
#include "samples/provider/sessions.h"

namespace samples {
namespace {

bool IsKnownGroup(std::string_view name) { return std::ranges::find(kNewsgroups, name) != std::end(kNewsgroups); }

// Articles are never removed, so an article's place among those of a group is its number there.
class NewsSession {
 public:
  NewsSession(Connection& connection, MessageFolder& folder) : connection_(connection), folder_(folder) {}

  void Answer(const Command& command) {
    const std::string& verb = command.verb;
    if (verb == "LIST") return ListGroups();
    if (verb == "GROUP") return SelectGroup(command.Argument(0));
    if (verb == "ARTICLE" || verb == "HEAD" || verb == "BODY" || verb == "STAT") return SendArticle(command);
    if (verb == "XOVER" || verb == "XHDR") return SendOverview(command);
    if (verb == "POST") return TakeArticle();
    if (verb == "MODE") return connection_.Reply("200 Posting allowed");
    if (verb == "NEWGROUPS") return connection_.Reply("231 New groups follow", "");
    if (verb == "AUTHINFO") return Authenticate(command);
    if (verb == "DATE") return connection_.Reply("111 " + Now());
    // Like most servers, this one leaves it to the client to find new articles by their numbers.
    connection_.Reply(verb == "NEWNEWS" ? "502 NEWNEWS is not offered" : "500 Unknown command");
  }

 private:
  static std::string Now() {
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    char text[sizeof "YYYYMMDDhhmmss"];
    std::strftime(text, sizeof text, "%Y%m%d%H%M%S", gmtime_r(&now, &parts));
    return text;
  }

  std::vector<std::string> ArticlesOf(std::string_view group) const {
    std::vector<std::string> articles;
    for (auto& [file, text] : folder_.Read()) {
      const std::vector<std::string> groups = SplitAt(HeaderValue(text, "Newsgroups"), ',');
      if (std::ranges::find(groups, group) != groups.end()) articles.push_back(std::move(text));
    }
    return articles;
  }

  std::optional<std::string> FindById(std::string_view id) const {
    for (auto& [file, text] : folder_.Read())
      if (HeaderValue(text, "Message-ID") == id) return text;
    return std::nullopt;
  }

  void Authenticate(const Command& command) {
    if (core::EqualsNoCase(command.Argument(0), "USER")) return connection_.Reply("381 Password, please");
    connection_.Reply(command.Argument(1) == kPassword ? "281 Welcome" : "481 Wrong password");
  }

  void ListGroups() {
    std::string lines;
    for (const std::string group : kNewsgroups)
      lines += group + " " + std::to_string(ArticlesOf(group).size()) + " 1 y\n";
    connection_.Reply("215 Groups follow", lines);
  }

  void SelectGroup(const std::string& name) {
    if (!IsKnownGroup(name)) return connection_.Reply("411 No such group");
    group_ = ArticlesOf(name);
    const std::string count = std::to_string(group_->size());
    connection_.Reply("211 " + count + " 1 " + count + " " + name);
  }

  void SendArticle(const Command& command) {
    const std::string wanted = command.Argument(0);
    const std::size_t number = wanted.starts_with('<') ? 0 : core::ParseNumber(wanted);
    std::optional<std::string> article;
    if (wanted.starts_with('<')) {
      if (!(article = FindById(wanted))) return connection_.Reply("430 No such article");
    } else {
      if (!group_) return connection_.Reply("412 No group selected");
      if (number < 1 || number > group_->size()) return connection_.Reply("423 No such number");
      article = (*group_)[number - 1];
    }
    const std::string name = std::to_string(number) + " " + HeaderValue(*article, "Message-ID");
    if (command.verb == "ARTICLE") return connection_.Reply("220 " + name, *article);
    if (command.verb == "HEAD") return connection_.Reply("221 " + name, HeaderOf(*article));
    if (command.verb == "BODY") return connection_.Reply("222 " + name, BodyOf(*article));
    connection_.Reply("223 " + name);
  }

  static std::string OverviewOf(const std::string& article) {
    std::string line;
    for (const char* name : {"Subject", "From", "Date", "Message-ID", "References"})
      line += "\t" + HeaderValue(article, name);
    return line + "\t" + std::to_string(article.size()) + "\t" + std::to_string(SplitLines(BodyOf(article)).size());
  }

  void SendOverview(const Command& command) {
    if (!group_) return connection_.Reply("412 No group selected");
    const bool is_one_header = command.verb == "XHDR";
    const std::string range = command.Argument(is_one_header ? 1 : 0);
    const std::size_t dash = range.find('-'), first = core::ParseNumber(range);
    const std::size_t last = dash == range.npos     ? first
                             : range.ends_with('-') ? SIZE_MAX
                                                    : core::ParseNumber(range.substr(dash + 1));
    std::string lines;
    for (std::size_t number = std::max<std::size_t>(first, 1); number <= std::min(last, group_->size()); ++number) {
      const std::string& article = (*group_)[number - 1];
      lines += std::to_string(number) +
               (is_one_header ? " " + HeaderValue(article, command.Argument(0)) : OverviewOf(article)) + "\n";
    }
    connection_.Reply(is_one_header ? "221 Headers follow" : "224 Overview follows", lines);
  }

  void TakeArticle() {
    connection_.Reply("340 Go ahead");
    std::optional<std::string> article = connection_.ReadText();
    if (!article) return;
    if (std::ranges::none_of(SplitAt(HeaderValue(*article, "Newsgroups"), ','), IsKnownGroup))
      return connection_.Reply("441 No such group");
    if (HeaderValue(*article, "Message-ID").empty()) article->insert(0, "Message-ID: " + NewSampleId() + "\n");
    if (FindById(HeaderValue(*article, "Message-ID"))) return connection_.Reply("441 435 Duplicate");
    if (HeaderValue(*article, "Path").empty()) article->insert(0, "Path: news.example!not-for-mail\n");
    connection_.Reply(folder_.Add(*article) ? "240 Posted" : "441 The article can't be stored");
  }

  Connection& connection_;
  MessageFolder& folder_;
  std::optional<std::vector<std::string>> group_;
};

}  // namespace

void ServeNntp(Connection& connection, MessageFolder& articles) {
  connection.Greet("200 The sample provider's news; posting allowed");
  NewsSession session(connection, articles);
  while (const std::optional<Command> command = connection.ReadCommand()) {
    if (command->verb == "QUIT") return connection.Reply("205 Goodbye");
    session.Answer(*command);
  }
}

}  // namespace samples
