/*
 * Splits each system dialog into a proxy for the program's thread and a Qt window on the display
 * thread. Show() returns the proxy, a Remote, which hands creation, updates and removal to the
 * display thread as tasks. The tasks share a cell that the first one fills with the window, so
 * they have to run in the order in which they were given. Answers travel back through report when
 * the window finishes.
 */
#include "platform/display/qt_dialogs.h"

#include <QApplication>
#include <QDialog>
#include <QScreen>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include "platform/display/color_window.h"
#include "platform/display/display.h"
#include "platform/display/file_window.h"
#include "platform/display/font_window.h"
#include "platform/display/print_window.h"
#include "platform/display/qt_display.h"
#include "platform/display/screen_text.h"
#include "platform/display/x_server.h"
#include "platform/draw/screen.h"

namespace {

// The dialogs wear the colours and the font of the programs' own windows.
void DressLikeTheDesktop() {
  auto color = [](int which) {
    const COLORREF c = GetSysColor(which);
    return QColor(GetRValue(c), GetGValue(c), GetBValue(c));
  };
  // This constructor derives the shades that aren't set below, such as light and dark edges, from
  // the button and window colours.
  QPalette palette(color(COLOR_BTNFACE), color(COLOR_BTNFACE));
  for (auto [role, which] : {std::pair{QPalette::WindowText, COLOR_BTNTEXT},
                             {QPalette::ButtonText, COLOR_BTNTEXT},
                             {QPalette::Text, COLOR_WINDOWTEXT},
                             {QPalette::Base, COLOR_WINDOW},
                             {QPalette::Highlight, COLOR_HIGHLIGHT},
                             {QPalette::HighlightedText, COLOR_HIGHLIGHTTEXT},
                             {QPalette::ToolTipBase, COLOR_INFOBK},
                             {QPalette::ToolTipText, COLOR_INFOTEXT}})
    palette.setColor(role, color(which));
  // Comes after the loop above, because setColor without a group also writes the disabled colours
  // and would undo the grey.
  for (auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
    palette.setColor(QPalette::Disabled, role, color(COLOR_GRAYTEXT));
  QApplication::setStyle("Fusion");
  QApplication::setPalette(palette);
  QFont font("Liberation Sans");
  font.setPixelSize(PixelsOfPoints(9, kScreenDotsPerInch));
  QApplication::setFont(font);
}

// Runs on the display thread. An owner without a window there counts as none, and the dialog then
// goes to the middle of its own screen.
void ShowFor(QDialog& dialog, HWND owner, const std::string& title) {
  if (!title.empty()) dialog.setWindowTitle(FromScreenText(title));
  dialog.winId();  // makes the window, so that it can get an owner
  TopWindow* over = QtDisplay::Get() ? QtDisplay::Get()->Find(owner) : nullptr;
  if (over) dialog.windowHandle()->setTransientParent(over);
  dialog.adjustSize();
  const QRect screen = (over ? over->screen() : dialog.screen())->availableGeometry();
  // Cutting the size to the screen also keeps the upper limits of the clamps below from falling
  // under the lower ones, which std::clamp doesn't allow.
  QRect place(QPoint(), dialog.size().boundedTo(screen.size()));
  place.moveCenter(over ? over->geometry().center() : screen.center());
  // QRect's right() is left + width - 1, hence the added 1. On a screen from 0 to 999, a dialog
  // 300 wide may start at 700 at most; centred on 950 it would start near 800 and is moved back to
  // 700.
  place.moveLeft(std::clamp(place.left(), screen.left(), screen.right() + 1 - place.width()));
  place.moveTop(std::clamp(place.top(), screen.top(), screen.bottom() + 1 - place.height()));
  dialog.setGeometry(place);
  // The user may have gone to another program since he asked for it. The owner gives it the keyboard when he comes
  // back.
  const bool waits = over && QtDisplay::Get()->IsUserElsewhere();
  // Qt looks at this property while it shows the window, so it must be set before show().
  dialog.windowHandle()->setProperty("_q_showWithoutActivating", waits);
  dialog.show();
  if (over) SetModalHint(*dialog.windowHandle(), true);
  if (waits)
    over->alert(0);
  else
    dialog.activateWindow();
}

// A menu or question of the dialog may still be running within it.
void DeleteSoon(QDialog* dialog) {
  dialog->hide();
  // Level 1 is the thread's outer event loop. Any deeper level may belong to a menu or question
  // that will return into the dialog's code, so the dialog must outlive it.
  if (QThread::currentThread()->loopLevel() <= 1) return delete dialog;
  if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
  if (QWidget* question = QApplication::activeModalWidget()) question->close();
  // Closing a popup only asks its loop to end, and another may lie beneath it. So this looks again
  // every 20 ms until just the outer loop is left.
  QTimer::singleShot(20, [dialog] { DeleteSoon(dialog); });
}

// The program thread's proxy for a dialog window on the display thread.
template <class Window, class State>
class Remote : public ShownDialog<State> {
 public:
  // The task keeps copies of the arguments and a share of the cell, since the constructor, or even
  // the proxy, may be gone when it runs.
  Remote(HWND owner, const std::string& title, const State& state, DialogReport<State> report) {
    OnDisplay([=, window = window_] {
      // Each kind of Remote has a static of its own, so this runs once for each kind of dialog.
      static const bool dressed = (DressLikeTheDesktop(), true);
      static_cast<void>(dressed);
      *window = new Window(state, report);
      // Accepting and rejecting both end here. The state is read from the widgets at that moment,
      // and report is called on the display thread.
      QObject::connect(*window, &QDialog::finished, [=](int result) {
        report(result == QDialog::Accepted ? DialogEvent::kAccepted : DialogEvent::kCancelled, (*window)->State());
      });
      ShowFor(**window, owner, title);
    });
  }
  ~Remote() override {
    // Once disconnected, the window can't call report any more, whatever its closing sets off.
    OnDisplay([window = window_] {
      (*window)->disconnect();
      DeleteSoon(*window);
    });
  }
  void Update(const State& state) override {
    OnDisplay([=, window = window_] { (*window)->Update(state); });
  }

 private:
  // Only the display thread looks into it.
  const std::shared_ptr<Window*> window_ = std::make_shared<Window*>();
};

}  // namespace

SystemDialogs::Shown<FileDialogState> QtDialogs::Show(HWND owner, const std::string& title,
                                                      const FileDialogState& state,
                                                      DialogReport<FileDialogState> report) {
  return std::make_unique<Remote<FileWindow, FileDialogState>>(owner, title, state, std::move(report));
}

SystemDialogs::Shown<ColorDialogState> QtDialogs::Show(HWND owner, const std::string& title,
                                                       const ColorDialogState& state,
                                                       DialogReport<ColorDialogState> report) {
  return std::make_unique<Remote<ColorWindow, ColorDialogState>>(owner, title, state, std::move(report));
}

SystemDialogs::Shown<FontDialogState> QtDialogs::Show(HWND owner, const std::string& title,
                                                      const FontDialogState& state,
                                                      DialogReport<FontDialogState> report) {
  return std::make_unique<Remote<FontWindow, FontDialogState>>(owner, title, state, std::move(report));
}

SystemDialogs::Shown<PrintDialogState> QtDialogs::Show(HWND owner, const std::string& title,
                                                       const PrintDialogState& state,
                                                       DialogReport<PrintDialogState> report) {
  PrintDialogState with_printers = state;  // asked for here: the answer may take a while
  // Replaces whatever list the caller's state held.
  with_printers.printers = GetPrinters();
  return std::make_unique<Remote<PrintWindow, PrintDialogState>>(owner, title, with_printers, std::move(report));
}
