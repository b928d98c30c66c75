/*
 * Drives the replace dialog with clicks and typing and compares what its owner is told. The
 * owner's window procedure copies each request into wishes. Text and options change between the
 * buttons, so the order of the presses decides what each entry holds.
 */
#include "platform/dialogs/find_replace.h"

#include <gtest/gtest.h>

#include "platform/controls/controls.h"
#include "testkit/windows.h"

namespace {

// Holds a copy of one request, because the dialog reuses the same FINDREPLACE for each report.
struct Wish {
  DWORD flags;
  std::string find, replace;
  bool operator==(const Wish&) const = default;
};

}  // namespace

TEST(FindReplace, TellsItsOwnerWhatIsWanted) {
  RegisterStandardControls();
  std::vector<Wish> wishes;
  RegisterClass({.name = "TextWindow", .procedure = [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
                   if (message != RegisterWindowMessage("commdlg_FindReplace"))
                     return DefWindowProc(window, message, wparam, lparam);
                   const auto& request = *reinterpret_cast<FINDREPLACE*>(lparam);
                   wishes.push_back({request.Flags, request.lpstrFindWhat, request.lpstrReplaceWith});
                   return LRESULT(0);
                 }});
  HWND owner =
      CreateWindowEx({.class_name = "TextWindow", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .cx = 300, .cy = 200});
  FINDREPLACE request{.hwndOwner = owner, .Flags = FR_DOWN | FR_WHOLEWORD};
  HWND dialog = ReplaceText(&request);
  ASSERT_TRUE(dialog);
  testkit::WaitUntilIdle();

  auto enabled = [&](unsigned id) { return IsWindowEnabled(GetDlgItem(dialog, id)); };
  auto press = [&](unsigned id) {
    testkit::Click(GetDlgItem(dialog, id), {5, 5});
    // The click has to be handled before the next step relies on its effect.
    testkit::WaitUntilIdle();
  };
  EXPECT_FALSE(enabled(IDOK) || enabled(FIND_REPLACE) || enabled(FIND_REPLACE_ALL));
  SetFocus(GetDlgItem(dialog, FIND_TEXT));
  inject::TypeText("old");
  testkit::WaitUntilIdle();
  EXPECT_TRUE(enabled(IDOK) && enabled(FIND_REPLACE) && enabled(FIND_REPLACE_ALL));
  // The picture is for people to look at; it is saved only when the variable names a folder, and
  // no check depends on it.
  if (const char* folder = std::getenv("KEEP_PICTURES"))
    inject::SavePicture(std::string(folder) + "/replace.png", dialog);

  press(IDOK);
  SetDlgItemText(dialog, REPLACE_TEXT, "new");
  // The two options send nothing by themselves. They show up in the flags of the next button.
  press(FIND_MATCH_CASE);
  press(FIND_UP);
  press(FIND_REPLACE_ALL);
  press(IDCANCEL);
  EXPECT_FALSE(IsWindow(dialog));
  // The replacement is still empty at the first press. Choosing Up then takes FR_DOWN away, so
  // Replace All reports 0x20 | 0x2 | 0x4 = 0x26, and Cancel ends with 0x40 | 0x2 | 0x4 = 0x46.
  EXPECT_EQ(wishes, (std::vector<Wish>{{FR_FINDNEXT | FR_DOWN | FR_WHOLEWORD, "old", ""},
                                       {FR_REPLACEALL | FR_WHOLEWORD | FR_MATCHCASE, "old", "new"},
                                       {FR_DIALOGTERM | FR_WHOLEWORD | FR_MATCHCASE, "old", "new"}}));
  DestroyWindow(owner);
}
