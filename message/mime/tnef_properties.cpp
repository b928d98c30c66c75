/*
 * Turns a TNEF property list into labelled details for display. ReadTnefDetails walks the list,
 * where a tag is followed by its value, and keeps texts and times in a map by tag; two fixed
 * tables then choose what is shown and in which order. Values that aren't shown must still be
 * measured exactly, as the next entry begins right behind them. Where that fails the walk ends,
 * and what was found before is still used.
 */
#include "message/mime/tnef_properties.h"

#include <algorithm>
#include <map>

#include "core/base/format.h"
#include "core/base/little_endian.h"
#include "core/base/time_value.h"
#include "message/mime/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

enum Type : std::uint16_t {
  kNothing = 1,
  kShort = 2,
  kLong = 3,
  kFloat = 4,
  kDouble = 5,
  kCurrency = 6,
  kDate = 7,
  kError = 10,
  kBoolean = 11,
  kObject = 13,
  kInt64 = 20,
  kText = 30,
  kWideText = 31,
  kTime = 64,
  kGuid = 72,
  kBinary = 258,
  kSeveralValues = 0x1000,  // as a flag
};

// The upper half names the property and the lower half its type: 0x00320040 ends in 0x40 = 64,
// kTime, and 0x1E = 30 is kText. A lookup finds a property only with the type given here.
enum Tag : std::uint32_t {
  kReportTime = 0x00320040,
  kOriginalSubject = 0x0049001E,
  kOriginalAuthor = 0x004D001E,
  kOriginalSent = 0x00550040,
  kOriginalBcc = 0x0072001E,
  kOriginalCc = 0x0073001E,
  kOriginalTo = 0x0074001E,
  kBody = 0x1000001E,
};

class Bytes {
 public:
  explicit Bytes(std::string_view left) : left_(left) {}

  std::optional<std::string_view> Take(std::size_t count) {
    if (count > left_.size()) return {};
    const std::string_view taken = left_.substr(0, count);
    left_.remove_prefix(count);
    return taken;
  }
  std::optional<std::uint32_t> TakeNumber() {
    const auto bytes = Take(4);
    return bytes ? std::optional(LoadLittle<std::uint32_t>(bytes->data())) : std::nullopt;
  }
  std::size_t size() const { return left_.size(); }

 private:
  std::string_view left_;
};

// Sizes as stored, so the short types take 4 bytes with their padding. No size is returned for
// types with a length before the value and for unknown ones, which is not the same as the 0 of
// kNothing.
std::optional<std::size_t> FixedSize(std::uint16_t type) {
  switch (type) {
    case kNothing:
      return 0;
    case kShort:
    case kLong:
    case kFloat:
    case kError:
    case kBoolean:
      return 4;
    case kDouble:
    case kCurrency:
    case kDate:
    case kInt64:
    case kTime:
      return 8;
    case kGuid:
      return 16;
    default:
      return {};
  }
}

// The first one, where there are several.
std::optional<std::string_view> TakeValue(Bytes& list, std::uint16_t type, bool several) {
  const auto size = FixedSize(type);
  if (!size && type != kObject && type != kText && type != kWideText && type != kBinary) return {};
  std::uint32_t count = 1;
  if (several || !size) {
    const auto written = list.TakeNumber();
    // The count can't exceed the bytes left, so a false one doesn't keep the loop running for
    // long.
    if (!written || *written > list.size()) return {};
    count = size == 0u ? std::min(*written, 1u) : *written;  // There may be any number of values without bytes.
  }
  std::string_view first;
  for (std::uint32_t i = 0; i < count; ++i) {
    const std::optional<std::size_t> length = size ? size : std::optional<std::size_t>(list.TakeNumber());
    const auto value = length ? list.Take(*length) : std::nullopt;
    // Values are padded to 4 bytes: a length of 5 needs (4 - 1) % 4 = 3 more, a length of 8 none.
    // The padding may be cut short at the end of the list, the value may not.
    if (!value || !list.Take(std::min((4 - *length % 4) % 4, list.size()))) return {};
    if (i == 0) first = *value;
  }
  return first;
}

std::string Format(std::uint16_t type, std::string_view value) {
  if (type == kText) return std::string(value.substr(0, value.find('\0')));
  // A count of 0 gives an empty value, so the size is checked before 8 bytes are loaded.
  if (type == kTime && value.size() == 8)
    return TimeValue::FromFileTime(LoadLittle<std::uint64_t>(value.data())).FormatRfc822();
  return {};
}

}  // namespace

std::vector<TnefDetails> ReadTnefDetails(std::string_view properties) {
  std::map<std::uint32_t, std::string> found;
  Bytes list(properties);
  // A missing count means no entries. One that is too high ends at tag 0 when the list runs out.
  for (std::uint32_t left = list.TakeNumber().value_or(0); left > 0; --left) {
    const std::uint32_t tag = list.TakeNumber().value_or(0);
    if (tag == 0 || tag >= 0x80000000) break;  // those with a name of their own aren't understood
    // For 0x1000101E this gives 0x1E, kText; the text is then stored under 0x1000001E, kBody, like
    // a single value.
    const auto type = std::uint16_t(tag & 0xFFFF & ~kSeveralValues);
    const auto value = TakeValue(list, type, tag & kSeveralValues);
    if (!value) break;
    // If a tag comes twice, emplace keeps the first text.
    if (std::string text = Format(type, *value); !text.empty()) found.emplace(tag & ~kSeveralValues, std::move(text));
  }

  std::vector<TnefDetails> details;
  const auto add = [&](unsigned heading, std::initializer_list<std::pair<Tag, unsigned>> labels) {
    TnefDetails part{.heading = LoadString(heading), .values = {}};
    for (const auto& [tag, label] : labels)
      if (const auto value = found.find(tag); value != found.end())
        part.values.emplace_back(LoadString(label), value->second);
    if (!part.values.empty()) details.push_back(std::move(part));
  };
  add(text::kTnefReportDetails, {{kBody, text::kTnefReport}, {kReportTime, text::kTnefTime}});
  add(text::kTnefOriginalDetails, {{kOriginalSubject, text::kTnefSubject},
                                   {kOriginalTo, text::kTnefTo},
                                   {kOriginalCc, text::kTnefCc},
                                   {kOriginalBcc, text::kTnefBcc},
                                   {kOriginalAuthor, text::kTnefFrom},
                                   {kOriginalSent, text::kTnefSent}});
  return details;
}

}  // namespace message
