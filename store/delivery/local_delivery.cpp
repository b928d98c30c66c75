#include "store/delivery/local_delivery.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "core/text/address.h"
#include "store/admin/site_settings.h"
#include "store/mail/mail_base.h"
#include "store/news/article.h"
#include "store/news/news_base.h"
#include "store/records/id_list.h"
#include "store/records/item_record.h"
#include "store/records/name_hash.h"
#include "store/rules/rule_tables.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace store {

namespace {

constexpr int kMostStations = 30;  // more mean that the message goes in circles

// A bit of MessageHeader::flags.
constexpr std::uint16_t kWrittenHere = 0x0080;

}  // namespace

LocalDelivery::LocalDelivery(const Installation& installation, MessageHeader& header,
                             const std::vector<std::string>& lines)
    : installation_(installation), header_(header), rule_header_(lines) {
  filing_.header = &header;
}

// ---- What the header says

std::vector<MailRecipient> LocalDelivery::HeaderRecipients() const {
  const Correspondence& sent = header_.has_resent_recipients ? header_.resent : header_;
  std::vector<MailRecipient> recipients;
  auto add = [&](const Mailboxes& mailboxes, std::uint16_t kind) {
    for (const NamedAddress& mailbox : mailboxes) recipients.push_back({mailbox, kind});
  };
  add(sent.to, Envelope::kTo);
  add(sent.cc, Envelope::kCc);
  add(sent.bcc, Envelope::kBcc);
  if (!header_.has_resent_recipients) add(header_.apparently_to, Envelope::kTo);
  return recipients;
}

const NamedAddress& LocalDelivery::SenderMailbox() const {
  return header_.resent.from.empty() ? header_.Author() : header_.resent.from.front();
}

bool LocalDelivery::IsInHousehold(std::string_view address) const {
  return installation_.site->IsLocalDomain(ParseEnvelopeAddress(InBrackets(std::string(address))).domain);
}

bool LocalDelivery::IsForThisHousehold() const {
  return std::ranges::any_of(HeaderRecipients(),
                             [&](const MailRecipient& recipient) { return IsInHousehold(recipient.mailbox.address); });
}

Seats LocalDelivery::SeatsOf(std::string_view user) const {
  const std::optional<EmailName> name = installation_.seats->FindEmailName(user);
  return name ? installation_.seats->Expand(name->seats) : Seats();
}

// Whether To, Cc or Bcc names this user of the household, perhaps by another e-mail name, or at a mailbox elsewhere.
bool LocalDelivery::IsNamed(std::string_view user) {
  if (!named_) {
    named_.emplace();
    for (const Addressee& addressee : letter_.by_header) {
      if (!addressee.is_here && (letter_.owner.empty() || !addressee.is_own)) continue;
      const std::string name = ParseEnvelopeAddress(addressee.mailbox.address).local_part;
      if (named_->users.insert(FoldCase(name)).second)
        AddIds(named_->seats, SeatsOf(addressee.is_here ? name : letter_.owner));
    }
  }
  return named_->users.contains(FoldCase(user)) ||
         std::ranges::any_of(SeatsOf(user), [&](std::uint16_t seat) { return ContainsId(named_->seats, seat); });
}

// The name in the address may be shared with others, so it has to be that user's alone.
bool LocalDelivery::IsWrittenBy(std::uint16_t seat) const {
  if (const std::optional<int> author = MatchOwnMessageId(header_.message_id)) return *author == seat;
  const std::string& sender = SenderMailbox().address;
  return IsInHousehold(sender) && SeatsOf(SplitAddress(sender).local_part) == Seats{seat};
}

// A report that this installation sent to someone else, and that has come back. A report that the user's own mail
// failed is no such thing, whoever wrote it.
bool LocalDelivery::IsOwnReportReturned() const {
  return header_.IsDeliveryReport() && MatchOwnMessageId(header_.message_id) && header_.received_count > 0 &&
         !IsForThisHousehold();
}

// Reports get "<>", so that no server replies to them.
void LocalDelivery::SetEnvelopeSender(const std::string& given) {
  if (header_.IsDeliveryReport() || header_.IsDispositionReport())
    filing_.envelope_sender = "<>";
  else if (!given.empty())
    filing_.envelope_sender = InBrackets(given);
  else if (!header_.return_path.empty())
    filing_.envelope_sender = InBrackets(header_.return_path);
  else
    filing_.envelope_sender = InBrackets(SenderMailbox().address);
}

