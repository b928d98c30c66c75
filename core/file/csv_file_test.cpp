/*
 * Checks how records are read from text given literally, and from a file that WriteRow has
 * produced. Both tests use the file "csv" in the fixture's folder, where Read opens it anew and
 * collects rows until ReadRow returns something other than kLine. The writing test has to close
 * its file before Read opens it.
 */
#include "core/file/csv_file.h"

#include <gmock/gmock.h>

#include "testkit/test_folder.h"

namespace core {
namespace {

using Rows = std::vector<std::vector<std::string>>;

class CsvFileTest : public testing::Test {
 protected:
  Rows Read() {
    CsvFile file;
    EXPECT_TRUE(file.Open(folder_.Path("csv"), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING));
    // ReadRow fills the last element, so a spare row stands ready before each call, and the one
    // left by the final call is dropped.
    Rows rows(1);
    while (file.ReadRow(rows.back()) == XFile::LineResult::kLine) rows.emplace_back();
    rows.pop_back();
    return rows;
  }
  TestFolder folder_;
};

TEST_F(CsvFileTest, ReadsWhatOthersWrite) {
  for (const auto& [text, rows] : std::vector<std::pair<std::string, Rows>>{
           {"a,\"b\"\"c\",,\"d\r\ne\"\r\n", {{"a", "b\"c", "", "d\r\ne"}}},
           {" two words \t, \" kept \" dropped,\n\nlast", {{"two words", " kept ", ""}, {}, {"last"}}},
           {"\"open, \nand\n", {{"open, \r\nand"}}},
           {"\"\",\"\n\n\"", {{"", "\r\n\r\n"}}},
           {"", {}},
       }) {
    folder_.Write("csv", text);
    EXPECT_EQ(Read(), rows) << text;
  }
}

TEST_F(CsvFileTest, ReadsBackWhatItWrote) {
  Rows rows{{"plain", "a,b", "\"", "line\r\nend", ""}, {"", ""}, {"two words", "\"quoted\""}, {"last"}};
  CsvFile file;
  ASSERT_TRUE(file.Open(folder_.Path("csv"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  for (const auto& row : rows) EXPECT_TRUE(file.WriteRow(row));
  EXPECT_TRUE(file.WriteRow({"bare\nline"}));
  EXPECT_TRUE(file.Close());
  // The bare LF written above comes back as CR LF.
  rows.push_back({"bare\r\nline"});
  EXPECT_EQ(Read(), rows);
}

}  // namespace
}  // namespace core
