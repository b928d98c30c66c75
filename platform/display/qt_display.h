// The screen for the window tree: each call becomes a task on the display thread.
#pragma once

#include <QPointer>
#include <QTimer>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "platform/display/top_window.h"

class QtDisplay : public DisplayDriver {
 public:
  explicit QtDisplay(bool is_user_elsewhere = false);
  void Close();  // before Qt ends; threads that still run may go on calling

  void Create(HWND window, HWND owner, const std::string& title, DWORD style, DWORD ex_style, const RECT& place,
              std::shared_ptr<Surface> surface) override;
  void Destroy(HWND window) override;
  void Place(HWND window, const RECT& place) override;
  void Show(HWND window, int command) override;
  void SetTitle(HWND window, const std::string& title) override;
  void SetIcon(HWND window, HICON icon) override;
  void Raise(HWND window, bool activate) override;
  void TakeKeyboard(HWND window) override;
  void Enabled(HWND window) override;
  void SetShape(HWND window, std::optional<Region> shape) override;
  void SetTopmost(HWND window, bool on) override;
  void Grab(HWND window, bool on) override;
  void SetCursor(HCURSOR cursor) override;
  void MoveCursor(POINT screen) override;
  void Present(HWND window) override;
  void Beep() override;
  void UnlockCapitals() override;
  void OfferText(const std::string& text) override;
  void ReadText(std::function<void(std::optional<std::string>)> read) override;

  // On the display thread.
  static QtDisplay* Get();
  TopWindow* Find(HWND window);
  std::vector<TopWindow*> Showing() const;  // the front one last
  QWindow* SystemDialogOver(const QWindow& owner) const;
  bool RaiseSystemDialog(const QWindow& owner) const;  // false: there is none over it
  bool IsBeingPlaced(HWND window);
  TopWindow* Grabber() const { return grabber_; }
  void UserIsHere();  // Called for a click, which may come before the keyboard's focus.
  void FocusMoved();  // or may have moved
  bool IsUserElsewhere() const;

 private:
  void With(HWND window, std::function<void(TopWindow&)> task);
  void Activate(TopWindow& window);
  void RequestKeyboard(TopWindow& window);
  bool HasUserGoneAgain() const;
  void NoteWhereTheUserIs(QWindow* focus);
  bool IsDesktopComplying(TopWindow* focus);
  void ReportFocus(HWND now);
  void ClipboardChanged();

  std::map<HWND, std::unique_ptr<TopWindow>> windows_;
  TopWindow* grabber_ = nullptr;
  QCursor cursor_;
  HWND asked_ = 0;      // The desktop was asked to give this window the keyboard, and may still be doing so.
  HWND reported_ = 0;   // the window that has the keyboard, as far as the program knows
  QTimer focus_watch_;  // runs while the desktop may still comply, or Qt doesn't know which window has the keyboard
  // The last window of this program that had the keyboard. None while the desktop is about to move the keyboard here.
  QPointer<QWindow> last_in_use_;
  bool user_has_left_ = false;  // for another program, while that window was open
  bool offering_ = false;

  std::mutex mutex_;
  std::set<HWND> drawn_;  // Guarded by the mutex, as is placing_.
  std::map<HWND, int> placing_;
};
