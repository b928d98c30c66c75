/*
 * Tests the spelling check through a real editor window, with typed keys, menu commands and clicks
 * in the dialog. Each test types a text, lets the check run, and compares the text, its marks, the
 * dialog or the alerts with what a user should find. WithMarks writes an error in square brackets
 * and an ignored word in round ones. Keys for the dialog carry made-up time stamps, so its reading
 * time is tested without waiting.
 */
#include "mailapp/editor/spelling/windows/view_spelling.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "mailapp/commands.h"
#include "mailapp/editor/spelling/spelling_document.h"
#include "mailapp/editor/spelling/testing/user_spelling.h"
#include "mailapp/editor/spelling/windows/custom_dictionary_dialog.h"
#include "mailapp/editor/spelling/windows/dictionaries_page.h"
#include "mailapp/editor/spelling/windows/language_dialog.h"
#include "mailapp/editor/view/testing/editor_window.h"
#include "platform/base/clock.h"
#include "platform/frame/standard_commands.h"
#include "platform/menus/menu.h"
#include "platform/window/display_driver.h"
#include "testkit/scripted_dialogs.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using Lines = std::vector<std::string>;
using testkit::WaitUntilIdle;
using testkit::WhenIdle;

// Plays the part of the message being written: it hands the test's options to the checker, keeps
// the subject as a string, and records the label and how often a finished check reported back.
struct Letter : EditorDocument, SpellingDocument {
  Letter(DocumentText& text, SpellOptions first_options) : EditorDocument(text), options(std::move(first_options)) {}
  void LoadSpellOptions(SpellChecker& checker) override { checker.options() = options; }
  bool HasSubjectLine() const override { return true; }
  std::string GetSubjectText() const override { return subject; }
  void SelectSubjectRange(TextRange range) override { selected = range; }
  void ReplaceSubjectSelection(std::string_view with) override {
    // This replaces the range selected last and doesn't adjust it afterwards, so each replacement
    // needs a selection of its own first.
    subject.replace(selected.begin, selected.size(), with);
  }
  void SetHeaderLabel(std::string_view language) override { label = language; }
  void OnSendCheckFinished() override { ++posts; }

  SpellOptions options;
  std::string subject, label;
  TextRange selected;
  int posts = 0;
};

class SpellingInView : public testing::Test, public UserSpelling {
 protected:
  // The factory and the setting for writer's text must be in place before the window creates its
  // view.
  SpellingInView() {
    InstallEditorSpelling();
    text.settings().writer_text = true;
    window.emplace(letter = new Letter(text, Options()));
  }

  TextSpellChecker& checker() { return ViewSpelling::Of(window->view())->checker(); }
  // This needs an open dialog. ShownError asks for one first, and gives "none" when there isn't
  // any.
  static HWND Control(unsigned id) { return SpellDialog::Current()->GetDlgItem(id); }
  static std::string ShownError() {
    return SpellDialog::Current() ? GetWindowText(Control(SpellDialog::kError)) : "none";
  }
  static void Press(unsigned button) {
    // The click is posted and then waited for, as it may destroy the very dialog that holds the
    // button.
    PostMessage(Control(button), BM_CLICK);
    WaitUntilIdle();
  }
  // Opens the menu of the word at the offset, and chooses the command.
  void Choose(TextOffset offset, unsigned command) {
    window->view().SelectRange({offset, offset});
    const HMENU menu = CreatePopupMenu();
    // Filling the menu is what sets the error that the command will act on. The menu itself is
    // never shown and can go at once.
    window->view().spelling()->AppendContextMenu(menu);
    DestroyMenu(menu);
    window->Run(command);
  }
  Lines Alerts() {
    Lines lines;
    // The exchange empties the record, so each call gives only the alerts since the one before.
    for (const core::Alert& alert : std::exchange(prompts.shown, {})) lines.push_back(alert.lines.at(0));
    return lines;
  }

  core::ScriptedPrompts prompts;
  DocumentText text;
  Letter* letter = nullptr;
  // Declared last and so destroyed first, while the text that its view works on still exists.
  std::optional<EditorWindow> window;
};

