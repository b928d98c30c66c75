/*
 * Works out which mailing lists came or went between two sets of rules, makes or drops their news
 * groups, and then opens the mail that tells the lists' servers. The comparison goes by name alone
 * and runs once in each direction. A removal by group name stores the shortened rules first and
 * then takes the same path as a change made in the settings sheet.
 */
#include "mailapp/admin/rules/mailing_lists.h"

#include <algorithm>

#include "core/base/text.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/writers/open_writer.h"
#include "store/news/group_files.h"
#include "store/news/news_base.h"

namespace mailapp {
namespace {

// These words are read by the list's server, so they are never translated.
constexpr char kSubscribe[] = "subscribe", kUnsubscribe[] = "unsubscribe";

// Names match without regard to case, so a list with just a new domain, request address or rule
// counts as neither added nor removed, and no mail is opened for it.
std::vector<store::MailingList> ListsMissingFrom(const Rules& others, const Rules& rules) {
  std::vector<store::MailingList> missing;
  for (const Rule& rule : rules)
    if (std::ranges::none_of(others,
                             [&](const Rule& other) { return core::EqualsNoCase(other.list.name, rule.list.name); }))
      missing.push_back(rule.list);
  return missing;
}

MailDraft Request(const store::MailingList& list, const std::string& word) {
  MailDraft draft;
  draft.to = {list.note};
  draft.subject = word;
  draft.body = {word};
  return draft;
}

}  // namespace

void FollowListChanges(const Rules& before, const Rules& after) {
  const store::Installation& files = GetApp().installation();
  const auto added = ListsMissingFrom(before, after), removed = ListsMissingFrom(after, before);
  if (added.empty() && removed.empty()) return;
  // Groups come before mail: if one can't be added, or the orphans can't be dropped, no message is
  // opened.
  for (const store::MailingList& list : added)
    if (!files.groups->AddMailingList(list.GroupName())) return;
  if (!files.news->DropOrphanListGroups(*files.rules)) return;
  GetApp().frame().QueueNewsNotice();

  DocStand* box = GetApp().default_box();
  if (!box) return;
  for (const store::MailingList& list : removed)
    if (!list.note.empty()) OpenUnsubscribeMessage(*box, Request(list, kUnsubscribe));
  for (const store::MailingList& list : added)
    if (!list.note.empty()) OpenSubscribeMessage(*box, Request(list, kSubscribe));
}

void SendListUnsubscriptions(const std::vector<std::string>& groups) {
  const RulePlace place{RuleTable::kMailingLists};
  const std::optional<Rules> before = ReadRules(GetApp().installation(), place);
  if (!before) return;
  Rules after = *before;
  const auto is_named = [&](const Rule& rule) {
    return std::ranges::any_of(
        groups, [&](const std::string& group) { return core::EqualsNoCase(group, rule.list.GroupName()); });
  };
  // The erase returns how many rules matched, so without a match nothing is written. Mail follows
  // only rules that were stored.
  if (std::erase_if(after, is_named) && WriteRules(GetApp().installation(), place, after))
    FollowListChanges(*before, after);
}

}  // namespace mailapp
