// The rules of a mail box, or those for all mail.
//
//   0  u32  what they belong to (RuleSink::Owner, or a mail box)
//   4  u16  seat of that mail box
//   6  u16  number of rules
//   8       the rules (rule_page.h)
#pragma once

#include "core/base/little_endian.h"
#include "store/records/rule_page.h"

namespace store {

class RuleRecord : public RecordView {
 public:
  using RecordView::RecordView;
  auto owner() const { return At<std::uint32_t>(0); }
  auto seat() const { return At<std::uint16_t>(4); }
  auto count() const { return At<std::uint16_t>(6); }
  std::string_view entries() const { return Bytes(RulePage::kHeadLength, RulePage::kLongest); }
};

}  // namespace store
