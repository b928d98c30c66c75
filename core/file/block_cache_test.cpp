/*
 * Runs the cache against a disk in memory, whose contents and capacity the tests set. The cache
 * has a limit of 8 blocks, so that blocks are soon stolen. The tests compare what a read shows
 * with what has reached the disk before and after a flush, look at errors and retries, and at last
 * check random work on two files against plain strings.
 */
#include "core/file/block_cache.h"

#include <gtest/gtest.h>

#include <random>

#include "core/file/file_errors.h"
#include "core/file/testing/memory_disk.h"

namespace core {
namespace {

class BlockCacheTest : public testing::Test {
 protected:
  MemoryDisk disk;
  BlockCache cache{8, disk};
  EngineFileBlock file;

  // The returned string is the disk's own copy: it shows what has been written out, while Read
  // shows what the cache holds.
  std::string& Bind(std::string content) {
    disk.files["a"] = std::move(content);
    cache.EngineBindFile(file, disk.File("a"), 0);
    return disk.files["a"];
  }
  std::string Read(std::uint32_t position, std::uint32_t count) {
    std::string bytes(count, '?');
    EXPECT_TRUE(cache.EngineRead(file, position, bytes.data(), count));
    return bytes;
  }
};

TEST_F(BlockCacheTest, AWriteAcrossTheEndReachesTheDiskAtTheFlush) {
  std::string& content = Bind(std::string(4000, 'x'));
  // Six bytes go into the first block and four into the second; the 90 bytes between 4000 and 4090
  // must read as zeros.
  ASSERT_TRUE(cache.EngineWrite(file, 4090, "0123456789", 10));
  EXPECT_EQ(cache.EngineFileLength(file), 4100u);
  EXPECT_EQ(content.size(), 4000u);
  EXPECT_EQ(Read(3998, 4), std::string("xx\0\0", 4));
  char byte;
  EXPECT_FALSE(cache.EngineReadDirect(file, 4095, &byte, 1));
  EXPECT_EQ(file.last_error(), kShortRead);

  ASSERT_TRUE(cache.EngineFlushFile(file));
  EXPECT_EQ(content, std::string(4000, 'x') + std::string(90, '\0') + "0123456789");
}

TEST_F(BlockCacheTest, RefusesWhatLiesPastTheEnd) {
  Bind("abc");
  char byte;
  EXPECT_FALSE(cache.EngineRead(file, 3, &byte, 1));
  EXPECT_EQ(file.last_error(), kPastEnd);
  EXPECT_TRUE(cache.EngineRead(file, 3, &byte, 0));
  EXPECT_TRUE(cache.EngineMapAt(file, 3).empty());
  // 4294967288 + 10 is past the 32-bit range, so the write is refused before a byte is taken.
  EXPECT_FALSE(cache.EngineWrite(file, 0xFFFFFFF8, "0123456789", 10));
  EXPECT_EQ(ErrorText(file.last_error()).text, "The file is larger than 4 GB.");
}

TEST_F(BlockCacheTest, WhatIsCutOffDoesNotReturn) {
  std::string& content = Bind("");
  ASSERT_TRUE(cache.EngineWrite(file, 0, std::string(12000, 'x').data(), 12000));
  ASSERT_TRUE(cache.EngineSetLength(file, 5000));
  // The write makes the file 9001 bytes long. The gap from 5000 to 9000 once held x, in the block
  // that was cut and in the one that was dropped, and must now be zero.
  ASSERT_TRUE(cache.EngineWrite(file, 9000, "y", 1));
  EXPECT_EQ(Read(4998, 4), std::string("xx\0\0", 4));
  ASSERT_TRUE(cache.EngineFlushFile(file));
  EXPECT_EQ(content, std::string(5000, 'x') + std::string(4000, '\0') + "y");
}

TEST_F(BlockCacheTest, AMappedBlockStaysWhileOthersAreStolen) {
  Bind(std::string(100 * 4096, 'x'));
  EngineFileBlock other;
  disk.files["b"] = std::string(100 * 4096, 'y');
  cache.EngineBindFile(other, disk.File("b"), 0);
  std::span<const char> mapped = cache.EngineMapAt(file, 4000);
  EXPECT_EQ(mapped.size(), 96u);
  // Seven reads fill the limit of 8; from the eighth on a block is stolen, and the mapped one,
  // being the oldest, is passed over only because of its pin.
  for (std::uint32_t i = 0; i < 100; ++i) {
    char byte;
    ASSERT_TRUE(cache.EngineRead(other, i * 4096, &byte, 1));
    ASSERT_EQ(mapped[0], 'x');
  }
  cache.EngineUnmap(file);
  cache.EngineCloseFile(other, false);
}

TEST_F(BlockCacheTest, AFullDiskAsksAndTriesAgain) {
  std::string& content = Bind("");
  disk.capacity = 5;
  int asked = 0;
  cache.SetRetryPrompt([&](EngineFileBlock& asking, DWORD error) {
    EXPECT_EQ(&asking, &file);
    EXPECT_EQ(error, ERROR_DISK_FULL);
    if (++asked == 3) disk.capacity = 100;
    // The first flush is declined at question 1. The second is repeated at 2 and 3, and finds room
    // after 3.
    return asked != 1;
  });
  ASSERT_TRUE(cache.EngineWrite(file, 0, "0123456789", 10));
  EXPECT_FALSE(cache.EngineFlushFile(file));
  EXPECT_EQ(file.last_error(), ERROR_DISK_FULL);
  EXPECT_TRUE(cache.EngineFlushFile(file));
  EXPECT_EQ(asked, 3);
  EXPECT_EQ(content, "0123456789");
}

// Its disk may be full, and theirs is not.
TEST_F(BlockCacheTest, AChangeThatCannotBeWrittenHoldsUpNoOtherFile) {
  struct Keeper : BlockKeeper {
    bool HasKept(std::uint32_t) const override { return true; }
    DWORD Keep(std::span<const std::uint32_t>) override { return 0; }
  } keeper;
  Bind("");
  cache.SetKeeper(file, &keeper);
  std::string& others = disk.files["b"];
  others.assign(100 * 4096, 'y');
  EngineFileBlock other;
  cache.EngineBindFile(other, disk.File("b"), 0);
  disk.capacity = others.size();
  // Six of the 8 blocks now hold changes that can't be written, which leaves two for the other
  // file to take turns in.
  for (std::uint32_t i = 0; i < 6; ++i) ASSERT_TRUE(cache.EngineWrite(file, i * 4096, "kept", 4));
  for (std::uint32_t i = 0; i < 100; ++i)
    ASSERT_TRUE(cache.EngineWrite(other, i * 4096, std::string(4096, 'z').data(), 4096)) << i;
  ASSERT_TRUE(cache.EngineFlushFile(other));
  EXPECT_EQ(others, std::string(100 * 4096, 'z'));
  EXPECT_EQ(Read(5 * 4096, 4), "kept");
  // Two of the four blocks still find a place, 6 + 2 = 8; the third meets only changes of this
  // same file.
  EXPECT_FALSE(cache.EngineWrite(file, 6 * 4096, std::string(4 * 4096, 'x').data(), 4 * 4096)) << "no block is left";

  disk.capacity = UINT64_MAX;
  ASSERT_TRUE(cache.EngineFlushFile(file));
  EXPECT_EQ(disk.files["a"].substr(5 * 4096, 4), "kept");
}

// Two files of random writes, reads, cuts and flushes through a cache far too small for them.
TEST_F(BlockCacheTest, BehavesLikePlainFiles) {
  std::mt19937 random(1);
  std::string models[2];
  EngineFileBlock files[2];
  for (int i : {0, 1}) cache.EngineBindFile(files[i], disk.File(std::to_string(i)), 0);
  for (int step = 0; step < 20000; ++step) {
    int which = random() % 2;
    std::string& model = models[which];
    EngineFileBlock& block = files[which];
    std::uint32_t position = random() % 100000;
    std::uint32_t count = 1 + random() % (random() % 8 ? 300 : 10000);
    switch (random() % 16) {
      case 0:
        ASSERT_TRUE(cache.EngineSetLength(block, position));
        model.resize(position);
        break;
      case 1:
        ASSERT_TRUE(cache.EngineFlushFile(block));
        ASSERT_EQ(*static_cast<std::string*>(block.handle()), model);
        // The file block stays usable after the close, since the next call asks the disk for the
        // length again.
        if (random() % 2) cache.EngineCloseFile(block, false);
        break;
      case 2 ... 8: {
        std::string bytes(count, char('a' + step % 26));
        ASSERT_TRUE(cache.EngineWrite(block, position, bytes.data(), count));
        if (model.size() < position + count) model.resize(position + count);
        model.replace(position, count, bytes);
        break;
      }
      default: {
        std::string bytes(count, '?');
        bool inside = position + count <= model.size();
        ASSERT_EQ(cache.EngineRead(block, position, bytes.data(), count), inside);
        if (inside) {
          ASSERT_EQ(bytes, model.substr(position, count));
        }
      }
    }
  }
}

}  // namespace
}  // namespace core
