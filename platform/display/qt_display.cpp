#include "platform/display/qt_display.h"

#include <QApplication>
#include <QClipboard>
#include <QIcon>
#include <QMimeData>
#include <QScreen>
#include <QTimer>
#include <cmath>

#include "platform/display/display.h"
#include "platform/display/key_locks.h"
#include "platform/display/screen_text.h"
#include "platform/display/x_server.h"
#include "platform/draw/icon.h"
#include "platform/draw/screen.h"
#include "platform/window/cursor.h"

namespace {

QtDisplay* display = nullptr;
constexpr int kActivationTime = 400;  // how long the desktop may take to give a window the keyboard

QCursor CursorOf(HCURSOR cursor) {
  if (!cursor) return Qt::BlankCursor;
  if (!cursor->number) {
    const QImage image(reinterpret_cast<const uchar*>(cursor->pixels.data()), cursor->width, cursor->height,
                       cursor->width * 4, QImage::Format_ARGB32);
    return QCursor(QPixmap::fromImage(image), cursor->hot_spot.x, cursor->hot_spot.y);
  }
  switch (cursor->number) {
    case IDC_IBEAM:
      return Qt::IBeamCursor;
    case IDC_WAIT:
      return Qt::WaitCursor;
    case IDC_CROSS:
      return Qt::CrossCursor;
    case IDC_SIZENWSE:
      return Qt::SizeFDiagCursor;
    case IDC_SIZENESW:
      return Qt::SizeBDiagCursor;
    case IDC_SIZEWE:
      return Qt::SizeHorCursor;
    case IDC_SIZENS:
      return Qt::SizeVerCursor;
    case IDC_SIZEALL:
      return Qt::SizeAllCursor;
    case IDC_NO:
      return Qt::ForbiddenCursor;
    case IDC_HAND:
      return Qt::PointingHandCursor;
  }
  return Qt::ArrowCursor;
}

RECT RectOf(const QRect& r) { return {r.x(), r.y(), r.x() + r.width(), r.y() + r.height()}; }

// Surfaces and glyphs keep the fineness that they were made with, so it is chosen once, for the densest monitor.
void MeasureScreens() {
  static const int fineness = int(std::ceil(qGuiApp->devicePixelRatio()));
  std::vector<Monitor> monitors;
  for (const QScreen* screen : QGuiApplication::screens())
    monitors.push_back({RectOf(screen->geometry()), RectOf(screen->availableGeometry())});
  if (monitors.empty()) return;
  SetScreen({{Width(monitors[0].area), Height(monitors[0].area)}, fineness});
  input::MonitorsChanged(std::move(monitors));
}

void WatchScreen(const QScreen* screen) {
  QObject::connect(screen, &QScreen::availableGeometryChanged, qApp, MeasureScreens, Qt::QueuedConnection);
  MeasureScreens();
}

}  // namespace

QtDisplay* QtDisplay::Get() { return display; }

QtDisplay::QtDisplay(bool is_user_elsewhere) : user_has_left_(is_user_elsewhere) {
  display = this;
  for (const QScreen* screen : QGuiApplication::screens()) WatchScreen(screen);
  QObject::connect(qApp, &QGuiApplication::screenAdded, WatchScreen);
  QObject::connect(qApp, &QGuiApplication::screenRemoved, qApp, MeasureScreens, Qt::QueuedConnection);
  QObject::connect(qApp, &QGuiApplication::focusWindowChanged, [this] { FocusMoved(); });
  focus_watch_.setInterval(kActivationTime);
  QObject::connect(&focus_watch_, &QTimer::timeout, [this] {
    asked_ = 0;
    FocusMoved();
  });
  WatchInput({.keyboard_taken = input::KeyboardTaken, .mouse_used = input::AltUsed});
  QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [this] { ClipboardChanged(); });
  ClipboardChanged();
  ReportLocks();
  SetDisplayDriver(this);
}

