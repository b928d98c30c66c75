// The box of a long operation on the windows' thread. It appears only when the operation lasts longer than a delay.
//
//   BusyBox box(owner, main_frame, "Import", "Reading messages", kCancellable, 3);
//   while (ImportNext())
//     if (box.IsCancelled()) break;
//
// The operation calls IsCancelled between its steps, which processes window messages. The owner and the frame are
// disabled while the box is up. The box hides while a modal dialog is open.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/base/busy_cursor.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xstatic.h"

namespace uikit {

enum Cancelling : bool { kNotCancellable, kCancellable };

class BusyBox {
 public:
  BusyBox(HWND owner, HWND frame, std::string_view title, std::string_view text, Cancelling cancelling,
          int delay_seconds);
  virtual ~BusyBox();
  BusyBox(const BusyBox&) = delete;
  BusyBox& operator=(const BusyBox&) = delete;

  // Shown within a second, or at once with `now`. `appear` ends the delay.
  void SetText(std::string_view text, bool now = false, bool appear = false);
  void SetFirstLine(std::string_view text);
  const std::string& GetText() const { return text_; }
  bool IsCancelled();
  // Serves the windows until the condition holds; false if the user cancels first.
  bool WaitUntil(const std::function<bool()>& done);
  void Finish();  // Closes the box before this object is destroyed.

 protected:
  virtual void OnCancelRequested() {}
  void Resume();  // Withdraws a request to cancel.

  const std::string title_;

 private:
  enum class State { kWaiting, kJustShown, kShown, kFinishing, kFinished };

  // Receives the notices of modal dialogs and the timer.
  struct Listener : CWnd {
    explicit Listener(BusyBox& owner) : box(owner) {}
    const MessageMap& Messages() override;
    LRESULT OnModalChange(WPARAM opened, LPARAM);
    void OnTimer(UINT);
    BusyBox& box;
  };
  struct Window : XDialog {
    explicit Window(BusyBox& owner);
    const MessageMap& Messages() override;
    void OnOK() override;
    void OnCancel() override;
    void OnButton();
    BusyBox& box;
    XStatic first_line, text;
  };

  void Tick();
  void Appear();
  void Refresh();
  void Reshow();
  void CancelPressed();
  void OnModalChange(bool opened);
  void StartTimer(int seconds);

  const HWND owner_, frame_;
  const bool owner_was_enabled_, frame_was_enabled_, cancellable_;
  std::string text_, first_line_;
  State state_ = State::kWaiting;
  int modal_windows_ = 0;
  bool cancelled_ = false, text_pending_ = false, disabled_ = false;
  std::optional<BusyCursor> cursor_;
  Listener listener_{*this};
  HWND former_listener_ = 0;
  Window window_{*this};
};

}  // namespace uikit