// ---- One recipient in this household

bool LocalDelivery::IsMailingList(std::string_view address) const {
  const std::optional<MailingList> list =
      installation_.rules->FindMailingList(ParseEnvelopeAddress(InBrackets(std::string(address))));
  return list && !HasAddressOfUsers(*list);
}

// Everybody can read a list, so one that was given the address of users here, or that of their mailbox on a server,
// must not have their mail.
bool LocalDelivery::HasAddressOfUsers(const MailingList& list) const {
  return EqualsNoCase(JoinAddress(list.name, list.domain), letter_.from.login) ||
         (installation_.site->IsLocalDomain(list.domain) &&
          (EqualsNoCase(list.name, letter_.from.login) || !SeatsOf(list.name).empty()));
}

// The message goes into the groups of these lists. Answers whether that does for the recipient, who may be one of the
// lists, or have got it only because he reads one: kTaken when it is filed now, kKnown when the groups had it already.
LocalDelivery::ListResult LocalDelivery::OfferToLists(std::vector<std::string> lists, const RouteAddress& recipient) {
  std::erase_if(lists, [&](const std::string& group) {
    const std::optional<MailingList> list = installation_.rules->FindMailingList(MailingListName(group));
    return list && HasAddressOfUsers(*list);
  });
  if (lists.empty() || !installation_.news || !installation_.news_spool) return ListResult::kNotTaken;
  std::erase_if(lists, [&](const std::string& list) {
    return std::ranges::any_of(mailing_lists_, [&](const std::string& known) { return SameName(known, list); });
  });
  if (!lists.empty() && !article_flags_) {
    // The first list rule was added after the transaction began. The delivery fails, and is retried with the news base
    // locked.
    if (!installation_.news->HoldsLock()) return ListResult::kFailed;
    const std::string& id = LetterId(header_);
    std::optional<BaseFile::KnownMessage> article = installation_.news->FindByMessageId(id);
    if (!article) return ListResult::kFailed;
    article_flags_ = article->flags;
    const auto filed = article->flags & kArticleFiled ? installation_.news_spool->ParseStoredHeader(article->number)
                                                      : std::optional<MessageHeader>();
    // Many lists put their own address in place of the author's. An id that was made here was here first.
    const auto is_by_another = [&](const MessageHeader& other) {
      return !MatchOwnMessageId(id) && !SameAddress(other.Author().address, header_.Author().address);
    };
    is_like_another_ = filed && (!IsOfMailingList(*filed) || is_by_another(*filed));
  }
  const std::uint16_t flags = article_flags_.value_or(0);
  const bool is_known = flags & kArticleFiled;
  if (!is_known) std::ranges::move(lists, std::back_inserter(mailing_lists_));
  // Somebody else's article with the same id must not keep this message away, nor may a body that isn't there be lost.
  if (is_like_another_) return ListResult::kNotTaken;
  if (is_known && !(flags & (kArticleHasBody | kArticleWithdrawn))) return ListResult::kNotTaken;
  const bool is_list = IsMailingList(JoinAddress(recipient.local_part, recipient.domain));
  if (!is_list && (is_written_ || IsNamed(recipient.local_part))) return ListResult::kNotTaken;
  return is_known && !is_written_ ? ListResult::kKnown : ListResult::kTaken;
}

// The result refers to both arguments.
MailTraits LocalDelivery::TraitsFor(const RouteAddress& recipient, const std::string& address) {
  const NamedAddress& author = header_.Author();
  return {.user = recipient.local_part,
          .subject = header_.subject,
          .from = author.address,
          .from_name = author.name,
          .to = address,
          .envelope_from = filing_.envelope_sender,
          .header = &rule_header_,
          .mailbox = letter_.owner,
          .is_elsewhere = !letter_.owner.empty() && !installation_.site->IsLocalDomain(recipient.domain)};
}

