// The conversation with a news server (RFC 977): commands are sent ahead of their replies, and each reply goes to the
// handler of its command. What to ask, and what the answers mean, is left to NewsTask.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>

#include "duvariv/net/session/dialogue.h"
#include "duvariv/net/session/reporter.h"
#include "store/news/news_server.h"

namespace duvariv {

namespace nntp {
enum Code : unsigned {
  kPostingAllowed = 200,
  kNoPosting = 201,
  kGoodbye = 205,
  kGroupSelected = 211,
  kGroupList = 215,
  kArticle = 220,
  kHeader = 221,
  kBody = 222,
  kArticleExists = 223,
  kOverview = 224,
  kNewArticles = 230,
  kNewGroups = 231,
  kPosted = 240,
  kOldLoginAccepted = 250,
  kRatingAccepted = 280,
  kLoginAccepted = 281,
  kSendArticle = 340,
  kOldPasswordWanted = 350,
  kPasswordWanted = 381,
  kNoSuchGroup = 411,
  kNoGroupSelected = 412,
  kNoSuchNumber = 423,
  kNoSuchArticle = 430,
  kPostingRefused = 440,
  kPostingFailed = 441,
  kOldLoginWanted = 450,
  kOldLoginRefused = 452,
  kLoginWanted = 480,
  kLoginFailed = 481,
  kLoginRefused = 482,
  kUnknownCommand = 500,
  kNoPermission = 502,
};
}  // namespace nntp

struct NewsReply {
  unsigned code = 0;  // 0 when there was none
  std::string line;

  std::string_view text() const;  // behind the code
  bool WantsLogin() const { return code == nntp::kLoginWanted || code == nntp::kOldLoginWanted; }
};

class IdNews {
 public:
  IdNews(Channel& channel, Reporter& reporter, const store::NewsServer& server);

  // The greeting. A failure has been logged.
  NewsReply Connect();

  // A handler is called exactly once, with the code 0 if its command could not be sent or was never answered. It may
  // read the text that follows the reply, but must not queue commands. Waits while too many are under way.
  using Handler = std::function<void(const NewsReply& reply)>;
  void Queue(const std::string& command, Handler handler);
  void Settle();  // waits for all replies
  NewsReply Ask(const std::string& command);
  NewsReply SendPassword(const std::string& password);

  // A handler calls one of these for a reply with a text. False when the text broke off. The session's window shows a
  // list of groups or articles.
  using TakeLine = std::function<void(std::string_view line)>;
  [[nodiscard]] bool ReadText(const TakeLine& take) {
    return ReadText(take, sizeof(std::string), Dialogue::Echo::kHide);
  }
  [[nodiscard]] bool ReadList(const TakeLine& take) { return ReadText(take, kSizePerEntry, Dialogue::Echo::kShow); }
  // After the server has asked for it, an article is sent through dialogue(). This ends it.
  NewsReply EndArticle();
  void Quit();

  Dialogue& dialogue() { return dialogue_; }
  Reporter& reporter() { return reporter_; }
  // The server still listens, and we can tell its replies apart.
  bool IsAlive() const { return is_alive_ && !dialogue_.IsBroken(); }
  void Abandon() { is_alive_ = false; }
  // Why the session didn't do all of its work; "" if it did, or if the user stopped it.
  const std::string& failure() const { return failure_; }
  void NoteFailure(std::string reason);

 private:
  struct Awaited {
    std::string verb;
    Handler handler;
  };
  // What a listed group or article takes here. So a list may have about a million of them.
  static constexpr std::size_t kSizePerEntry = 500;

  NewsReply ReadReply(std::string_view verb);
  bool ReadText(const TakeLine& take, std::size_t size_per_line, Dialogue::Echo echo);
  void TakeOneReply();
  void LogReply(const NewsReply& reply, std::string_view verb);
  void NoteBreak();

  Dialogue dialogue_;
  Reporter& reporter_;
  const store::NewsServer& server_;
  std::deque<Awaited> awaited_;
  bool is_alive_ = false, has_answered_ = false, text_follows_ = false, has_reported_login_ = false;
  std::string failure_;
};

}  // namespace duvariv
