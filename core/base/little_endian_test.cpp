#include "core/base/little_endian.h"

#include <gtest/gtest.h>

#include <array>

#include "core/base/time_value.h"

namespace core {
namespace {

class Sample : public RecordView {
 public:
  using RecordView::RecordView;
  auto number() { return At<std::uint32_t>(0); }
  auto small() { return At<std::int16_t>(4); }
  auto time() { return At<TimeValue>(6); }
  auto name() { return Text(10, 4); }
};

TEST(RecordView, WritesLowestByteFirst) {
  std::array<unsigned char, 14> bytes{};
  Sample sample(bytes);
  sample.number() = 0x01020304;
  ++sample.number();
  sample.small() = -2;
  sample.time() = TimeValue(0x0A0B0C0D);
  sample.name() = "longer";
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "\x05\x03\x02\x01\xFE\xFF\x0D\x0C\x0B\x0Along");
  sample.name() = "ab";
  EXPECT_EQ(sample.name(), "ab");
  EXPECT_EQ(sample.small(), -2);
  EXPECT_EQ(sample.time().value(), TimeValue(0x0A0B0C0D));
}

TEST(RecordView, ReadsShortRecordsAsZero) {
  const std::string bytes = "\x01\x02\x03\x04\x05";
  Sample sample(bytes);
  EXPECT_EQ(sample.number(), 0x04030201u);
  EXPECT_EQ(sample.small(), 0);
  EXPECT_EQ(sample.name(), "");
  EXPECT_TRUE(sample.Holds(5, 0));
  EXPECT_FALSE(sample.Holds(1, ~std::uint64_t{0}));
}

}  // namespace
}  // namespace core