bool LocalDelivery::DeliverTo(const NamedAddress& recipient) {
  RouteAddress parts = ParseEnvelopeAddress(InBrackets(recipient.address));
  const bool is_complete = !parts.local_part.empty() && !parts.domain.empty();
  const std::string address = is_complete ? JoinAddress(parts.local_part, parts.domain) : "";
  const MailTraits traits = TraitsFor(parts, address);

  const ListResult listed = OfferToLists(installation_.rules->FindMailingLists(traits), parts);
  if (listed == ListResult::kFailed || listed == ListResult::kTaken) return listed == ListResult::kTaken;
  const bool is_wasted = listed == ListResult::kKnown || IsOwnReportReturned();

  const MailRoute route = installation_.rules->Route(traits, true);
  MailCopy copy{.state = is_wasted ? ItemState::kWasteBasket : ItemState::kInTray,
                .address = {recipient.name, address}};
  if (!FileIntoBoxes(copy, route.seats, route.boxes)) return false;
  if (is_written_) {
    copy.flags |= ItemRecord::kAwaitsDelivery;
    copy.state = ItemState::kFiled;
  }
  if (is_wasted && !route.seats.empty()) {
    copy.flags &= ~(ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim | ItemRecord::kAwaitsDelivery);
    copy.state = ItemState::kWasteBasket;
    copy.seat = route.seats.back();
    copy.box = 0;
    copy.boxes.clear();
  }
  // Several recipients may lead to the same place, where one copy is enough: a rule doesn't ask for them, or they are
  // unknown here. Of written mail, each copy waits for its own delivery.
  const auto is_same_place = [&](const MailCopy& other) {
    return other.state == copy.state && other.seat == copy.seat && other.box == copy.box && other.boxes == copy.boxes;
  };
  const auto twin = is_written_ ? filing_.copies.end() : std::ranges::find_if(filing_.copies, is_same_place);
  if (twin != filing_.copies.end())
    AddIds(twin->mail_lists, copy.mail_lists);
  else
    filing_.copies.push_back(std::move(copy));
  return true;
}

// Those of them that have no box in the list yet get the mail in their default box.
bool LocalDelivery::AddDefaultBoxes(const Seats& seats, std::vector<MailBox>& boxes) {
  for (const std::uint16_t seat : seats) {
    if (std::ranges::count(boxes, seat, &MailBox::owner) != 0) continue;
    MailBox box;
    const Found found = installation_.mail->FindDefaultBox(seat, box);
    if (found == Found::kFailed) return false;
    if (found == Found::kFound) boxes.push_back(std::move(box));
  }
  return true;
}

// The rules may be older than the mail boxes, and the tables of users older than a user's end. Whoever has lost the
// chosen boxes still gets the mail, and what is for nobody who has a box is a dead letter.
std::optional<std::vector<MailBox>> LocalDelivery::FindBoxes(const Seats& seats,
                                                             const std::vector<std::uint32_t>& ids) {
  std::vector<MailBox> boxes;
  for (const std::uint32_t id : ids) {
    MailBox box;
    const Found found = id ? installation_.mail->FindBox(id, box) : Found::kNone;
    if (found == Found::kFailed) return std::nullopt;
    if (found == Found::kFound) boxes.push_back(std::move(box));
  }
  if (!boxes.empty() && boxes.size() == ids.size()) return boxes;
  const SeatTables& tables = *installation_.seats;
  if (!AddDefaultBoxes(seats, boxes) ||
      (boxes.empty() && !AddDefaultBoxes(tables.Expand(tables.lists()->dead_letter_recipients), boxes)))
    return std::nullopt;
  return boxes;
}

bool LocalDelivery::FileIntoBoxes(MailCopy& copy, const Seats& seats, const std::vector<std::uint32_t>& ids) {
  MailBase& mail = *installation_.mail;
  const std::optional<std::vector<MailBox>> found_boxes = FindBoxes(seats, ids);
  if (!found_boxes) return false;
  const std::vector<MailBox>& boxes = *found_boxes;
  if (boxes.empty()) {
    // Only those who administrate the email routeing can see it, and give it to somebody.
    copy.state = ItemState::kFiled;
    copy.owner = kNewsOwner;
    copy.access = kPrivateAccess;
  } else if (boxes.size() == 1) {
    const MailBox& box = boxes.front();
    std::optional<MailBase::Delivery> delivery = mail.PrepareDelivery(0, box.owner, header_.in_reply_to, box.id);
    if (!delivery) return false;
    copy.seat = box.owner;
    copy.box = box.id;
    copy.tags = std::move(delivery->tags);
    copy.owner = delivery->owner;
    copy.access = delivery->access;
  } else {
    copy.flags |= ItemRecord::kSeveralBoxes;
    for (const MailBox& box : boxes) copy.boxes.push_back(box.id);
    if (std::ranges::all_of(boxes, [&](const MailBox& box) { return box.owner == boxes.front().owner; }))
      copy.seat = boxes.front().owner;
    else
      copy.flags |= ItemRecord::kSeatFromClaim;
  }

  if (!installation_.addresses) return true;
  for (const MailBox& box : boxes) copy.box_value = box.value;
  const bool learns = copy.state != ItemState::kWasteBasket &&
                      std::ranges::any_of(boxes, [](const MailBox& box) { return box.value != 0; });
  std::optional<std::vector<std::uint32_t>> lists =
      FindAddressLists(learns ? AddressBook::Learn::kRecipients : AddressBook::Learn::kNobody);
  if (lists) copy.mail_lists = std::move(*lists);
  return lists.has_value();
}

