/*
 * Tests how the record engine divides a file among records, free extents and key pages, using a
 * file held in memory. The fixture's Add and Delete go through the engine and keep the expected
 * content in a map by position, which CheckMap then compares with the engine's own indexes and
 * counters. A record added or deleted past these helpers would make the two disagree. The tests go
 * from placements traced by hand, through refusals and full files, to a long random run.
 */
#include "core/records/space.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "core/records/testing/memory_file.h"

namespace core {
namespace {

class SpaceTest : public testing::Test {
 protected:
  // Index 2 gets keys of 8 bytes, as long as those of the two indexes of free space; MarkPages
  // relies on that length.
  MemoryFile file{8};
  RecordEngine& engine = file.engine;
  // What the file should hold, by the position the engine returned.
  std::map<std::uint32_t, std::string> records;

  std::uint32_t Add(const std::string& data) {
    std::uint32_t record = 0;
    EXPECT_EQ(engine.EngineAddRecord(file.header, &record, data.data(), std::uint16_t(data.size())), 0u);
    // A position that is still in the map would mean that the engine gave out occupied space.
    EXPECT_TRUE(records.emplace(record, data).second);
    return record;
  }
  std::uint32_t Add(int length) { return Add(std::string(std::size_t(length), 'x')); }
  void Delete(std::uint32_t record) {
    EXPECT_EQ(engine.EngineDeleteRecord(file.header, record), 0u);
    records.erase(record);
  }
  DWORD Read(std::uint32_t record, std::string* data) {
    data->resize(65535);
    // Goes in as the room in the buffer and comes back as the length of the record.
    std::uint16_t length = 65535;
    DWORD error = engine.EngineReadRecord(file.header, record, data->data(), &length);
    data->resize(length);
    return error;
  }
  // The leading half of a key is key[1]: the position in index 1, the size in index 0. So index 1
  // yields the extents in the order of the file.
  std::vector<Extent> FreeExtents(unsigned index = 1) {
    std::vector<Extent> extents;
    std::uint32_t key[2];
    for (DWORD found = engine.EngineFirstKey(file.header, file.header.index(index), key); found == 1;
         found = engine.EngineNextKey(file.header, file.header.index(index), key))
      extents.push_back(index ? Extent{key[1], key[0]} : Extent{key[0], key[1]});
    return extents;
  }

