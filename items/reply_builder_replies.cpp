// Who gets a reply: the people that the answered message names, and those whom the user adds when asked.
#include <algorithm>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "items/offline_mail_base.h"
#include "items/reply_builder.h"
#include "items/strings.h"
#include "message/body/charset_converter.h"
#include "message/header/recipients.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/news/news_group.h"

namespace items {

namespace {

void Append(ReplyBuilder::Texts& entries, const Mailboxes& mailboxes) {
  // A name that the screen can't show would go out as question marks.
  for (const NamedAddress& mailbox : mailboxes)
    entries.push_back(FormatMailbox(
        {mailbox.name.find(message::kMissingCharacter) == mailbox.name.npos ? mailbox.name : "", mailbox.address}));
}

// "Cc (3): Ann, Ben, cleo@example.com", as far as there is room.
std::string Describe(unsigned caption, const Mailboxes& people) {
  // The room is tested before a name is added, so the last one may run past the limit but is never
  // cut in half.
  constexpr std::size_t kRoom = 500;
  std::string names;
  for (const NamedAddress& person : people) {
    if (names.size() >= kRoom) break;
    names += (names.empty() ? "" : ", ") + (person.name.empty() ? person.address : person.name);
  }
  // Counts all the people, including those whose names no longer fit. A single person gets no
  // number.
  const std::string count = people.size() > 1 ? " " + FormatRes(text::kCountInBrackets, people.size()) : "";
  return FormatRes(caption, count) + " " + names;
}

// The text for one is loaded without a number; a count of 0 gets it too.
std::string Counted(unsigned one, unsigned several, std::size_t count) {
  return count > 1 ? FormatRes(several, count) : LoadString(one);
}

}  // namespace

// What the question about a group reply says.
struct ReplyBuilder::Choice {
  std::string title, situation, question;
  unsigned direct_caption;
  // These two refer to the caller's lists, so a Choice must not outlive the call that it is made
  // for.
  const Mailboxes& direct;
  const Mailboxes& copies;
};

// An address is the user's own if its domain is local and the user may write under its name.
// Finding one tells AskGroup that the message was addressed to the user.
Mailboxes ReplyBuilder::Merge(const Mailboxes& source, const Mailboxes& excluded, bool* found_own) const {
  Mailboxes merged;
  const bool found = MergeRecipients(merged, source, excluded, [&](const AddressParts& address) {
    return installation_->site->IsLocalDomain(address.domain) &&
           installation_->seats->MayUseEmailName(address.local_part, *user_);
  });
  // Only ever turns the flag on, so the caller has to start it at false.
  if (found_own) *found_own = *found_own || found;
  return merged;
}

bool ReplyBuilder::IsUnknownLocalName(const std::string& address) const {
  const AddressParts parts = SplitAddress(address);
  // An address outside the local domain is never reported, as nothing here could tell whether it
  // exists.
  return EqualsNoCase(parts.domain, installation_->site->values().local_domain) &&
         !installation_->seats->FindEmailName(parts.local_part);
}

bool ReplyBuilder::BuildReply(const SenderIdentity& identity, const Texts& source, const ReplySources& sources) {
  parsed.ParseHeaders(source);
  SetSender(identity);
  subject = "Re: " + parsed.subject;
  // Whoever sends a letter on names its new recipients, or leaves an empty line for them. A mailbox that passes all of
  // its mail on may add only "Resent-From", with the user's own address there.
  const bool is_resent = parsed.has_resent_recipients && sources.list_address.empty() && !sources.ignores_resent;
  // From here on the people come from `answered`, but the subject and the references still come
  // from `parsed`, since sending a message on doesn't change those.
  const Correspondence& answered = is_resent ? parsed.resent : parsed;

  for (const std::string& id : parsed.references) references += " " + id;
  // Many mail programs repeat the last reference in In-Reply-To. With references <a> <b>,
  // In-Reply-To <b> and the id <c>, the result is " <a> <b> <c>".
  if (!parsed.in_reply_to.empty() &&
      std::ranges::find(parsed.references, parsed.in_reply_to) == parsed.references.end())
    references += " " + parsed.in_reply_to;
  AddAnsweredId();
  in_reply_to = parsed.message_id;

  // A reply to the list ends in this block without a question, as the list itself reaches the
  // others.
  if (sources.to_list && !sources.list_address.empty()) {
    if (sources.own_list.empty()) {
      to = {sources.list_address};
      return true;
    }
    const std::string local_domain = installation_->site->values().local_domain;
    Mailboxes outside;
    // Takes whoever would get a normal reply. Local people are then removed, and only those
    // outside the household get a letter of their own.
    MergeRecipients(outside, answered.reply_to.empty() ? answered.from : answered.reply_to, {});
    std::erase_if(outside, [&](const NamedAddress& mailbox) {
      return EqualsNoCase(SplitAddress(mailbox.address).domain, local_domain);
    });
    Append(to, outside);
    // With somebody outside in "To", the list moves to the blind copies, where that person doesn't
    // see it. If nobody is left outside, the list is the open recipient.
    Texts& lists = outside.empty() ? list_to : list_bcc;
    lists.insert(lists.begin(), MailingListGroupName(sources.own_list));
    return true;
  }

  NamedAddress list;
  if (!sources.list_address.empty()) ParseMailbox(sources.list_address, list);
  Mailboxes direct;
  // Some lists put their own address into Reply-To. That one is left out here, so a Reply-To with
  // nothing else in it leaves `direct` empty and the reply goes to the author in From.
  MergeRecipients(direct, answered.reply_to, list.address.empty() ? Mailboxes() : Mailboxes{list});
  if (direct.empty()) MergeRecipients(direct, answered.from, {});
  Append(to, direct);
  if (!IsNews()) notification_to = identity.notification_to;
  // A letter that answers an article goes to its author alone, because the other readers are not
  // named in the header. A message from a mailing list does go on to the questions.
  if (identity.is_news && sources.list_address.empty()) return true;

  // Holds both Reply-To and From, although only one of them was used above. An author with two
  // addresses would otherwise be offered a copy of a reply that already goes to the other one.
  Mailboxes excluded = answered.reply_to;
  excluded.insert(excluded.end(), answered.from.begin(), answered.from.end());
  Mailboxes copies = answered.cc;
  return sources.forwarders.empty() ? AskGroup(excluded, sources, direct, copies, is_resent)
                                    : AskForwarders(excluded, sources, direct);
}

bool ReplyBuilder::AskForwarders(const Mailboxes& answered, const ReplySources& sources, const Mailboxes& direct) {
  Mailboxes excluded = answered;
  bool included = false;
  // A forwarder who is also the author has been answered already, and if nobody else is left, the
  // question is skipped.
  if (const Mailboxes forwarders = Merge(sources.forwarders, excluded); !forwarders.empty()) {
    const Answer answer =
        GetPrompts().Show({.icon = Alert::Icon::kQuestion,
                           .title = LoadString(text::kReplyToForwardedTitle),
                           .lines = {LoadString(text::kWasForwardedToYou), "",
                                     Counted(text::kCopyToForwarder, text::kCopyToForwarders, forwarders.size()), "",
                                     Describe(text::kForwardedBy, forwarders)},
                           .buttons = Alert::Buttons::kYesNoCancel});
    // Anything but Yes and No cancels. `to` has been filled by then, so after a false the object
    // is no longer as it was before.
    if (answer != kYes && answer != kNo) return false;
    included = answer == kYes;
    if (included) Append(cc, forwarders);
    // Excluded after a No as well, so that somebody the user has just turned down isn't offered
    // again among the original recipients.
    excluded.insert(excluded.end(), forwarders.begin(), forwarders.end());
  }

  // These are the people the author wrote to, before the message was forwarded.
  Mailboxes everybody = parsed.to;
  everybody.insert(everybody.end(), parsed.cc.begin(), parsed.cc.end());
  const Mailboxes copies = Merge(everybody, excluded);
  if (copies.empty()) return true;
  const std::string situation = Counted(text::kOriginallySentToOne, text::kOriginallySentToMany, copies.size());
  // No copy has been chosen so far, so a simple reply and a group reply are offered side by side.
  // After a Yes to the forwarders a simple reply is out, and the question below only asks whether
  // to add more people.
  if (!included)
    return AskGroupReply({LoadString(text::kReplyToForwardedGroupTitle), situation,
                          LoadString(text::kSimpleOrCcOriginal), text::kNormalReplyToList, direct, copies});
  const Answer answer = GetPrompts().Show(
      {.icon = Alert::Icon::kQuestion,
       .title = LoadString(text::kReplyToForwardedGroupTitle),
       .lines = {situation, "", LoadString(text::kIncludeOriginalRecipients), "", Describe(text::kIncludeList, copies)},
       .buttons = Alert::Buttons::kYesNoCancel});
  if (answer == kYes) Append(cc, copies);
  // No is a valid answer too: the reply goes on without the original recipients.
  return answer == kYes || answer == kNo;
}

bool ReplyBuilder::AskGroup(const Mailboxes& excluded, const ReplySources& sources, const Mailboxes& direct,
                            const Mailboxes& answered_cc, bool is_resent) {
  bool was_recipient = false, ignores_enclosure = false;
  Mailboxes everybody = parsed.to;
  everybody.insert(everybody.end(), answered_cc.begin(), answered_cc.end());
  // Besides collecting the others, this notes whether the user's own address was among the
  // recipients, which later decides the wording and whether to ask at all.
  Mailboxes copies = Merge(everybody, excluded, &was_recipient);

  if (!sources.enclosed.empty()) {
    everybody.insert(everybody.end(), sources.enclosed.begin(), sources.enclosed.end());
    const Mailboxes with_enclosed = Merge(everybody, excluded);
    // More people than before means that the enclosed message names somebody new. With two copies
    // and an enclosure that names one of them and one other, three are compared with two and the
    // question appears. If it adds nobody, it isn't mentioned.
    if (with_enclosed.size() > copies.size()) {
      const Answer answer = GetPrompts().Show(
          {.icon = Alert::Icon::kQuestion,
           .title = LoadString(text::kReplyToEntireTitle),
           .lines = {LoadString(text::kContainsEnclosedMessage), "", LoadString(text::kReplyToAllCorrespondents)},
           .buttons = Alert::Buttons::kOwn,
           .own_buttons = {LoadString(text::kIgnoreEnclosureButton), LoadString(text::kReplyToAllButton),
                           LoadString(text::kCancelReplyButton)}});
      // `with_enclosed` contains the people in `copies` too, so nothing else has to be added.
      if (answer == kSecondOwn) Append(cc, with_enclosed);
      // The second button is complete at this point and any other answer cancels. Only the first,
      // which ignores the enclosure, goes on to the normal question.
      if (answer != kFirstOwn) return answer == kSecondOwn;
      ignores_enclosure = true;
    }
  }

  // True if at least one of the others isn't merely an unknown name in the local domain.
  const bool concerns_others =
      std::ranges::any_of(copies, [&](const NamedAddress& mailbox) { return !IsUnknownLocalName(mailbox.address); });
  // No question if nobody else is left, if a re-sent message has just one other recipient, or if
  // the user wasn't addressed and the others are all unknown local names. The simple reply in `to`
  // then stands.
  if (copies.empty() || (copies.size() == 1 && is_resent) || !(was_recipient || is_resent || concerns_others))
    return true;

  // The order matters: a re-sent message gets its own title even if the user was among its
  // recipients.
  std::string title = LoadString(is_resent       ? text::kReplyToForwardedGroupTitle
                                 : was_recipient ? text::kReplyToGroupTitle
                                                 : text::kReplyTitle);
  if (ignores_enclosure) title += " " + LoadString(text::kIgnoringEnclosure);
  if (was_recipient)
    return AskGroupReply({title, Counted(text::kSentToOneOther, text::kSentToOthers, copies.size()),
                          LoadString(copies.size() > 1 ? text::kSimpleOrCcOthers : text::kSimpleOrCcOther),
                          text::kReplyToList, direct, copies});
  // Here the user's address was not among the recipients, so the text says where the message went,
  // or that it wasn't addressed to the user.
  const std::string situation = is_resent
                                    ? Counted(text::kOriginallySentToOne, text::kOriginallySentToMany, copies.size())
                                    : LoadString(text::kNotAddressedToYou);
  return AskGroupReply({title, situation, LoadString(text::kSimpleOrCcOriginal), text::kReplyToList, direct, copies});
}

// The callers ask only when `copies` has somebody in it, and they have already put `direct` into
// `to`.
bool ReplyBuilder::AskGroupReply(const Choice& choice) {
  // Two people in all are called "both" on the button; from three on it shows the number. One
  // direct recipient and two copies give 3.
  const std::size_t all = choice.direct.size() + choice.copies.size();
  const Answer answer = GetPrompts().Show(
      {.icon = Alert::Icon::kQuestion,
       .title = choice.title,
       .lines = {choice.situation, "", choice.question, "", Describe(choice.direct_caption, choice.direct),
                 Describe(text::kCcList, choice.copies)},
       .buttons = Alert::Buttons::kOwn,
       .own_buttons = {Counted(text::kSimpleReplyButton, text::kReplyToCountButton, choice.direct.size()),
                       all > 2 ? FormatRes(text::kGroupReplyButton, all) : LoadString(text::kGroupReplyToBothButton),
                       LoadString(text::kCancelReplyButton)}});
  // The simple reply needs no step of its own, because its recipients are in place. Anything but
  // the first two buttons cancels.
  if (answer == kSecondOwn) Append(cc, choice.copies);
  return answer == kFirstOwn || answer == kSecondOwn;
}

// Takes its own copy of the recipients, from which those already served can be removed.
bool ReplyBuilder::RecipientsForRepost(OfflineMailBase::Recipients recipients) {
  auto is_sent = [](const OfflineMailBase::Recipient& recipient) { return (recipient.status & Envelope::kDone) != 0; };
  const auto sent = static_cast<std::size_t>(std::ranges::count_if(recipients, is_sent));
  const std::size_t all = recipients.size(), unsent = all - sent;
  // Asks only when the two groups differ. With 3 of 5 sent, the choice is between all 5 and the
  // other 2; if all or none were sent, everybody is taken without a question.
  if (sent > 0 && unsent > 0) {
    const Answer answer = GetPrompts().Show(
        {.icon = Alert::Icon::kQuestion,
         .title = LoadString(text::kRepostingTitle),
         .lines = {FormatRes(text::kSentToSomeRecipients, sent, all), "", LoadString(text::kAllOrUnsentRecipients)},
         .buttons = Alert::Buttons::kOwn,
         .own_buttons = {all > 2 ? FormatRes(text::kAllRecipientsButton, all) : LoadString(text::kBothRecipientsButton),
                         Counted(text::kUnsentRecipientButton, text::kUnsentRecipientsButton, unsent)}});
    // Returns before any field is touched, so a cancelled question leaves the header as it was.
    if (answer != kFirstOwn && answer != kSecondOwn) return false;
    if (answer == kSecondOwn) {
      std::erase_if(recipients, is_sent);
      for (Texts* lists : {&list_to, &list_cc, &list_bcc}) lists->clear();  // They got it when it was posted.
    }
  }
  // Replaces what the header said with the recipients recorded at posting. The mailing lists stay
  // as they are, unless only the unsent were chosen.
  to.clear();
  cc.clear();
  bcc.clear();
  for (const OfflineMailBase::Recipient& recipient : recipients) {
    // The blind mark is tested first, so a recipient that carries both marks stays hidden. One
    // with neither goes to "To".
    Texts& entries = recipient.status & Envelope::kBcc ? bcc : recipient.status & Envelope::kCc ? cc : to;
    entries.push_back(FormatMailbox({recipient.address.first, recipient.address.second}));
  }
  return true;
}

}  // namespace items