std::optional<std::vector<std::uint32_t>> LocalDelivery::FindAddressLists(AddressBook::Learn learn) {
  const auto known = address_lists_.find(learn);
  if (known != address_lists_.end()) return known->second;
  // A recipient in this household must not learn from the address book who got a blind copy.
  std::optional<MessageHeader> without_blind;
  if (is_written_) {
    without_blind = header_;
    without_blind->bcc.clear();
    without_blind->resent.bcc.clear();
  }
  std::optional<std::vector<std::uint32_t>> lists =
      installation_.addresses->ExpandRecipients(without_blind ? *without_blind : header_, learn);
  if (lists) address_lists_[learn] = *lists;
  return lists;
}

// What doesn't fit is refused by the spool, and would be collected again and again.
bool LocalDelivery::MakeCopiesFit() {
  std::size_t most_listings = 0;
  for (const MailCopy& copy : filing_.copies) most_listings = std::max(most_listings, copy.mail_lists.size());
  while (!MailSpool::DoCopiesFit(filing_) && most_listings > 0) {
    most_listings /= 2;
    for (MailCopy& copy : filing_.copies) copy.mail_lists.resize(std::min(copy.mail_lists.size(), most_listings));
  }
  if (is_written_ || MailSpool::DoCopiesFit(filing_)) return true;

  std::vector<std::uint32_t> boxes;
  for (const MailCopy& copy : filing_.copies) AddIds(boxes, copy.boxes.empty() ? std::vector{copy.box} : copy.boxes);
  const std::optional<Seats> users = installation_.mail->OwnersOf(boxes);
  if (!users) return false;
  std::erase_if(filing_.copies, [](const MailCopy& copy) { return copy.state == ItemState::kInTray; });
  for (const std::uint16_t user : *users) {
    MailCopy copy{.state = ItemState::kInTray};
    if (!FileIntoBoxes(copy, {user}, {})) return false;
    copy.mail_lists.clear();
    filing_.copies.push_back(std::move(copy));
  }
  return true;
}

// ---- Received mail

// Whether the household has a user, a rule or a mailing list for it.
bool LocalDelivery::IsKnown(const Addressee& addressee) {
  const std::string& address = addressee.mailbox.address;
  const RouteAddress parts = ParseEnvelopeAddress(address);
  const std::string plain = JoinAddress(parts.local_part, parts.domain);
  return IsMailingList(address) || !installation_.rules->Route(TraitsFor(parts, plain), false).seats.empty();
}

