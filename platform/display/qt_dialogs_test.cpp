// The desktop's dialogs as a user works with them.
#include "platform/display/qt_dialogs.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QFontDatabase>
#include <QFontDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTimer>
#include <filesystem>

#include "platform/display/display.h"
#include "platform/display/qt_display.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

namespace {

// Acts as soon as a dialog of that kind shows, one action after the other; false: it wasn't ready yet.
template <class Window>
void Act(std::vector<std::function<bool(Window&)>> actions) {
  // Ends the chain once its last action is done; left.front() below needs at least one.
  if (actions.empty()) return;
  OnDisplay([actions] {
    // Nothing here waits, so a test calls Act before DoModal blocks its thread. The timer fires
    // once, and each round sets a new one until no action is left.
    QTimer::singleShot(10, [actions] {
      auto left = actions;
      for (QWidget* widget : QApplication::topLevelWidgets())
        if (auto* window = dynamic_cast<Window*>(widget); window && window->isVisible() && left.front()(*window)) {
          // An action goes only when it returned true. One that returned false is tried on the
          // next matching window and again some 10 ms later, so what it did or checked before may
          // be repeated. The break allows one action a round, which lets the display handle events
          // before the next.
          left.erase(left.begin());
          break;
        }
      Act(left);
    });
  });
}

// The name is the one that Qt's own file dialog gives its field, so these helpers depend on that
// dialog being used rather than a native one.
void Type(QWidget& dialog, const char* name) { dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name); }
QString Typed(QWidget& dialog) { return dialog.findChild<QLineEdit*>("fileNameEdit")->text(); }
// Goes by the button's role, because its caption changes with the dialog. A button that is hidden
// or disabled isn't pressed; the false result lets Act try again.
bool Press(QWidget& dialog, QDialogButtonBox::ButtonRole role) {
  for (auto* box : dialog.findChildren<QDialogButtonBox*>())
    for (auto* button : box->buttons())
      if (box->buttonRole(button) == role && button->isEnabled() && button->isVisible()) return button->click(), true;
  return false;
}
bool Accept(QWidget& dialog) { return Press(dialog, QDialogButtonBox::AcceptRole); }

void Keep(QWidget& dialog, const char* name) {
  // Pictures are kept only if the variable is set, and its folder must exist, as save() makes
  // none. The name "file" becomes file.png.
  if (const char* folder = std::getenv("KEEP_PICTURES")) dialog.grab().save(QString("%1/%2.png").arg(folder, name));
}

// Proposes a name of its own for every folder.
class Proposing : public CFileDialog {
 protected:
  // For a folder that ends in /sub the name is "in sub.txt". Without a slash, npos + 1 wraps to 0
  // and the whole folder name is used.
  void OnFolderChange() override { name = "in " + folder.substr(folder.rfind('/') + 1) + ".txt"; }
};

}  // namespace

