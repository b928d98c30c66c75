// What is asked before a message is posted.
#include <algorithm>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "items/reply_builder.h"
#include "items/strings.h"
#include "message/header/header_writer.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/news/news_base.h"

namespace items {

namespace {

constexpr std::size_t kMostNamed = 4;  // unknown newsgroups in one question

// Returns true if the user wants to continue anyway.
bool AskHeaderEdit(std::vector<std::string> lines, bool posting_now) {
  // The buttons change places with the situation. When posting, the first one stops and the second
  // goes on; when saving, the first keeps the header and the second returns to it.
  const Answer answer = GetPrompts().Show(
      {.icon = Alert::Icon::kWarning,
       .title = LoadString(text::kHeaderEditTitle),
       .lines = std::move(lines),
       .buttons = Alert::Buttons::kOwn,
       .own_buttons = {LoadString(posting_now ? text::kDontPostButton : text::kKeepHeaderButton),
                       LoadString(posting_now ? text::kPostAnywayButton : text::kEditHeaderAgainButton)}});
  // Any other answer counts as going back.
  return answer == (posting_now ? kSecondOwn : kFirstOwn);
}

// Returns false after telling the user of one that is only a name, such as that of somebody in the address book.
bool CheckForBareNames(const std::vector<std::string>& recipients) {
  for (const std::string& entry : recipients) {
    for (const std::string& part : SplitAddresses(entry)) {
      // An "@" or "<" marks an address and a ":" a group of them. "Ann" alone has none of these
      // and is reported; the parts after it are then not looked at.
      if (part.find_first_of("@<:") != part.npos) continue;
      GetPrompts().Show({.title = LoadString(text::kHeaderEditTitle), .lines = {FormatRes(text::kNotAnAddress, part)}});
      return false;
    }
  }
  return true;
}

}  // namespace

// The defaults describe a group that wasn't found: no flags, so it counts as unmoderated, and -1
// for no server.
struct ReplyBuilder::GroupCheck {
  bool is_initial = false;  // the user didn't type it
  bool is_known = false;
  std::uint16_t flags = 0;
  int server = -1;
};

ReplyBuilder::GroupCheck ReplyBuilder::CheckGroup(const std::string& name) const {
  GroupCheck check;
  check.is_initial = std::ranges::any_of(initial_newsgroups, [&](auto& group) { return SameName(group, name); });
  NewsGroup group;
  // Without a news store no group is known, so CheckNewsgroups has to cope with a list in which
  // nothing was found.
  if (installation_->news && installation_->news->FindGroup(name, group) == Found::kFound) {
    check.is_known = true;
    check.flags = group.flags;
    check.server = installation_->news->ServerOf(group);
  }
  return check;
}

bool ReplyBuilder::CheckBeforePosting(const CheckOptions& options) {
  // Only what the user wrote: a message that is sent on stays as it is, faults included.
  const Texts lines = WriteHeaderLines({});
  // A message saved for later may still lack its recipient and subject, or have a mere name in
  // "To". With two or more entries there it is checked like a finished one.
  const bool is_unfinished = !options.posting_now && to.size() <= 1;
  if (!options.silent && !((is_unfinished || CheckForBareNames(to)) && CheckForBareNames(cc) && CheckForBareNames(bcc)))
    return false;
  // Fills `parsed`, which the checks below read, so none of them may move above this. A missing
  // "To" is also accepted when mailing lists are the only recipients there.
  const bool is_sound = parsed.ParseHeaders(lines, {.title = options.silent ? "" : LoadString(text::kHeaderEditTitle),
                                                    .ignore_to = is_unfinished || (to.empty() && !list_to.empty()),
                                                    .ignore_subject = is_unfinished || options.subject_optional});
  // A silent call succeeds even if the fields are faulty, since it is made for `parsed` alone.
  if (options.silent) return true;
  if (!is_sound) return false;
  if (IsNews()) return CheckNewsgroups(options.posting_now);
  // Stops at the first check that sends the user back, so no further questions follow.
  return CheckRecipientCount() && CheckLocalNames(parsed.to, options.posting_now) &&
         CheckLocalNames(parsed.cc, options.posting_now) && CheckLocalNames(parsed.bcc, options.posting_now);
}

bool ReplyBuilder::CheckNewsgroups(bool posting_now) const {
  Texts unknown;
  // Keeps a group that stands in both Newsgroups and Followup-To from being listed twice. Names
  // beyond the limit are left out of the question without notice.
  auto note = [&](const std::string& name) {
    const bool is_noted = std::ranges::any_of(unknown, [&](auto& other) { return EqualsNoCase(other, name); });
    if (!is_noted && unknown.size() < kMostNamed) unknown.push_back(name);
  };
  std::size_t moderated = 0, unmoderated = 0;
  int server = -1;
  bool crosses_servers = false;
  for (const std::string& name : parsed.newsgroups) {
    const GroupCheck group = CheckGroup(name);
    if (group.is_known) {
      // The first known group sets the server that the later ones are compared with: servers 0, 0
      // and 2 cross at the third. Unknown groups have no server and are passed over.
      crosses_servers = crosses_servers || (server >= 0 && group.server != server);
      if (server < 0) server = group.server;
    }
    // An article that is already approved needs no moderator, so all its groups count as
    // unmoderated.
    ++(group.flags & NewsGroup::kModerated && !parsed.has_approved ? moderated : unmoderated);
    if (!group.is_initial && !group.is_known) note(name);
  }
  if (!(parsed.flags & MessageHeader::kFollowupToPoster))
    for (const std::string& name : parsed.followup_to)
      if (const GroupCheck group = CheckGroup(name); !group.is_initial && !group.is_known) note(name);
  // Groups that came from the answered article are normally passed over. If no server was found
  // for any group, though, the article has nowhere to go, and then they are named after all.
  if (unknown.empty() && server < 0) std::ranges::for_each(parsed.newsgroups, note);

  if (!unknown.empty()) {
    Texts lines{LoadString(unknown.size() == 1 ? text::kUnknownNewsgroup : text::kUnknownNewsgroups), ""};
    lines.insert(lines.end(), unknown.begin(), unknown.end());
    if (!AskHeaderEdit(std::move(lines), posting_now)) return false;
  }
  // One moderated group alone raises no question. One moderated and one unmoderated do, and so do
  // two moderated ones.
  if (moderated > 1 || (moderated == 1 && unmoderated > 0)) {
    const std::string groups = unmoderated ? FormatRes(text::kCrosspostingMixed, moderated, unmoderated)
                                           : FormatRes(text::kCrosspostingModerated, moderated);
    if (!AskHeaderEdit({groups + "  " + LoadString(moderated > 1 ? text::kModeratorsPolicy : text::kModeratorPolicy)},
                       posting_now))
      return false;
  }
  return !crosses_servers || AskHeaderEdit({LoadString(text::kCrosspostingAccounts)}, posting_now);
}

bool ReplyBuilder::CheckRecipientCount() const {
  // Counts single addresses in `parsed`, not entries, and leaves out mailing lists. Exactly 500
  // pass; 501 are refused, with no button to go on.
  const std::size_t count = parsed.to.size() + parsed.cc.size() + parsed.bcc.size();
  if (count <= kMostRecipients) return true;
  GetPrompts().Show(
      {.title = LoadString(text::kTooManyRecipients),
       .lines = {FormatRes(text::kRecipientLimit, kMostRecipients), "", FormatRes(text::kRecipientCount, count)}});
  return false;
}

bool ReplyBuilder::CheckLocalNames(const Mailboxes& recipients, bool posting_now) const {
  for (const NamedAddress& recipient : recipients) {
    const AddressParts address = SplitAddress(recipient.address);
    // "postmaster" is let through because mail standards require every mail domain to accept it,
    // even where no user has that name. The first other unknown name asks the question, and its
    // answer settles this list of recipients.
    if (IsUnknownLocalName(recipient.address) && !EqualsNoCase(address.local_part, "postmaster"))
      return AskHeaderEdit({FormatRes(text::kUnknownEmailName, address.local_part, address.domain)}, posting_now);
  }
  return true;
}

}  // namespace items