TEST_F(SpellingInView, MarksWhatIsTypedAndMendsItFromTheMenu) {
  window->Type("I recieve the the post in london");
  // "london" lacks its capital, but the caret still stands behind it, so it isn't marked until the
  // caret goes away.
  EXPECT_EQ(WithMarks(text), "I [recieve] the [the] post in london");
  window->Press(VK_HOME);
  // Offset 4 lies in "recieve", which runs from 2 to 9. The correction has the same length, so 15
  // then falls into the second "the", from 14 to 17.
  Choose(4, command::kFirstSuggestion);
  Choose(15, command::kDeleteRepeatedWord);
  EXPECT_EQ(WithMarks(text), "I receive the post in [london]");
  window->Run(ID_EDIT_UNDO);
  window->Press(VK_END);
  EXPECT_EQ(WithMarks(text), "I receive the [the] post in [london]");
}

TEST_F(SpellingInView, SwitchesCapsLockOff) {
  window->Type("hELLO");
  // The lock is set just before the space, the character that ends the word and makes the view
  // look at the key.
  input::Locks(true, false);
  window->Type(" ");
  EXPECT_EQ(text.ExportText(), "Hello ");
  EXPECT_FALSE(GetKeyState(VK_CAPITAL) & 1);
}

TEST_F(SpellingInView, TheDialogGoesThroughTheTextAndBackToTheCaret) {
  window->Type("A recieve, zorp, blorp, recieve and blorp");
  window->Run(command::kCheckSpelling);
  EXPECT_EQ(GetWindowText(Control(SpellDialog::kChangeTo)), "receive");
  // This mends both places at once, so the walk doesn't stop at the second "recieve".
  Press(SpellDialog::kChangeAll);
  EXPECT_EQ(ShownError(), "zorp");
  Press(SpellDialog::kIgnore);
  Press(SpellDialog::kAdd);
  EXPECT_EQ(ShownError(), "none");
  // The ignored word keeps a mark of its own, while the added one loses its mark in both places.
  EXPECT_EQ(WithMarks(text), "A receive, (zorp), blorp, receive and blorp");
  EXPECT_EQ(window->view().GetCaretOffset(), text.size());
  window->Run(command::kCheckSpelling);
  // The first walk found errors and the second none, as it passes over the ignored "zorp". Each
  // outcome has its own message.
  EXPECT_EQ(Alerts(), (Lines{"Finished checking spelling", "No spelling errors were found"}));
}

TEST_F(SpellingInView, EnterChangesNoWordThatNobodyHasSeenOrThatNothingResembles) {
  window->Type("Send qqqzzzxx and recieve");
  window->Run(command::kCheckSpelling);
  // The clock is read after the dialog has opened, and each key is stamped relative to that
  // moment.
  const auto press_enter = [opened = GetTickCount()](DWORD later) {
    SpellDialog::Current()->PreTranslateMessage(
        {.hwnd = GetFocus(), .message = WM_KEYDOWN, .wParam = VK_RETURN, .time = opened + later});
    WaitUntilIdle();
    return ShownError();
  };
  // Enter at the moment of opening does nothing. After the reading time it leaves the first word
  // as it is, having no suggestion for it, and changes the second to "receive", which ends the
  // walk.
  EXPECT_EQ(press_enter(0), "qqqzzzxx");
  EXPECT_EQ(press_enter(uikit::GetAlertReadingTime()), "recieve");
  EXPECT_EQ(press_enter(uikit::GetAlertReadingTime()), "none");
  EXPECT_EQ(text.ExportText(), "Send qqqzzzxx and receive");

  // Whoever wants to post waits for the question whether to post, and presses Enter without a look.
  window->Type(" Recieve");
  EXPECT_FALSE(window->view().CheckSpellingBeforeSend());
  // When the check comes from sending, even three times the reading time doesn't make Enter count.
  EXPECT_EQ(press_enter(3 * uikit::GetAlertReadingTime()), "Recieve");
  EXPECT_EQ(text.ExportText(), "Send qqqzzzxx and receive Recieve");
}

