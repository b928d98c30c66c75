/*
 * Supplies the rows of a newsgroup list from the news base: those that the server mask and the
 * filter admit, with their ratings and a mark for subscribed ones. ReadRow decides by key whether
 * a group belongs and returns its name, while RowText reads the group again to build the text to
 * draw. BeginUse and EndUse bracket the work on the list. ContinueLoading measures its patience
 * from the first of them, and then shows a progress box in which the user can cancel.
 */
#include "mailapp/windows/news/subscriptions/newsgroup_list_model.h"

#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "platform/base/clock.h"
#include "platform/base/resources.h"
#include "store/setup/user_files.h"

namespace mailapp {
namespace {

using store::NewsBase;
using store::NewsGroup;

constexpr std::size_t kNameInKey = 4, kLettersInKey = 10;

NewsBase& Base() { return *GetApp().installation().news; }

std::string DescribeRatings(const NewsGroup& group) {
  const store::RatingServices& services = GetApp().files().ratings();
  const store::RatingList ratings = store::ReadGroupRatings(group.ratings);
  std::string text;
  // `known` holds the list of services for the whole loop, since the loop variable only refers
  // into it.
  for (const auto known = services.services(); const store::RatingService& service : *known)
    if (!service.deleted) text += (text.empty() ? "" : ",") + services.Describe(ratings, service.id);
  return text;
}

}  // namespace

// The subscribed groups have an index of their own, so the others needn't be read to find them.
NewsgroupListModel::NewsgroupListModel(std::uint8_t server_mask, DWORD patience)
    : TextListModel(&Base(), server_mask == kSubscribedGroups ? NewsBase::kListedNames : NewsBase::kAllNames,
                    store::GroupNameKey::kLength, kNameInKey, kLettersInKey),
      server_mask_(server_mask),
      patience_(patience) {}

// Uses can nest, and only the outermost sets the owner and starts the clock. Each call needs its
// EndUse, or the progress box would stay up.
void NewsgroupListModel::BeginUse(HWND owner) {
  if (uses_++ > 0) return;
  owner_ = GetTopLevelWindow(owner);
  use_began_ = GetTickCount();
}

void NewsgroupListModel::EndUse() {
  if (--uses_ == 0) progress_.reset();
}

// Messages are served only while the box is up, since it keeps the user's keys away from the half-read list.
bool NewsgroupListModel::ContinueLoading() {
  // Until patience_ milliseconds have passed, loading goes on without a box, so that short loads
  // don't make one flash up.
  if (uses_ == 0 || GetTickCount() - use_began_ < patience_) return true;
  if (!progress_)
    progress_.emplace(owner_, GetApp().main_window(), LoadString(text::kProcessingGroupList), last_read_,
                      uikit::kCancellable, 0);
  progress_->SetText(last_read_);
  return !progress_->IsCancelled();
}

// The groups of all servers are counted by the base, with nothing loaded, so a model made just for
// the count will do. For other masks the number is known only once all rows are loaded.
std::optional<unsigned> NewsgroupListModel::RowCount() const {
  if (server_mask_ != kGroupsOfAllServers) return IsFullyLoaded() ? std::optional(row_count()) : std::nullopt;
  const std::optional<NewsBase::GroupCounts> counts = Base().CountGroups();
  return counts ? std::optional(counts->groups) : std::nullopt;
}

std::optional<NewsGroup> NewsgroupListModel::ReadGroup(const std::string& key) const {
  NewsGroup group;
  const store::Found found = Base().ReadGroupRow(store::GroupNameKey(key), IndexNumber(), group);
  return found == store::Found::kFound ? std::optional(std::move(group)) : std::nullopt;
}

std::optional<std::string> NewsgroupListModel::ReadRow(const std::string& key) {
  const std::optional<NewsGroup> group = ReadGroup(key);
  if (!group || group->name.empty()) return std::nullopt;
  // A subscribed group belongs to the subscribed and to the full list. Under a server's mask, such
  // as 4 for server 2, a group needs that bit in its servers, and mailing lists are never matched
  // this way. Local groups are in the full list even when not subscribed.
  bool belongs = IsSubscribed(*group) && (server_mask_ == kSubscribedGroups || server_mask_ == kGroupsOfAllServers);
  if (!(group->flags & NewsGroup::kMailingList)) belongs |= (group->servers & server_mask_) != 0;
  if (group->flags & NewsGroup::kLocal) belongs |= server_mask_ == kGroupsOfAllServers;
  if (!belongs || !filter_.Admits(*group)) return std::nullopt;
  // The name is also kept for the progress box, which shows how far loading has come.
  return last_read_ = group->name;
}

std::string NewsgroupListModel::RowText(const uikit::RowArray& node, int row) const {
  // A group that can't be read any more is described as an empty one. Its name still appears,
  // because that comes from the node.
  const NewsGroup group = ReadGroup(node.key(row)).value_or(NewsGroup());
  const bool is_marked = server_mask_ != kSubscribedGroups && IsSubscribed(group);
  // The tabs match the stops set by GroupListBox::PlaceColumns: ratings, name and, except in the
  // list of subscribed groups, the mark.
  return DescribeRatings(group) + "\t" + RowName(node, row) +
         (is_marked ? "\t" + LoadString(text::kSubscribedMark) : "");
}

}  // namespace mailapp
