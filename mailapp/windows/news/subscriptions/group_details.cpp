/*
 * Sums up the fetch and keep settings of several newsgroups as one set of common values, and turns
 * an edited set back into settings for a single group. SummarizeGroups folds the groups one after
 * another into a GroupDetails, in which a value that differs ends up absent or kMixed. ApplyTo
 * reads the same marks the other way round. Both walk kFlags, so a flag listed there is summed up
 * and written back alike.
 */
#include "mailapp/windows/news/subscriptions/group_details.h"

#include <algorithm>

#include "core/base/text.h"

namespace mailapp {
namespace {

using store::NewsGroup;

constexpr std::pair<GroupFlag GroupDetails::*, std::uint16_t> kFlags[] = {
    {&GroupDetails::browse, NewsGroup::kHeadersOnly}, {&GroupDetails::moderated, NewsGroup::kModerated},
    {&GroupDetails::auto_keep, NewsGroup::kAutoKeep}, {&GroupDetails::suspended, NewsGroup::kSuspended},
    {&GroupDetails::limited, NewsGroup::kLimited},
};

// Once cleared, the common value stays absent: a later group either has none as well or differs
// again. So the order of the groups doesn't matter.
template <class T>
void Fold(std::optional<T>& common, const std::optional<T>& own, bool is_first) {
  if (is_first) common = own;
  if (common != own) common.reset();
}

template <class Enum>
void FoldChoice(Enum& common, Enum own, bool is_first) {
  if (is_first) common = own;
  if (common != own) common = Enum::kMixed;
}

}  // namespace

store::NewsBase::GroupSettings GroupDetails::ApplyTo(const NewsGroup& group) const {
  store::NewsBase::GroupSettings settings{group.flags, keep_period, since, server, fetch_limit};
  // A mixed flag leaves the group's own bit alone. With flags 0b0101, turning off the flag 0b0100
  // gives 0b0001.
  for (const auto& [member, flag] : kFlags)
    if (this->*member != GroupFlag::kMixed)
      settings.flags = std::uint16_t((settings.flags & ~flag) | (this->*member == GroupFlag::kOn ? flag : 0));
  return settings;
}

GroupSummary SummarizeGroups(store::NewsBase& base, const std::vector<store::NewsServer>& servers,
                             const std::vector<NewsGroup>& groups) {
  GroupSummary summary;
  GroupDetails& common = summary.common;
  for (const NewsGroup& group : groups) {
    const bool is_first = &group == &groups.front();
    const std::uint8_t server = base.ServerOf(group);
    // A server number beyond the end of the list counts as fetching by date, which also keeps the
    // index within the vector.
    const bool uses_newnews = server >= servers.size() || servers[server].use_newnews;
    const bool has_limit = !uses_newnews && group.flags & NewsGroup::kLimited;
    for (const auto& [member, flag] : kFlags) FoldChoice(common.*member, ToGroupFlag(group.flags & flag), is_first);
    Fold(common.keep_period, {group.keep_period}, is_first);
    Fold(common.server, {server}, is_first);
    Fold(common.since, uses_newnews ? std::optional(base.EffectiveSince(group)) : std::nullopt, is_first);
    Fold(common.fetch_limit, has_limit ? std::optional(group.fetch_limit) : std::nullopt, is_first);
    FoldChoice(summary.fetch_method, uses_newnews ? FetchMethod::kByDate : FetchMethod::kByNumber, is_first);
    summary.servers &= base.ServersOf(group);
    summary.mailing_lists += (group.flags & NewsGroup::kMailingList) != 0;
    summary.local_groups += group.IsLocal() && !(group.flags & NewsGroup::kMailingList);
  }
  // One local group or mailing list among them is enough to drop all details of fetching from a
  // server. Only these three are kept, and the others return to absent or mixed.
  if (summary.HasLocal()) {
    common = {.auto_keep = common.auto_keep, .suspended = common.suspended, .keep_period = common.keep_period};
    summary.fetch_method = FetchMethod::kMixed;
  }
  return summary;
}

TypedNumber ReadTypedNumber(std::string_view text) {
  constexpr std::uint64_t kLargest = std::uint64_t{1} << 40;
  text = core::Trim(text);
  if (text.empty()) return {};
  if (!std::ranges::all_of(text, core::IsDigit)) return {TypedNumber::kInvalid};
  std::uint64_t value = 0;
  // Cutting at each digit keeps the product below about 1.1e13, so a string of digits of any
  // length can't overflow 64 bits.
  for (const char digit : text) value = std::min(value * 10 + unsigned(digit - '0'), kLargest);
  return {TypedNumber::kNumber, value};
}

core::TimeValue ShiftSince(core::TimeValue base, std::int64_t seconds, core::TimeValue now) {
  return core::TimeValue(std::uint32_t(std::clamp<std::int64_t>(base.Seconds() + seconds, 0, now.Seconds())));
}

}  // namespace mailapp
