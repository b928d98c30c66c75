/*
 * Checks ExpandBundle by a round trip: Packer invents a text while it writes the packed form of
 * it, and the expanded result has to equal that text. Pack sends the code tables first, then runs
 * and repetitions; all of it goes through Put into bits_, and Header and Bytes make bytes of it at
 * the end. A Packer is good for one Pack, as bits_ isn't emptied. The other tests look at the
 * result codes for handmade and random input. The seeds are fixed, so a failure can be repeated.
 */
#include "core/kit/expand_bundle.h"

#include <gtest/gtest.h>

#include <bit>
#include <random>
#include <vector>

namespace core {
namespace {

// A packer for these tests: random runs and repetitions in any mode.
class Packer {
 public:
  Packer(int mode, std::size_t length) : mode_(mode), length_(length) {
    bool is_short = mode >= 0xC8 && mode <= 0xCB;
    // Brings the modes without sent tables to the layout of the others, so that Pack can test the
    // same bits for all: 0xCA gives 2 << 5 = 0x40, literals of 7 bits.
    flags_ = is_short ? (mode & 3) << 5 : mode < 0x80 ? mode & 0x60 : mode;
    window_ = is_short ? 12288 : 32764;
    if (mode < 0x80) Put({std::uint32_t(mode >> 5), 3});  // the rest of the mode byte belongs to the stream
  }

  std::string Pack(std::string& text) {
    using Codes = std::vector<Code>;
    const Codes a = Fixed({{1, 1}, {3, 2}, {5, 4}, {7, 8}, {9, 16}, {11, 35}, {12, 58}});
    const Codes b = Fixed({{1, 1}, {2, 1}, {4, 2}, {6, 4}, {8, 8}, {10, 16}, {12, 36}, {13, 56}});
    const Codes c = Fixed({{3, 4}, {5, 8}, {7, 16}, {9, 32}, {10, 64}});
    Codes literals = flags_ & 0x40 ? Fixed({{7, 128}}) : Fixed({{8, 256}});
    if (flags_ & 0x08) literals = Send(256, false);
    Codes low, high = Fixed({{3, 1}, {5, 4}, {6, 5}, {7, 20}, {8, 74}, {9, 92}, {10, 36}, {11, 24}});
    int low_bits = 0;
    if (flags_ & 0x10) {
      // A distance is split so that its upper part fits 256 symbols. For 5000 bytes the greatest
      // is 4999, which has 13 bits: 5 low bits get a table of 32, the upper part one of (4999 >>
      // 5) + 1 = 157. For 200 bytes there are no low bits and no table for them.
      std::uint32_t greatest = std::uint32_t(std::min(length_, window_)) - 1;
      low_bits = std::max(int(std::bit_width(greatest)) - 8, 0);
      if (low_bits > 0) low = Send(1u << low_bits, true);
      high = Send((greatest >> low_bits) + 1, false);
    }
    const int row = flags_ & 7;
    const bool second = flags_ & 0x20;
    // Send writes to the stream at once, so the order of these three lines is part of the format.
    Codes runs = row == 1 || row == 5 || row == 7 ? Send(124, true) : second ? c : a;
    Codes matches = row == 2 || row >= 4 ? Send(124, false) : second ? b : c;
    Codes after = row == 4 || row == 5 ? matches : row == 3 || row >= 6 ? Send(124, true) : second ? a : c;

    text.clear();
    auto repeat = [&](std::size_t count) {
      // Without sent tables the number of low bits grows with the text so far: at 5000 bytes the
      // limit doubles from 256 to 8192, which makes 5.
      std::size_t limit = 256;
      if (!(flags_ & 0x10))
        for (low_bits = 0; text.size() > limit && limit * 2 < window_; limit *= 2) ++low_bits;
      std::size_t reach = std::min({text.size(), std::size_t(256) << low_bits, window_});
      // 0 means the last byte. A distance shorter than the repetition is fine, because the copy
      // goes byte by byte and reads what it has just added.
      std::size_t distance = random_() % reach;
      auto lower = std::uint32_t(distance & ((std::size_t{1} << low_bits) - 1));
      Put(low.empty() ? Code{lower, low_bits} : low[lower]);
      Put(high[distance >> low_bits]);
      while (count-- > 0) text += text[text.size() - distance - 1];
    };
    while (text.size() < length_) {
      std::size_t left = length_ - text.size();
      std::size_t count = std::min<std::size_t>(left, random_() % 124 + 1);
      if (count > 1 && !text.empty() && random_() % 2 != 0) {
        Put(matches[count - 1]);
        repeat(count);
        continue;
      }
      if (left - count < 3 && left <= 124) count = left;  // no room for a repetition behind the run
      // With 126 left, a run of 124 would leave 2, but a repetition behind a run has at least 3.
      // So the run becomes 123.
      if (left - count < 3 && left > count) count = std::min<std::size_t>(left - 3, 124);
      // Symbol 0 announces a run; the others stand for repetitions of 2 to 124 bytes.
      Put(matches[0]);
      Put(runs[count - 1]);
      for (std::size_t i = 0; i < count; ++i) {
        auto literal = random_() % literals.size();
        Put(literals[literal]);
        text += char(literal);
      }
      left -= count;
      // A full run of 124 has no repetition behind it, a shorter one must have one unless the text
      // ends.
      if (count == 124 || left == 0) continue;
      count = std::min<std::size_t>(left, random_() % 124 + 3);
      Put(after[count - 3]);
      repeat(count);
    }
    return Header(text) + Bytes();
  }

