// A block of the news spool; news_spool.h shows its layout.
#pragma once

#include "store/records/id_list.h"
#include "store/spool/spool_file.h"

namespace store {

class NewsBlock : public SpoolBlock {
 public:
  static constexpr std::size_t kBodyLength = 25, kFixedLength = 41;

  using SpoolBlock::SpoolBlock;
  auto message() const { return At<std::uint32_t>(12); }
  auto kind() const { return At<TextKind>(16); }
  auto author() const { return At<std::uint16_t>(17); }
  auto set() const { return At<std::uint32_t>(19); }
  auto fragment() const { return At<std::uint16_t>(23); }
  auto subject_key() const { return At<std::uint32_t>(25); }
  auto date() const { return At<TimeValue>(29); }
  auto thread_time() const { return At<TimeValue>(33); }
  auto flags() const { return At<std::uint16_t>(37); }
  auto reference_count() const { return At<std::uint8_t>(39); }
  auto group_count() const { return At<std::uint8_t>(40); }
  std::vector<std::uint32_t> references() const {
    return ReadIds<std::uint32_t>(Bytes(kFixedLength, 4u * reference_count()));
  }
  // One for each group that the article names, 0 for those that don't want it.
  std::vector<std::uint32_t> named_groups() const {
    return ReadIds<std::uint32_t>(Bytes(kFixedLength + 4u * reference_count(), 4u * group_count()));
  }
  // Those that have the article.
  std::vector<std::uint32_t> groups() const {
    std::vector<std::uint32_t> groups = named_groups();
    std::erase(groups, 0u);
    return groups;
  }
};

}  // namespace store
