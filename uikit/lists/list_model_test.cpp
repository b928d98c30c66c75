/*
 * Drives a NameList, a model over a small file of names, through reading, refreshing, trimming and
 * searching, and compares what is loaded afterwards. Rows prints the loaded blocks and marks the
 * gaps, so a test sees which blocks a call has read and not just which row it returned. The tests
 * build their own lists and have the names in common. The last one derives a StringModel to check
 * how the rows of two key ranges are merged or intersected.
 */
#include "uikit/lists/list_model.h"

#include <gtest/gtest.h>

#include "testkit/name_list.h"

namespace uikit {
namespace {

using testkit::NameList;

// The walk takes the loaded blocks as they are, by head and next(). First and Next of the model
// would read, and so close the gaps that are to be shown.
std::string Rows(ListModel& model) {
  std::string rows;
  for (RowArray* node = model.head(); node; node = node->next()) {
    for (int i = 0; i < node->count(); i++) rows += model.RowText(*node, i) + " ";
    // The last block gets no dots once it is known that nothing follows, hence "zebras " at the
    // end.
    rows += node->Is(RowArray::kJoinedForward) ? "" : "... ";
  }
  return rows;
}

// The names of one block have their first ten characters in common.
const std::vector<std::string> kNames{"birds",  "Ants", "cats", "long-name-one b", "long-name-one a",
                                      "zebras", "dogs", "eels", "finches",         "gulls"};

TEST(ListModel, ReadsWhatIsLookedAt) {
  NameList list(kNames);
  ASSERT_TRUE(list.good());
  RowPlace place{list.First()};
  list.Last();
  EXPECT_EQ(Rows(list), "Ants ... zebras ");
  list.FindText("D");
  EXPECT_EQ(Rows(list), "Ants ... dogs ... zebras ");
  // Two rows on from Ants: this reads birds and cats. Nobody has walked from cats to dogs yet, so
  // that gap stays.
  EXPECT_EQ(list.Move(place, 2), 0);
  EXPECT_EQ(Rows(list), "Ants birds cats ... dogs ... zebras ");
  EXPECT_FALSE(list.IsFullyLoaded());

  place = {list.Last()};
  list.Move(place, -1);
  EXPECT_EQ(list.RowText(*place.node, place.offset), "long-name-one b");
  // The place is at index 8 of the sorted rows, so 8 of the 20 steps can be made and 12 are
  // returned.
  EXPECT_EQ(list.Move(place, -20), 12);  // there were eight rows above
  EXPECT_EQ(list.RowText(*place.node, place.offset), "Ants");
  // From index 0, nine steps lead to zebras at index 9: 12 - 9 = 3.
  EXPECT_EQ(list.Move(place, 12), 3);
  EXPECT_EQ(list.RowText(*place.node, place.offset), "zebras");
  EXPECT_EQ(Rows(list), "Ants birds cats dogs eels finches gulls long-name-one a long-name-one b zebras ");
  EXPECT_TRUE(list.IsFullyLoaded());
  EXPECT_EQ(list.row_count(), 10);
}

TEST(ListModel, FindsTheNextRowForATextThatIsNotThere) {
  NameList list(kNames);
  // Upper and lower case are the same here. "birdsong" sorts behind birds, so the answer is the
  // next block.
  for (const auto& [text, row] : {std::pair{"b", "birds"},
                                  {"BIRDS", "birds"},
                                  {"birdsong", "cats"},
                                  {"", "Ants"},
                                  {"zzz", "zebras"},  // the last one, when nothing follows
                                  {"h", "long-name-one a"}}) {
    for (int times = 0; times < 2; times++) {  // read, then loaded
      RowArray* node = list.FindText(text);
      ASSERT_TRUE(node) << text;
      EXPECT_EQ(list.RowText(*node, 0), row) << text;
    }
  }
}

TEST(ListModel, FollowsChangesOfTheFile) {
  NameList list(kNames);
  // An empty key without a node to start from walks through the whole list and so loads all of it.
  list.Seek(nullptr, {}, true, true);
  ASSERT_TRUE(list.IsFullyLoaded());
  list.Add("cows");
  // The numbers are positions in kNames, not in the sorted list.
  list.Delete(2);  // cats
  list.Delete(5);  // zebras
  list.Find("cows", true, true);
  list.Find("zebras", true, true);
  // cats is deleted but still listed: a refresh concerns the block that is asked for, not its
  // neighbours.
  EXPECT_EQ(Rows(list), "Ants birds cats cows dogs eels finches gulls long-name-one a long-name-one b ");
  list.Find("cats", true, true);
  EXPECT_EQ(Rows(list), "Ants birds cows dogs eels finches gulls long-name-one a long-name-one b ");
  EXPECT_TRUE(list.IsFullyLoaded());
}

TEST(ListModel, DoesNotTakeAStoppedReadForTheEnd) {
  std::vector<std::string> names{"a"};
  // These 300 share their first ten characters and so belong to one block, longer than the 255
  // rows after which the read stops.
  for (int i = 0; i < 300; i++) names.push_back("same-beginning " + std::to_string(i));
  NameList list(names);
  RowArray* first = list.First();
  list.fail = true;  // when 255 rows are read
  RowArray* second = list.Next(first);
  ASSERT_TRUE(second);
  EXPECT_EQ(second->count(), 255);
  EXPECT_FALSE(list.IsFullyLoaded());
  list.fail = false;
  // 45 rows are still unread, so the walk has to go on behind the 255th instead of taking the
  // block for complete.
  list.Next(second);
  EXPECT_TRUE(list.FindText("same-beginning 9"));
}

TEST(ListModel, TrimsAndKeepsItsCursor) {
  NameList list(kNames);
  list.Seek(nullptr, {}, true, true);
  const RowPlace place{list.FindText("dogs")};
  list.SetCursor(place);
  list.Trim(3, place);
  EXPECT_EQ(Rows(list), "dogs eels finches ... ");
  // Places are equal when their node pointers are, so the cursor's block has to survive the
  // trimming.
  EXPECT_EQ(list.cursor(), place);
  EXPECT_EQ(list.RowText(*list.First(), 0), "Ants");
  list.Trim(100, place);
  // Counted from the cursor on dogs: eels 1, finches 2, gulls 3, long-name-one a 4. The last two
  // were trimmed before and have to be read again.
  EXPECT_EQ(list.RowText(*list.RowAt(4).node, 0), "long-name-one a");
}

TEST(ListModel, MapsTheScrollBarToLoadedRows) {
  NameList list(kNames);
  list.Seek(nullptr, {}, true, true);
  const auto row = [&](int pos) {
    const RowPlace place = list.RowAtScrollPos(0, 100, pos);
    return list.RowText(*place.node, place.offset);
  };
  EXPECT_EQ(row(0), "Ants");
  EXPECT_EQ(row(1), "birds");
  // Index 8 of the ten rows, which is the second row of its block: the mapping counts rows, not
  // blocks.
  EXPECT_EQ(row(80), "long-name-one b");
  EXPECT_EQ(row(100), "zebras");
}

TEST(ListModel, KeepsItsRowsDuringASearch) {
  NameList list(kNames);
  int seen = 0;
  ListModel::Search search{.prefix = "",
                           .matches = [](const std::string& text) { return text == "zebras"; },
                           .cancelled =
                               [&](const std::string&) {
                                 // What arrives meanwhile.
                                 if (++seen == 3) list.Clear();
                                 // The fifth text is eels, so this reloads the very block that the
                                 // search enters next.
                                 if (seen == 5) list.Find("finches", true, true);
                                 return false;
                               }};
  {
    const ListModel::Hold hold(list);
    const RowPlace found = list.SearchNext(search, {});
    ASSERT_TRUE(found);
    EXPECT_EQ(list.RowText(*found.node, found.offset), "zebras");
    // The nine names before zebras; a text that matches isn't passed to `cancelled`.
    EXPECT_EQ(seen, 9);
    // The row where the search starts isn't found again, and nothing follows it.
    EXPECT_FALSE(list.SearchNext(search, found));
  }
  EXPECT_EQ(list.row_count(), 0);  // cleared now
}

// Rows of two ranges of one index: keys of a label and a number.
class Labelled : public StringModel {
 public:
  Labelled(core::IndexedFile& file, unsigned flags) : StringModel(&file, 2, 5), flags_(flags) {}