std::vector<NamedAddress> LocalDelivery::RecipientsOfCollected() {
  const bool has_owner = !letter_.owner.empty();
  const Addressees &relay = letter_.by_last_relay, &header = letter_.by_header;
  // What comes to a user's own mailbox by any name of the household is his, but relays further back may name who had it
  // before.
  std::vector<const Addressees*> asked{&letter_.by_server, &relay};
  if (!has_owner)
    for (const Addressees& earlier : letter_.earlier) asked.push_back(&earlier);
  const auto is_known = [&](const Addressee& one) { return has_owner ? one.is_here : IsKnown(one); };
  const auto is_for_here = [](const Addressee& one) { return one.is_here || one.is_list; };
  std::vector<NamedAddress> recipients, noted;
  // The server, or else the first relay that names somebody known, says whose copy this is. A mailbox elsewhere whose
  // address begins with a user's name may be his alone, or hold the mail of all, so the next ones are asked, too.
  for (const Addressees* named : asked) {
    if (std::ranges::none_of(*named, is_known)) continue;
    std::ranges::transform(*named, std::back_inserter(noted), &Addressee::mailbox);
    if (std::ranges::any_of(*named, is_for_here)) return noted;
  }
  // Where all share a mailbox, the last relay may name neither that nor anybody known.
  const bool is_for_relay = !has_owner && !relay.empty();
  const std::string login = letter_.from.login.substr(0, letter_.from.login.find('@'));
  const auto is_mailbox = [&](const Addressee& one) {
    return !one.is_here || SameName(ParseEnvelopeAddress(one.mailbox.address).local_part, login);
  };
  if (noted.empty() && is_for_relay && std::ranges::none_of(relay, is_mailbox)) return {relay.front().mailbox};

  // To, Cc and Bcc may also name the mailbox itself. A list gets the letter whoever it is delivered to.
  for (const Addressee& one : header)
    if (one.is_here && IsKnown(one)) recipients.push_back(one.mailbox);
  for (const Addressee& one : header)
    if (one.is_own && noted.empty()) recipients.push_back(one.mailbox);
  std::ranges::move(noted, std::back_inserter(recipients));
  if (!recipients.empty()) return recipients;
  // It is for the mailbox's owner, or a dead letter. The rules go by whom it names.
  const Addressees& named = is_for_relay ? relay : header;
  return {named.empty() ? NamedAddress() : named.front().mailbox};
}

bool LocalDelivery::Deliver(const std::string& envelope_sender, const std::vector<std::string>& envelope_recipients,
                            const ServerMailbox& mailbox) {
  SetEnvelopeSender(envelope_sender);
  letter_ = CollectedLetter(installation_, mailbox, header_, rule_header_.Fields(false));
  std::vector<NamedAddress> recipients;
  for (const std::string& address : envelope_recipients) recipients.push_back({"", address});
  if (recipients.empty())
    recipients = RecipientsOfCollected();
  else if (header_.received_count > kMostStations)
    recipients = {{"", "<postmaster@" + installation_.site->values().domain + ">"}};
  // A relay, or whoever writes in its name, may note somebody hundreds of times.
  std::set<std::string> known;
  std::erase_if(recipients, [&](const NamedAddress& one) { return !known.insert(FoldCase(one.address)).second; });
  std::ranges::stable_partition(recipients, [&](const NamedAddress& one) { return IsMailingList(one.address); });
  return std::ranges::all_of(recipients, [&](const NamedAddress& one) { return DeliverTo(one); });
}

bool LocalDelivery::AddRecipients(Source source, const std::vector<MailRecipient>& recipients) {
  const std::string local_domain = installation_.site->values().local_domain;
  auto is_here = [&](std::string_view domain) {
    return source == Source::kWritten && !domain.empty() && EqualsNoCase(domain, local_domain);
  };
  std::vector<std::uint16_t> results(recipients.size());
  std::map<std::string, std::size_t> first_places;
  for (bool lists_first : {true, false}) {
    for (std::size_t i = 0; i < recipients.size(); ++i) {
      const NamedAddress& mailbox = recipients[i].mailbox;
      if (!is_here(SplitAddress(mailbox.address).domain) || IsMailingList(mailbox.address) != lists_first) continue;
      const auto [first, is_new] = first_places.try_emplace(FoldCase(mailbox.address), i);
      if (!is_new) {  // Whoever is named twice gets one copy.
        results[i] = results[first->second];
        continue;
      }
      const std::size_t copies = filing_.copies.size();
      if (!DeliverTo(mailbox)) return false;
      results[i] = filing_.copies.size() > copies ? Envelope::kDeliveredHere : Envelope::kTakenByLists;
    }
  }
  for (std::size_t i = 0; i < recipients.size(); ++i) {
    const auto& [mailbox, kind] = recipients[i];
    // A server may deliver a copy for each time that it is told of somebody.
    const auto is_same = [&](const MailFiling::Recipient& other) {
      return SameAddress(other.address.second, mailbox.address);
    };
    if (std::ranges::any_of(filing_.recipients, is_same)) continue;
    const auto status = static_cast<std::uint16_t>(kind | results[i]);
    filing_.recipients.push_back({{mailbox.name, mailbox.address}, {.status = status}});
  }
  return true;
}

// ---- Mail that is written here

