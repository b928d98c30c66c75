/*
 * Checks the packing against exact bytes and by round trips. One test fixes the tokens for small
 * texts made by hand, others pack random bytes, system files and the mixtures of Sample and
 * compare what comes back, and the last two feed KitExpand input that is cut short or damaged. The
 * generators start from fixed seeds, so a failure can be repeated.
 */
#include "core/kit/compressor.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

namespace core {
namespace {

using namespace std::string_literals;

TEST(Compressor, WritesTheseTokens) {
  std::string distinct;  // 300 bytes without a pair that was there before
  // Neighbours within a round differ by its step, so a pair can't recur in another round. The
  // values 128 to 254 stay clear of the dictionary, which is plain ASCII.
  for (int step = 1; step <= 3; ++step)
    for (int i = 0; i < 100; ++i) distinct += char(128 + i * step % 127);
  // 300 equal bytes become 1 plain byte and matches of 0xFF and 0x2C bytes: 1 + 255 + 44. In the
  // last case 17 equal bytes are 1 plain and 16 matched, so the high half of 0xD0 is 16 - 3.
  for (const auto& [text, expected] : {
           std::pair{""s, ""s},
           {"\x80", "\1\x80"},
           {"\x80\x81", "\2\x80\x81"},
           {std::string(300, '\x80'), "\1\x80\xF0\xFF\0\xF0\x2C\0"s},
           {distinct, "\0\xFF"s + distinct.substr(0, 255) + "\0\x2D"s + distinct.substr(255)},
           {"\x80\x81"s + std::string(17, '\x82') + "\x83", "\3\x80\x81\x82\xD0\0\1\x83"s},
       })
    EXPECT_EQ(KitCompress(text), expected);
  EXPECT_GE(std::uint8_t(KitCompress("Subject: Re: x")[0]), 0x10) << "the dictionary is in reach";
}

// Copies start up to 5000 bytes back, so some repeats lie within the reach of 4096 bytes and some
// beyond it.
std::string Sample(std::mt19937& random, std::size_t size) {
  constexpr std::string_view kWords[] = {"Subject: ", "the ", "\r\n", "aaaaaaaa", "> ", "\0\0\0", "example.com"};
  std::string text;
  while (text.size() < size) {
    if (random() % 3)
      text += kWords[random() % std::size(kWords)];
    else if (random() % 4 || text.empty())
      text += char(random());
    else
      text += text.substr(text.size() - std::min<std::size_t>(text.size(), 1 + random() % 5000), random() % 600);
  }
  // The last addition may have gone past the size.
  text.resize(size);
  return text;
}

TEST(Compressor, GivesBackEveryText) {
  std::mt19937 random(1);
  // Many sizes lie at limits of the format: 15 plain bytes in a short token, 255 in a long one,
  // 4096 for the distance.
  for (std::size_t size : {1, 2, 3, 15, 16, 17, 255, 256, 257, 510, 4095, 4096, 4097, 61'000, 65'536, 300'000}) {
    const std::string text = Sample(random, size);
    const std::string packed = KitCompress(text);
    ASSERT_TRUE(KitExpand(packed) == text) << size;

    // In pieces of any length it is the same.
    std::string again, expanded;
    // Each reader keeps its own view of what is left and hands out 1 to 700 bytes, so a piece is
    // empty only at the end of the input.
    auto in_pieces = [&](std::string_view left) {
      return [&random, left]() mutable {
        const std::string_view piece = left.substr(0, 1 + random() % 700);
        left.remove_prefix(piece.size());
        return std::optional(piece);
      };
    };
    EXPECT_EQ(KitCompress(in_pieces(text), [&](std::string_view piece) { again += piece; }), PackResult::kDone);
    EXPECT_TRUE(again == packed) << size;
    EXPECT_EQ(KitExpand(in_pieces(packed), [&](std::string_view piece) { expanded += piece; }), PackResult::kDone);
    EXPECT_TRUE(expanded == text) << size;
  }
}

// What can't be packed is passed over faster and faster, but the text behind it is packed again.
TEST(Compressor, PacksWhatStandsBehindAPicture) {
  std::mt19937 random(4);
  std::string picture(400'000, '\0');
  for (char& byte : picture) byte = char(random());
  const std::string letter = Sample(random, 300'000);
  const std::string text = letter + picture + letter + picture.substr(0, 5000) + letter;
  const std::string packed = KitCompress(text);
  EXPECT_TRUE(KitExpand(packed) == text);
  constexpr std::size_t kMostPassedOver = 64 * 1024;
  // Plain bytes cost 2 more for each 255, less than 1 percent, so 2 percent is enough for the
  // picture.
  EXPECT_LT(packed.size(), 3 * KitCompress(letter).size() + picture.size() * 102 / 100 + kMostPassedOver);
}

TEST(Compressor, PacksRealFiles) {
  std::size_t size = 0, packed_size = 0;
  for (const auto& folder : {"/usr/share/common-licenses", "/usr/lib/x86_64-linux-gnu/gconv"}) {
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
      if (!entry.is_regular_file() || size > 3'000'000) continue;
      std::ifstream file(entry.path(), std::ios::binary);
      const std::string text{std::istreambuf_iterator<char>(file), {}};
      const std::string packed = KitCompress(text);
      EXPECT_TRUE(KitExpand(packed) == text) << entry.path();
      size += text.size();
      packed_size += packed.size();
    }
  }
  // Keeps the test from passing on folders that hold next to nothing.
  EXPECT_GT(size, 100'000u);
  EXPECT_LT(packed_size, size * 6 / 10);
}

TEST(Expander, NoticesWhatIsMissing) {
  for (const auto& [packed, result] : {
           std::pair{"\3abc"s, PackResult::kDone},  // ends where a match could follow
           {"\3ab", PackResult::kCutOff},
           {"\0"s, PackResult::kCutOff},
           {"\x10", PackResult::kCutOff},
           {"\xF0\x20", PackResult::kCutOff},
           {"\x1F\xFF", PackResult::kDone},  // the oldest two bytes of the window
       }) {
    std::string text;
    EXPECT_EQ(KitExpand(
                  [&, given = false]() mutable {
                    return std::optional<std::string_view>(std::exchange(given, true) ? "" : std::string_view(packed));
                  },
                  [&](std::string_view piece) { text += piece; }),
              result);
  }
  // The distance 4096 is just the 550 zeros and 3546 dictionary bytes, so the match begins at the
  // first zero.
  EXPECT_EQ(KitExpand("\x1F\xFF"), "\0\0"s);
  const auto fails = [] { return std::optional<std::string_view>(); };
  const auto ignores = [](std::string_view) {};
  EXPECT_EQ(KitExpand(fails, ignores), PackResult::kReadFailed);
  EXPECT_EQ(KitCompress(fails, ignores), PackResult::kReadFailed);
}

TEST(Expander, StandsDamage) {
  std::mt19937 random(2);
  const std::string packed = KitCompress(Sample(random, 20'000));
  for (int i = 0; i < 500; ++i) {
    std::string damaged = packed;
    for (int changes = 0; changes < 3; ++changes) damaged[random() % damaged.size()] = char(random());
    // The result is dropped because damaged input may still expand to something; the call only has
    // to return. The cut can make reading start inside a token.
    KitExpand(damaged.substr(random() % 100));
  }
}

}  // namespace
}  // namespace core