 protected:
  struct Node : StringListModel {
    using StringListModel::StringListModel;
    // The first four bytes are the number, the fifth is the label. Comparing the numbers alone
    // makes 3 under A and 3 under B the same row.
    static std::string Number(std::string_view key) { return std::string(key.substr(0, 4)); }
    int CompareKeys(std::string_view a, std::string_view b) const override {
      return RowArray::CompareKeys(Number(a), Number(b));
    }
    int CompareRecords(std::string_view a, std::string_view b) const override {
      // Swapped arguments turn the order of the rows round, while CompareKeys itself stays
      // ascending.
      return Is(kReversed) ? CompareKeys(b, a) : CompareKeys(a, b);
    }
    int KeyCount() const override { return 2; }
    void MoveToRange(std::string& key, int cursor) const override { key[4] = char('A' + cursor); }
    void SetRangeKey(std::string& key, int cursor, bool) const override { MoveToRange(key, cursor); }
    bool PrepareFirst(std::string& key, int cursor) const override {
      // Zero bytes make the lowest number, so no key of the range lies before this one.
      // PrepareLast does the same from above with 0xFF.
      key.assign(5, '\0');
      MoveToRange(key, cursor);
      return true;
    }
    bool PrepareLast(std::string& key, int cursor) const override {
      key.assign(5, '\xFF');
      MoveToRange(key, cursor);
      return true;
    }
    bool Reject(const std::string& key, int cursor, bool* stop) const override {
      return *stop = key[4] != char('A' + cursor);
    }
  };
  std::unique_ptr<RowArray> NewNode() override { return std::make_unique<Node>(*this, flags_); }
  std::optional<std::string> ReadRow(const std::string& key) override { return std::to_string(int(key[0])); }

