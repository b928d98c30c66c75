// A block of the mail spool; mail_spool.h shows its layout.
#pragma once

#include <span>
#include <vector>

#include "store/records/item_record.h"
#include "store/spool/spool_file.h"

namespace store {

class MailBlock : public SpoolBlock {
 public:
  static constexpr std::size_t kItems = 18;  // where the first item's bytes begin
  static constexpr std::size_t kFixedLength = kItems + ItemRecord::kHeadLength;

  using SpoolBlock::SpoolBlock;
  auto cipher_start() const { return At<std::uint32_t>(12); }
  auto copies() const { return At<std::uint16_t>(16); }
  std::string_view common_item() const { return Bytes(kItems, ItemRecord::kHeadLength); }
};

// The copies that a block's header names; none if it is damaged. The common bytes stand only before the first one, so
// these views have the fields of each copy alone, which begin at ItemRecord::kHeadLength.
std::vector<std::span<char>> CopiesIn(std::span<char> header);

}  // namespace store