void QtDisplay::Close() {
  QObject::disconnect(qApp, &QGuiApplication::focusWindowChanged, nullptr, nullptr);
  focus_watch_.stop();
  QObject::disconnect(QGuiApplication::clipboard(), nullptr, nullptr, nullptr);
  windows_.clear();
  display = nullptr;
}

TopWindow* QtDisplay::Find(HWND window) {
  auto found = windows_.find(window);
  return found == windows_.end() ? nullptr : found->second.get();
}

std::vector<TopWindow*> QtDisplay::Showing() const {
  std::vector<TopWindow*> showing;
  for (QWindow* window : QGuiApplication::topLevelWindows())
    if (auto* top = dynamic_cast<TopWindow*>(window); top && top->isVisible()) showing.push_back(top);
  return showing;
}

void QtDisplay::With(HWND window, std::function<void(TopWindow&)> task) {
  OnDisplay([this, window, task = std::move(task)] {
    if (TopWindow* top = Find(window)) task(*top);
  });
}

void QtDisplay::Create(HWND window, HWND owner, const std::string& title, DWORD style, DWORD ex_style,
                       const RECT& place, std::shared_ptr<Surface> surface) {
  OnDisplay([=, this] {
    auto top = std::make_unique<TopWindow>(window, style, ex_style, place, surface);
    top->setTitle(FromScreenText(title));
    top->setTransientParent(Find(owner));
    top->setCursor(cursor_);
    windows_[window] = std::move(top);
  });
}

void QtDisplay::Destroy(HWND window) {
  With(window, [this](TopWindow& top) {
    if (grabber_ == &top) grabber_ = nullptr;
    const HWND handle = top.Handle();
    for (auto& [other, owned] : windows_)
      if (owned->transientParent() == &top) owned->setTransientParent(nullptr);
    top.hide();
    windows_.extract(handle).mapped().release()->deleteLater();  // it may be in the middle of an event
  });
}

void QtDisplay::Place(HWND window, const RECT& place) {
  {
    std::lock_guard lock(mutex_);
    placing_[window]++;
  }
  OnDisplay([=, this] {
    {
      std::lock_guard lock(mutex_);
      if (!--placing_[window]) placing_.erase(window);
    }
    if (TopWindow* top = Find(window)) top->PlaceAt(place);
  });
}

bool QtDisplay::IsBeingPlaced(HWND window) {
  std::lock_guard lock(mutex_);
  return placing_.contains(window);
}

void QtDisplay::Show(HWND window, int command) {
  With(window, [=, this](TopWindow& top) {
    top.ShowAs(command, IsUserElsewhere());
    // The program has given the keyboard up with the window. If the desktop doesn't minimise it, that is reported anew.
    if (top.windowStates() & Qt::WindowMinimized && reported_ == window) reported_ = 0;
    const auto* owner = dynamic_cast<TopWindow*>(top.transientParent());
    if (command != SW_HIDE && !top.IsMenu() && owner && GetParent(window) == owner->Handle() &&
        !IsWindowEnabled(owner->Handle()))
      SetModalHint(top, true);
    if (command == SW_SHOW || command == SW_SHOWNORMAL || command == SW_SHOWMAXIMIZED || command == SW_RESTORE)
      Activate(top);
  });
}

void QtDisplay::SetTitle(HWND window, const std::string& title) {
  With(window, [=](TopWindow& top) { top.setTitle(FromScreenText(title)); });
}

void QtDisplay::SetIcon(HWND window, HICON icon) {
  std::vector<QImage> sizes;
  for (int size : {16, 32, 48, 64}) {
    if (!icon) break;
    const Picture& p = icon->At({size, size});
    if (p.argb.empty()) continue;
    const QImage image(reinterpret_cast<const uchar*>(p.argb.data()), p.width, p.height, QImage::Format_ARGB32);
    sizes.push_back(image.copy());
  }
  With(window, [=](TopWindow& top) {
    QIcon picture;
    for (const QImage& size : sizes) picture.addPixmap(QPixmap::fromImage(size));
    top.setIcon(picture);
  });
}