bool LocalDelivery::AddSentCopy(const WrittenMail& mail) {
  MailCopy copy{.flags = ItemRecord::kOutgoing,
                .seat = mail.seat,
                .box = mail.box,
                .state = ItemState::kFiled,
                .owner = mail.owner ? mail.owner : mail.seat,
                .access = mail.access,
                .tags = mail.tags};
  if (installation_.addresses) {
    MailBox box;
    Found found = mail.box ? installation_.mail->FindBox(mail.box, box) : Found::kNone;
    if (found == Found::kFailed) return false;
    copy.box_value = box.value;
    const bool learns = !box.settings.ignore_addresses && !mail.is_abandoned;
    std::optional<std::vector<std::uint32_t>> lists = installation_.addresses->ExpandRecipients(
        header_, learns ? AddressBook::Learn::kRecipients : AddressBook::Learn::kNobody);
    if (!lists) return false;
    copy.mail_lists = std::move(*lists);
  }
  filing_.copies.push_back(std::move(copy));
  return true;
}

bool LocalDelivery::FileWritten(const WrittenMail& mail) { return FileSent(mail, Source::kWritten); }

bool LocalDelivery::FileSent(const WrittenMail& mail, Source source) {
  is_written_ = true;
  header_.flags |= kWrittenHere;
  if (mail.is_counted_by_subject) filing_.counted_by_subject = MailFiling::Counting::kAlways;
  SetEnvelopeSender("");
  if (!mail.mailing_lists.empty() && !installation_.news) return false;
  AddIds(mailing_lists_, mail.mailing_lists);
  std::vector<MailRecipient> recipients;
  if (source == Source::kWritten) recipients = HeaderRecipients();
  std::ranges::copy(mail.more_recipients, std::back_inserter(recipients));
  // The envelope of an article names nobody, but it has to be sent all the same.
  if (recipients.empty() && source == Source::kPosted) recipients.emplace_back();

  if (!AddSentCopy(mail) || !installation_.mail->AddNewsTags(mail.news_tags, filing_.copies.front().tags) ||
      !AddRecipients(source, recipients))
    return false;
  if (!recipients.empty())
    filing_.copies.front().address = {recipients.front().mailbox.name, recipients.front().mailbox.address};
  return true;
}

bool LocalDelivery::PostArticle(WrittenMail mail) {
  mail.news_tags = header_.newsgroups;
  const std::string domain = installation_.site->values().moderator_domain;
  const bool is_order = header_.has_control || !header_.cancelled_ids.empty();
  for (const std::string& name : header_.newsgroups) {
    if (is_order || domain.empty() || !installation_.news) break;
    NewsGroup group;
    Found found = installation_.news->FindGroup(name, group);
    if (found == Found::kFailed) return false;
    if (!(group.flags & NewsGroup::kModerated)) continue;
    std::string moderator = name;
    std::ranges::replace(moderator, '.', '-');
    moderators_.push_back({{"", JoinAddress(moderator, domain)}, Envelope::kTo});
    header_.to.push_back(moderators_.back().mailbox);
  }
  std::ranges::copy(moderators_, std::back_inserter(mail.more_recipients));
  header_.flags &= ~MessageHeader::kIsMail;
  return FileSent(mail, Source::kPosted);
}

// ---- Imported mail

bool LocalDelivery::FileImported(const std::string& envelope_sender, std::uint32_t box_id, std::uint16_t seat) {
  SetEnvelopeSender(header_.return_path.empty() ? envelope_sender : header_.return_path);
  if (IsWrittenBy(seat)) {
    MailBox box;
    if (installation_.mail->FindBox(box_id, box) == Found::kFailed ||
        !AddSentCopy({.seat = seat,
                      .box = box.id,
                      .tags = box.settings.tags,
                      .owner = installation_.mail->OwnerOfMailIn(box),
                      .access = box.settings.item_access}))
      return false;
  } else {
    MailCopy copy{.state = ItemState::kInTray};
    if (!FileIntoBoxes(copy, {seat}, {box_id})) return false;
    filing_.copies.push_back(std::move(copy));
  }
  MailCopy& copy = filing_.copies.front();
  const std::vector<MailRecipient> recipients = HeaderRecipients();
  if (!recipients.empty()) copy.address = {recipients.front().mailbox.name, recipients.front().mailbox.address};
  // Its sender has waited long enough.
  if (header_.flags & MessageHeader::kWantsNotification) copy.flags |= ItemRecord::kNoReceipt;
  return true;
}

}  // namespace store
