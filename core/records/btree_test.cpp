/*
 * Tests the key indexes through the engine on a file in memory. The fixture has one index with
 * numbers as 8-byte keys, so that the used length of a page after a split or join can be worked
 * out exactly. The other tests keep several indexes in one file: one makes the pool write back
 * changes during splits, and one compares random steps with sorted sets.
 */
#include "core/records/btree.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "core/records/testing/memory_file.h"

namespace core {
namespace {

using Key = std::string;

struct ByNumber {  // the last byte weighs most
  // Without the casts, bytes from 128 up would sort as negative numbers where char is signed,
  // unlike in the tree.
  bool operator()(const Key& a, const Key& b) const {
    return std::lexicographical_compare(a.rbegin(), a.rend(), b.rbegin(), b.rend(),
                                        [](char x, char y) { return std::uint8_t(x) < std::uint8_t(y); });
  }
};

Key Number(std::uint64_t number) {
  Key key(8, '\0');
  StoreLittle(key.data(), number);
  return key;
}

class KeyIndexTest : public testing::Test {
 protected:
  MemoryFile file{8};
  IndexDescriptor index = file.header.index(2);

  void Add(std::uint64_t number) {
    ASSERT_EQ(file.engine.EngineAddKey(file.header, index, Number(number).data()), 1u) << number;
  }
  void Delete(std::uint64_t number) {
    ASSERT_EQ(file.engine.EngineDeleteKey(file.header, index, Number(number).data()), 1u) << number;
  }
  // The used lengths of the root and of the pages below it.
  std::vector<int> Lengths() {
    // The lengths are read from the content of the file, so changed pages have to be written back
    // first.
    EXPECT_EQ(file.engine.EngineFlush(file.header), 0u);
    auto page = [&](std::uint32_t position) { return reinterpret_cast<std::uint8_t*>(&file.content()[position]); };
    std::uint8_t* root = page(index.root());
    std::vector<int> lengths{root[0]};
    // Pointers stand 3 + 8 = 11 bytes apart, so a root of 15 bytes has them at 1 and 12. Levels
    // below its children are not followed.
    if (index.height() == 1)
      for (int at = 1; at < root[0]; at += 11)
        lengths.push_back(*page((root[at] | root[at + 1] << 8 | root[at + 2] << 16) * 256));
    return lengths;
  }
};

// The pool writes all changed pages back when it needs room, also in the middle of a step.
TEST(KeyIndex, GrowsWhileThePoolIsFullOfChanges) {
  MemoryFile file{8, 8};
  const IndexDescriptor growing = file.header.index(2), other = file.header.index(3);
  std::minstd_rand random(102);
  std::uint64_t others = 0, count = 0;
  const auto add_others = [&](std::uint64_t more) {
    for (more += others; others < more; ++others) {
      // The counter in the low 20 bits keeps the keys distinct, while the random part above it
      // scatters them.
      const Key key = Number(std::uint64_t{random()} << 20 | others);
      ASSERT_EQ(file.engine.EngineAddKey(file.header, other, key.data()), 1u);
    }
  };
  constexpr int kBefore = 9707, kBetween = 4;  // so that the root splits when the oldest page is a changed one
  add_others(kBefore);
  while (count < 1200) {
    ASSERT_EQ(file.engine.EngineAddKey(file.header, growing, Number(++count).data()), 1u);
    add_others(kBetween);
  }
  // Counts back down by the keys found: a lost key leaves more than zero, and an extra one makes
  // the unsigned count wrap.
  Key key = Number(0);
  DWORD found = file.engine.EngineFirstKey(file.header, growing, key.data());
  for (; found == 1; found = file.engine.EngineNextKey(file.header, growing, key.data())) --count;
  EXPECT_EQ(found, 0u);
  EXPECT_EQ(count, 0u);
}

TEST_F(KeyIndexTest, AFullLeafSplitsRotatesAndJoins) {
  // 1 + 31 * 8 = 249 bytes, the most that a leaf with these keys takes.
  for (int i = 1; i <= 31; ++i) Add(10 * i);
  EXPECT_EQ(Lengths(), std::vector{249});
  Add(320);  // 16 keys, one above them, 14 and the new one
  EXPECT_EQ(Lengths(), (std::vector{15, 129, 121}));

  for (int i = 33; i <= 48; ++i) Add(10 * i);  // fills the right leaf
  EXPECT_EQ(Lengths(), (std::vector{15, 129, 249}));
  // 170 comes down into the left leaf, 180 follows it and 190 goes up. The right leaf then has the
  // 30 keys from 200 to 490.
  Add(490);  // its left neighbour takes one key
  EXPECT_EQ(Lengths(), (std::vector{15, 145, 241}));

  for (int i = 0; i < 18; ++i) Delete(490 - 10 * i);
  EXPECT_EQ(Lengths(), (std::vector{15, 145, 97}));
  // 11 keys use 89 bytes, which is still above kSparse.
  Delete(310);
  EXPECT_EQ(Lengths(), (std::vector{15, 145, 89}));
  // The leaf falls to 81 bytes, and 145 + 81 + 8 = 234 is less than a page. The root loses its
  // only key and is dropped, so one length remains.
  Delete(300);  // 10 keys are left, and fit beside the 18 others
  EXPECT_EQ(Lengths(), std::vector{233});
}

TEST_F(KeyIndexTest, MarksItsPagesAndNoticesDamage) {
  for (int i = 0; i < 100; ++i) Add(i);
  ASSERT_EQ(file.engine.EngineFlush(file.header), 0u);
  std::string& content = file.content();
  std::uint32_t root = index.root();
  EXPECT_EQ(content[root + 254], 0x22);  // level 1 of index 2
  // Closed so that the next search has to take the page from the content again.
  file.engine.EngineClose(file.file);
  // Byte 5 lies in the first key, so the used length and the pointers stay plausible.
  content[root + 5] ^= 1;
  EXPECT_EQ(file.engine.EngineSeekKey(file.header, index, Number(5).data()), kDamagedPage);
}

TEST_F(KeyIndexTest, ARepeatedKeyFailsUnlessTheIndexIgnoresIt) {
  Add(7);
  EXPECT_EQ(file.engine.EngineAddKey(file.header, index, Number(7).data()), kKeyExists);
  index.flags() = IndexDescriptor::kIgnoreRepeated;
  EXPECT_EQ(file.engine.EngineAddKey(file.header, index, Number(7).data()), 0u);
  // A single delete empties the index, which shows that the ignored repeat was not stored.
  Delete(7);
  Key key = Number(0);
  EXPECT_EQ(file.engine.EngineFirstKey(file.header, index, key.data()), 0u);
  EXPECT_EQ(index.root(), 0u);
}

// Several indexes of one file at once, growing and shrinking, against sorted sets.
TEST(KeyIndexes, BehaveLikeSortedSets) {
  std::mt19937 random(2);
  const std::uint16_t lengths[] = {6, 8, 12, 18, 50};
  MemoryFile file({6, 8, 12, 18, 50}, 32);
  std::set<Key, ByNumber> models[std::size(lengths)];
  RecordEngine& engine = file.engine;
  for (int step = 0; step < 200000; ++step) {
    unsigned which = random() % std::size(lengths);
    auto& model = models[which];
    IndexDescriptor index = file.header.index(2 + which);
    Key key(lengths[which], '\0');
    for (char& byte : key) byte = char(random() % 4 ? 0 : random() % 256);  // near each other
    key.back() = char(random() % 16);
    bool growing = step / 40000 % 2 == 0;
    // About a quarter of the steps use the next stored key, if there is one, so that repeated keys
    // and exact finds occur.
    if (random() % 4 == 0 && !model.empty()) {
      auto known = model.lower_bound(key);
      if (known != model.end()) key = *known;
    }
    unsigned action = random() % 10;
    // While growing, seven actions in ten add and one deletes. While shrinking, four add and four
    // delete, and the deletes aim at stored keys, as random ones would often miss.
    if (action < 4 || (growing && action < 7)) {
      bool added = model.insert(key).second;
      ASSERT_EQ(engine.EngineAddKey(file.header, index, key.data()), added ? 1u : kKeyExists);
    } else if (action < 8) {
      if (!growing && !model.empty() && model.lower_bound(key) != model.end()) key = *model.lower_bound(key);
      ASSERT_EQ(engine.EngineDeleteKey(file.header, index, key.data()), model.erase(key));
    } else {
      auto expect = [&](DWORD status, const Key& found, auto expected, bool exists, const char* what) {
        ASSERT_EQ(status, exists ? 1u : 0u) << what << " at step " << step;
        // `expected` may be the end of the set, so it is read only if there is a key.
        if (exists) {
          ASSERT_EQ(found, *expected) << what << " at step " << step;
        }
      };
      Key found = key;
      DWORD status = engine.EngineSeekKey(file.header, index, found.data());
      auto at = model.lower_bound(key);
      expect(status, found, at, at != model.end(), "seek");
      status = engine.EnginePrevKey(file.header, index, (found = key).data());
      expect(status, found, at == model.begin() ? at : std::prev(at), at != model.begin(), "previous");
      status = engine.EngineNextKey(file.header, index, (found = key).data());
      at = model.upper_bound(key);
      expect(status, found, at, at != model.end(), "next");
      status = engine.EngineLastKey(file.header, index, found.data());
      expect(status, found, model.empty() ? model.end() : std::prev(model.end()), !model.empty(), "last");
    }
  }
  // The queries above are samples; a walk through each index also shows keys that are extra or out
  // of order.
  for (unsigned which = 0; which < std::size(lengths); ++which) {
    std::vector<Key> keys;
    Key key(lengths[which], '\0');
    IndexDescriptor index = file.header.index(2 + which);
    for (DWORD status = engine.EngineFirstKey(file.header, index, key.data()); status == 1;
         status = engine.EngineNextKey(file.header, index, key.data()))
      keys.push_back(key);
    EXPECT_EQ(keys, std::vector(models[which].begin(), models[which].end()));
  }
}

}  // namespace
}  // namespace core
