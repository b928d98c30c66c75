#include "platform/display/top_window.h"

#include <QDropEvent>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMimeData>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <chrono>
#include <limits>
#include <utility>

#include "platform/base/host_text.h"
#include "platform/display/key_locks.h"
#include "platform/display/keys.h"
#include "platform/display/qt_display.h"
#include "platform/display/screen_text.h"
#include "platform/display/x_server.h"
#include "platform/window/mouse_leave.h"

namespace {

// A letter that took several keys. Qt tells it at once, but plain keys only when it has read all that waits.
struct Composed {
  std::int64_t stamp;  // the server's, of the last key
  QPointer<TopWindow> window;
  std::string text;
};
std::vector<Composed> composed;

unsigned ButtonsOf(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) {
  return (buttons & Qt::LeftButton ? MK_LBUTTON : 0u) | (buttons & Qt::RightButton ? MK_RBUTTON : 0u) |
         (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0u) | (modifiers & Qt::ControlModifier ? MK_CONTROL : 0u);
}

Qt::WindowFlags FlagsOf(DWORD style, DWORD ex_style, bool menu) {
  if (menu) return Qt::ToolTip | Qt::BypassWindowManagerHint;
  // A dialog that can be minimised is a program's main window.
  const bool dialog = (style & (WS_POPUP | WS_MINIMIZEBOX)) == WS_POPUP;
  Qt::WindowFlags flags = ex_style & WS_EX_TOOLWINDOW ? Qt::Tool : dialog ? Qt::Dialog : Qt::Window;
  if (style & WS_POPUP && (style & WS_CAPTION) != WS_CAPTION) flags |= Qt::FramelessWindowHint;
  if ((style & WS_CAPTION) == WS_CAPTION) {  // with the buttons that the style names, and no others
    flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint;
    if (style & WS_SYSMENU) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
    if (style & WS_MINIMIZEBOX) flags |= Qt::WindowMinimizeButtonHint;
    if (style & WS_MAXIMIZEBOX) flags |= Qt::WindowMaximizeButtonHint;
  }
  if (ex_style & WS_EX_TOPMOST) flags |= Qt::WindowStaysOnTopHint;
  return flags;
}

// A program that is told that its file was moved may delete its own copy.
void AcceptAsCopy(QDropEvent& drop) {
  drop.setDropAction(Qt::CopyAction);
  drop.accept();
}

// The desktop draws a caption above the place and a border around it, which must not end up beyond the monitor's edge.
RECT RoomAt(const RECT& place) {
  constexpr int kCaption = 28, kBorder = 4;
  RECT room = InflateRect(MonitorFromRect(place).work, -kBorder, -kBorder);
  room.top += kCaption - kBorder;
  return room;
}

RECT BelowTopEdge(const RECT& place) { return OffsetRect(place, 0, std::max<int>(RoomAt(place).top - place.top, 0)); }

RECT FitToMonitor(RECT place, bool may_shrink) {
  const RECT room = RoomAt(place), monitor = MonitorFromRect(place).work;
  if (may_shrink) {
    place.right = place.left + std::min(Width(place), Width(room));
    place.bottom = place.top + std::min(Height(place), Height(room));
  }
  place = OffsetRect(place, std::min(room.right - place.right, 0), std::min(room.bottom - place.bottom, 0));
  return BelowTopEdge(OffsetRect(place, std::max(monitor.left - place.left, 0), 0));
}

}  // namespace

QImage ImageOf(const Surface& surface) {
  return {reinterpret_cast<const uchar*>(surface.pixels.data()), surface.FineWidth(), surface.FineHeight(),
          surface.FineWidth() * qsizetype(sizeof(std::uint32_t)), QImage::Format_RGB32};
}

bool IsDesktop() { return QGuiApplication::platformName() != "offscreen"; }

TopWindow::TopWindow(HWND handle, DWORD style, DWORD ex_style, const RECT& place, std::shared_ptr<Surface> surface)
    : handle_(handle),
      surface_(std::move(surface)),
      menu_(NeverActive(style, ex_style)),
      has_caption_((style & WS_CAPTION) == WS_CAPTION),
      fixed_size_(has_caption_ && !(style & WS_THICKFRAME)) {
  setFlags(FlagsOf(style, ex_style, menu_));
  if (!has_caption_)
    PutAt(place);
  else if (!fixed_size_)
    PutAt(FitToMonitor(place, true));
  else
    PutAt(place.bottom > 0 ? BelowTopEdge(place) : place);
}

