// How subscribed newsgroups are fetched and kept: what several of them have in common, and what a user changes of that.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "store/news/news_base.h"

namespace mailapp {

enum class GroupFlag { kMixed, kOff, kOn };
inline GroupFlag ToGroupFlag(bool is_on) { return is_on ? GroupFlag::kOn : GroupFlag::kOff; }

// How a server finds a group's new articles. kMixed also stands for groups that aren't fetched at all.
enum class FetchMethod { kMixed, kByDate, kByNumber };
inline FetchMethod FetchMethodOf(const store::NewsServer& server) {
  return server.use_newnews ? FetchMethod::kByDate : FetchMethod::kByNumber;
}

// The details of one group or more. A detail that is absent or kMixed differs among them, or is to stay as it is.
struct GroupDetails {
  GroupFlag browse = GroupFlag::kMixed, moderated = GroupFlag::kMixed, auto_keep = GroupFlag::kMixed;
  GroupFlag suspended = GroupFlag::kMixed, limited = GroupFlag::kMixed;
  std::optional<std::uint32_t> keep_period;
  std::optional<std::uint8_t> server;
  std::optional<core::TimeValue> since;     // for servers that find new articles by their date
  std::optional<std::int16_t> fetch_limit;  // for the others; negative: that many are fetched again

  bool operator==(const GroupDetails&) const = default;

  store::NewsBase::GroupSettings ApplyTo(const store::NewsGroup& group) const;
};

struct GroupSummary {
  GroupDetails common;
  std::uint8_t servers = 0xFF;  // The servers that carry all of these groups.
  FetchMethod fetch_method = FetchMethod::kMixed;
  std::size_t mailing_lists = 0, local_groups = 0;

  bool HasLocal() const { return mailing_lists || local_groups; }
};

GroupSummary SummarizeGroups(store::NewsBase& base, const std::vector<store::NewsServer>& servers,
                             const std::vector<store::NewsGroup>& groups);

// A number field of the details.
struct TypedNumber {
  enum Kind { kEmpty, kNumber, kInvalid };
  Kind kind = kEmpty;
  std::uint64_t value = 0;  // very large ones are cut, so that hours and days can still be multiplied out
};
TypedNumber ReadTypedNumber(std::string_view text);

// Never before 1970, and never after `now`.
core::TimeValue ShiftSince(core::TimeValue base, std::int64_t seconds, core::TimeValue now);

}  // namespace mailapp