void QtDisplay::SetTopmost(HWND window, bool on) {
  With(window, [=](TopWindow& top) { top.setFlag(Qt::WindowStaysOnTopHint, on); });
}

void QtDisplay::SetShape(HWND window, std::optional<Region> shape) {
  if (!IsDesktop()) return;
  QRegion mask;
  if (shape)
    for (const RECT& part : shape->Parts()) mask += QRect(part.left, part.top, Width(part), Height(part));
  With(window, [=](TopWindow& top) { top.setMask(mask); });
}

// Some desktops give the keyboard to whatever is raised.
void QtDisplay::Raise(HWND window, bool activate) {
  With(window, [=, this](TopWindow& top) {
    if (IsDesktop() && !IsUserElsewhere()) top.raise();
    if (activate) Activate(top);
  });
}

void QtDisplay::TakeKeyboard(HWND window) {
  With(window, [this](TopWindow& top) {
    if (IsDesktop()) top.raise();
    UserIsHere();
    input::Regained(top.Handle());
    RequestKeyboard(top);
    ActivateForUser(top);
  });
}

QWindow* QtDisplay::SystemDialogOver(const QWindow& owner) const {
  QWindow* innermost = nullptr;
  for (QWindow* window : QGuiApplication::topLevelWindows()) {
    if (!window->isVisible() || dynamic_cast<TopWindow*>(window) || !owner.isAncestorOf(window)) continue;
    if (!innermost || innermost->isAncestorOf(window)) innermost = window;
  }
  return innermost;
}

bool QtDisplay::RaiseSystemDialog(const QWindow& owner) const {
  QWindow* const dialog = SystemDialogOver(owner);
  if (dialog && IsDesktop()) {
    dialog->raise();
    dialog->requestActivate();
  }
  return dialog;
}

void QtDisplay::Enabled(HWND window) {
  With(window, [](TopWindow& top) {
    for (QWindow* owned : QGuiApplication::topLevelWindows())
      if (owned->isVisible() && owned->transientParent() == &top) SetModalHint(*owned, false);
  });
}

void QtDisplay::Grab(HWND window, bool on) {
  With(window, [=, this](TopWindow& top) {
    if (!on && grabber_ != &top) return;
    grabber_ = on ? &top : nullptr;
    top.Grab(on);
  });
}

void QtDisplay::SetCursor(HCURSOR cursor) {
  OnDisplay([=, this] {
    cursor_ = CursorOf(cursor);
    for (auto& [handle, top] : windows_) top->setCursor(cursor_);
  });
}

void QtDisplay::MoveCursor(POINT screen) {
  OnDisplay([=] { QCursor::setPos(screen.x, screen.y); });
}

// A burst of drawing is one task.
void QtDisplay::Present(HWND window) {
  std::lock_guard lock(mutex_);
  const bool asked = !drawn_.empty();
  drawn_.insert(window);
  if (asked) return;
  OnDisplay([this] {
    std::set<HWND> drawn;
    {
      std::lock_guard lock(mutex_);
      drawn.swap(drawn_);
    }
    for (HWND window : drawn)
      if (TopWindow* top = Find(window)) top->ShowDirty();
  });
}

void QtDisplay::Beep() {
  OnDisplay([] { QApplication::beep(); });
}

void QtDisplay::UnlockCapitals() {
  OnDisplay([] { ReleaseCapitalsLock(); });
}

void QtDisplay::OfferText(const std::string& text) {
  OnDisplay([=, this] {
    offering_ = true;
    QGuiApplication::clipboard()->setText(FromScreenText(text));
    offering_ = false;
  });
}

void QtDisplay::ReadText(std::function<void(std::optional<std::string>)> read) {
  OnDisplay([=] {
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    read(data && data->hasText() ? std::optional(ToScreenText(data->text())) : std::nullopt);
  });
}

