// Rules as the bases store them: pages of entries. What their texts mean is known to the tables of rules alone.
//
//   0  u8   kind
//   1  u8   flag
//   2  u32  group, of a rule in the news base
//   6  u16  n
//   8  n    text
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "store/namespace.h"

namespace store {

// The kinds in the mail base. Those in the news base are KillRule's.
namespace mail_rule {
enum Kind : std::uint8_t {
  kDeadLetters = 1,  // no rule: the box takes them
  kEmailName = 2,
  kSender = 3,
  kSubject = 4,
  kCustom = 5,
  kUnknownRecipient = 6,
  kRecipient = 7,
  kEnvelopeSender = 8,
  kBody = 9,
  kSize = 10,
};
}  // namespace mail_rule

struct RuleText {
  std::uint8_t kind = 0, flag = 0;
  std::uint32_t group = 0;
  std::string text;
};

struct RulePage {
  static constexpr std::size_t kHeadLength = 8;  // in front of the entries, of the record's own kind
  static constexpr std::size_t kLongest = 8184;

  std::uint16_t count = 0;
  std::string entries;
};

// A rule that no page can hold is left out.
std::vector<RulePage> PackRules(std::span<const RuleText> rules);
std::vector<RuleText> UnpackRules(std::uint16_t count, std::string_view entries);

// Receives the rules of a mail base in order of precedence, then the default boxes. The previous rules stay in force
// until EndRules.
class RuleSink {
 public:
  enum Owner : std::uint32_t {  // of a rule; any other value is a mail box
    kRouteing = 0xFFFFFFFF,
    kMailingLists = 0xFFFFFFFE,
    kFirstEnvelopePage = 0xFFFFFEFE,  // up to the mailing lists: what is refused by its envelope
    kFirstMailPage = 0xFFFFFDFE,      // up to the former: what is refused by its contents
  };

  virtual ~RuleSink() = default;
  virtual void BeginRules() = 0;
  virtual void AddRule(std::uint32_t owner, std::uint16_t seat, const RuleText& rule) = 0;
  virtual void AddDefaultBox(std::uint16_t seat, std::uint32_t box) = 0;
  virtual void EndRules() = 0;
};

}  // namespace store
