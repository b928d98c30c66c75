#include "uikit/views/xfile_dialog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/file/path_names.h"
#include "platform/base/user_folders.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

namespace uikit {
namespace {

class FileNames : public testing::Test {
 protected:
  std::string Path(const std::string& name) const { return folder.Path(name); }
  TestFolder folder;
};

TEST_F(FileNames, ProposesTheNextNumber) {
  for (const char* name :
       {"addrs001.txt", "addrs007.txt", "addrs1234.txt", "addrs9x9.txt", "full99.log", "attach99.txt"})
    folder.Write(name, "x");
  for (const auto& [stem, extension, digits, proposal] : {
           std::tuple{"addrs", "txt", 3, "addrs008.txt"},
           {"addrs", "csv", 3, "addrs001.csv"},
           {"attach", "pgp", 3, "attach01.pgp"},
           {"attach", "txt", 3, "*.txt"},
           {"dict", "dic", 0, "*.dic"},
           {"new", "", 2, "new01"},
       })
    EXPECT_EQ(ProposeFileName(Path(""), stem, extension, digits), proposal) << stem;
}

TEST_F(FileNames, TheProposalFollowsTheUser) {
  CreateDirectoryPath(Path("old"));
  folder.Write("old/calls001.txt", "x");
  testkit::ScriptedDialogs user;
  user.file = {
      [&](FileDialogState& state) {
        EXPECT_EQ(state.name, "calls001.txt");
        EXPECT_EQ(state.types[0].label, "Call Record Files (*.txt)");
        state.folder = Path("old");
        return DialogEvent::kFolderChanged;
      },
      [&](FileDialogState& state) {
        EXPECT_EQ(state.name, "calls002.txt");
        state.type = 1;
        return DialogEvent::kTypeChanged;
      },
      [&](FileDialogState& state) {
        EXPECT_EQ(state.name, "calls001.htm");
        state.name = "mine.htm";
        state.folder = Path("");
        return DialogEvent::kFolderChanged;
      },
      [&](FileDialogState& state) {
        EXPECT_EQ(state.name, "mine.htm");
        state.type = 0;
        return DialogEvent::kTypeChanged;
      },
      [&](FileDialogState& state) {
        EXPECT_EQ(state.name, "mine.htm");
        state.path = Path("mine.htm");
        return DialogEvent::kAccepted;
      },
  };
  XFileDialog dialog(0, "Save", {.types = {kCallRecordFiles, kHtmlFiles}, .save = true});
  EXPECT_EQ(dialog.Run({.name = DefaultFileStem(FileStem::kCalls), .folder = Path(""), .digits = 3}),
            FileChoice::kChosen);
  EXPECT_EQ(dialog.GetFolder(), Path(""));
}

TEST_F(FileNames, AsksBeforeItOverwrites) {
  folder.Write("old.txt", "x");
  const auto choose = [&](const char* name) {
    return [=, this](FileDialogState& state) {
      state.path = Path(name);
      return DialogEvent::kAccepted;
    };
  };
  testkit::ScriptedDialogs user;
  user.file = {choose("old.txt"), choose("old.txt")};
  testkit::WhenIdle([] { inject::PressKey('C', inject::kAlt); });  // choose another
  testkit::WhenIdle([] { inject::PressKey('A', inject::kAlt); });  // append
  XFileDialog dialog(0, "Save", {.types = {kTextFiles}, .save = true});
  EXPECT_EQ(dialog.Run({.name = "old.txt", .folder = Path(""), .ask = true}), FileChoice::kAppend);

  user.file = {choose("new.txt")};
  EXPECT_EQ(dialog.Run({.name = "old.txt", .folder = Path(""), .ask = true}), FileChoice::kChosen);
}

TEST_F(FileNames, AFolderThatIsGoneGivesWayToTheHomeFolder) {
  testkit::ScriptedDialogs user;
  std::string shown;
  user.file = {[&](FileDialogState& state) {
    shown = state.folder;
    return DialogEvent::kCancelled;
  }};
  XFileDialog(0, "Save", {.save = true}).Run({.folder = Path("gone")});
  EXPECT_THAT(shown, testing::AnyOf(GetHomeFolder(), GetHomeFolder() + "/"));
}

TEST_F(FileNames, AnUnusableNameIsReported) {
  XFileDialog dialog(0, "Save", {.save = true});
  EXPECT_EQ(dialog.Run({.name = "a\nb.txt"}), FileChoice::kCancelled);
  EXPECT_EQ(dialog.GetErrorKind(), XFileDialog::Error::kInvalidName);
}

}  // namespace
}  // namespace uikit
