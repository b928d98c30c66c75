// Which groups a stand has, and in which order.
#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/busy_cursor.h"
#include "core/base/text.h"
#include "core/file/profile_file.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/stand_view.h"
#include "mailapp/windows/news/stand/strings.h"
#include "mailapp/windows/news/subscriptions/subscriptions.h"
#include "store/news/news_base.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

constexpr char kGroupKey[] = "newsgroup";

uikit::AlertRequest About(unsigned statement, const std::string& name) {
  uikit::AlertRequest request(statement);
  request.Append(name, uikit::kAlertBlock);
  return request;
}

bool Ask(unsigned statement, const std::string& name, unsigned question, unsigned remark = 0) {
  uikit::AlertRequest request = About(statement, name);
  // The question comes below the name. A remark of 0 adds nothing, and any answer but Yes counts
  // as no.
  request.AppendId(question);
  if (remark) request.AppendId(remark);
  return uikit::AlertAskId(GetApp().main_window(), text::kBuildingStand, request) == IDYES;
}

}  // namespace

std::optional<int> NewsStand::IndexOf(std::uint32_t group) const {
  // The index is also the group's row in the list of groups.
  const auto list = std::ranges::find(groups_, group, &ItemList::id);
  return list == groups_.end() ? std::nullopt : std::optional(int(list - groups_.begin()));
}

ItemList* NewsStand::FindList(const std::string& name) const {
  const auto list =
      std::ranges::find_if(groups_, [&](const auto& known) { return core::EqualsNoCase(known->name(), name); });
  return list == groups_.end() ? nullptr : list->get();
}

NewsStand::Totals NewsStand::GetTotals() const {
  Totals totals;
  for (const std::shared_ptr<ItemList>& list : groups_) {
    totals.unread += list->unread();
    totals.unread_interesting += list->unread_interesting();
  }
  return totals;
}

// ---- Adding

NewsStand::Added NewsStand::AddGroup(const std::string& name, Adding how) {
  // kLeftOut covers what isn't an error: a group already here, not admitted, declined or unknown.
  // kFailed is for reading or subscribing that went wrong, and makes the loops over several names
  // stop.
  if (FindList(name)) return Added::kLeftOut;
  // The number starts at 0. If the base doesn't know the name it stays 0, and the check near the
  // end leaves the group out.
  store::NewsGroup group{.name = name};
  if (GetApp().installation().news->FindGroup(name, group) == store::Found::kFailed) return Added::kFailed;
  if (!GroupFilter().Admits(group)) return Added::kLeftOut;

  const bool asks = !IsSubscribed(group) && (how == Adding::kAsking || how == Adding::kAskingForLink);
  if (asks && store::IsMailingListName(name)) {
    // Here Yes means removal. After a No, the list goes on to the number check and stays in the
    // stand without being subscribed.
    if (Ask(text::kListNotSubscribed, name, text::kRemoveListFromStand)) return Added::kLeftOut;
  } else if (asks || (how == Adding::kSubscribing && !IsSubscribed(group))) {
    if (!core::GetUserRights().Has(core::kAdministrateNewsgroups)) {
      if (how == Adding::kAskingForLink) core::ReportMissingRight(core::kAdministrateNewsgroups, text::kBuildingStand);
      // Remembered by name, so that SaveGroups keeps the line in the settings although the stand
      // doesn't show the group.
      if (how == Adding::kAsking) hidden_groups_.push_back(name);
      return Added::kLeftOut;
    }
    const unsigned remark = how == Adding::kAskingForLink ? text::kServerMayLackGroup : 0;
    // With kSubscribing, asks is false and no question appears, since AddGroups has put one for
    // all names.
    if (asks && !Ask(text::kGroupNotSubscribed, name, text::kAddToSubscriptions, remark)) return Added::kLeftOut;
    if (!IsGroupName(name)) {
      uikit::AlertWarnId(GetApp().main_window(), text::kBuildingStand, About(text::kNoNewsgroupName, name));
      return Added::kLeftOut;
    }
    if (!Subscribe(name)) return Added::kFailed;
    if (how == Adding::kAskingForLink) return Added::kLeftOut;
    // Read again after subscribing, because the group from before may have had no number yet. If
    // it still isn't found, 0 leaves it out.
    group = FindGroup(name).value_or(store::NewsGroup());
  }
  if (!group.number) return Added::kLeftOut;
  groups_.push_back(GetNewsLists().OpenList(group));
  return Added::kAdded;
}

