/*
 * Connects the libraries that have no windows to real alerts, file dialogs, progress boxes, the
 * wait cursor and posted notices. CoreWindows owns one implementation of each interface and
 * registers plain pointers to them, which the libraries call from then on. Its destructor
 * withdraws the pointers before the objects go. CheckLowMemory stands apart and passes a shortage
 * on to the frame and its descendants.
 */
#include "uikit/dialogs/core_windows.h"

#include "core/app/window_messages.h"
#include "core/base/busy_cursor.h"
#include "core/base/memory.h"
#include "core/base/prompts.h"
#include "platform/frame/win_app.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/progress_box.h"
#include "uikit/dialogs/strings.h"
#include "uikit/dialogs/system_dialog.h"

namespace uikit {
namespace {

constexpr int kProgressDelay = 3;

// Own buttons get the MB_OK style here; their captions travel separately in the settings that Run
// builds.
UINT StyleOf(const Alert& alert) {
  UINT style = MB_OK;
  switch (alert.buttons) {
    case Alert::Buttons::kOk:
    case Alert::Buttons::kOwn:
      break;
    case Alert::Buttons::kOkCancel:
      style = MB_OKCANCEL;
      break;
    case Alert::Buttons::kRetryCancel:
      style = MB_RETRYCANCEL;
      break;
    case Alert::Buttons::kYesNo:
      style = MB_YESNO;
      break;
    case Alert::Buttons::kYesNoCancel:
      style = MB_YESNOCANCEL;
      break;
  }
  switch (alert.icon) {
    case Alert::Icon::kNone:
      return style;
    case Alert::Icon::kStop:
      return style | MB_ICONSTOP;
    case Alert::Icon::kQuestion:
      return style | MB_ICONQUESTION;
    case Alert::Icon::kWarning:
      return style | MB_ICONEXCLAMATION;
    case Alert::Icon::kInformation:
      return style | MB_ICONINFORMATION;
  }
  return style;
}

class BoxProgress : public Progress {
 public:
  BoxProgress(HWND frame, const std::string& title, const std::string& text)
      : box_(frame, frame, title, text, kProgressDelay) {}
  void SetText(const std::string& text) override {
    box_.SetStepText(text);
    box_.SetText(text);
  }
  void SetDone(std::uint64_t done, std::uint64_t total) override {
    box_.SetTotal(total, text::kPercentDone);
    box_.ShowDone(done);
  }
  bool IsCancelled() override { return box_.IsCancelled(); }

 private:
  ProgressBox box_;
};

class AlertPrompts : public Prompts {
 public:
  Answer Show(const Alert& alert) override { return Run(alert, false); }
  Answer ShowBlocking(const Alert& alert) override { return Run(alert, true); }

  std::unique_ptr<Progress> ShowProgress(const std::string& title, const std::string& text) override {
    // A box needs the thread that serves the windows. Another thread gets the plain base object,
    // so the caller can report its progress without testing for null.
    if (!BusyCursor::IsWindowThread()) return std::make_unique<Progress>();
    return std::make_unique<BoxProgress>(GetDefaultAlertOwner(), title, text);
  }

  std::optional<std::string> ChooseFile(const FileQuestion& question) override {
    SystemDialog<CFileDialog> dialog;
    dialog.owner = GetDefaultAlertOwner();
    dialog.title = question.title;
    dialog.save = question.saving;
    // Saving asks before it replaces an existing file; opening accepts only a file that exists.
    dialog.flags = question.saving ? OFN_OVERWRITEPROMPT : OFN_FILEMUSTEXIST;
    dialog.folder = question.folder;
    dialog.name = question.name;
    if (dialog.DoModal() != IDOK) return std::nullopt;
    return dialog.path;
  }

 private:
  static Answer Run(const Alert& alert, bool blocking) {
    AlertRequest request;
    // A line such as "/home/ann/letters.txt" is laid out as a path because of its leading slash;
    // other lines are centred.
    for (const std::string& line : alert.lines)
      request.Append(line, line.starts_with('/') ? kAlertPath : kAlertCentered);
    const AlertBoxSettings settings{.style = StyleOf(alert) | (alert.second_is_default ? UINT{MB_DEFBUTTON2} : 0),
                                    .title = alert.title,
                                    .captions = alert.own_buttons,
                                    .help = alert.help,
                                    .blocking = blocking};
    // The cast relies on the values of Answer matching the results of RunAlert. An alert with just
    // an OK button leaves no choice, so its result becomes kOk even after Escape.
    const auto answer = Answer(RunAlert(request, settings));
    return alert.buttons == Alert::Buttons::kOk ? kOk : answer;  // also when it was closed
  }
};

class WaitCursor : public BusyDisplay {
 public:
  void ShowWaitCursor(bool wait) override {
    CWinApp* program = AfxGetApp();
    // DoWaitCursor counts its calls. Passing on changes alone keeps the +1 and -1 balanced when
    // the same state is reported twice.
    if (program && wait != waiting_) program->DoWaitCursor(wait ? 1 : -1);
    waiting_ = wait;
  }
  void TellWindow(HWND window, bool busy) override { SendMessage(window, wm::kWindowBusy, busy); }

 private:
  bool waiting_ = false;
};

class Notices : public NoticeSender {
 public:
  void Broadcast(DWORD notice, LPARAM datum) override { Post(HWND_BROADCAST, notice, datum); }
  // Posted rather than sent, so a receiver that is slow or hangs does not hold up this program.
  void Post(HWND window, DWORD notice, LPARAM datum) override { PostMessage(window, message_, notice, datum); }
  bool IsWindow(HWND window) override { return ::IsWindow(window); }

 private:
  // Windows gives the same number to each program that registers the same string, which is how the
  // receiver recognises the notice.
  const UINT message_ = RegisterWindowMessage(kInterAppMessage);
};

}  // namespace

// The libraries hold pointers into this object, so it lives on the heap at a fixed address for as
// long as CoreWindows does.
struct CoreWindows::Parts {
  AlertPrompts prompts;
  WaitCursor cursor;
  Notices notices;
  MailProgram self;
};

CoreWindows::CoreWindows(MailProgram self) : parts_(std::make_unique<Parts>()) {
  parts_->self = self;
  SetPrompts(&parts_->prompts);
  BusyCursor::SetDisplay(&parts_->cursor);
  GetInterApp().SetSender(self, &parts_->notices);
}

CoreWindows::~CoreWindows() {
  // This body runs before parts_ is destroyed, so the libraries let go of the pointers while the
  // objects still exist.
  GetInterApp().SetSender(parts_->self, nullptr);
  BusyCursor::SetDisplay(nullptr);
  SetPrompts(nullptr);
}

void CheckLowMemory(HWND frame) {
  const int lacking = MemoryShortage();
  if (!lacking) return;
  SendMessage(frame, wm::kLowMemory, 0, lacking);
  // The descendants do not include the frame itself, hence the separate message above. The
  // shortage travels in lParam.
  CWnd::SendMessageToDescendants(frame, wm::kLowMemory, 0, lacking);
}

}  // namespace uikit