// A window that the program makes larger stays on the monitor.
void TopWindow::PlaceAt(const RECT& asked) {
  const bool grows = Width(asked) > width() || Height(asked) > height();
  const bool must_fit = grows && has_caption_ && !(windowStates() & Qt::WindowMaximized);
  const RECT place = must_fit ? FitToMonitor(asked, !fixed_size_) : asked;
  PutAt(place);
  if (place != asked) ReportPlace();
}

void TopWindow::PutAt(const RECT& place) {
  // Qt would bring it back, and openbox and xfwm4 would give it the keyboard.
  if (windowStates() & Qt::WindowMinimized) {
    place_after_icon_ = place;
    return;
  }
  place_after_icon_.reset();
  since_placed_.start();
  const QRect r(place.left, place.top, std::max(Width(place), 1), std::max(Height(place), 1));
  if (fixed_size_) {
    setMinimumSize(r.size());
    setMaximumSize(r.size());
  }
  setGeometry(r);
}

void TopWindow::ShowAs(int command, bool keep_keyboard_away) {
  const bool quietly =
      keep_keyboard_away || command == SW_SHOWNA || command == SW_SHOWNOACTIVATE || command == SW_SHOWMINNOACTIVE;
  setProperty("_q_showWithoutActivating", quietly || menu_);
  const bool is_only_seen = command == SW_SHOWNA || command == SW_SHOWNOACTIVATE;
  // The desktop has hidden it with its owner, and would leave it so.
  if (is_only_seen && isVisible() && transientParent() && transientParent()->windowStates() & Qt::WindowMinimized)
    hide();
  if (command != SW_HIDE && !isVisible()) ChooseOwner(is_only_seen);
  if (quietly && command != SW_HIDE && windowStates() & Qt::WindowMinimized) PrepareToAppearQuietly(*this);
  rises_when_shown_ = command == SW_SHOWNA && !isVisible() && !keep_keyboard_away && IsDesktop();
  switch (command) {
    case SW_HIDE:
      Grab(false);
      return hide();
    case SW_SHOWMAXIMIZED:
      return showMaximized();
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE:
    case SW_SHOWMINNOACTIVE: {
      constexpr std::chrono::seconds kMinimizingTime{1};
      showMinimized();
      // Some desktops have no minimising, and leave the window as it is.
      QTimer::singleShot(kMinimizingTime, this, &TopWindow::NoticeRestored);
      return;
    }
    case SW_SHOWNORMAL:
    case SW_RESTORE:
    case SW_SHOWNOACTIVATE:
      return showNormal();
    default:
      // openbox has made it an icon with its owner, and it would appear as one.
      setWindowStates(windowStates() & ~Qt::WindowMinimized);
      return setVisible(true);
  }
}

// GNOME would bring a minimised owner back with a window that is only to be seen.
void TopWindow::ChooseOwner(bool is_only_to_be_seen) {
  if (transientParent()) owner_ = transientParent();
  const bool appears_alone = is_only_to_be_seen && owner_ && owner_->windowStates() & Qt::WindowMinimized;
  setTransientParent(appears_alone ? nullptr : owner_.data());
}

// It may be back from its icon. What appeared without it meanwhile goes with it again, also to the next icon.
void TopWindow::CatchUp() {
  if (windowStates() & Qt::WindowMinimized) return;
  if (const auto place = std::exchange(place_after_icon_, std::nullopt)) PutAt(*place);
  for (TopWindow* owned : QtDisplay::Get()->Showing()) {
    if (owned->owner_ != this || owned->transientParent()) continue;
    owned->setTransientParent(this);
    SetOwnerHint(*owned, *this);
  }
}

void TopWindow::Grab(bool on) {
  if (IsDesktop() && (!on || isExposed())) setMouseGrabEnabled(on);
}

void TopWindow::ShowDirty() {
  RECT dirty;
  {
    std::lock_guard lock(surface_->mutex);
    if (surface_->held) return;  // whoever paints asks again
    dirty = std::exchange(surface_->dirty, {});
  }
  Paint(QRect(dirty.left, dirty.top, Width(dirty), Height(dirty)));
}

void TopWindow::Paint(const QRect& asked) {
  const int blur = devicePixelRatio() != surface_->fineness && !asked.isEmpty();
  const QRect area = asked.adjusted(-blur, -blur, blur, blur) & QRect(QPoint(), size());
  if (!isExposed() || area.isEmpty()) return;
  if (pixels_.size() != size()) pixels_.resize(size());
  pixels_.beginPaint(area);
  {
    QPainter painter(pixels_.paintDevice());
    std::lock_guard lock(surface_->mutex);
    const QImage image = ImageOf(*surface_);
    const QRect drawn(0, 0, surface_->width, surface_->height);
    if (!drawn.contains(area)) {  // grown, and not yet painted anew
      const COLORREF face = GetSysColor(COLOR_BTNFACE);
      painter.fillRect(area, QColor(GetRValue(face), GetGValue(face), GetBValue(face)));
    }
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    // At a scale such as 1.5 the surface is finer than the screen. Shrinking it whole leaves no seams between areas.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, devicePixelRatio() != surface_->fineness);
    painter.setClipRect(area);
    painter.drawImage(drawn, image);
  }
  pixels_.endPaint();
  pixels_.flush(area);
}