// Else what is typed would join the proposal.
TEST_F(SpellingInView, EachProposalIsSelected) {
  window->Type("Send zorp and blorp");
  window->Run(command::kCheckSpelling);
  for (const char* error : {"zorp", "blorp"}) {
    EXPECT_EQ(ShownError(), error);
    // The focus is in the edit field inside the combo box, hence the parent.
    EXPECT_EQ(GetParent(GetFocus()), Control(SpellDialog::kChangeTo));
    const LRESULT selected = SendMessage(GetFocus(), EM_GETSEL);
    // EM_GETSEL packs the start into the low word and the end into the high word, so 0 and the
    // length mean that all is selected.
    EXPECT_EQ(LOWORD(selected), 0) << error;
    EXPECT_EQ(HIWORD(selected), GetWindowText(GetFocus()).size()) << error;
    // The command goes straight to the dialog, since a click would move the focus to the button,
    // and the focus is what this test watches.
    SpellDialog::Current()->SendMessage(WM_COMMAND, SpellDialog::kChange);
  }
}

// Whoever posts a message writes the next one at once.
TEST_F(SpellingInView, WhatIsTypedForTheNextMessageChangesNothing) {
  window->Type("Mr Zorp");
  window->Run(command::kCheckSpelling);
  const DWORD opened = GetTickCount(), later = 2 * uikit::GetAlertReadingTime();
  const auto type = [&](UINT message, WPARAM code, DWORD time) {
    SpellDialog::Current()->PreTranslateMessage(
        {.hwnd = GetFocus(), .message = message, .wParam = code, .time = opened + time});
    WaitUntilIdle();
  };
  const std::string proposed = GetWindowText(Control(SpellDialog::kChangeTo));
  type(WM_CHAR, 'b', 1);
  type(WM_KEYDOWN, VK_TAB, 2);
  // With a reading time of R, the keys come R apart until nearly 6R, and Enter follows at 6R. The
  // dialog has long been open by then, but the typing never paused, so Enter must still not count.
  for (DWORD time = 3; time < 3 * later; time += later / 2) type(WM_CHAR, 'a', time);
  type(WM_KEYDOWN, VK_RETURN, 3 * later);
  EXPECT_EQ(ShownError(), "Zorp");
  EXPECT_EQ(GetWindowText(Control(SpellDialog::kChangeTo)), proposed);
  EXPECT_EQ(text.ExportText(), "Mr Zorp");
}

TEST_F(SpellingInView, AnEditUnderTheDialogLeavesOnlyResume) {
  window->Type("A zorp blorp");
  window->Run(command::kCheckSpelling);
  // The character goes to the text and not to the dialog, so the range of the error shown can no
  // longer be relied on.
  window->view().SendMessage(WM_CHAR, 'x', 1);
  EXPECT_FALSE(IsWindowEnabled(Control(SpellDialog::kChange)));
  Press(SpellDialog::kResume);
  EXPECT_EQ(ShownError(), "blorp");
  // Destroying the view destroys its ViewSpelling, which takes the open dialog with it.
  window.reset();
  EXPECT_EQ(ShownError(), "none");
}

TEST_F(SpellingInView, SendingWaitsForTheSubjectAndTheText) {
  window->Type("The othre mothre.");
  checker().options().subject_check = true;
  letter->subject = "An othre, mothre, othre";
  EXPECT_FALSE(window->view().CheckSpellingBeforeSend());
  EXPECT_EQ(Alerts(), Lines{"Spelling error found in the subject line"});
  SetWindowText(Control(SpellDialog::kChangeTo), "other");
  // This mends both places in the subject and is remembered for the text, where "othre" is never
  // shown.
  Press(SpellDialog::kChangeAll);
  EXPECT_EQ(letter->subject, "An other, mothre, other");
  // Leaves "mothre" in the subject as it is. The walk then goes on to the text and stops at
  // "mothre" there.
  Press(SpellDialog::kIgnore);
  Alerts();
  // With the box ticked the full stop belongs to the error, so "mothre." becomes "mother!" and not
  // "mother!.".
  Press(SpellDialog::kFullStop);
  SetWindowText(Control(SpellDialog::kChangeTo), "mother!");
  // The sending is taken up only after the last error has been dealt with.
  EXPECT_EQ(letter->posts, 0);
  Press(SpellDialog::kChange);
  EXPECT_EQ(text.ExportText(), "The other mother!");
  EXPECT_EQ(letter->posts, 1);
  // Nothing has changed since the check finished, so the message may go at once, without another
  // walk or alert.
  EXPECT_TRUE(window->view().CheckSpellingBeforeSend());
  EXPECT_EQ(Alerts(), Lines{});
}

