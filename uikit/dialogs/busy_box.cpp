/*
 * Shows a small box over a long operation and lets the user cancel it. A timer on a hidden
 * listener window calls Tick, which moves state_ from waiting to just shown to shown; the same
 * listener counts modal dialogs and hides the box while one is open. The operation sets texts and
 * calls IsCancelled or WaitUntil, which serve the messages that the timer and the button depend
 * on. Finish undoes what the constructor and Appear did, and the destructor calls it.
 */
#include "uikit/dialogs/busy_box.h"

#include "core/app/window_messages.h"
#include "platform/frame/win_thread.h"
#include "platform/window/hold_keys.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/modal_notice.h"

namespace uikit {
namespace {

using namespace layout;

constexpr unsigned kBox = 320, kFirstLine = 324, kText = 322, kCancel = 323;
constexpr unsigned kTimer = 1;

const DialogTable kBusyBox{
    kBox,
    "",
    {.width = 236, .height = 94},
    Icon{50}.At(5, 5, 18, 20),
    Label{kFirstLine, ""}.Plain().At(27, 10, 182, 10),
    Label{kText, ""}.Plain().At(27, 22, 182, 10),
    Button{kCancel, ""}.OwnerDrawn().At(98, 55, 40, 20),
};

bool IsEnabled(HWND window) { return window && IsWindowEnabled(window); }

}  // namespace

BusyBox::BusyBox(HWND owner, HWND frame, std::string_view title, std::string_view text, Cancelling cancelling,
                 int delay_seconds)
    : title_(title),
      owner_(owner),
      frame_(frame),
      owner_was_enabled_(IsEnabled(owner)),
      frame_was_enabled_(IsEnabled(frame)),
      cancellable_(cancelling),
      text_(text) {
  if (frame_) cursor_.emplace(frame_);
  // IsCancelled serves all messages, and the user may already be typing for the window that comes next.
  HoldKeys(frame_, true);
  HoldKeys(owner_, true);
  listener_.Create({.style = WS_POPUP});
  // Boxes can nest: the newest one gets the modal notices, and Finish hands them back to the one
  // before. So boxes must finish in the reverse order of their creation.
  former_listener_ = GetBusyNoticeWindow();
  SetBusyNoticeWindow(listener_);
  if (delay_seconds)
    StartTimer(delay_seconds);
  else
    Tick();
}

BusyBox::~BusyBox() { Finish(); }

// One timer id serves both purposes, so a new start replaces the running timer: after a delay of 3
// seconds, Appear turns it into a tick each second.
void BusyBox::StartTimer(int seconds) { listener_.SetTimer(kTimer, unsigned(seconds) * 1000); }

// ---- What the operation calls

void BusyBox::SetText(std::string_view text, bool now, bool appear) {
  const bool was_empty = text_.empty();
  text_ = text;
  text_pending_ = true;
  if (now || was_empty) Refresh();
  if (appear && state_ == State::kWaiting) Tick();
}

void BusyBox::SetFirstLine(std::string_view text) {
  first_line_ = text;
  text_pending_ = true;
}

bool BusyBox::IsCancelled() {
  if (!cancelled_ && !AfxServeWaitingMessages()) cancelled_ = true;
  return cancelled_;
}

bool BusyBox::WaitUntil(const std::function<bool()>& done) {
  // The cancel is tested first, so done is not called again after it, and a wait that a cancel
  // ended returns false.
  return PumpMessagesUntil([&] { return cancelled_ || done(); }, AfxPreTranslateMessage) && !cancelled_;
}

void BusyBox::Finish() {
  // A second call returns here, so the destructor may follow an explicit Finish, and a message
  // served during the wait below may call it too.
  if (state_ == State::kFinishing || state_ == State::kFinished) return;
  if (state_ == State::kJustShown && !cancelled_ && !modal_windows_) {
    // A box that only flashes up would worry people.
    state_ = State::kFinishing;
    // The one-second timer of Appear or Reshow ends this wait through Tick: if the operation ends
    // 0.2 seconds after the box appeared, about 0.8 remain. A press on the button ends it sooner.
    PumpMessagesUntil([this] { return state_ != State::kFinishing; }, AfxPreTranslateMessage);
  }
  state_ = State::kFinished;
  SetBusyNoticeWindow(former_listener_);
  listener_.DestroyWindow();
  // The windows are enabled before the box goes; otherwise Windows would activate some other
  // window in place of a disabled owner.
  if (disabled_) {
    if (frame_was_enabled_) EnableWindow(frame_, true);
    if (owner_was_enabled_) EnableWindow(owner_, true);
  }
  window_.DestroyWindow();
  cursor_.reset();
  HoldKeys(frame_, false);
  HoldKeys(owner_, false);
}

// ---- The box

void BusyBox::Tick() {
  switch (state_) {
    case State::kWaiting:
      if (!modal_windows_) Appear();
      break;
    case State::kJustShown:
      state_ = State::kShown;
      [[fallthrough]];
    case State::kShown:
      if (text_pending_) Refresh();
      break;
    case State::kFinishing:
      state_ = State::kFinished;
      break;
    case State::kFinished:
      break;
  }
}

void BusyBox::Appear() {
  state_ = State::kJustShown;
  if (frame_) BusyCursor::Release();
  disabled_ = true;
  if (frame_) EnableWindow(frame_, false);
  if (owner_) EnableWindow(owner_, false);
  window_.Create(kBox, owner_ ? owner_ : frame_);
  window_.SetWindowText(title_);
  const HWND button = window_.GetDlgItem(kCancel);
  SetWindowText(button, LoadString(AlertButtonCaptionId(IDCANCEL)));
  if (!cancellable_) ::ShowWindow(button, SW_HIDE);
  Refresh();
  window_.CenterWindow();
  window_.ShowWindow(SW_SHOW);
  // Paints now, because the operation may not serve messages for a while.
  window_.UpdateWindow();
  StartTimer(1);
}

void BusyBox::Refresh() {
  // Before the window exists the text stays pending, and Appear shows it.
  if (!window_.m_hWnd) return;
  text_pending_ = false;
  window_.first_line.SetText(first_line_);
  window_.text.SetText(text_);
  window_.UpdateWindow();
}

void BusyBox::Reshow() {
  if (state_ == State::kFinishing || state_ == State::kFinished || cancelled_ || !window_.m_hWnd) return;
  Refresh();
  window_.ShowWindow(SW_SHOW);
  window_.UpdateWindow();
  state_ = State::kJustShown;
  StartTimer(1);
}

void BusyBox::CancelPressed() {
  // The operation is already over, so the press just ends the wait in Finish.
  if (state_ == State::kFinishing) {
    state_ = State::kFinished;
    return;
  }
  // Set before the call, so that an override can take it back with Resume.
  cancelled_ = true;
  OnCancelRequested();
}

void BusyBox::Resume() {
  cancelled_ = false;
  Reshow();
}

void BusyBox::OnModalChange(bool opened) {
  constexpr int kNewDelay = 3;
  const bool shown = window_.m_hWnd != 0;
  if (opened) {
    // Modal dialogs nest, so the first opening hides the box and the last closing brings it back:
    // the count runs 1, 2, 1, 0 for two of them.
    if (modal_windows_++) return;
    listener_.KillTimer(kTimer);
    if (shown)
      window_.ShowWindow(SW_HIDE);
    else if (frame_)
      BusyCursor::LetWindowReact(true);
    return;
  }
  // The opening killed the timer that would have ended the wait in Finish, so the closing ends it.
  if (state_ == State::kFinishing) state_ = State::kFinished;
  if (modal_windows_ && --modal_windows_) return;
  if (shown) return Reshow();
  if (frame_) BusyCursor::LetWindowReact(false);
  StartTimer(kNewDelay);
}

const MessageMap& BusyBox::Listener::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {On(wm::kModalChange, &Listener::OnModalChange), On(WM_TIMER, &Listener::OnTimer)}};
  return map;
}

LRESULT BusyBox::Listener::OnModalChange(WPARAM opened, LPARAM) {
  box.OnModalChange(opened);
  return 0;
}

void BusyBox::Listener::OnTimer(UINT) { box.Tick(); }

BusyBox::Window::Window(BusyBox& owner)
    : box(owner),
      first_line(*this, kFirstLine, {.center = true, .own_paint = true}),
      text(*this, kText, {.center = true, .own_paint = true}) {}

const MessageMap& BusyBox::Window::Messages() {
  static const MessageMap map{XDialog::Messages(), {OnCommand(kCancel, &Window::OnButton)}};
  return map;
}

void BusyBox::Window::OnButton() { box.CancelPressed(); }

// Enter and Escape both arrive here. The base class is not called, so the keys do not close the
// box themselves.
void BusyBox::Window::OnOK() {
  if (box.cancellable_)
    box.CancelPressed();
  else
    MessageBeep();
}

void BusyBox::Window::OnCancel() { OnOK(); }

}  // namespace uikit