 private:
  struct Code {
    std::uint32_t bits;
    int length;
  };

  // Counts the codes upwards and appends zeros where the length grows: {1, 1}, {3, 2} gives 0,
  // 100, 101.
  static std::vector<Code> Fixed(const std::vector<std::pair<int, int>>& groups) {
    std::vector<Code> codes;
    std::uint32_t next = 0;
    int former = 0;
    for (const auto& [length, count] : groups) {
      next <<= length - former;
      former = length;
      for (int i = 0; i < count; ++i) codes.push_back({next++, length});
    }
    return codes;
  }

  // Sends the odd symbols in one group and the even ones in another of the same length, which then comes first.
  std::vector<Code> Send(std::uint32_t count, bool unary) {
    // Takes just the bits that the greatest possible value needs: 1 out of 62 takes six.
    auto number = [&](std::uint32_t value, std::uint32_t greatest) { Put({value, int(std::bit_width(greatest))}); };
    number(count - 1, count - 1);
    number(0, count - 1);
    std::vector<Code> codes(count);
    if (count <= 2) {
      // A single symbol takes no bits, two take one each.
      for (std::uint32_t i = 0; i < count; ++i) codes[i] = {i, int(count) - 1};
      return codes;
    }
    number(count - 1, count - 1);
    Put({2, 2});  // lengths take four bits
    std::uint32_t odd = count / 2, even = count - odd;
    int length = int(std::bit_width(count - 1));
    Put({std::uint32_t(length - 1), 4});
    number(odd - 1, count - 1);
    // An odd symbol is told by the number of even ones skipped before it, here 1 each time. The
    // first is sent as a number; then one bit chooses the notation for the rest. Numbers get
    // narrower as fewer even symbols are left.
    for (std::uint32_t i = 0, spare = even; i < odd; ++i, --spare) {
      if (i == 1) Put({unary, 1});
      if (i > 0 && unary)
        Put({1, 2});
      else
        number(1, spare);
    }
    Put({std::uint32_t(length - 1), 4});
    number(even - 1, even - 1);
    // Of 124 symbols with 7 bits, symbol 2 gets 1 and symbol 3 gets 1 + 62 = 63.
    for (std::uint32_t i = 0; i < count; ++i) codes[i] = {i / 2 + (i % 2 != 0 ? even : 0), length};
    return codes;
  }

  void Put(Code code) {
    for (int i = code.length - 1; i >= 0; --i) bits_.push_back(code.bits >> i & 1);
  }

  std::string Header(const std::string& text) const {
    std::string header;
    // Each size of the length field starts counting where the shorter one ends: 200 - 0x81 = 0x47
    // gives 80 47, and 40000 - 0x4081 = 0x5BBF gives C0 5B BF. The bounds keep to these two sizes.
    auto length = std::uint32_t(text.size());
    EXPECT_GT(length, 0x80u);
    EXPECT_LT(length, 0x204081u);
    if (length < 0x4081)
      header = {char(0x80 | (length - 0x81) >> 8), char(length - 0x81)};
    else
      header = {char(0xC0 | (length - 0x4081) >> 16), char((length - 0x4081) >> 8), char(length - 0x4081)};
    std::uint16_t checksum = BundleChecksum(text);
    header += {char(checksum >> 8), char(checksum)};
    return mode_ < 0x80 ? header : header + char(mode_);
  }

