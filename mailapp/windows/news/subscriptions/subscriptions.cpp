/*
 * Finds, subscribes and unsubscribes newsgroups by name in the news base of the installation, and
 * decides which groups the user may see. The functions look a name up first and then work with the
 * number of the group. OfferToUnsubscribe builds on them to clear out groups that have no stand,
 * while GroupFilter reads its rules in the constructor and afterwards answers from memory.
 */
#include "mailapp/windows/news/subscriptions/subscriptions.h"

#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "message/header/mailbox.h"
#include "store/records/seat_numbers.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using core::FormatRes;
using store::NewsGroup;
using uikit::AlertRequest;

// Three days in seconds, 259200. It applies only to groups that Subscribe has to make.
constexpr std::uint32_t kUsualKeepPeriod = 3 * 86400;

store::NewsBase& Base() { return *GetApp().installation().news; }

// Asks about one group at a time and acts on each answer before the next question, so a cancel
// halfway keeps what was already unsubscribed. Only with several groups are the questions numbered
// and is there a button that says yes to all the rest.
void OfferGroups(HWND owner, const std::vector<std::string>& names) {
  const bool several = names.size() > 1;
  bool all = false;
  for (std::size_t index = 0; index < names.size(); index++) {
    AlertRequest question(FormatRes(several ? text::kUnplacedGroups : text::kOneUnplacedGroup, names.size()));
    question.AppendBlankLine();
    question.Append((several ? core::FormatStr("%1!ld!. ", index + 1) : "") + LoadString(text::kUnsubscribeFromGroup));
    question.Append(names[index], uikit::kAlertBlock);
    const int answer = all       ? uikit::kAlertSecond
                       : several ? uikit::AlertChoiceId(owner, MB_ICONQUESTION, true, text::kSubscribedGroupsTitle,
                                                        question, IDYES, text::kYesToAllGroups, IDNO)
                                 : uikit::AlertAskId(owner, text::kSubscribedGroupsTitle, question);
    // Once "yes to all" is chosen, the next rounds take kAlertSecond as their answer without
    // asking, which keeps this true to the end.
    all = answer == uikit::kAlertSecond;
    if (answer == IDCANCEL) return;
    if ((all || answer == uikit::kAlertFirst || answer == IDYES) && !Unsubscribe(names[index])) return;
  }
}

// Lists are only reported, not unsubscribed. Four names are shown in full; of five or more, the
// first three and "...". The heading is made before the names are cut, so it gives the full
// number.
void ReportLists(HWND owner, std::vector<std::string> names) {
  constexpr std::size_t kTooManyToName = 5, kNamed = 3;
  if (names.empty()) return;
  AlertRequest warning(FormatRes(names.size() > 1 ? text::kUnplacedLists : text::kOneUnplacedList, names.size()));
  if (names.size() >= kTooManyToName) {
    names.resize(kNamed);
    names.push_back("...");
  }
  warning.AppendLines(names, uikit::kAlertBlock);
  uikit::AlertWarnId(owner, text::kSubscribedListsTitle, warning);
}

}  // namespace

std::optional<NewsGroup> FindGroup(const std::string& name) {
  NewsGroup group;
  return Base().FindGroup(name, group) == store::Found::kFound ? std::optional(group) : std::nullopt;
}

// The base is asked as well, so that a name it already holds is accepted even if it breaks the
// rules for newsgroup names.
bool IsGroupName(const std::string& name) { return message::IsValidNewsgroupName(name) || FindGroup(name); }

bool IsSubscribed(const std::string& name) {
  const std::optional<NewsGroup> group = FindGroup(name);
  return group && IsSubscribed(*group);
}

bool Subscribe(const std::string& name) {
  const std::optional<NewsGroup> group = FindGroup(name);
  // A known group keeps its record and its keep period. No number means that the new group could
  // not be stored, and then nothing is subscribed.
  const std::optional<std::uint32_t> number =
      group ? group->number : Base().StoreGroup({.name = name, .keep_period = kUsualKeepPeriod});
  return number && Base().Subscribe(*number);
}

bool Unsubscribe(const std::string& name) {
  const std::optional<NewsGroup> group = FindGroup(name);
  // An unknown group counts as unsubscribed already, so this is a success and loops over several
  // names go on.
  return !group || Base().Unsubscribe(group->number);
}

void OfferToUnsubscribe(HWND owner) {
  const auto unplaced =
      core::GetUserRights().Has(core::kAdministrateNewsgroups) ? Base().ListUnreadGroups() : std::nullopt;
  if (!unplaced) return;
  OfferGroups(owner, unplaced->newsgroups);
  ReportLists(owner, unplaced->mailing_lists);
}

std::vector<std::string> ReadPresetGroups() {
  return GetApp().installation().site->profile().GetValues("NEWSGROUPS", "", "Preset");
}

// ---- GroupFilter

GroupFilter::GroupFilter() {
  // The ratings must be loaded before the seats are visited, because Prune goes by them. Lists
  // left empty by it are dropped, so limits_ holds only those that can turn a group away.
  const store::Installation& files = GetApp().installation();
  // After a failure, which the base has shown, the groups are listed by their ratings alone.
  (void)files.mail->VisitTags([&](const store::Tag& tag) {
    const items::TagEntry entry(tag, files, core::GetUserRights());
    if (tag.owner == store::kNewsOwner && entry.IsRestricted()) restricted_[tag.name] = entry.IsUsable();
    return true;
  });

  store::RatingServices& services = GetApp().files().ratings();
  if (const auto records = files.news->LoadRatings()) services.Load(*records);
  store::Seats seats = files.seats->WorkgroupsOf(GetApp().seat());
  seats.push_back(store::kEveryone);
  for (const std::uint16_t seat : seats) {
    store::AdminEntry entry;
    if (files.admin->ReadEntry(seat, entry) != store::Found::kFound) continue;
    services.Prune(entry.ratings);
    if (!entry.ratings.ratings().empty()) limits_.push_back(std::move(entry.ratings));
  }
}

bool GroupFilter::Admits(const NewsGroup& group) const {
  // An entry here settles the matter either way, and the ratings are not looked at. With no entry
  // and no limits, all_of over an empty list admits the group.
  if (const auto readers = restricted_.find(group.name); readers != restricted_.end()) return readers->second;
  return std::ranges::all_of(
      limits_, [&](const store::RatingList& limits) { return store::ReadGroupRatings(group.ratings).Passes(limits); });
}

}  // namespace mailapp