TEST(FileDialog, FollowsTheProgramFromFolderToFolder) {
  TestFolder files;
  std::filesystem::create_directory(files.Path("sub"));
  Proposing dialog;
  dialog.title = "Save the text";
  dialog.save = true;
  dialog.folder = files.path();
  dialog.name = "first.txt";
  dialog.types = {{"Text files (*.txt)", "*.txt"}, {"All files", "*"}};
  Act<QFileDialog>({[](QFileDialog& shown) {
                      // The program's own name must still stand here; the proposal is for folders
                      // entered later.
                      EXPECT_EQ(Typed(shown), "first.txt");
                      Keep(shown, "file");
                      Type(shown, "sub");
                      // Accepting the name of a folder has to enter it and leave the dialog open.
                      // The second action waits until the proposal for that folder has arrived
                      // before it accepts.
                      return Accept(shown);
                    },
                    [](QFileDialog& shown) { return Typed(shown) == "in sub.txt" && Accept(shown); }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.path, files.Path("sub/in sub.txt"));
}

TEST(FileDialog, AsksBeforeAFileIsReplaced) {
  TestFolder files;
  files.Write("old.txt", "old");
  CFileDialog dialog;
  dialog.save = true;
  dialog.flags = OFN_OVERWRITEPROMPT;
  dialog.folder = files.path();
  // Given without its extension, so the question comes up only if "txt" is added before the dialog
  // looks for the file.
  dialog.name = "old";
  dialog.default_extension = "txt";
  // Three chains run side by side. The one that accepts may be held up while the question is open,
  // so the answers need a chain of their own.
  Act<QFileDialog>({[](QFileDialog& shown) { return Accept(shown); }});
  Act<QMessageBox>({[](QMessageBox& question) {
                      question.button(QMessageBox::No)->click();
                      return true;
                    },
                    [](QMessageBox& question) {
                      question.button(QMessageBox::Yes)->click();
                      return true;
                    }});
  // The second attempt must wait until the first question is gone. The file dialog isn't modal to
  // Qt itself, so only a question makes activeModalWidget() non-null.
  Act<QFileDialog>({[](QFileDialog& shown) { return !QApplication::activeModalWidget() && Accept(shown); }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.path, files.Path("old.txt"));
}

TEST(FileDialog, OpensOnlyWhatExists) {
  TestFolder files;
  files.Write("there.exe", "x");
  CFileDialog dialog;
  dialog.flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY;
  dialog.folder = files.path();
  dialog.name = "*.exe";
  dialog.default_extension = "exe";
  Act<QFileDialog>({[](QFileDialog& shown) { return Accept(shown); },  // a pattern chooses nothing
                    [](QFileDialog& shown) {
                      Type(shown, "missing");
                      return Accept(shown);
                    }});
  // Answers the warning about the missing file, after which the dialog must still be open.
  Act<QMessageBox>({[](QMessageBox& warning) {
    warning.button(QMessageBox::Ok)->click();
    return true;
  }});
  Act<QFileDialog>({[](QFileDialog& shown) {
    // The name is "*.exe" at first, so this check keeps the chain from acting before "missing" has
    // been typed, and the other one until the warning is closed.
    if (QApplication::activeModalWidget() || Typed(shown) != "missing") return false;
    emit shown.filterSelected("All Files (*)");  // The dialog offers this type by itself when the program names none.
    // Only there.exe exists, so the default extension has to be added even under a type that names
    // none.
    Type(shown, "there");
    return Accept(shown);
  }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.path, files.Path("there.exe"));

  // No action is waiting this time: the name must be refused without a dialog, or DoModal would
  // wait for an answer that nobody gives.
  dialog.name = "a\nb";
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_EQ(dialog.error, FNERR_INVALIDFILENAME);
}

TEST(FileDialog, RenamesNothing) {
  TestFolder files;
  files.Write("letters.txt", "years of mail");
  CFileDialog dialog;
  dialog.folder = files.path();
  Act<QFileDialog>({[](QFileDialog& shown) {
    shown.setViewMode(QFileDialog::List);
    auto* const list = shown.findChild<QListView*>("listView");
    // Qt reads the folder in the background. Until the file has its row, the index gives no such
    // name and the action is tried again.
    const QModelIndex file = list->model()->index(0, 0, list->rootIndex());
    if (file.data() != "letters.txt") return false;
    list->setCurrentIndex(file);
    QKeyEvent rename(QEvent::KeyPress, Qt::Key_F2, Qt::NoModifier);
    QCoreApplication::sendEvent(list, &rename);
    // An item that is being renamed has its editor as a child of the viewport. F2 is the key that
    // normally opens one.
    EXPECT_FALSE(list->viewport()->findChild<QLineEdit*>());
    return Press(shown, QDialogButtonBox::RejectRole);
  }});
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
}

TEST(FileDialog, ChoosesAFolder) {
  TestFolder files;
  std::filesystem::create_directory(files.Path("sub"));
  CFileDialog dialog;
  dialog.choose_folder = true;
  dialog.folder = files.path();
  // Here the name of a folder ends the dialog, whereas a dialog for files would go into it.
  Act<QFileDialog>({[](QFileDialog& shown) {
    Type(shown, "sub");
    return Accept(shown);
  }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.path, files.Path("sub"));
}

TEST(FileDialog, AClickOnItsOwnerActivatesNoOtherWindow) {
  RegisterClass({.name = "Owner", .procedure = DefWindowProc});
  const HWND owner =
      CreateWindowEx({.class_name = "Owner", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .cx = 200, .cy = 100});
  // Belongs to the same owner as the dialog, which makes it a window that could be activated by
  // mistake. The trace below watches it alone.
  const HWND beside = CreateWindowEx({.class_name = "Owner",
                                      .style = WS_POPUP | WS_CAPTION | WS_VISIBLE,
                                      .x = 300,
                                      .cx = 200,
                                      .cy = 100,
                                      .parent = owner});
  testkit::MessageTrace trace({{beside, "beside"}}, {WM_ACTIVATE});
  CFileDialog dialog;
  dialog.owner = owner;
  // The display passes no change on before the dialog has had time to get the keyboard.
  constexpr int kSettled = 500, kNoticed = 100;
  QElapsedTimer since;
  Act<QFileDialog>({[&](QFileDialog&) {
                      // The timer is invalid until it is started, so the time to settle counts
                      // from the first round that finds the dialog showing.
                      if (!since.isValid()) since.start();
                      if (since.elapsed() < kSettled) return false;
                      // Drops the messages that came with the opening, so that the next Take()
                      // shows only what the activation below causes.
                      trace.Take();
                      QtDisplay::Get()->Find(owner)->requestActivate();
                      // Started anew, because the next action measures its 100 ms from the
                      // activation.
                      return since.start(), true;
                    },
                    [&](QFileDialog& shown) {
                      if (since.elapsed() < kNoticed) return false;
                      EXPECT_EQ(trace.Take(), "");
                      return shown.reject(), true;
                    }});
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  DestroyWindow(owner);
}

TEST(CommonDialogs, EndOnRequestAndGiveTheirOwnerBack) {
  CColorDialog dialog;
  bool was_disabled = false;
  // The procedure refers to the test's locals, so the window has to be destroyed before they go.
  RegisterClass({.name = "EndingOwner", .procedure = [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
                   if (message != WM_APP) return DefWindowProc(window, message, wparam, lparam);
                   was_disabled = !IsWindowEnabled(window);
                   dialog.EndDialog(IDCANCEL);
                   return LRESULT(0);
                 }});
  HWND owner =
      CreateWindowEx({.class_name = "EndingOwner", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .cx = 200, .cy = 100});
  dialog.owner = owner;
  // The message lies in the queue until DoModal runs its loop. EndDialog is thus called while the
  // dialog is up, when the owner must already be disabled.
  PostMessage(owner, WM_APP);
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_TRUE(was_disabled);
  EXPECT_TRUE(IsWindowEnabled(owner));
  DestroyWindow(owner);
}

TEST(ColorDialog, SetsTheColoursOfSeveralThings) {
  CColorDialog dialog;
  dialog.title = "Colour selection : Lists";
  dialog.entries = {{"Text", RGB(0, 0, 0)}, {"Background", RGB(255, 255, 255)}, {"Unread", RGB(0, 0, 255)}};
  // Starts at "Background", which is why the first colour seen is white.
  dialog.entry = 1;
  auto set = [](QDialog& shown, QColor color) { shown.findChild<QColorDialog*>()->setCurrentColor(color); };
  Act<QDialog>({[=](QDialog& shown) {
    Keep(shown, "colour");
    EXPECT_EQ(shown.findChild<QColorDialog*>()->currentColor(), QColor(255, 255, 255));
    set(shown, QColor(1, 2, 3));
    // Changing the entry has to store (1, 2, 3) under entry 1 before it loads the blue of entry 2.
    // Entry 0 is never visited and must come back black.
    shown.findChild<QComboBox*>()->setCurrentIndex(2);
    EXPECT_EQ(shown.findChild<QColorDialog*>()->currentColor(), QColor(0, 0, 255));
    set(shown, QColor(4, 5, 6));
    return Accept(shown);
  }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.entry, 2);
  EXPECT_EQ(dialog.entries[0].color, RGB(0, 0, 0));
  EXPECT_EQ(dialog.entries[1].color, RGB(1, 2, 3));
  EXPECT_EQ(dialog.entries[2].color, RGB(4, 5, 6));
}

TEST(ColorDialog, EndsOnReturnAndEscapeAmongTheColours) {
  for (const auto& [key, answer] : {std::pair{Qt::Key_Return, IDOK}, std::pair{Qt::Key_Escape, IDCANCEL}}) {
    Act<QDialog>({[key = key](QDialog& shown) {
      QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier);
      // The key goes to a field within the colour controls, which might keep it to itself, and not
      // to the dialog.
      QApplication::sendEvent(shown.findChild<QSpinBox*>(), &press);
      EXPECT_FALSE(shown.isVisible());
      // Should the key have done nothing, the dialog is ended here, so that the test fails instead
      // of hanging in DoModal.
      if (shown.isVisible()) shown.reject();
      return true;
    }});
    EXPECT_EQ(CColorDialog().DoModal(), answer);
  }
}

TEST(FontDialog, KeepsTheFaceThatWasAskedFor) {
  CFontDialog dialog;
  dialog.title = "Font for the lists";
  dialog.font = {.lfHeight = -13, .lfWeight = FW_BOLD, .lfFaceName = "Arial"};
  Act<QFontDialog>({[](QFontDialog& shown) {
    Keep(shown, "font");
    // Another face than the one asked for is set, yet "Arial" must come back. Size, weight and
    // slant do follow the choice.
    shown.setCurrentFont(QFontDatabase::font("Liberation Sans", "Bold Italic", 12));
    return Accept(shown);
  }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.font.lfFaceName, "Arial");
  // 12 points at 96 dots per inch are 12 * 96 / 72 = 16 pixels, negative because LOGFONT gives a
  // character height that way. In tenths of a point they are 120.
  EXPECT_EQ(dialog.font.lfHeight, -16);
  EXPECT_EQ(dialog.tenths_of_point, 120);
  EXPECT_EQ(dialog.font.lfWeight, FW_BOLD);
  EXPECT_TRUE(dialog.font.lfItalic);
}

TEST(PrintDialog, AsksBeforeReplacingAFile) {
  TestFolder folder;
  folder.Write("thesis.odt", "years of work");
  CPrintDialog dialog;
  dialog.settings.file = folder.Path("thesis.odt");
  bool has_asked = false;
  // accept() must return while its question is still open, or this chain would never reach the
  // action that answers it.
  Act<QDialog>({[](QDialog& shown) { return shown.accept(), true; },
                [&](QDialog& shown) {
                  // A message box is a QDialog too, so this action may be handed the print window
                  // first. The cast tells them apart.
                  auto* question = dynamic_cast<QMessageBox*>(&shown);
                  if (question) question->button(QMessageBox::No)->click();
                  // Assigns and returns at once: until a question has turned up, the result is
                  // false and the search goes on.
                  return has_asked = question;
                },
                [](QDialog& shown) { return shown.reject(), true; }});
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_TRUE(has_asked);
}

TEST(PrintDialog, AsksForPagesAndCopies) {
  CPrintDialog dialog;
  dialog.title = "Print";
  dialog.last_page = 9;
  dialog.settings.paper = "Letter";
  Act<QDialog>({[](QDialog& shown) {
    // The boxes come in the order in which PrintWindow creates them: first page, last page,
    // copies.
    auto boxes = shown.findChildren<QSpinBox*>();
    boxes[0]->setValue(2);
    boxes[1]->setValue(12);  // there are only nine
    boxes[2]->setValue(3);
    Keep(shown, "print");
    return Accept(shown);
  }});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  // No action touches the radio buttons; changing a page number has to choose the range by itself.
  EXPECT_FALSE(dialog.all_pages);
  EXPECT_EQ(dialog.from_page, 2);
  EXPECT_EQ(dialog.to_page, 9);
  // Compares the settings as a whole, so the fields that aren't named here must have kept their
  // defaults.
  EXPECT_EQ(dialog.settings, (PrinterSettings{.paper = "Letter", .copies = 3}));
}

TEST(PrintDialog, NoTwoControlsShareAMnemonic) {
  CPrintDialog dialog;
  QStringList letters;
  Act<QDialog>({[&](QDialog& shown) {
    // mnemonic() turns the letter after an ampersand into a shortcut, as "&Copies" into Alt+C.
    for (auto* label : shown.findChildren<QLabel*>()) letters += QKeySequence::mnemonic(label->text()).toString();
    for (auto* button : shown.findChildren<QAbstractButton*>())
      letters += QKeySequence::mnemonic(button->text()).toString();
    return shown.reject(), true;
  }});
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  // Captions without a mnemonic would otherwise count as duplicates of one another.
  letters.removeAll("");
  // Keeps the test from passing because no mnemonics were found.
  EXPECT_GT(letters.size(), 1);
  EXPECT_EQ(letters.removeDuplicates(), 0) << letters.join(' ').toStdString();
}