  // Every byte behind the header belongs to exactly one thing, but for the waste.
  void CheckMap() {
    // MarkPages reads the pages from the disk's bytes, so changes still in the cache must be
    // written first.
    ASSERT_EQ(engine.EngineFlush(file.header), 0u);
    // One character for each byte up to the end of used space; a dot is a byte nobody has claimed
    // yet.
    std::string map(file.header.used_end(), '.');
    auto mark = [&](Extent extent, char what) {
      ASSERT_LE(extent.end(), map.size()) << what;
      ASSERT_EQ(map.substr(extent.position, extent.size).find_first_not_of('.'), std::string::npos)
          << what << " at " << extent.position << " overlaps";
      std::fill_n(map.begin() + extent.position, extent.size, what);
    };
    mark({0, file.header.header_end()}, 'h');
    // A record takes four bytes more than its data.
    for (const auto& [record, data] : records) mark({record, std::uint32_t(data.size() + 4)}, 'r');
    std::uint32_t free = 0;
    std::vector<Extent> extents = FreeExtents();
    for (std::size_t i = 0; i < extents.size(); ++i) {
      mark(extents[i], 'f');
      free += extents[i].size;
      if (i > 0) {
        // Equal would mean that one extent ends where the next begins, and those two should be a
        // single one.
        ASSERT_LT(extents[i - 1].end(), extents[i].position) << "two neighbours were not joined";
      }
    }
    // Both indexes must name the same extents, so the one by size is put in order of position
    // before they are compared.
    std::vector<Extent> by_size = FreeExtents(0);
    std::ranges::sort(by_size, {}, &Extent::position);
    ASSERT_EQ(by_size, extents);
    for (unsigned i = 0; i < file.header.reserve_count(); ++i) mark({file.header.reserve(i), 256}, 'e');
    for (unsigned i = 0; i < file.header.index_count(); ++i) {
      IndexDescriptor index = file.header.index(i);
      if (index.root()) MarkPages(mark, index.root(), index.height());
    }
    // The header's waste includes the free extents. Without them it must equal the bytes nobody
    // claimed.
    ASSERT_EQ(std::ranges::count(map, '.'), file.header.waste() - free);
    ASSERT_GE(file.header.physical_length(), map.size());
  }
  // Marks a key page and, down to level 0, the pages below it. Behind the first byte stand entries
  // of 11 bytes: a page number of 3, lowest byte first, and a key of 8. With a first byte of 14
  // the children at 1 and 12 are followed; the bytes 02 01 00 lead to page 0x102 at position
  // 0x10200.
  template <typename Mark>
  void MarkPages(Mark& mark, std::uint32_t position, int level) {
    mark({position, 256}, 'k');
    if (level == 0) return;
    auto page = reinterpret_cast<std::uint8_t*>(&file.content()[position]);
    for (int at = 1; at < page[0]; at += 11)
      MarkPages(mark, (page[at] | page[at + 1] << 8 | page[at + 2] << 16) * 256, level - 1);
  }
};

TEST_F(SpaceTest, TakesTheBestFitAndJoinsWhatIsFreed) {
  Add(1);
  // Fills the holes exactly, four bytes of each going to the record's own overhead, so that the
  // row below isn't scattered over them.
  for (std::vector<Extent> holes = FreeExtents(); !holes.empty(); holes = FreeExtents()) Add(int(holes[0].size) - 4);
  std::vector<std::uint32_t> row;  // behind each other
  // These take 44, 5, 20, 5, 20 and 5 bytes. The short ones keep the holes apart when their
  // neighbours are deleted.
  for (int length : {40, 1, 16, 1, 16, 1}) row.push_back(Add(length));
  for (int i : {4, 2, 0}) Delete(row[i]);
  EXPECT_EQ(Add(10), row[2]);  // of two extents of 20 bytes the lower one; 6 are left
  ASSERT_EQ(engine.EngineFlush(file.header), 0u);
  // The 14 bytes of the new record are followed by the mark and size of the 6 that are left.
  EXPECT_EQ(file.content().substr(row[2] + 14, 5), std::string("\xFE\6\0\0\0", 5));
  EXPECT_EQ(Add(15), row[4]);  // one byte is left
  CheckMap();
  for (int i : {3, 2, 1}) Delete(row[i]);
  std::vector<Extent> extents = FreeExtents();
  // The first hole of 44 bytes, then 5, 20 and 5 more, make one extent of 74 that ends at the
  // record in row[4].
  Extent joined{row[0], row[4] - row[0]};
  EXPECT_NE(std::ranges::find(extents, joined), extents.end());
  CheckMap();
}

TEST_F(SpaceTest, RefusesWhatIsNoRecord) {
  std::uint32_t record = Add("hello");
  std::uint32_t other = Add("");
  std::string data;
  std::uint16_t length = 4;
  char buffer[4];
  EXPECT_EQ(engine.EngineReadRecord(file.header, record, buffer, &length), kRecordTooLong);
  EXPECT_EQ(length, 4);
  EXPECT_EQ(engine.EngineWriteRecord(file.header, record, "longer", 6), kRecordTooLong);
  EXPECT_EQ(engine.EngineWriteRecord(file.header, record, "HELLO", 5), 0u);
  EXPECT_EQ(Read(record, &data), 0u);
  EXPECT_EQ(data, "HELLO");
  // Changes the first byte of the data behind the engine's back, so reading must notice it.
  // Deleting the record still works.
  ASSERT_TRUE(file.cache.EngineWrite(file.file, record + 4, "J", 1));
  EXPECT_EQ(Read(record, &data), kDamagedRecord);
  Delete(record);
  // A deleted record, a position inside a record, one in the header, and one so high that adding 4
  // to it would overflow.
  for (std::uint32_t none : {record, other + 1, 0u, 0xFFFFFFFEu}) {
    EXPECT_EQ(Read(none, &data), kNoRecord) << none;
    EXPECT_EQ(engine.EngineWriteRecord(file.header, none, "", 0), kNoRecord) << none;
    EXPECT_EQ(engine.EngineDeleteRecord(file.header, none), kNoRecord) << none;
  }
}

TEST_F(SpaceTest, AFullFileRefusesToGrow) {
  // Leaves 0x1000 bytes below Space::kLastEnd, far fewer than the record needs.
  file.header.used_end() = 0xFFFDF000;
  file.header.physical_length() = 0xFFFDF000;
  file.disk.capacity = 0;  // nothing may be written there
  std::uint32_t record;
  EXPECT_EQ(engine.EngineAddRecord(file.header, &record, std::string(65535, 'x').data(), 65535), kFileTooLong);
}

TEST_F(SpaceTest, WhatIsInAFullFileCanBeDeleted) {
  std::vector<std::uint32_t> row;
  for (int i = 0; i < 80; ++i) row.push_back(Add(100));
  // Used space now ends at the very limit, so no key page can come from growing. The holes of 104
  // bytes are too short for a page of 256 as well.
  file.header.used_end() = file.header.physical_length() = 0xFFFE0000;
  file.disk.capacity = 0;  // nothing may be written there
  for (std::size_t i = 0; i < row.size(); i += 2) Delete(row[i]);
}

// Most gaps of 260 bytes hold no page. Whoever needs one mustn't look at all of them.
TEST_F(SpaceTest, ManyUselessGapsSlowNothingDown) {
  // Page positions are multiples of 256: a gap from 300 to 560 has no room for the page from 512
  // to 768. The cache has only four blocks, so that needless searching shows up as disk reads.
  EngineFile small(file.disk, file.disk.File("small cache"), {8}, 4);
  std::vector<std::uint32_t> row(20'000);
  for (std::uint32_t& record : row)
    ASSERT_EQ(small.engine.EngineAddRecord(small.header, &record, std::string(256, 'x').data(), 256), 0u);
  const auto reads_for_deleting = [&](std::size_t from, std::size_t to) {
    const int before = file.disk.reads;
    for (; from < to; from += 2) EXPECT_EQ(small.engine.EngineDeleteRecord(small.header, row[from]), 0u);
    return file.disk.reads - before;
  };
  const int first = reads_for_deleting(0, 1000);
  reads_for_deleting(1000, 19'000);
  // Both counts are for 500 deletions. The later ones meet thousands of gaps and may still cost
  // less than ten times as much.
  EXPECT_LT(reads_for_deleting(19'000, 20'000), 10 * first);
}

// The indexes of free space are as full here as they can be without a second level.
TEST_F(SpaceTest, GivingPagesBackComesToAnEnd) {
  constexpr std::uint64_t kKeys = 600;
  std::vector<std::uint32_t> row;
  for (int i = 0; i < 16; ++i) {
    // Deleting these later leaves sixteen holes, kept apart by the records of one byte.
    row.push_back(Add(20));
    Add(1);
  }
  const IndexDescriptor index = file.header.index(2);
  for (std::uint64_t key = 0; key < kKeys; ++key) {
    ASSERT_EQ(engine.EngineAddKey(file.header, index, &key), 1u);
    if (key % 8 == 0) Add(40);
  }
  for (std::uint32_t record : row) Delete(record);
  // Key pages that fall empty become free space, which itself needs keys in the two indexes of
  // free space. This must not go round in circles.
  for (std::uint64_t key = 0; key < kKeys; ++key) ASSERT_EQ(engine.EngineDeleteKey(file.header, index, &key), 1u);
  CheckMap();
}

TEST_F(SpaceTest, EveryByteHasOneOwner) {
  // The fixed seed makes each run take the same steps, so a failure can be repeated.
  std::mt19937 random(3);
  IndexDescriptor index = file.header.index(2);
  std::vector<std::uint64_t> keys;
  for (int step = 0; step < 60000; ++step) {
    // Phases of 10000 steps take turns: in the first, third and fifth the file mostly grows, in
    // the others it mostly shrinks.
    bool growing = step / 10000 % 2 == 0;
    if (random() % 3 == 0) {
      if (growing || keys.empty()) {
        keys.push_back(std::uint64_t{random()} << 32 | random());
        ASSERT_EQ(engine.EngineAddKey(file.header, index, &keys.back()), 1u);
      } else {
        // Moves a random key to the back, where it can be dropped without shifting the rest.
        std::swap(keys[random() % keys.size()], keys.back());
        ASSERT_EQ(engine.EngineDeleteKey(file.header, index, &keys.back()), 1u);
        keys.pop_back();
      }
    } else if (records.empty() || random() % 8 < (growing ? 5 : 2)) {
      Add(std::string(random() % (random() % 16 ? 100 : 3000), char('a' + step % 26)));
    } else {
      // Takes the first record at or behind a random position, or the first of all when none
      // follows.
      auto record = records.lower_bound(random() % file.header.used_end());
      if (record == records.end()) record = records.begin();
      std::string data;
      ASSERT_EQ(Read(record->first, &data), 0u);
      ASSERT_EQ(data, record->second);
      Delete(record->first);
    }
    if (step % 500 == 0) {
      // A failed assertion in CheckMap only leaves CheckMap; this ends the test at the step that
      // broke the map.
      ASSERT_NO_FATAL_FAILURE(CheckMap()) << "at step " << step;
    }
  }
  for (std::uint64_t key : keys) ASSERT_EQ(engine.EngineDeleteKey(file.header, index, &key), 1u);
  while (!records.empty()) Delete(records.begin()->first);
  CheckMap();
  // With everything deleted, the end of used space must have come down again.
  EXPECT_LT(file.header.used_end(), 20000u);
}

}  // namespace
}  // namespace core