 private:
  unsigned flags_;
};

TEST(RowArray, JoinsRangesOfOneIndex) {
  TestFolder folder;
  struct File : core::IndexedFile {
    // The same index and key length that Labelled passes to StringModel.
    void DeclareIndexes() override { DeclareIndex(2, 5); }
  } file;
  ASSERT_TRUE(file.Create(folder.Path("labels"), "Labels", 3, 0, core::IndexedFile::kExclusive, 1));
  // A and B have 3 and 7 in common. C belongs to neither range, as the two cursors stand for A and
  // B.
  for (const auto& [label, numbers] : {std::pair{'A', "\1\3\5\7\x9"}, {'B', "\2\3\4\7"}, {'C', "\1\2\3\4\5"}})
    for (const char* number = numbers; *number; number++)
      ASSERT_TRUE(file.AddKey(2, std::string{*number, 0, 0, 0, label}));
  ASSERT_TRUE(file.EndWrite());

  for (const auto& [flags, rows] : {std::pair{0u, "1 2 3 4 5 7 9 "},
                                    {unsigned{RowArray::kReversed}, "9 7 5 4 3 2 1 "},
                                    {unsigned{RowArray::kIntersection}, "3 7 "},
                                    {RowArray::kIntersection | RowArray::kReversed, "7 3 "}}) {
    // Filling from either end must give the same rows in the same order.
    for (bool forward : {true, false}) {
      Labelled list(file, flags);
      list.Seek(nullptr, {}, forward, true);
      EXPECT_EQ(Rows(list), rows) << flags << forward;
      EXPECT_TRUE(list.IsFullyLoaded());
    }
  }
}

}  // namespace
}  // namespace uikit
