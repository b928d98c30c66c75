#include "platform/dialogs/common_dialogs.h"

#include <gtest/gtest.h>

#include "testkit/scripted_dialogs.h"

namespace {

// Proposes a name that depends on the folder and the type.
class SaveDialog : public CFileDialog {
 protected:
  void OnFolderChange() override { name = folder + "-" + default_extension; }
  void OnTypeChange() override {
    default_extension = types[type].pattern;
    OnFolderChange();
  }
};

}  // namespace

TEST(CommonDialogs, ShowAtOnceWhatTheProgramMakesOfAnEvent) {
  testkit::ScriptedDialogs user;
  SaveDialog dialog;
  dialog.title = "Save";
  dialog.types = {{"Text", "txt"}, {"Pages", "htm"}};
  dialog.name = "first";
  user.file = {[](FileDialogState& state) {
                 EXPECT_EQ(state.name, "first");
                 state.type = 1;
                 return DialogEvent::kTypeChanged;
               },
               [](FileDialogState& state) {
                 state.folder = "there";
                 return DialogEvent::kFolderChanged;
               },
               [](FileDialogState& state) {
                 state.path = state.name;
                 return DialogEvent::kAccepted;
               }};
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.path, "there-htm");
  EXPECT_EQ(user.title, "Save");

  // A cancelled dialog changes nothing.
  user.file = {[](FileDialogState& state) {
    state.path = state.folder = "elsewhere";
    return DialogEvent::kCancelled;
  }};
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_EQ(dialog.folder, "there");
}