TEST_F(SpellingInView, WhoGoesOnFromTheSubjectToTheTextIsNotInterrupted) {
  checker().options().subject_check = true;
  letter->subject = "An othre";
  // Taking the focus away and giving it back posts the recheck message. That may renew marks but
  // must not open the dialog, even with an unchecked error in the subject.
  SetFocus(0);
  window->view().SetFocus();
  WaitUntilIdle();
  window->Type("Hello");
  EXPECT_EQ(ShownError(), "none");
  EXPECT_EQ(text.ExportText(), "Hello");
}

TEST_F(SpellingInView, ALanguageIsGivenToTheSelectionOrToWhatIsTypedNext) {
  const auto choose_american = [&] {
    // The command opens a modal dialog and returns only when it closes, so the user's choice has
    // to be queued beforehand.
    WhenIdle([] {
      const HWND list = GetDlgItem(GetActiveWindow(), LanguageDialog::kLanguages);
      SendMessage(list, LB_SETCURSEL,
                  SendMessage(list, LB_FINDSTRINGEXACT, WPARAM(-1), LPARAM("English (United States)")));
      inject::PressKey(VK_RETURN);
    });
    window->Run(command::kLanguage);
  };
  window->Type("A color, color, ");
  // From 2 to 7 is the first "color", so only that one becomes American.
  window->view().SelectRange({2, 7});
  choose_american();
  EXPECT_EQ(letter->label, "Language: English (United States)");
  window->Press(VK_END);
  EXPECT_EQ(letter->label, "Language: English (British)");
  // Nothing is selected now, so the choice waits for the next typing. The "color" in the middle
  // stays British and is the only one marked.
  choose_american();
  window->Type("color ");
  EXPECT_EQ(WithMarks(text), "A color, [color], color ");
}

TEST_F(SpellingInView, ANewDictionaryTakesEffectWithTheOptions) {
  window->Type("A zorp ");
  testkit::ScriptedDialogs user;
  for (const char* name : {"new.dic", "moved.dic"}) {
    user.file.push_back([this, name](FileDialogState& state) {
      state.path = folder.Path(name);
      return DialogEvent::kAccepted;
    });
  }
  const auto click = [](unsigned id) { PostMessage(GetDlgItem(GetActiveWindow(), id), BM_CLICK); };
  // All steps are queued before the command runs, because each dialog blocks until it is closed.
  // Their order must match the order in which the dialogs open.
  WhenIdle([] {
    auto* const sheet = CWnd::FromHandle<CPropertySheet>(GetActiveWindow());
    // SpellingOptions adds the dictionaries page second, so its index is 1.
    sheet->SetActivePage(1);
    PostMessage(sheet->GetActivePage()->GetDlgItem(DictionariesPage::kNew), BM_CLICK);
  });
  WhenIdle([] { inject::TypeText("zorp"); });
  WhenIdle([=] { click(CustomDictionaryDialog::kAdd); });
  WhenIdle([] { inject::TypeText("blat"); });  // OK takes a word that wasn't added yet.
  // The first OK closes the dictionary, the second the sheet.
  for (const unsigned id : std::initializer_list<unsigned>{CustomDictionaryDialog::kMove, IDOK, IDOK})
    WhenIdle([=] { click(id); });
  window->Run(command::kSpellingOptions);
  // The words come out in alphabetical order, although "zorp" was added first.
  EXPECT_EQ(folder.Read("moved.dic"), "#LID 2057\r\nblat\r\nzorp\r\n");
  EXPECT_EQ(WithMarks(text), "A zorp ");
}

}  // namespace
}  // namespace mailapp
