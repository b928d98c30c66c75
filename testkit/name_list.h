// A long list of newsgroup names, read through the index of a real file, for tests, benchmarks and the gallery.
#pragma once

#include <string>
#include <vector>

#include "core/base/little_endian.h"
#include "core/records/indexed_file.h"
#include "testkit/test_folder.h"
#include "uikit/lists/string_model.h"

namespace testkit {

// Keeps group names in memory and their sort keys in an index on disk, so that the list under test
// loads its rows through real index blocks. A key holds a name's position in names, followed by
// the name's column text. The base class walks the keys and hands each to ReadRow, which turns the
// position back into the full name. Positions must therefore stay as they are while the index
// holds them.
class NameList : public uikit::TextListModel {
 public:
  explicit NameList(const std::vector<std::string>& names) : TextListModel(&file_, 2, 14, 4, 10) {
    // Adding goes on even if this fails, but good_ then stays false, since each later result is
    // combined with it.
    good_ = file_.Create(folder_.Path("names"), "Names", 3, 0, core::IndexedFile::kExclusive, 1);
    for (const std::string& name : names) Add(name);
    good_ = file_.EndWrite() && good_;
  }
  bool good() const { return good_; }

  // The number takes the first four bytes, low byte first: 258 becomes 02 01 00 00. With the 10
  // for the column this makes the 14 that the index declares.
  std::string KeyOf(std::uint32_t number) const {
    std::string key(4, '\0');
    core::StoreLittle(key.data(), number);
    return key + KeyColumn(names[number]);
  }
  void Add(const std::string& name) {
    names.push_back(name);
    // The call stands before good_, so the key is added even after an earlier failure. Delete does
    // the same.
    good_ = file_.AddKey(2, KeyOf(std::uint32_t(names.size() - 1))) && good_;
  }
  // Only the key goes. The entry in names stays, or all later numbers would point to the wrong
  // name.
  void Delete(std::uint32_t number) { good_ = file_.DeleteKey(2, KeyOf(number)) && good_; }

  std::vector<std::string> names;
  // Counts the nodes asked for, so a test can tell how much of the index was loaded.
  int blocks_read = 0;
  bool fail = false;

 protected:
  std::unique_ptr<uikit::RowArray> NewNode() override {
    blocks_read++;
    return TextListModel::NewNode();
  }
  // With fail set, a test can break off the loading at any point.
  bool ContinueLoading() override { return !fail; }
  std::optional<std::string> ReadRow(const std::string& key) override {
    return names[core::LoadLittle<std::uint32_t>(key.data())];
  }

 private:
  struct File : core::IndexedFile {
    void DeclareIndexes() override { DeclareIndex(2, 14); }
  };

  // Declared before file_, so it is destroyed after it: the file is closed before its folder is
  // removed.
  TestFolder folder_;
  File file_;
  bool good_ = false;
};

// Returns group names, a hundred to each hierarchy.
inline std::vector<std::string> ManyNames(int count) {
  constexpr const char* kTopics[] = {"birds", "moors", "paths", "quarry", "rivers", "walks", "x-ray", "bees"};
  std::vector<std::string> names;
  for (int i = 0; i < count; i++) {
    const int block = i / 100;
    // For i = 2705 the block is 27, which gives "bbh" and the name "alt.bbh.uk.moors.1005". The
    // first two letters tell 676 blocks apart, so names repeat from the 67,600th on.
    const std::string region{char('a' + block % 26), char('a' + block / 26 % 26), char('a' + block * 7 % 26)};
    names.push_back("alt." + region + ".uk." + kTopics[i % 8] + "." + std::to_string(1000 + i % 100));
  }
  return names;
}

}  // namespace testkit
