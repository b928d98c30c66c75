/*
 * Plays the user's part: builds Qt's input events and sends them directly to a window, and takes
 * pictures of what the windows show. The work on Qt's objects goes through OnDisplayAndWait, so it
 * is done when a call returns. Events sent this way bypass Qt's own record of buttons and keys.
 * `held` and `modifiers` take its place, shared by mouse, wheel and keys, and are touched on the
 * display thread alone.
 */
#include "platform/display/inject.h"

#include <QClipboard>
#include <QDropEvent>
#include <QGuiApplication>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QScreen>

#include "platform/base/clock.h"
#include "platform/display/display.h"
#include "platform/display/keys.h"
#include "platform/display/qt_display.h"
#include "platform/display/screen_text.h"

namespace inject {
namespace {

// The display thread's own record of what is held down.
Qt::MouseButtons held = Qt::NoButton;
Qt::KeyboardModifiers modifiers = Qt::NoModifier;

QWindow* WindowAt(QPoint at) {
  // A window that has grabbed the mouse gets it wherever the pointer is.
  if (TopWindow* grabber = QtDisplay::Get()->Grabber()) return grabber;  // the offscreen display doesn't grab
  return QGuiApplication::topLevelAt(at);
}

void SendMouse(QEvent::Type type, POINT screen, Button which) {
  OnDisplayAndWait([=] {
    const Qt::MouseButton button = which == Button::kLeft    ? Qt::LeftButton
                                   : which == Button::kRight ? Qt::RightButton
                                                             : Qt::NoButton;
    const QPoint at(screen.x, screen.y);
    static QPointer<QWindow> pressed;  // The mouse stays with it until it is released, or the press has closed it.
    // Forgotten here and not at the release, which must still reach the window that was pressed.
    if (!held) pressed = nullptr;
    // So a drag that leaves the pressed window still goes to it, unless another window has grabbed
    // the mouse meanwhile.
    QWindow* window = pressed && !QtDisplay::Get()->Grabber() ? pressed.data() : WindowAt(at);
    // Updated before the event is built, because Qt's list of held buttons includes the button on
    // its press and leaves it out on its release. It happens even if no window is there to be
    // told.
    if (type == QEvent::MouseButtonPress) held |= button, pressed = window;
    if (type == QEvent::MouseButtonRelease) held &= ~button;
    if (!window) return;
    QMouseEvent event(type, window->mapFromGlobal(QPointF(at)), QPointF(at), button, held, modifiers);
    QCoreApplication::sendEvent(window, &event);
  });
}

// Just after a window has come or gone, the display may not yet have given the keyboard to the next one.
void AwaitFocusWindow() {
  constexpr int kMostRounds = 20;
  bool found = false;
  for (int round = 0; round < kMostRounds && !found; ++round) {
    // The first look comes without a delay; after 20 looks it gives up, and SendKey then drops the
    // key if there is still no window.
    if (round > 0) Sleep(1);
    OnDisplayAndWait([&] { found = QGuiApplication::focusWindow(); });
  }
}

void SendKey(QEvent::Type type, int code, const QString& text) {
  // A release doesn't wait: the press may have closed the window, with none to follow.
  if (type == QEvent::KeyPress) AwaitFocusWindow();
  OnDisplayAndWait([=] {
    QWindow* window = QGuiApplication::focusWindow();
    if (!window) return;
    const bool is_back_tab = code == VK_TAB && modifiers & Qt::ShiftModifier;  // It comes without text.
    QKeyEvent event(type, is_back_tab ? Qt::Key_Backtab : QtKeyOf(code), modifiers, is_back_tab ? QString() : text);
    QCoreApplication::sendEvent(window, &event);
  });
}

void HoldModifiers(unsigned which, bool down) {
  constexpr std::pair<unsigned, std::pair<int, Qt::KeyboardModifier>> kAll[] = {
      {MK_SHIFT, {VK_SHIFT, Qt::ShiftModifier}},
      {MK_CONTROL, {VK_CONTROL, Qt::ControlModifier}},
      {kAlt, {VK_MENU, Qt::AltModifier}}};
  for (const auto& [bit, key] : kAll) {
    if (!(which & bit)) continue;
    // The key goes out before the flag changes. So the press of Shift comes without the Shift flag
    // and its release still with it, as from a real keyboard.
    SendKey(down ? QEvent::KeyPress : QEvent::KeyRelease, key.first, {});
    OnDisplayAndWait([&] { modifiers.setFlag(key.second, down); });
  }
}

QString TextOf(int code, unsigned with) {
  // Ctrl with a letter types a control character: Ctrl+C gives 'C' - 'A' + 1 = 3. This must come
  // before the plain letters, which would otherwise catch it.
  if (code >= 'A' && code <= 'Z' && with & MK_CONTROL) return QChar(code - 'A' + 1);
  // Codes are those of the capitals; adding 32 makes the small letter, 65 for 'A' becoming 97 for
  // 'a'.
  if (code >= 'A' && code <= 'Z') return QChar(with & MK_SHIFT ? code : code + 32);
  if (code == VK_RETURN || code == VK_TAB || code == VK_BACK || code == VK_ESCAPE || code == VK_SPACE ||
      (code >= '0' && code <= '9'))
    return QChar(code);
  // Other keys, such as the arrows and F2, type nothing.
  return {};
}

QImage Capture(const TopWindow& window) {
  Surface& s = window.GetSurface();
  // Keeps the program from drawing while the picture is taken. The copy has its own dots and can
  // be used after the lock is gone.
  std::lock_guard lock(s.mutex);
  return ImageOf(s).copy();
}

}  // namespace

void MoveMouse(POINT screen) { SendMouse(QEvent::MouseMove, screen, Button::kNone); }
void PressMouse(POINT screen, Button button) { SendMouse(QEvent::MouseButtonPress, screen, button); }
void ReleaseMouse(POINT screen, Button button) { SendMouse(QEvent::MouseButtonRelease, screen, button); }

void TurnWheel(POINT screen, int notches) {
  OnDisplayAndWait([=] {
    const QPoint at(screen.x, screen.y);
    QWindow* window = WindowAt(at);
    if (!window) return;
    // Qt counts 120 for a notch and upwards as positive, hence the sign: 2 notches down are -240.
    QWheelEvent event(window->mapFromGlobal(QPointF(at)), at, {}, QPoint(0, -120 * notches), held, modifiers,
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(window, &event);
  });
}

// The modifiers enclose the key, so that both its press and its release carry them.
void PressKey(int code, unsigned with) {
  HoldModifiers(with, true);
  SendKey(QEvent::KeyPress, code, TextOf(code, with));
  SendKey(QEvent::KeyRelease, code, {});
  HoldModifiers(with, false);
}

void TypeText(std::string_view text) {
  for (char c : text) {
    // Enter types a carriage return, so a line feed in the text becomes one.
    const QString typed = c == '\n' ? QString('\r') : FromScreenText({&c, 1});
    // The codes of most punctuation marks are those of other keys, such as Delete for the full stop.
    const bool is_punctuation = c > ' ' && !typed[0].isLetterOrNumber();
    // 'a' and 'A' both get the code 65 and differ in their text alone, as no Shift is pressed
    // here. Punctuation gets code 0 and counts by its text.
    const int code = c == '\n' ? VK_RETURN : is_punctuation ? 0 : typed.toUpper()[0].unicode();
    SendKey(QEvent::KeyPress, code, typed);
    SendKey(QEvent::KeyRelease, code, {});
  }
}

void CloseWindow(HWND window) {
  OnDisplayAndWait([=] {
    // A window that the display doesn't know, or no longer knows, is passed over.
    if (TopWindow* top = QtDisplay::Get()->Find(window)) top->close();
  });
}

void DropFiles(HWND window, POINT client, const std::vector<std::string>& files) {
  // The drop goes to the top-level window, so a point in a child window must be converted to that
  // window's coordinates.
  const POINT at = MapWindowPoint(window, GetTopLevelWindow(window), client);
  OnDisplayAndWait([&] {
    TopWindow* top = QtDisplay::Get()->Find(GetTopLevelWindow(window));
    if (!top) return;
    QMimeData data;
    QList<QUrl> urls;
    for (const std::string& file : files) urls += QUrl::fromLocalFile(QString::fromStdString(file));
    data.setUrls(urls);
    // The event merely points to `data`, which works because sendEvent returns after the drop has
    // been handled.
    QDropEvent event(QPointF(at.x, at.y), Qt::CopyAction, &data, Qt::NoButton, Qt::NoModifier);
    QCoreApplication::sendEvent(top, &event);
  });
}

void SetClipboard(const std::string& text) {
  OnDisplayAndWait([&] { QGuiApplication::clipboard()->setText(QString::fromStdString(text)); });
}

std::string GetClipboard() {
  std::string text;
  OnDisplayAndWait([&] { text = QGuiApplication::clipboard()->text().toStdString(); });
  return text;
}

bool SavePicture(const std::string& path, HWND window) {
  bool saved = false;
  OnDisplayAndWait([&] {
    QImage picture;
    if (window) {
      // For an unknown window the picture stays null, and saving it fails, so the caller gets
      // false.
      if (TopWindow* top = QtDisplay::Get()->Find(window)) picture = Capture(*top);
    } else {
      const QSize size = QGuiApplication::primaryScreen()->size();
      picture = QImage(size, QImage::Format_RGB32);
      picture.fill(QColor(0x40, 0x60, 0x80));
      QPainter painter(&picture);
      // Drawn in the order that Showing() gives, so a later window covers an earlier one where
      // they overlap.
      for (TopWindow* top : QtDisplay::Get()->Showing()) painter.drawImage(top->position(), Capture(*top));
    }
    saved = picture.save(QString::fromStdString(path), "PNG");
  });
  return saved;
}

}  // namespace inject
