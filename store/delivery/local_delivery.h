// Decides who gets a mail message in this household, into which mail boxes it goes, and who gets the copy that is sent.
//
//   received    by the addresses on its envelope, else those that a relay has noted, else those in its header. Mail
//               that no rule and no name fits goes to the owner of the mailbox that it was collected from, else to
//               the recipients of dead letters, or is filed without a box: it is never dropped.
//   written     one copy is sent, and stays with its writer; recipients in this household get their own at once.
//   imported    one copy for the user who imports it, in the given box; it is filed if that user has written it.
//
// What came through a mailing list goes into the list's group. Whoever it names besides gets a copy as well.
//
// Nothing is stored here: MailIntake does that, and holds the transaction meanwhile.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "store/admin/seat_tables.h"
#include "store/delivery/collected_letter.h"
#include "store/records/address_book.h"
#include "store/records/installation.h"
#include "store/rules/rule_fields.h"
#include "store/spool/mail_filing.h"

namespace store {

struct MailBox;
struct MailTraits;
struct MailingList;

struct MailRecipient {
  NamedAddress mailbox;
  std::uint16_t kind = Envelope::kTo;
};

// What the writer of a message has chosen for his own copy.
struct WrittenMail {
  std::uint16_t seat = 0;
  std::uint32_t box = 0;
  std::vector<std::uint32_t> tags;
  std::vector<std::string> news_tags;  // names of tags that belong to news
  std::uint16_t owner = 0;             // 0: the same as `seat`
  std::uint8_t access = 0;
  bool is_counted_by_subject = false;
  bool is_abandoned = false;                   // The address book learns nobody from it.
  std::vector<MailRecipient> more_recipients;  // besides those in the header
  std::vector<std::string> mailing_lists;      // groups of mailing lists that get it, too
};

class LocalDelivery {
 public:
  // The header gets the flags of a message that is written here.
  LocalDelivery(const Installation& installation, MessageHeader& header, const std::vector<std::string>& lines);

  // Addresses are in angle brackets. An unknown sender is "", and unknown recipients are an empty list. `mailbox` is
  // the one that the message was collected from.
  [[nodiscard]] bool Deliver(const std::string& envelope_sender, const std::vector<std::string>& envelope_recipients,
                             const ServerMailbox& mailbox = {});
  [[nodiscard]] bool FileWritten(const WrittenMail& mail);
  // An article that goes to news servers. Those of moderated groups are mailed to the moderators.
  [[nodiscard]] bool PostArticle(WrittenMail mail);
  [[nodiscard]] bool FileImported(const std::string& envelope_sender, std::uint32_t box, std::uint16_t seat);

  // Call it when all is decided. All copies share a record of limited length. If they are too long together, the
  // address book lists the message under fewer people. If there are still too many, each user gets one, in the default
  // box.
  [[nodiscard]] bool MakeCopiesFit();

  // The caller adds the text.
  MailFiling& filing() { return filing_; }
  const std::vector<std::string>& mailing_lists() const { return mailing_lists_; }  // names of their groups
  const std::vector<MailRecipient>& moderators() const { return moderators_; }

 private:
  enum class Source { kWritten, kPosted };

  std::vector<NamedAddress> RecipientsOfCollected();
  bool IsKnown(const Addressee& addressee);
  MailTraits TraitsFor(const RouteAddress& recipient, const std::string& address);
  bool DeliverTo(const NamedAddress& recipient);
  bool FileIntoBoxes(MailCopy& copy, const Seats& seats, const std::vector<std::uint32_t>& boxes);
  std::optional<std::vector<MailBox>> FindBoxes(const Seats& seats, const std::vector<std::uint32_t>& ids);
  bool AddDefaultBoxes(const Seats& seats, std::vector<MailBox>& boxes);
  bool FileSent(const WrittenMail& mail, Source source);
  bool AddSentCopy(const WrittenMail& mail);
  bool AddRecipients(Source source, const std::vector<MailRecipient>& recipients);

  std::vector<MailRecipient> HeaderRecipients() const;
  const NamedAddress& SenderMailbox() const;
  bool IsForThisHousehold() const;
  bool IsInHousehold(std::string_view address) const;
  bool IsWrittenBy(std::uint16_t seat) const;
  bool IsOwnReportReturned() const;
  bool IsMailingList(std::string_view address) const;
  bool HasAddressOfUsers(const MailingList& list) const;
  bool IsNamed(std::string_view user);
  Seats SeatsOf(std::string_view user) const;
  enum class ListResult { kFailed, kTaken, kNotTaken, kKnown };
  ListResult OfferToLists(std::vector<std::string> lists, const RouteAddress& recipient);
  std::optional<std::vector<std::uint32_t>> FindAddressLists(AddressBook::Learn learn);
  void SetEnvelopeSender(const std::string& given);

  const Installation& installation_;
  MessageHeader& header_;
  RuleHeader rule_header_;
  MailFiling filing_;
  std::vector<std::string> mailing_lists_;
  std::vector<MailRecipient> moderators_;
  CollectedLetter letter_;
  bool is_written_ = false;

  // What is the same for all recipients is found once, since there may be thousands.
  struct Named {
    std::set<std::string> users;
    Seats seats;
  };
  std::optional<Named> named_;
  std::optional<std::uint16_t> article_flags_;  // of the message in the news base
  bool is_like_another_ = false;                // that one has its id, but is another author's or a newsgroup's
  std::map<AddressBook::Learn, std::vector<std::uint32_t>> address_lists_;
};

}  // namespace store