void NewsStand::LoadGroups() {
  std::set<std::string> met;
  const std::vector<std::string> names = GetApp().settings().GetValues(section(), name(), kGroupKey);
  for (auto group = names.begin(); group != names.end(); ++group) {
    // met keeps a name that stands twice in the settings from being asked about twice, also when
    // the user declined it the first time.
    if (met.insert(*group).second && AddGroup(*group, Adding::kAsking) == Added::kFailed) {
      // With a, b, c and d, and an error at c, both c and d are set aside. The settings aren't
      // rewritten, and LacksGroups holds back SyncReaders.
      unloaded_groups_.assign(group, names.end());
      return;
    }
  }
  // A difference means that a line was repeated, declined, unknown or hidden, so the settings are
  // written anew.
  if (groups_.size() != names.size()) SaveGroups();
}

void NewsStand::AddGroups(const std::vector<std::string>& names) {
  // One question serves all names. Those already in the stand don't count, and a user without the
  // right isn't asked.
  const bool some_not_subscribed =
      std::ranges::any_of(names, [this](const std::string& group) { return !FindList(group) && !IsSubscribed(group); });
  const bool subscribes = some_not_subscribed && core::GetUserRights().Has(core::kAdministrateNewsgroups) &&
                          uikit::AlertAskId(GetApp().main_window(), text::kAlterStandTitle,
                                            uikit::AlertRequest(text::kSomeNotSubscribed)) == IDYES;
  const core::BusyCursor busy;
  for (const std::string& group : names)
    if (AddGroup(group, subscribes ? Adding::kSubscribing : Adding::kIfKnown) == Added::kFailed) break;
  // Also after a failure, so that groups added before it are shown and stored.
  OnGroupsChanged();
}

bool NewsStand::OpenGroup(const std::string& name) {
  const std::vector<NewsStand*> stands = GetApp().Documents<NewsStand>();
  if (stands.empty()) return false;
  const auto holder = std::ranges::find_if(stands, [&](const NewsStand* stand) { return stand->FindList(name); });
  // A stand that has the group comes before the first one. AddGroup then returns kLeftOut at once,
  // and the group is simply shown.
  NewsStand& stand = holder == stands.end() ? *stands.front() : **holder;
  if (stand.AddGroup(name, Adding::kAskingForLink) == Added::kAdded) stand.OnGroupsChanged();
  if (ItemList* list = stand.FindList(name)) {
    stand.GoToArticle(*list, 0);
    // Going to the group can end with the stand closed, so it is checked before it comes to the
    // front.
    if (GetApp().IsOpen(&stand)) stand.BringToFront();
  }
  return true;
}

// ---- Removing and moving

void NewsStand::RemoveGroups(const std::set<std::uint32_t>& ids) {
  // The reader closes first, while the group of its article is still in the stand.
  CloseReader();
  std::erase_if(groups_, [&](const std::shared_ptr<ItemList>& list) { return ids.contains(list->id()); });
  OnGroupsChanged();
}

int NewsStand::MoveGroups(const std::set<std::uint32_t>& ids, int places) {
  const auto is_moved = [&](const std::shared_ptr<ItemList>& list) { return ids.contains(list->id()); };
  // One step moves every chosen group by one place, or none if the first is already at the edge,
  // so the gaps between them stay. Moving C and D up in A B C D gives A C D B, then C D A B. A
  // third step is refused, and the result is -2.
  const auto step = [&](auto begin, auto end) {
    if (begin == end || is_moved(*begin)) return false;
    for (auto list = begin + 1; list != end; ++list)
      if (is_moved(*list)) std::iter_swap(list, list - 1);
    return true;
  };
  // At most one of the two loops runs. The second passes reversed iterators, so that the same step
  // moves groups down.
  int moved = 0;
  while (moved > places && step(groups_.begin(), groups_.end())) moved--;
  while (moved < places && step(groups_.rbegin(), groups_.rend())) moved++;
  if (moved && list_view_) list_view_->OnGroupsChanged();
  return moved;
}

void NewsStand::SaveGroups() {
  core::ProfileFile& settings = GetApp().settings();
  // The old lines go first, as AddValue only adds. The shown groups are written in their order,
  // with the others behind them.
  settings.DeleteKey(section(), name(), kGroupKey);
  for (const std::shared_ptr<ItemList>& list : groups_) settings.AddValue(section(), name(), kGroupKey, list->name());
  // A name set aside earlier may have joined the stand since. FindList skips it, or it would be
  // stored twice.
  for (const std::vector<std::string>* others : {&hidden_groups_, &unloaded_groups_})
    for (const std::string& group : *others)
      if (!FindList(group)) settings.AddValue(section(), name(), kGroupKey, group);
  settings.Save();
}

void NewsStand::OnGroupsChanged() {
  if (list_view_) list_view_->OnGroupsChanged();
  // groups_ must be final before this call, since both the settings and the base take their state
  // from it.
  SaveGroups();
  SyncReaders();
}

}  // namespace mailapp
