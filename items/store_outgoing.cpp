/*
 * Stores a finished message, and takes back articles that were filed earlier. StoreOutgoing stamps
 * the header with id, date and user agent, then files it straight into a mailing list's group or
 * passes it through LocalDelivery and MailIntake, which cover mail, other news and what was
 * abandoned. The other two functions find an article by its message id and remove it from its
 * groups. Failures come back as nullopt or false, and the transactions opened here are committed
 * as the last step.
 */
#include "items/store_outgoing.h"

#include <algorithm>

#include "core/base/text.h"
#include "items/store_transaction.h"
#include "message/header/header_lines.h"
#include "store/admin/site_settings.h"
#include "store/delivery/mail_intake.h"
#include "store/news/news_group.h"
#include "store/news/user_news_file.h"
#include "store/rules/rule_tables.h"

namespace items {

namespace {

using Texts = std::vector<std::string>;

std::optional<StoredOutgoing> FileIntoList(const Installation& installation, const OutgoingMessage& outgoing,
                                           const Texts& lines) {
  const MessageHeader& header = outgoing.header.parsed;
  FileTransaction transaction = BeginStoring(installation);
  if (!transaction) return std::nullopt;
  // The parsed header lacks the former recipients of a message that is sent on, while the filed
  // text is made of the full lines and still shows them.
  std::optional<NewsSpool::Filed> filed = installation.news_spool->FileArticle(
      {&header, {.header = lines, .has_empty_line = true, .body = &outgoing.body}});
  // Of an order to cancel an article, nothing is kept. Anything else would be gone without a word.
  if (!filed || (filed->message == 0 && !header.has_control) || !transaction.Commit()) return std::nullopt;
  return StoredOutgoing{filed->message, 0, header.newsgroups, header.message_id, {}};
}

// What is sent on still says to whom its author had sent it, and when it came. It must not go to those people and their
// lists again, nor expire in a list at once.
Texts WithoutFormerJourney(const Texts& lines) {
  // Names are compared whole and without regard to case, so "TO" is dropped but "Resent-To" stays
  // and says where the message goes now.
  constexpr std::string_view kFormer[] = {"To", "Cc", "Bcc", "Apparently-To", "Received"};
  Texts kept;
  for (HeaderLines header(lines); header.Next();)
    if (std::ranges::none_of(kFormer, [&](std::string_view name) { return EqualsNoCase(header.name(), name); }))
      header.CopyField(kept);
  return kept;
}

}  // namespace

// Changes the caller's ReplyBuilder although outgoing is const: the id, the date and possibly a
// moderator in "to" are still there after the call.
std::optional<StoredOutgoing> StoreOutgoing(const Installation& installation, const OutgoingMessage& outgoing) {
  ReplyBuilder& header = outgoing.header;
  const auto seat = static_cast<std::uint16_t>(installation.seat);
  header.NewMessageId(seat, installation.site->values().domain);
  header.SetDateNow();
  header.SetUserAgent();
  auto write = [&] { return header.WriteHeaderLines({.resend = header.HasForwardHeader()}); };
  const Texts lines = write(), delivered = header.HasForwardHeader() ? WithoutFormerJourney(lines) : lines;
  // Has to come before the check for lists, which reads the parsed newsgroups, and after the id
  // and date are set, so that they are in the lines.
  header.parsed.ParseHeaders(delivered);
  // What is abandoned goes into the waste basket, also if there is no such list.
  if (header.IsNews() && !outgoing.is_abandoned && std::ranges::any_of(header.parsed.newsgroups, IsMailingListName))
    return FileIntoList(installation, outgoing, lines);
  if (installation.mail->RefreshRules(*installation.rules) == Refreshed::kFailed) return std::nullopt;

  WrittenMail mail{.seat = seat,
                   .box = outgoing.box,
                   .tags = outgoing.tags,
                   .owner = outgoing.owner,
                   .access = outgoing.access,
                   .is_counted_by_subject = outgoing.is_part,
                   .is_abandoned = outgoing.is_abandoned};
  LocalDelivery delivery(installation, header.parsed, delivered);
  // Lives outside the callback, so that it still exists when Store goes on after the callback has
  // returned.
  Texts sent_lines;
  std::optional<MailIntake::Stored> stored = MailIntake(installation).Store(delivery, [&] {
    if (header.IsNews()) {
      if (!delivery.PostArticle(mail)) return false;
      if (!delivery.moderators().empty()) {
        // With several moderators, the message goes to the first one.
        const std::string moderator = FormatMailbox(delivery.moderators().front().mailbox);
        // An earlier part may have put it there.
        if (header.to.empty() || header.to.front() != moderator) header.to.insert(header.to.begin(), moderator);
      }
    } else {
      // Must be set before FileWritten, which gets the lists through mail.
      mail.mailing_lists = header.GetListRecipients();
      if (!delivery.FileWritten(mail)) return false;
    }
    // Written a second time, because a moderator may have been added to "to" since the first.
    sent_lines = write();
    PrepareForSending(sent_lines, header.IsNews());
    delivery.filing().signature_lines = static_cast<std::uint16_t>(outgoing.signature_lines);
    delivery.filing().text = {
        .header = sent_lines, .has_empty_line = true, .body = &outgoing.body, .stored_copy = outgoing.stored_copy};
    return true;
  });
  if (!stored) return std::nullopt;
  // News reports its groups, mail the lists that the delivery found.
  Texts groups = header.IsNews() ? header.parsed.newsgroups : delivery.mailing_lists();
  return StoredOutgoing{stored->message, 1, std::move(groups), header.parsed.PrimaryId(), header.parsed.cancelled_ids};
}

// An empty result means that there was nothing to unfile, be it for want of a news spool or
// because the message isn't filed as an article. An unknown id gives nullopt instead.
std::optional<std::vector<std::uint32_t>> UnfileFromGroups(const Installation& installation,
                                                           std::string_view message_id) {
  const std::vector<std::uint32_t> none;
  if (!installation.news_spool) return none;
  const std::optional<BaseFile::KnownMessage> known = installation.news->FindByMessageId(message_id);
  if (!known) return std::nullopt;
  return known->flags & kArticleFiled ? installation.news_spool->UnfileArticle(known->number) : none;
}

bool WithdrawReplaced(const Installation& installation, std::string_view message_id) {
  if (!installation.news_spool) return true;
  // Covers both files, and the id is looked up inside it. If it can't begin, the lookup is skipped
  // and the function returns false, just as for an unknown id.
  FileTransaction transaction({installation.news, installation.news_spool});
  const auto known = transaction ? installation.news->FindByMessageId(message_id) : std::nullopt;
  if (!known) return false;
  if (!(known->flags & kArticleFiled)) return transaction.Commit();
  if (installation.user_news) {
    const auto request = installation.user_news->CheckRequest(known->number);
    if (!request) return false;
    // A pending request is noted in two places and must go from both. If either removal fails, the
    // function returns without a commit.
    if (request->state == UserNewsFile::Request::kPending &&
        (!installation.news->RemoveRequest(message_id) || !installation.user_news->RemoveRequest(known->number)))
      return false;
  }
  // A kept article never expires.
  return installation.news_spool->KeepArticle(known->number, false) != Found::kFailed &&
         installation.news_spool->WithdrawArticle(known->number, true) != Found::kFailed && transaction.Commit();
}

}  // namespace items
