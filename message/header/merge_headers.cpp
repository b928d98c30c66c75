/*
 * Builds one header from the one around a message's first fragment and the one enclosed in it. The
 * outer fields are copied first, then renamed trace fields of the given fragments, then the
 * enclosed fields that describe the whole message. Both copying passes hold the subject back in a
 * shared Subject, which goes in at the end. The enclosed pass must run last, so that its subject
 * replaces the outer one if it has any.
 */
#include "message/header/merge_headers.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "message/header/header_lines.h"
#include "message/header/quoting.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

// Prefixes of the headers that describe the whole message rather than the fragment that carries it.
constexpr std::string_view kEnclosed[] = {
    "MIME-Version",
    "Message-ID",
    "content-",
    "Encrypted",
    "Disposition-Notification-To",
    "Disposition-Notification-Options",
    "Original-Recipient",
};

// The last subject met, and how many lines stood before it.
struct Subject {
  Lines lines;
  std::size_t place = 0;
};

void CopyHeaderFields(Lines& merged, std::span<const std::string> header, bool is_enclosed, Subject& subject) {
  bool has_version = false;
  bool has_id = false;
  for (HeaderLines field(header); field.Next();) {
    const std::string_view name = field.name();
    if (StartsWithNoCase(name, "Subject")) {
      subject = {{field.lines().begin(), field.lines().end()}, merged.size()};
      continue;
    }
    // These indexes refer to the first two entries of kEnclosed, so their places in the array must
    // not change.
    has_version |= StartsWithNoCase(name, kEnclosed[0]);
    has_id |= StartsWithNoCase(name, kEnclosed[1]);
    const bool belongs_enclosed =
        std::ranges::any_of(kEnclosed, [&](std::string_view prefix) { return StartsWithNoCase(name, prefix); });
    if (belongs_enclosed == is_enclosed) field.CopyField(merged);
  }
  if (!is_enclosed) return;
  if (!has_version) merged.push_back("MIME-Version: 1.0");
  if (!has_id) merged.push_back("Message-ID: " + NewMessageId(0, "message.id.missing"));
}

void AddFragment(Lines& merged, const FragmentHeader& fragment) {
  for (HeaderLines field(fragment.lines); field.Next();) {
    const bool is_received = EqualsNoCase(field.name(), "Received");
    if (!is_received && !EqualsNoCase(field.name(), "Message-ID")) continue;
    if (IsFetchLine(field.text())) continue;  // The whole message has one of its own.
    const std::size_t first = merged.size();
    field.CopyField(merged);
    // The reference is taken after the copy, because growing the vector would invalidate an
    // earlier one.
    std::string& line = merged[first];
    // A line without a colon is replaced whole. "Received: by a" from fragment 2 has its colon at
    // 8 and becomes "X-Received-part-2: by a"; continuation lines keep their text.
    const std::size_t colon = std::min(line.find(':'), line.size());
    line.replace(0, colon, FormatStr("%1-part-%2!lu!", is_received ? "X-Received" : "X-Message-ID", fragment.number));
  }
}

}  // namespace

Lines MergeFragmentHeaders(std::span<const std::string> outer, std::span<const std::string> enclosed,
                           std::span<const FragmentHeader> fragments) {
  Lines merged;
  Subject subject;
  CopyHeaderFields(merged, outer, false, subject);
  for (const FragmentHeader& fragment : fragments) AddFragment(merged, fragment);
  CopyHeaderFields(merged, enclosed, true, subject);
  // The place is still right because lines were only appended since it was noted. If there was no
  // subject, an empty range goes in at 0.
  merged.insert(merged.begin() + subject.place, subject.lines.begin(), subject.lines.end());
  for (std::string& line : merged) line = OnOneLine(std::move(line));
  return merged;
}

Lines MergeEnclosedHeader(std::span<const std::string> outer, std::span<const std::string> enclosed) {
  return MergeFragmentHeaders(outer, enclosed, {});
}

}  // namespace message