void QtDisplay::ClipboardChanged() {
  if (offering_ || QGuiApplication::clipboard()->ownsClipboard()) return;
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  input::ClipboardTaken(data && data->hasText());
}

void QtDisplay::UserIsHere() {
  user_has_left_ = false;
  ForgetPressElsewhere();
  last_in_use_ = QGuiApplication::focusWindow();
}

// The user went to another program, whose keys must not end up in a message that this one shows meanwhile. The desktop
// knows that before Qt tells it. If the last window has just closed, it was the desktop that chose the other program.
bool QtDisplay::IsUserElsewhere() const {
  const bool may_have_left = last_in_use_ && last_in_use_->isVisible();
  return (user_has_left_ || may_have_left || HasPressedElsewhere()) && IsOtherProgramActive();
}

// The program takes its window for active. If the user is elsewhere, it is told that none is, and whatever has the
// keyboard by the next look is reported anew.
void QtDisplay::Activate(TopWindow& top) {
  if (top.IsMenu()) return;
  if (!IsUserElsewhere()) return RequestKeyboard(top);
  top.alert(0);
  input::Activated(top.Handle(), false);
  asked_ = reported_ = 0;
}

void QtDisplay::RequestKeyboard(TopWindow& top) {
  asked_ = top.Handle();
  top.requestActivate();
  focus_watch_.start();
}

// Called whenever the keyboard may have moved. It is reported only where it stays.
void QtDisplay::FocusMoved() {
  QWindow* focus = QGuiApplication::focusWindow();
  // Qt loses track of the focus when a window goes before the desktop has finished showing it.
  if (!focus || !focus->isVisible()) focus = WindowWithKeyboard();
  const bool is_out_of_date = focus && HasUserGoneAgain();
  const bool does_qt_know = !focus || QGuiApplication::focusWindow();
  if (!asked_ && !is_out_of_date && does_qt_know)
    focus_watch_.stop();
  else if (!focus_watch_.isActive())
    focus_watch_.start();
  if (is_out_of_date) return;

  NoteWhereTheUserIs(focus);
  auto* const top = dynamic_cast<TopWindow*>(focus);
  if (IsDesktopComplying(top)) return;
  // The program doesn't know this dialog, and would give the keyboard to another window beside it.
  if (top && RaiseSystemDialog(*top)) return;
  ReportFocus(top ? top->Handle() : 0);
}

// Whether the user is in another program although Qt names a window of this one. After an old press, the desktop may
// have given that the keyboard for a moment.
bool QtDisplay::HasUserGoneAgain() const {
  return user_has_left_ && (IsPressOutOfDate() || (!WindowWithKeyboard() && IsOtherProgramActive()));
}

void QtDisplay::NoteWhereTheUserIs(QWindow* focus) {
  if (focus) {
    if (user_has_left_) ForgetPressElsewhere();  // He has come back since.
    last_in_use_ = focus;
    user_has_left_ = false;
  } else if (last_in_use_ && last_in_use_->isVisible()) {
    // When a window that closes loses the keyboard, it is the desktop that passes it on, perhaps to another program.
    user_has_left_ = true;
  }
}

// The program already knows about an activation that it asked for. Until the desktop has complied, it may give the
// keyboard to a window that has just appeared, and is asked again.
bool QtDisplay::IsDesktopComplying(TopWindow* focus) {
  if (!asked_) return false;
  reported_ = asked_;
  if (TopWindow* wanted = Find(asked_); wanted && focus && focus != wanted) wanted->requestActivate();
  return true;
}

void QtDisplay::ReportFocus(HWND now) {
  if (now == reported_) return;
  if (now) ReportLocks();
  if (now)
    input::Activated(now, true, HasComeWithMouse());
  else
    input::Activated(reported_, false);
  reported_ = now;
}