void TopWindow::ReportPlace() {
  if (QtDisplay::Get()->IsBeingPlaced(handle_)) return;  // the program has moved it on
  const QRect r = geometry();
  const auto states = windowStates();
  const int kind = states & Qt::WindowMinimized   ? SIZE_MINIMIZED
                   : states & Qt::WindowMaximized ? SIZE_MAXIMIZED
                                                  : SIZE_RESTORED;
  if (isVisible()) input::Placed(handle_, {r.x(), r.y(), r.x() + r.width(), r.y() + r.height()}, kind);
}

void TopWindow::exposeEvent(QExposeEvent*) {
  if (!isExposed()) return;
  if (QtDisplay::Get()->Grabber() == this) Grab(true);
  // GNOME has put it beneath the window with the keyboard.
  if (std::exchange(rises_when_shown_, false)) raise();
  constexpr std::chrono::milliseconds kRestoringTime{100};
  if (windowStates() & Qt::WindowMinimized) QTimer::singleShot(kRestoringTime, this, &TopWindow::NoticeRestored);
  ReportPlace();
  Paint(QRect(QPoint(), size()));
}

// A window that is restored at once stays minimised for Qt, which missed the change. Nothing would be painted any more.
void TopWindow::NoticeRestored() {
  if (!(windowStates() & Qt::WindowMinimized) || !IsNormalOnDesktop(*this)) return;
  setWindowStates(windowStates() & ~Qt::WindowMinimized);
  CatchUp();
  ReportPlace();
  QtDisplay::Get()->FocusMoved();
}

void TopWindow::resizeEvent(QResizeEvent*) { ReportPlace(); }
void TopWindow::moveEvent(QMoveEvent*) { ReportPlace(); }

static bool IsLockKey(const QKeyEvent& e) { return e.key() == Qt::Key_CapsLock || e.key() == Qt::Key_NumLock; }

// What was held just before the event. QKeyEvent's own modifiers() takes the event's key into account.
static void ReportHeld(const QInputEvent& e) {
  const Qt::KeyboardModifiers held = e.modifiers();
  input::Held(held & Qt::ShiftModifier, held & Qt::ControlModifier, held & Qt::AltModifier);
}

POINT TopWindow::Inside(QPointF screen) const {
  const QPoint p = screen.toPoint() - geometry().topLeft();
  return {p.x(), p.y()};
}

void TopWindow::ReportMouse(UINT message, const QMouseEvent& e) {
  ReportHeld(e);
  input::Mouse(handle_, message, Inside(e.globalPosition()), ButtonsOf(e.buttons(), e.modifiers()),
               TimeOfInput(e.timestamp()));
}

void TopWindow::mousePressEvent(QMouseEvent* e) {
  ReportComposed(std::int64_t(e->timestamp()));
  input::AltUsed();
  if (!IsPressOutOfDate()) QtDisplay::Get()->UserIsHere();  // The press may come before the keyboard does.
  if (QtDisplay::Get()->RaiseSystemDialog(*this)) return QtDisplay::Get()->Beep();
  if (e->button() == Qt::LeftButton) ReportMouse(WM_LBUTTONDOWN, *e);
  if (e->button() == Qt::RightButton) ReportMouse(WM_RBUTTONDOWN, *e);
}

void TopWindow::mouseReleaseEvent(QMouseEvent* e) {
  if (e->button() == Qt::LeftButton) ReportMouse(WM_LBUTTONUP, *e);
  if (e->button() == Qt::RightButton) ReportMouse(WM_RBUTTONUP, *e);
}

void TopWindow::mouseMoveEvent(QMouseEvent* e) {
  if (e->buttons() == Qt::NoButton) CorrectPlace(*e);
  ReportMouse(WM_MOUSEMOVE, *e);
}