  std::string Bytes() const {
    std::string bytes((bits_.size() + 7) / 8, '\0');
    for (std::size_t i = 0; i < bits_.size(); ++i) bytes[i / 8] = char(bytes[i / 8] | bits_[i] << (7 - i % 8));
    return bytes;
  }

  int mode_, flags_ = 0;
  std::size_t length_, window_ = 0;
  std::vector<bool> bits_;
  std::mt19937 random_{7};
};

TEST(ExpandBundle, ReadsEveryMode) {
  std::vector<int> modes{0x00, 0x20, 0x40, 0x60, 0xC8, 0xC9, 0xCA, 0xCB};
  for (int row = 0; row < 8; ++row)
    for (int rest : {0x80, 0x88, 0x90, 0x98, 0xB0}) modes.push_back(rest | row);
  for (int mode : modes) {
    // In this row all three length tables are sent, so f has nothing to choose.
    if (mode >= 0x80 && mode < 0xC8 && (mode & 0xA7) == 0xA7) continue;
    for (std::size_t length : {200, 5000, 40000}) {
      std::string text, expanded;
      std::string packed = Packer(mode, length).Pack(text);
      ASSERT_EQ(ExpandBundle(packed, length, expanded), ExpandResult::kDone) << std::hex << mode << " " << length;
      ASSERT_EQ(expanded, text) << std::hex << mode << " " << length;
    }
  }
}

TEST(ExpandBundle, TellsWhatIsWrong) {
  const std::string plain = std::string("\x02\x00\x00\xF7", 4) + "abc";
  std::string sound = plain, text;
  std::uint16_t checksum = BundleChecksum("abc");
  sound[1] = char(checksum >> 8);
  sound[2] = char(checksum);
  // This is 0x29B1 complemented, the usual check value of the polynomial with a start of 0xFFFF.
  EXPECT_EQ(BundleChecksum("123456789"), 0xD64E);
  EXPECT_EQ(ExpandBundle(sound, 3, text), ExpandResult::kDone);
  EXPECT_EQ(text, "abc");
  EXPECT_EQ(ExpandBundle(sound, 2, text), ExpandResult::kTooLong);
  EXPECT_EQ(ExpandBundle(plain, 3, text), ExpandResult::kBadChecksum);
  EXPECT_EQ(ExpandBundle(sound + "d", 9, text), ExpandResult::kTooLong);
  EXPECT_EQ(ExpandBundle(sound.substr(0, 6), 9, text), ExpandResult::kTooShort);
  EXPECT_EQ(ExpandBundle("", 9, text), ExpandResult::kTooShort);
  EXPECT_EQ(ExpandBundle(std::string("\x02\x00\x00\xD8zzzzzz", 10), 9, text), ExpandResult::kBadFormat);
  // The first bits, 001, ask for a repetition of 2 bytes before there is any text.
  EXPECT_EQ(ExpandBundle(std::string("\x02\x00\x00\xC8\x20\x00\x00", 7), 9, text), ExpandResult::kBadFormat);
}

// Whatever comes in, it ends, within the limit and within the text so far.
TEST(ExpandBundle, StandsAnyBytes) {
  std::mt19937 random(3);
  for (int round = 0; round < 5000; ++round) {
    std::string packed(random() % 60 + 4, '\0'), text;
    for (char& c : packed) c = char(random());
    // Such a first byte claims at most 0x81 + 0xFFF = 4224 bytes, which is within the limit.
    if (round % 2 != 0) packed[0] = char(random() % 0x90);
    // One random text in 65536 would match its checksum by chance, so another seed or more rounds
    // may fail here by luck.
    EXPECT_NE(ExpandBundle(packed, 20000, text), ExpandResult::kDone);
    EXPECT_LE(text.size(), 20000u);
  }
}

}  // namespace
}  // namespace core
