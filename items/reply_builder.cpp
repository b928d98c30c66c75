/*
 * Fills the fields inherited from HeaderFields out of another message's header lines or out of a
 * sender identity. Most paths first parse the source into `parsed`, then call SetSender, and then
 * derive recipients, subject and references from `parsed`; what has no field of its own goes line
 * by line into `others`, or into `forward_header` for a message that is sent on. SetSender
 * overwrites `from`, `sender` and `reply_to`, so a method that wants another author sets it
 * afterwards. Several fields are appended to and not replaced, which is why Reload works on a
 * fresh object. After the user has edited the fields, Reparse brings `parsed` up to date, and
 * AllRecipientsLocal relies on that.
 */
#include "items/reply_builder.h"

#include <algorithm>
#include <span>
#include <utility>

#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "items/offline_mail_base.h"
#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/news/news_group.h"
#include "store/rules/rule_tables.h"
#include "store/spool/news_spool.h"

namespace items {

namespace {

using Texts = ReplyBuilder::Texts;

// The first entry is told by its address and not by its text, so an empty or repeated entry still
// gets its separator: {"a", "", "a"} with "," gives "a,,a". An empty list gives an empty string,
// because front() is reached only inside the loop.
std::string Join(const Texts& texts, std::string_view separator) {
  std::string joined;
  for (const std::string& text : texts) {
    if (&text != &texts.front()) joined += separator;
    joined += text;
  }
  return joined;
}

bool IsResentLine(std::string_view name) { return StartsWithNoCase(name, "Resent-"); }

// Takes the first Subject line as it stands, with any "Re: " in it. The parsed header is no
// substitute, as it keeps the reply prefix apart, in `has_reply_prefix`.
std::string SubjectOf(const Texts& source) {
  HeaderLines header(source);
  while (header.Next())
    if (EqualsNoCase(header.name(), "Subject")) return DecodeWords(Trim(header.value()));
  return {};
}

bool HasResentLines(const Texts& source) {
  HeaderLines header(source);
  while (header.Next())
    if (IsResentLine(header.name())) return true;
  return false;
}

// What becomes of a line when its message is edited again. One that no table names is kept as it is.
struct EditedLine {
  std::string_view name;
  std::string HeaderFields::*field = nullptr;  // Null for a line that is written anew, or taken from the parsed header.
};
// Being named here keeps a line out of `others`, even without a field. Otherwise a line such as
// "Subject" or "Content-Type" would be carried along beside the one that is written anew.
constexpr EditedLine kEditedLines[] = {{"MIME-Version"},
                                       {"Content-Description"},
                                       {"Content-Disposition"},
                                       {"Content-ID"},
                                       {"Content-MD5"},
                                       {"Content-Transfer-Encoding"},
                                       {"Content-Type"},
                                       {"Subject"},
                                       {"To"},
                                       {"Cc"},
                                       {"Bcc"},
                                       {"Date"},
                                       {"Lines"},
                                       {"Message-ID"},
                                       {"Received"},
                                       {"X-Mailer"},
                                       {"X-Newsreader"},
                                       {"From", &HeaderFields::from},
                                       {"Sender", &HeaderFields::sender},
                                       {"Reply-To", &HeaderFields::reply_to},
                                       {"In-Reply-To", &HeaderFields::in_reply_to},
                                       {"References", &HeaderFields::references},
                                       {"Path", &HeaderFields::path}};
// Looked up for mail only. In an article this line is in no table and so stays among `others`,
// just as "Newsgroups" does in a letter.
constexpr EditedLine kEditedMailLines[] = {{"Disposition-Notification-To", &HeaderFields::notification_to}};
// Two names share the newsgroups field. If a source has both lines, the later one wins.
constexpr EditedLine kEditedArticleLines[] = {{"Newsgroups", &HeaderFields::newsgroups},
                                              {"X-Mailing-Lists", &HeaderFields::newsgroups},
                                              {"Followup-To", &HeaderFields::followup_to},
                                              {"Keywords", &HeaderFields::keywords}};
// Of a message that was sent on. The message itself stays as it is, its subject and MIME lines included.
constexpr EditedLine kEditedResentLines[] = {{"Bcc"},
                                             {"Resent-To"},
                                             {"Resent-Cc"},
                                             {"Resent-Bcc"},
                                             {"Resent-Date"},
                                             {"Resent-Message-ID"},
                                             {"Resent-From", &HeaderFields::from},
                                             {"Resent-Sender", &HeaderFields::sender},
                                             {"Resent-Reply-To", &HeaderFields::reply_to}};

// Returns whether the table names the line.
bool TakeLine(HeaderFields& fields, std::span<const EditedLine> table, std::string_view name, std::string_view value) {
  const auto line =
      std::ranges::find_if(table, [&](const EditedLine& other) { return EqualsNoCase(name, other.name); });
  // False leaves the line to the caller, who copies it unchanged.
  if (line == table.end()) return false;
  // A line that occurs twice overwrites the first value. One without a field is still reported as
  // taken, and thereby dropped.
  if (line->field) fields.*line->field = value;
  return true;
}

}  // namespace

// ---- The sender

void ReplyBuilder::SetSender(const SenderIdentity& identity) {
  SetUserAgent();
  // Both start out as the user. BuildCancel later replaces `from` alone, so `sender` still tells
  // who acted.
  from = sender = identity.FromLine();
  reply_to = identity.reply_to;
}

void ReplyBuilder::SetArticleSender(const SenderIdentity& identity) {
  // Gives, for instance, "example.com!ann" for the site's domain and the e-mail name "ann".
  path = installation_->site->values().domain + "!" + identity.email_name;
  organization = identity.organization;
}

// A list may know a letter that was sent on by another id, without which it would show it as missing.
void ReplyBuilder::AddAnsweredId() {
  if (parsed.message_id.empty()) return;
  // Ids are appended with a blank in front, here and in the callers, so a filled `references`
  // starts with a blank: " <a@x> <b@x>". The callers add the older ids first, which leaves the
  // answered message last.
  references += " " + parsed.message_id;
  if (const std::string& id = ArticleId(parsed); id != parsed.message_id) references += " " + id;
}

void ReplyBuilder::AddDistribution() {
  if (!parsed.distribution.empty()) others.push_back("Distribution: " + Join(parsed.distribution, ","));
}

// ---- Articles

void ReplyBuilder::BuildFollowup(const SenderIdentity& identity, const Texts& source) {
  parsed.ParseHeaders(source);
  SetSender(identity);
  SetArticleSender(identity);
  // Only a letter of the household's own mailing lists can lead to one.
  if (!std::ranges::all_of(parsed.newsgroups, IsMailingListName))
    for (Texts* groups : {&parsed.newsgroups, &parsed.followup_to}) std::erase_if(*groups, IsMailingListName);
  // "Followup-To: poster" names no group, so the follow-up goes where the article itself appeared.
  // With real groups there, only those are used: an article in a and b with "Followup-To: a" is
  // followed up in a.
  const bool to_poster = parsed.followup_to.empty() || parsed.flags & MessageHeader::kFollowupToPoster;
  // Also remembered as a list, since CheckNewsgroups doesn't normally ask about unknown groups
  // that the user didn't type.
  initial_newsgroups = to_poster ? parsed.newsgroups : parsed.followup_to;
  newsgroups = Join(initial_newsgroups, ",");
  AddDistribution();
  subject = "Re: " + parsed.subject;
  for (const std::string& id : parsed.references) references += " " + id;
  // Stands in only when the article has no references at all. BuildReply differs: it adds the id
  // whenever the references lack it.
  if (parsed.references.empty() && !parsed.in_reply_to.empty()) references = " " + parsed.in_reply_to;
  AddAnsweredId();
}

bool ReplyBuilder::BuildCancel(const SenderIdentity& identity, const Texts& source) {
  parsed.ParseHeaders(source);
  const std::string& id = ArticleId(parsed);
  // An id that isn't recognized as one of our own gives no author, and the cancel is then refused
  // for everybody, administrators included.
  const std::optional<int> author = MatchOwnMessageId(id);
  if (!author || (*author != user_->user() && !user_->Has(kAdministrateNewsgroups | kAdministrator))) return false;
  SetSender(identity);
  SetArticleSender(identity);
  newsgroups = Join(parsed.newsgroups, ",");
  AddDistribution();
  // The command goes out twice, as a Control line and in the subject, because old news software
  // also takes a subject that begins with "cmsg" as a command.
  others.push_back("Control: cancel " + id);
  subject = "cmsg cancel " + id;
  // Must follow SetSender, which has just put the user here. Only the first author is taken; an
  // article without one keeps the user's own address.
  if (!parsed.from.empty()) from = FormatMailbox(parsed.from.front());
  // One approver of a local domain is enough for the line to be repeated, and then it names all
  // the approvers. Without one, the cancel message carries no Approved line.
  if (std::ranges::any_of(parsed.approved, [&](const NamedAddress& mailbox) {
        return installation_->site->IsLocalDomain(SplitAddress(mailbox.address).domain);
      }))
    others.push_back("Approved: " + Join(FormatMailboxes(parsed.approved), ", "));
  return true;
}

// ---- Sending on

bool ReplyBuilder::LoadForResend(const SenderIdentity& identity, const Texts& source) {
  parsed.ParseHeaders(source);
  // Walks the source lines themselves and not `parsed`, so that the lines that are kept go out as
  // they were received. Resent lines of an earlier sender are left out to make room for the new
  // ones.
  HeaderLines header(source);
  // Blind recipients stay hidden. Who sends the message on hears of its failure, not the author.
  while (header.Next())
    if (!IsResentLine(header.name()) && !EqualsNoCase(header.name(), "Bcc") &&
        !EqualsNoCase(header.name(), "Return-Path"))
      header.CopyField(forward_header);
  subject = SubjectOf(source);
  SetSender(identity);
  // Asks the source, because `forward_header` has already lost those lines.
  return HasResentLines(source);
}

// Leaves `parsed` alone: only the subject is needed, as the message goes inside the new one.
bool ReplyBuilder::PrepareForward(const SenderIdentity& identity, const Texts& source) {
  SetForwardSubject(identity, SubjectOf(source));
  return HasResentLines(source);
}

void ReplyBuilder::SetForwardSubject(const SenderIdentity& identity, std::string_view new_subject) {
  SetSender(identity);
  subject = new_subject;
  // An article gets no request for a receipt, whatever the identity says.
  if (!IsNews()) notification_to = identity.notification_to;
}

// ---- Editing again

void ReplyBuilder::LoadForEditing(const Texts& source) {
  parsed.ParseHeaders(source);
  // Has to come before the loop, which compares lines with `user_agent`.
  SetUserAgent();
  // Settled for the whole source beforehand, since the Resent lines may stand below others whose
  // treatment depends on the answer.
  const bool is_resent = HasResentLines(source);
  const std::span<const EditedLine> lines_of_kind =
      IsNews() ? std::span<const EditedLine>(kEditedArticleLines) : kEditedMailLines;
  HeaderLines header(source);
  while (header.Next()) {
    const std::string_view name = header.name();
    const std::string_view value = Trim(header.value());
    // Read for both kinds. In a re-sent message the line is also copied to `forward_header`, so
    // the original subject is kept word for word.
    if (EqualsNoCase(name, "Subject")) subject = DecodeWords(value);
    if (is_resent) {
      // The table for re-sent messages doesn't name the mailer lines, so another program's line is
      // kept as part of the message. Only one that equals our own is dropped.
      if (header.text() != user_agent && !TakeLine(*this, kEditedResentLines, name, value))
        header.CopyField(forward_header);
    } else if (EqualsNoCase(name, "Summary")) {
      summary.push_back(DecodeWords(value));
    } else if (IsNews() && EqualsNoCase(name, "Organization")) {
      organization = DecodeWords(value);
    } else if (!TakeLine(*this, kEditedLines, name, value) && !TakeLine(*this, lines_of_kind, name, value) &&
               !(EqualsNoCase(name, "Distribution") && value == "world")) {
      // Reached by lines that neither table names. "Distribution: world" doesn't get here, but any
      // other distribution does.
      header.CopyField(others);
    }
  }
  // Recipients come from the parsed lists and not from the lines, which the tables drop. For a
  // re-sent message they are those of the Resent lines, not those the author wrote to.
  const Correspondence& sent = is_resent ? parsed.resent : parsed;
  to = FormatMailboxes(sent.to);
  cc = FormatMailboxes(sent.cc);
  bcc = FormatMailboxes(sent.bcc);
  // Both fall back on `from`, so this has to wait until the loop has seen the whole header.
  if (sender.empty()) sender = from;
  if (reply_to.empty()) reply_to = from;
  content = parsed.content;
}

void ReplyBuilder::Reload(const SenderIdentity& identity, const Texts& source, bool resend) {
  // A second load into this object would append to `others`, `forward_header` and the other
  // growing fields, and so double them.
  ReplyBuilder fresh(*installation_, *user_, IsNews());
  if (resend)
    fresh.LoadForResend(identity, source);
  else
    fresh.LoadForEditing(source);
  // Done after loading, because LoadForEditing fills these three from the source. The user's
  // current entries replace what it found.
  fresh.to = std::move(to);
  fresh.cc = std::move(cc);
  fresh.bcc = std::move(bcc);
  fresh.list_to = std::move(list_to);
  fresh.list_cc = std::move(list_cc);
  fresh.list_bcc = std::move(list_bcc);
  *this = std::move(fresh);
}

void ReplyBuilder::BuildFromShown(const Texts& source, const Replacements& with) {
  parsed.ParseHeaders(source);
  // Without a new subject the displayed one decides: "Re: Tea", parsed as "Tea" with the prefix
  // noted, becomes "Re: Tea" again. With the new subject "Milk", only `with.is_reply` counts.
  const bool is_reply = with.subject.empty() ? parsed.has_reply_prefix : with.is_reply;
  subject = (is_reply ? "Re: " : "") + (with.subject.empty() ? parsed.subject : with.subject);
  if (parsed.date.IsSet()) date = parsed.date.FormatRfc822(parsed.date_zone);
  if (IsNews()) {
    newsgroups = Join(with.to.empty() ? parsed.newsgroups : with.to, ",");
    // An article takes its first author only, while the mail branch below joins all of them.
    if (!parsed.from.empty()) from = FormatMailbox(parsed.from.front());
    organization = parsed.organization;
    if (!parsed.summary.empty()) summary = {parsed.summary};
  } else {
    from = Join(FormatMailboxes(parsed.from), ", ");
    to = with.to.empty() ? FormatMailboxes(parsed.to) : with.to;
    cc = FormatMailboxes(parsed.cc);
  }
}

// ---- New messages

void ReplyBuilder::NewMessage(const SenderIdentity& identity, std::string_view to_or_newsgroups,
                              std::string_view new_subject) {
  SetSender(identity);
  subject = new_subject;
  if (IsNews()) {
    SetArticleSender(identity);
    newsgroups = to_or_newsgroups;
  } else {
    notification_to = identity.notification_to;
    // An empty text adds no entry, because even a blank one would count in `to.size()` and as a
    // recipient when the header is checked.
    if (!to_or_newsgroups.empty()) to.emplace_back(to_or_newsgroups);
  }
}

void ReplyBuilder::AddressTo(const SenderIdentity& identity, std::string_view address, std::string_view own_list) {
  SetSender(identity);
  // The list goes before the other lists, and `address` is then not looked at.
  if (!own_list.empty())
    list_to.insert(list_to.begin(), MailingListGroupName(own_list));
  else
    to.emplace_back(address);
}

// Writes the fields out as header lines and parses those, so `parsed` afterwards describes the new
// message and no longer the one it was made from.
void ReplyBuilder::Reparse() { parsed.ParseHeaders(WriteHeaderLines({.resend = HasForwardHeader()})); }

// ---- Recipients

ReplyBuilder::Texts ReplyBuilder::Joined(std::initializer_list<const Texts*> lists) {
  // Returns a copy, with the addresses before the lists. SetRecipients depends on this, as it
  // clears its targets before it reads the entries.
  Texts all;
  for (const Texts* list : lists) all.insert(all.end(), list->begin(), list->end());
  return all;
}

bool ReplyBuilder::IsLocalMailingListName(std::string_view name) const {
  // The form of the name is tested first to spare the look-up. A list that exists but belongs to
  // another domain is no local one and is treated as an ordinary address.
  if (!IsMailingListName(name)) return false;
  std::optional<MailingList> list = installation_->rules->FindMailingList(MailingListName(name));
  return list && EqualsNoCase(list->domain, installation_->site->values().local_domain);
}

bool ReplyBuilder::SetRecipients(const Texts& entries, Texts& addresses, Texts& lists) {
  addresses.clear();
  lists.clear();
  for (const std::string& entry : entries) {
    Texts kept;
    bool has_list = false;
    for (std::string& part : SplitAddresses(entry)) {
      CollapseBlanks(part, Blanks::kSingle);
      const bool is_list = IsLocalMailingListName(part);
      has_list |= is_list;
      (is_list ? lists : kept).push_back(std::move(part));
    }
    // An entry without a list is kept exactly as typed. Only one that lost a list is put together
    // again from its parts.
    const std::string rest = has_list ? Join(kept, ", ") : entry;
    // An entry that held nothing but lists leaves an empty rest, which must not become a
    // recipient.
    if (!Trim(rest).empty()) addresses.push_back(rest);
  }
  // Tells whether there were entries, not whether they were any good: a single blank one gives
  // true although both targets stay empty.
  return !entries.empty();
}

bool ReplyBuilder::AllRecipientsLocal() const {
  const std::string domain = installation_->site->values().local_domain;
  // Lists in `list_to`, `list_cc` and `list_bcc` are not looked at, and without any recipients the
  // answer is true. After an edit, `parsed` must be renewed first.
  for (const Mailboxes* recipients : {&parsed.to, &parsed.cc, &parsed.bcc})
    for (const NamedAddress& recipient : *recipients)
      if (!EqualsNoCase(SplitAddress(recipient.address).domain, domain)) return false;
  return true;
}

}  // namespace items
