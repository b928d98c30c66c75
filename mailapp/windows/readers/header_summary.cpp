/*
 * Turns a parsed header into short display lines. SummarizeHeader picks the latest correspondence,
 * which is the resent one if there is any, formats each field, empties those that repeat another,
 * and clips the lines last. The order matters, because fields are compared with each other before
 * they are emptied or shortened.
 */
#include "mailapp/windows/readers/header_summary.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/text/address.h"
#include "mailapp/windows/readers/strings.h"
#include "message/header/part_counter.h"
#include "platform/base/resources.h"

namespace mailapp {

using message::Mailboxes;
using message::MessageHeader;

namespace {

constexpr std::size_t kLongestSummary = 127;
constexpr std::string_view kEllipsis = "...";

std::string JoinGroups(const std::vector<std::string>& groups) {
  std::string joined;
  for (const std::string& group : groups) joined += (joined.empty() ? "" : ",") + group;
  return CleanHeaderText(std::move(joined));
}

void SummarizeRecipients(const MessageHeader& header, bool is_resent, const IsUsersAddress& is_users,
                         HeaderSummary& summary) {
  Mailboxes all;
  const auto add = [&](std::string& line, const Mailboxes& resent, const Mailboxes& original) {
    const Mailboxes& people = is_resent ? resent : original;
    AppendAddressList(line, people);
    all.insert(all.end(), people.begin(), people.end());
  };
  add(summary.to, header.resent.to, header.to);
  add(summary.cc, header.resent.cc, header.cc);
  add(summary.bcc, header.resent.bcc, header.bcc);
  // Counted over all three lines together: "To: ann" alone is dropped if ann is the user, but "To:
  // ann, Cc: ben" is kept whole.
  if (all.size() == 1 && is_users(all.front().address)) summary.to = summary.cc = summary.bcc = {};
}

}  // namespace

std::string CleanHeaderText(std::string text) {
  // The parameter is unsigned because a plain char may be negative for letters such as 0xE9, which
  // would then count as control characters.
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' '; }, ' ');
  return text;
}

std::string FormatNameAddress(const message::NamedAddress& person) {
  const std::string name = core::VisibleName(person.name);
  return CleanHeaderText(name.empty() ? person.address : name + " <" + person.address + ">");
}

void AppendAddressList(std::string& target, const Mailboxes& people) {
  for (const message::NamedAddress& person : people) {
    // Tested before each address, so the last one may run past the limit until ClipSummary cuts
    // it.
    if (target.size() >= kLongestSummary) break;
    if (!target.empty()) target += ", ";
    target += FormatNameAddress(person);
  }
}

void ClipSummary(std::string& text) {
  // A text of 127 characters stays as it is; one of 128 keeps its first 124 and gets three dots.
  if (text.size() > kLongestSummary) text.replace(kLongestSummary - kEllipsis.size(), text.npos, kEllipsis);
}

HeaderSummary SummarizeHeader(const MessageHeader& header, const IsUsersAddress& is_users) {
  const bool is_resent = header.has_resent_recipients || !header.resent.from.empty();
  const message::Correspondence& latest = is_resent ? header.resent : header;
  HeaderSummary summary;
  summary.subject = CleanHeaderText((header.has_reply_prefix ? "Re: " : "") + header.subject);
  // A resent message without a date of its own falls back to the original date, and then to the
  // time of receipt.
  summary.date = (latest.date.IsSet()   ? latest.date
                  : header.date.IsSet() ? header.date
                                        : header.received_time)
                     .FormatLong();
  summary.organization =
      header.organization.empty() ? LoadString(text::kNoOrganization) : CleanHeaderText(header.organization);

  AppendAddressList(summary.from, latest.from);
  const auto address = &message::NamedAddress::address;
  // Only the addresses are compared, in order; a different display name alone doesn't make
  // Reply-To appear.
  if (!std::ranges::equal(latest.reply_to, latest.from, {}, address, address))
    AppendAddressList(summary.reply_to, latest.reply_to);
  SummarizeRecipients(header, is_resent, is_users, summary);

  summary.newsgroups = JoinGroups(header.newsgroups);
  summary.followup_to = header.flags & MessageHeader::kFollowupToPoster ? "poster" : JoinGroups(header.followup_to);
  // Must come before a single newsgroup is cleared below. Otherwise "misc.a" would be compared
  // with an empty line and shown as a follow-up although it says nothing new.
  if (summary.followup_to == summary.newsgroups) summary.followup_to.clear();
  if (header.newsgroups.size() <= 1) summary.newsgroups.clear();

  for (std::string* line : {&summary.subject, &summary.from, &summary.organization, &summary.to, &summary.cc,
                            &summary.bcc, &summary.reply_to, &summary.newsgroups, &summary.followup_to})
    ClipSummary(*line);
  return summary;
}

std::string ReassembledTitle(std::string_view subject) {
  std::string title(subject);
  if (const std::optional<message::PartCounter> counter = message::ParsePartCounter(subject)) {
    // The key is the subject without its counter, and then the number of parts in brackets.
    title = counter->key.substr(0, counter->key.rfind('['));
    // A counter in parentheses can leave an empty pair behind, and the blank before it is trimmed
    // next.
    if (title.ends_with("()")) title.resize(title.size() - 2);
    core::TrimTrailingBlanks(title);
  }
  return LoadString(text::kReassembled) + title;
}

}  // namespace mailapp
