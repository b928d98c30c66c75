#include "duvariv/net/news/article_poster.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "duvariv/net/mail/outgoing_queue.h"
#include "message/body/chunk_reader.h"
#include "store/mail/mail_base.h"
#include "store/news/news_base.h"
#include "store/spool/mail_spool.h"

namespace duvariv {

using namespace store;

namespace {

constexpr char kAgent[] = "Larkmoor_NNTP_Client";

// A login that is missing, or a server that is going down, says nothing against the article.
bool IsRefusal(const NewsReply& reply) {
  return reply.code == nntp::kPostingRefused || reply.code == nntp::kPostingFailed ||
         (reply.code >= nntp::kUnknownCommand && reply.code <= nntp::kNoPermission);
}

}  // namespace

ArticlePoster::ArticlePoster(const Installation& home, Reporter& reporter, const NewsServer& server, IdNews& link)
    : home_(home),
      reporter_(reporter),
      server_(server),
      link_(link),
      status_(reporter, Service::kNewsOut, server.host) {}

bool ArticlePoster::PostAll(const Options& options) {
  std::optional<std::vector<StoredRecord>> records = home_.mail->ReadOutTray();
  if (!records) return false;
  // An answer must not overtake the article that it refers to.
  std::ranges::sort(*records, {},
                    [](const StoredRecord& record) { return ItemRecord(record.bytes).message().value(); });
  for (StoredRecord& record : *records) {
    const ItemRecord item(record.bytes);
    const Envelope envelope(item.envelope());
    const auto posting = std::ranges::find_if(envelope.recipients, [&](const Envelope::Recipient& recipient) {
      return IsPosting(item, recipient) && recipient.IsUnsent();
    });
    if (!link_.IsAlive()) break;
    if (posting == envelope.recipients.end() || item.Is(ItemRecord::kSendLater)) continue;
    if (options.post_delay && !HasWaited(item, *options.post_delay)) continue;
    Article article;
    article.item = {item.message(), item.recipient(), item.seat(), envelope.sender};
    article.place = static_cast<std::size_t>(posting - envelope.recipients.begin());
    article.was_tried = posting->attempts > 0;
    // One that can't be read stays, and the others go.
    if (ReadArticle(*home_.mail_spool, article.item.message, article.text, article.header) &&
        ServerOfArticle(*home_.news, article.header) == server_.number && !Post(article, options))
      return false;
  }
  return true;
}

bool ArticlePoster::Post(Article& article, const Options& options) {
  bool is_unsent = false;
  const Found found = home_.mail->UpdateOutgoing(article.item.message, article.item.copy, MailBase::Hold::kHold,
                                                 [&](Envelope& envelope) {
                                                   Envelope::Recipient& posting = envelope.recipients.at(article.place);
                                                   is_unsent = posting.IsUnsent();
                                                   if (posting.attempts < UINT8_MAX) ++posting.attempts;
                                                   posting.last_attempt = CurrentTime().Seconds();
                                                 });
  if (found != Found::kFound) return found == Found::kNone;
  if (!is_unsent) return Record(article, 0);
  if (options.prohibition) return Refuse(article, *options.prohibition);

  // The line may have dropped just before the server could say that it had the article.
  const bool is_there =
      article.was_tried && link_.Ask("STAT " + article.header.message_id).code == nntp::kArticleExists;
  const NewsReply reply = is_there ? NewsReply{nntp::kPosted} : Send(article);
  if (IsRefusal(reply)) return Refuse(article, reply);
  if (reply.code != nntp::kPosted) {
    if (reply.code != 0) link_.NoteFailure(reply.line);
    return Record(article, 0);
  }
  ++posted_;
  status_.CountDone();
  return Record(article, Envelope::kDone);
}

NewsReply ArticlePoster::Send(Article& article) {
  NewsReply reply = link_.Ask("POST");
  if (reply.code == nntp::kPosted) reply.code = 0;  // it has seen no text
  if (reply.code != nntp::kSendArticle) return reply;
  ChunkReader reader(article.text.lines);
  std::string_view line;
  ChunkReader::Result result;
  while ((result = reader.Next(line, true)) == ChunkReader::kLine && link_.dialogue().SendTextLine(line)) continue;
  if (result != ChunkReader::kCorrupt) return link_.EndArticle();
  link_.Abandon();  // without the final dot the server drops what it has
  return {};
}

bool ArticlePoster::Record(const Article& article, std::uint16_t status) {
  const Found found =
      home_.mail->UpdateOutgoing(article.item.message, article.item.copy, MailBase::Hold::kRelease,
                                 [&](Envelope& envelope) { envelope.recipients.at(article.place).status |= status; });
  reporter_.Notify([seat = article.item.seat](InterApp& other) { other.Post(kUsersMailChanged, seat); });
  return found != Found::kFailed;
}

bool ArticlePoster::Refuse(const Article& article, const NewsReply& reply) {
  const TranscriptEntry attempt{server_.host, "POST", reply.line, CurrentTime()};
  status_.CountRejected();
  const DeliveryReportRequest request{
      .reporter = kAgent, .is_news = true, .recipients = {{.last_attempt = attempt, .transcript = {attempt}}}};
  if (ReportFailures(home_, reporter_, article.item, request, [&] { return Record(article, Envelope::kFailed); }))
    return true;
  static_cast<void>(Record(article, 0));  // it is tried again, so that its writer hears of it in the end
  return false;
}

}  // namespace duvariv