// A desktop may report the place that a new window had before it was put where it belongs, and nothing afterwards. Each
// movement of the mouse tells the true place. Asked to put the window there, the desktop reports it.
void TopWindow::CorrectPlace(const QMouseEvent& e) {
  constexpr int kRounding = 2;
  constexpr qint64 kPlacingTime = 500;  // Meanwhile the mouse may tell where the window was before.
  const QPoint place = (e.globalPosition() - e.position()).toPoint();
  const bool is_settled = since_placed_.hasExpired(kPlacingTime);
  if (IsDesktop() && is_settled && (place - geometry().topLeft()).manhattanLength() > kRounding) {
    since_placed_.start();
    setPosition(place);
  }
}

void TopWindow::wheelEvent(QWheelEvent* e) {
  constexpr int kLine = 40;  // three lines for each notch of 120
  input::AltUsed();
  wheel_ -= e->angleDelta();
  const POINT at = Inside(e->globalPosition());
  if (const int lines = wheel_.y() / kLine) input::Wheel(handle_, at, lines, false);
  if (const int lines = wheel_.x() / kLine) input::Wheel(handle_, at, lines, true);
  wheel_ = {wheel_.x() % kLine, wheel_.y() % kLine};
}

// If the program has just closed the window, whoever types on means the one beneath.
void TopWindow::ReportKey(const input::Key& key) {
  const auto* const owner = IsWindow(handle_) ? nullptr : dynamic_cast<TopWindow*>(transientParent());
  input::KeyEvent(owner ? owner->handle_ : handle_, key, owner);
}

void TopWindow::ReportComposed(std::int64_t before) {
  constexpr int kComposed = 0xE7;  // the key of a text that no single key types
  while (!composed.empty() && composed.front().stamp < before) {
    const Composed letter = composed.front();
    composed.erase(composed.begin());
    const std::optional<DWORD> time = TimeOfInput(std::uint64_t(letter.stamp));
    if (!letter.window) continue;
    letter.window->ReportKey({.code = kComposed, .text = letter.text, .time = time});
    letter.window->ReportKey({.code = kComposed, .down = false, .time = time});
  }
}

void TopWindow::keyPressEvent(QKeyEvent* e) {
  ReportComposed(std::int64_t(e->timestamp()));
  if (IsLockKey(*e)) ReportLocks();
  // The desktop may not have given the keyboard to a dialog that has just opened.
  if (QWindow* dialog = IsWindowEnabled(handle_) ? nullptr : QtDisplay::Get()->SystemDialogOver(*this))
    return static_cast<void>(QCoreApplication::sendEvent(dialog, e));
  ReportHeld(*e);
  if (const input::Key key = TranslateKey(*e); key.code)
    ReportKey(key);
  else
    input::AltUsed();  // Alt+Shift may change the keyboard's layout, and comes as a key that no window knows.
}

void TopWindow::keyReleaseEvent(QKeyEvent* e) {
  ReportComposed(std::int64_t(e->timestamp()));
  if (IsLockKey(*e)) ReportLocks();
  ReportHeld(*e);
  if (const input::Key key = TranslateKey(*e); key.code && !key.repeated) ReportKey(key);
}

bool TopWindow::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::Close:  // only its own thread destroys a window
      event->ignore();
      input::CloseAsked(handle_);
      return true;
    case QEvent::Leave:
      input::MouseLeft(handle_);
      return QWindow::event(event);
    case QEvent::WindowStateChange:  // Desktops report it before or after the place, or without one.
      CatchUp();
      ReportPlace();
      return QWindow::event(event);
    case QEvent::InputMethodQuery:  // for letters that take several keys
      static_cast<QInputMethodQueryEvent*>(event)->setValue(Qt::ImEnabled, true);
      event->accept();
      return true;
    case QEvent::InputMethod: {
      const std::string text = ToScreenText(static_cast<QInputMethodEvent*>(event)->commitString());
      if (text.empty()) return true;
      composed.push_back({LastKeyStamp(), this, text});
      QTimer::singleShot(0, qApp, [] { ReportComposed(std::numeric_limits<std::int64_t>::max()); });
      return true;
    }
    case QEvent::DragEnter:
    case QEvent::DragMove: {
      auto* drag = static_cast<QDragMoveEvent*>(event);
      if (drag->mimeData()->hasUrls()) AcceptAsCopy(*drag);
      return true;
    }
    case QEvent::Drop: {
      auto* drop = static_cast<QDropEvent*>(event);
      std::vector<std::string> files;
      for (const QUrl& url : drop->mimeData()->urls())
        if (url.isLocalFile()) files.push_back(FromHostPath(url.toLocalFile().toStdString()));
      const QPoint at = drop->position().toPoint();
      if (!files.empty()) input::Dropped(handle_, {at.x(), at.y()}, std::move(files));
      AcceptAsCopy(*drop);
      return true;
    }
    default:
      return QWindow::event(event);
  }
}
