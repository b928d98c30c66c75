/*
 * Stores one letter, as mail and, where it went to mailing lists, as an article too, in a single
 * transaction. A LocalDelivery works out the copies inside it, the spools take them in, and Commit
 * makes mail and article final together. Joining of fragments comes afterwards and goes by the set
 * numbers that Stored carries.
 */
#include "store/delivery/mail_intake.h"

#include "store/admin/site_settings.h"
#include "store/delivery/fragment_joiner.h"
#include "store/news/news_base.h"

namespace store {

// Each additional file slows a transaction down.
NewsSpool* MailIntake::SpoolOfMailingLists() const {
  return installation_.news && installation_.rules->HasMailingLists() ? installation_.news_spool : nullptr;
}

FileTransaction MailIntake::Begin() {
  // Asks the same question as StoreOnly does just before it calls here, so that the spool in which
  // it files letters to lists is part of the transaction.
  if (NewsSpool* news_spool = SpoolOfMailingLists())
    return FileTransaction({installation_.mail, installation_.news, installation_.mail_spool, news_spool});
  return FileTransaction({installation_.mail, installation_.mail_spool});
}

std::optional<MailIntake::Stored> MailIntake::Receive(MessageHeader& header, const MessageText& text,
                                                      const IncomingEnvelope& envelope) {
  const std::vector<std::string> lines(text.header.begin(), text.header.end());
  LocalDelivery delivery(installation_, header, lines);
  delivery.filing().text = text;
  delivery.filing().is_whole = envelope.is_whole;
  // Unlike Store, this doesn't join fragments; that takes a call of JoinCompleted with the result.
  return StoreOnly(delivery, [&] { return delivery.Deliver(envelope.sender, envelope.recipients, envelope.mailbox); });
}

std::optional<MailIntake::Stored> MailIntake::Store(LocalDelivery& delivery, const std::function<bool()>& decide) {
  const std::optional<Stored> stored = StoreOnly(delivery, decide);
  if (stored) JoinCompleted(*stored);
  return stored;
}

std::optional<MailIntake::Stored> MailIntake::StoreOnly(LocalDelivery& delivery, const std::function<bool()>& decide) {
  MailSpool& mail_spool = *installation_.mail_spool;
  NewsSpool* news_spool = SpoolOfMailingLists();
  NewsSpool::Filed article;
  FileTransaction transaction = Begin();
  // Copies can be made to fit only after decide has chosen them, and both happen within the
  // transaction.
  if (!transaction || !decide() || !delivery.MakeCopiesFit()) return std::nullopt;
  const MailFiling& filing = delivery.filing();
  if (!delivery.mailing_lists().empty()) {
    if (!news_spool) return std::nullopt;  // a list that was deleted meanwhile
    std::optional<NewsSpool::Filed> filed =
        news_spool->FileToMailingLists(delivery.mailing_lists(), {filing.header, filing.text});
    if (!filed) return std::nullopt;
    article = *filed;
  }
  std::optional<MailSpool::Added> added = mail_spool.AddMessage(filing);
  if (!added || !transaction.Commit()) return std::nullopt;
  return Stored{added->message, article.message, added->set, article};
}

// The letter is already committed by now, so the outcome of a join is dropped: a failed one
// doesn't turn a stored letter into a failure.
void MailIntake::JoinCompleted(const Stored& stored) {
  if (stored.message_set != 0) static_cast<void>(JoinFragments(stored.message_set));
  if (stored.list_article.set != 0)
    static_cast<void>(
        installation_.news_spool->JoinFragments(stored.list_article, installation_.site->values().domain));
}

bool MailIntake::JoinFragments(std::uint32_t set) {
  return FragmentJoiner(*installation_.mail_spool, installation_.site->values().domain).Join(set);
}

}  // namespace store
