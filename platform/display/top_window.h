// A top-level window on the screen: shows a surface, and reports what the user does. Lives on the display thread.
#pragma once

#include <QBackingStore>
#include <QElapsedTimer>
#include <QPointer>
#include <QWindow>
#include <memory>
#include <optional>

#include "platform/window/display_driver.h"

bool IsDesktop();  // false in tests, where windows can neither be raised nor grab the mouse

QImage ImageOf(const Surface& surface);  // It shares the pixels, so the caller holds the mutex.

class TopWindow : public QWindow {
 public:
  TopWindow(HWND handle, DWORD style, DWORD ex_style, const RECT& place, std::shared_ptr<Surface> surface);

  HWND Handle() const { return handle_; }
  Surface& GetSurface() const { return *surface_; }
  void PlaceAt(const RECT& place);
  void ShowAs(int command, bool keep_keyboard_away);  // SW_...
  void ShowDirty();
  void Grab(bool on);
  bool IsMenu() const { return menu_; }  // never has the focus

 protected:
  bool event(QEvent* event) override;
  void exposeEvent(QExposeEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void moveEvent(QMoveEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void keyReleaseEvent(QKeyEvent* event) override;

 private:
  void PutAt(const RECT& place);
  void Paint(const QRect& area);
  void ReportPlace();
  void NoticeRestored();
  void ChooseOwner(bool is_only_to_be_seen);
  void CatchUp();
  void ReportMouse(UINT message, const QMouseEvent& event);
  void ReportKey(const input::Key& key);
  static void ReportComposed(std::int64_t before);
  void CorrectPlace(const QMouseEvent& event);
  POINT Inside(QPointF screen) const;

  HWND handle_;
  std::shared_ptr<Surface> surface_;
  QBackingStore pixels_{this};
  QPointer<QWindow> owner_;
  bool menu_, has_caption_, fixed_size_;
  bool rises_when_shown_ = false;
  QPoint wheel_;  // how far the wheel has turned since the last whole line
  QElapsedTimer since_placed_;
  std::optional<RECT> place_after_icon_;
};
