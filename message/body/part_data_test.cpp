#include "message/body/part_data.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "testkit/test_folder.h"

namespace message {
namespace {

std::string ReadAll(PartData& data) {
  std::string bytes;
  data.Seek(0);
  for (std::string_view segment; !(segment = data.NextSegment()).empty();) bytes += segment;
  return bytes;
}

std::string AsText(const Md5Digest::Bytes& digest) { return {digest.begin(), digest.end()}; }

TEST(PartData, GivesBackWhatItTook) {
  PartData data(true, true);
  const std::string text = std::string(16383, 'a') + "\r\n\rb\n";
  EXPECT_TRUE(data.Append(text.substr(0, 20)) && data.Append(text.substr(20)));
  EXPECT_EQ(data.size(), text.size());
  EXPECT_EQ(ReadAll(data), text);
  EXPECT_FALSE(data.HasEightBit());
  Md5Digest digest;
  digest.Update(text);
  EXPECT_EQ(AsText(*data.GetDigest()), AsText(digest.Final()));

  EXPECT_TRUE(data.Append("\xE9"));
  EXPECT_TRUE(data.HasEightBit());
  EXPECT_FALSE(data.GetDigest());  // it is no longer that of all bytes
  data.Seek(16380);
  char buffer[8];
  EXPECT_EQ(std::string(buffer, data.Read(buffer, sizeof buffer)), "aaa\r\n\rb\n");
  EXPECT_EQ(data.position(), 16388u);
  data.Seek(100'000);
  EXPECT_TRUE(data.NextSegment().empty());
  EXPECT_FALSE(PartData().GetDigest());
}

TEST(PartData, ReadsLines) {
  PartData data;
  const std::string first(16383, 'x');  // its line end lies in two blocks
  data.Append(first + "\r\na\rb\nc\r\n\r\nd\r");
  EXPECT_EQ(data.ReadLine(), first);
  EXPECT_EQ(data.ReadLine(), "a\rb\nc");
  const std::size_t position = data.position();
  EXPECT_EQ(data.ReadLine(), "");
  EXPECT_EQ(data.ReadLine(), "d\r");
  EXPECT_EQ(data.ReadLine(), std::nullopt);
  data.Seek(position);
  EXPECT_EQ(data.ReadLine(), "");
}

TEST(PartData, GoesThroughFilesAndStoredLines) {
  TestFolder folder;
  const std::string text = std::string(16383, 'x') + "\r\na\rb\n\n";
  folder.Write("in", text);
  PartData data;
  ASSERT_TRUE(data.LoadFile(folder.Path("in")));
  XFile plain, converted;
  ASSERT_TRUE(plain.Open(folder.Path("plain"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  ASSERT_TRUE(converted.Open(folder.Path("converted"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  ASSERT_TRUE(data.Save(plain) && plain.Close());
  ASSERT_TRUE(data.SaveWithCRLF(converted) && converted.Close());
  EXPECT_EQ(folder.Read("plain"), text);
  EXPECT_EQ(folder.Read("converted"), std::string(16383, 'x') + "\r\na\r\nb\r\n\r\n");

  TextBlocks blocks;
  ASSERT_TRUE(data.ToTextBlocks(blocks));
  EXPECT_EQ(blocks.counts().lines, 2u);
  PartData again;
  ChunkReader reader(blocks);
  ASSERT_TRUE(again.AppendRecords(reader, 2));
  EXPECT_EQ(ReadAll(again), text);
  EXPECT_FALSE(again.AppendRecords(reader, 1));
}

// With room for four blocks, the parts of several threads push each other out of memory all the time.
TEST(PartData, OutgrowsMemory) {
  PartStore& store = PartStore::Shared();
  const std::size_t before = store.MemoryInUse();
  store.SetBudget(4 * kBlockSize);
  std::vector<std::thread> threads;
  for (unsigned seed = 0; seed < 4; ++seed)
    threads.emplace_back([seed] {
      std::mt19937 random(seed);
      std::string bytes(300'000, ' ');
      for (char& byte : bytes) byte = char(random());
      PartData data, copy;
      for (std::string_view left = bytes; !left.empty();) {
        const std::string_view piece = left.substr(0, random() % 9'000);
        ASSERT_TRUE(data.Append(piece));
        left.remove_prefix(piece.size());
      }
      ASSERT_TRUE(copy.CopyFrom(data));
      const std::string_view shown = copy.NextSegment();
      PartData::TrimAll();
      EXPECT_TRUE(!shown.empty() && bytes.starts_with(shown));
      EXPECT_TRUE(ReadAll(copy) == bytes);
      EXPECT_TRUE(ReadAll(data) == bytes);
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_LE(store.MemoryInUse(), before);
  store.SetBudget(std::size_t{1} << 30);
}

}  // namespace
}  // namespace message
