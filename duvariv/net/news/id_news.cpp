#include "duvariv/net/news/id_news.h"

#include <algorithm>
#include <utility>

#include "core/base/text.h"
#include "duvariv/net/news/strings.h"
#include "duvariv/net/session/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

using namespace nntp;

namespace {

constexpr std::size_t kLongestCommand = 510;  // without its line end
constexpr std::size_t kCodeLength = 3;
constexpr std::uint64_t kLongestText = 512 << 20;  // No article or list takes so much memory.
// With more, both sides could wait for the other to read.
constexpr std::size_t kMostUnderWay = 200;

bool IsFollowedByText(unsigned code) {
  constexpr unsigned kCodes[] = {kGroupList, kArticle, kHeader, kBody, kOverview, kNewArticles, kNewGroups};
  return std::ranges::count(kCodes, code) > 0;
}

// The text under which a reply is logged, by its first two digits; 0 for one that is part of the normal course.
unsigned LogTextOf(unsigned code) {
  switch (code / 10) {
    case 20:
    case 24:
    case 25:
    case 28:
    case 33:
    case 34:
    case 35:
    case 38:
      return 0;
    case 21:
      return code == kGroupSelected ? 0 : code == kGroupList ? text::kGroupListComes : text::kUnexpectedReply;
    case 22:
      return code <= kOverview ? 0 : text::kUnexpectedReply;
    case 23:
      return code <= kNewGroups ? 0 : text::kUnexpectedReply;
    case 40:
      return text::kNewsServerUnavailable;
    case 41:
      return code == kNoSuchGroup || code == kNoGroupSelected ? 0 : text::kUnexpectedReply;
    case 44:
      return text::kUnableToPost;
  }
  return code / 100 == 4 ? 0 : text::kUnexpectedReply;
}

}  // namespace

std::string_view NewsReply::text() const {
  return core::Trim(std::string_view(line).substr(std::min(line.size(), kCodeLength)));
}

IdNews::IdNews(Channel& channel, Reporter& reporter, const store::NewsServer& server)
    : dialogue_(channel), reporter_(reporter), server_(server) {}

NewsReply IdNews::Connect() {
  const Channel::Connection connection = dialogue_.channel().Connect(Seconds(server_.connect_timeout));
  if (connection.result == Channel::Result::kStopped) return {};
  if (connection.result != Channel::Result::kDone) {
    reporter_.Log(text::kNewsConnectFailed, server_.host, connection.report);
    NoteFailure(connection.reason.empty() ? LoadString(text::kPeerTimedOut) : connection.reason);
    return {};
  }
  is_alive_ = true;
  dialogue_.SetTimeout(server_.connect_timeout);
  NewsReply greeting = ReadReply("");
  dialogue_.SetTimeout(server_.command_timeout);
  return greeting;
}

void IdNews::NoteFailure(std::string reason) {
  if (failure_.empty()) failure_ = std::move(reason);
}

void IdNews::NoteBreak() {
  if (!std::exchange(is_alive_, false) || dialogue_.WasStopped()) return;
  NoteFailure(dialogue_.FailureText());
  if (!dialogue_.TimedOut()) return;
  reporter_.Log(has_answered_ ? text::kNewsCommandTimedOut : text::kNewsConnectFailed, server_.host,
                dialogue_.FailureText());
}

// ---- Replies

NewsReply IdNews::ReadReply(std::string_view verb) {
  std::optional<std::string> line;
  do {
    line = is_alive_ ? dialogue_.ReadLine() : std::nullopt;
  } while (line && (line->empty() || line->starts_with('1')));
  if (!line) {
    NoteBreak();
    return {};
  }
  has_answered_ = true;
  const NewsReply reply{core::ParseWholeNumber(line->substr(0, kCodeLength)).value_or(0), std::move(*line)};
  LogReply(reply, verb);
  // After a line that is no reply, nothing says which command the next one answers.
  if (reply.code < 200 || reply.code / 10 == 40) {
    NoteFailure(reply.line);
    is_alive_ = false;
  }
  if (reply.code == kGoodbye) is_alive_ = false;
  return reply;
}

void IdNews::LogReply(const NewsReply& reply, std::string_view verb) {
  // We can do without these, and some servers answer so for what they have switched off.
  if (reply.WantsLogin() && verb != "RATING" && verb != "MODE" && verb != "NEWNEWS") {
    NoteFailure(reply.line);
    if (server_.account.empty() && !std::exchange(has_reported_login_, true))
      reporter_.Log(text::kAuthenticationRequired, server_.host);
  }
  if (reply.code == kUnknownCommand && verb == "RATING") return reporter_.Log(text::kNoGroupRating);
  if (reply.code == kUnknownCommand && verb == "MODE") return;
  // Articles are then found in another way.
  if (reply.code >= kUnknownCommand && (verb == "NEWNEWS" || verb == "XHDR" || verb == "XOVER")) return;
  if (const unsigned message = LogTextOf(reply.code)) reporter_.Log(message, reply.line);
}

void IdNews::TakeOneReply() {
  const Awaited awaited = std::move(awaited_.front());
  awaited_.pop_front();
  const NewsReply reply = ReadReply(awaited.verb);
  text_follows_ = IsFollowedByText(reply.code);
  awaited.handler(reply);
  if (text_follows_) static_cast<void>(ReadText([](std::string_view) {}));
}

bool IdNews::ReadText(const TakeLine& take, std::size_t size_per_line, Dialogue::Echo echo) {
  if (!std::exchange(text_follows_, false)) return false;
  std::uint64_t size = 0;
  const auto take_up_to_limit = [&](std::string_view line) {
    take(line);
    if ((size += size_per_line + line.size()) <= kLongestText || dialogue_.IsBroken()) return;
    reporter_.Log(text::kTextWithoutEnd, server_.host);
    dialogue_.Abandon();
  };
  if (dialogue_.ReadText(take_up_to_limit, echo)) return true;
  NoteBreak();
  return false;
}

// ---- Commands

void IdNews::Queue(const std::string& command, Handler handler) {
  while (awaited_.size() > std::min<std::size_t>(server_.max_queue, kMostUnderWay)) TakeOneReply();
  if (!IsAlive() || command.size() > kLongestCommand) return handler({});
  dialogue_.SendLine(command);
  awaited_.push_back({command.substr(0, command.find(' ')), std::move(handler)});
}

void IdNews::Settle() {
  while (!awaited_.empty()) TakeOneReply();
}

NewsReply IdNews::Ask(const std::string& command) {
  NewsReply answer;
  Queue(command, [&](const NewsReply& reply) { answer = reply; });
  Settle();
  return answer;
}

NewsReply IdNews::SendPassword(const std::string& password) {
  dialogue_.SendSecret("AUTHINFO PASS", password);
  return ReadReply("AUTHINFO");
}

NewsReply IdNews::EndArticle() {
  dialogue_.channel().DelayStop(true);
  dialogue_.EndText();
  NewsReply reply = ReadReply("POST");
  dialogue_.channel().DelayStop(false);
  return reply;
}

// Nothing depends on the answer.
void IdNews::Quit() {
  Settle();
  if (!IsAlive()) return;
  dialogue_.SendLine("QUIT");
  static_cast<void>(dialogue_.ReadLine());
  is_alive_ = false;
}

}  // namespace duvariv
