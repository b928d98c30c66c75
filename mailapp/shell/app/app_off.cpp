/*
 * Runs the message loop of the signed-on session, keeps the list of open documents and takes the
 * session down. Run alternates between idle work and single messages, and looks for other
 * programs' notices after each message. PreTranslateMessage sees a message before its window does;
 * there the time of the last input is noted and blocked input is dropped. The accessors reach
 * through services_, so they may be used only between InitInstance, which makes it, and
 * ExitInstance, which ends it.
 */
#include "mailapp/shell/app/app_off.h"

#include <algorithm>

#include "core/app/idle_task.h"
#include "core/base/format.h"
#include "core/kit/randomness.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/files/viewed_copies.h"
#include "mailapp/editor/spelling/start_spelling.h"
#include "mailapp/shell/app/app_services.h"
#include "mailapp/shell/app/strings.h"
#include "mailapp/shell/frame/find_replace_dialog.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/news/open_news.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/strings.h"
#include "uikit/lists/hover_tracker.h"

namespace mailapp {
namespace {

// What the user does on purpose: keys and buttons, but no moves of the mouse.
bool IsInput(UINT message) {
  // The range covers press, release and double click of the left button on title bars and borders.
  return (message >= WM_NCLBUTTONDOWN && message <= WM_NCLBUTTONDBLCLK) || message == WM_KEYDOWN ||
         message == WM_KEYUP || message == WM_SYSKEYDOWN || message == WM_SYSKEYUP ||
         (IsMouseMessage(message) && message != WM_MOUSEMOVE);
}

bool IsHelpKey(const MSG& message) { return message.message == WM_KEYDOWN && message.wParam == VK_F1; }

bool IsPlainInsertKey(const MSG& message) {
  // GetKeyState is negative while a key is down. Shift+Insert and Ctrl+Insert are the old keys for
  // paste and copy, and must not switch overtyping.
  return message.message == WM_KEYDOWN && message.wParam == VK_INSERT && GetKeyState(VK_SHIFT) >= 0 &&
         GetKeyState(VK_CONTROL) >= 0;
}

}  // namespace

AppOff& GetApp() { return static_cast<AppOff&>(*AfxGetApp()); }

AppOff::AppOff() { m_pszAppName = LoadString(text::kProgramName); }

// After a normal run services_ is already gone and this call does nothing. It does the work when
// the object ends without one.
AppOff::~AppOff() { AppOff::ExitInstance(); }

const store::Installation& AppOff::installation() const { return services_->files.installation(); }
store::UserFiles& AppOff::files() const { return services_->files; }
items::OfflineMailBase& AppOff::mail() const { return services_->mail; }
const items::ScoreRules& AppOff::score_rules() const { return services_->score_rules; }
core::ProfileFile& AppOff::settings() const { return services_->settings; }
std::uint16_t AppOff::seat() const { return std::uint16_t(installation().seat); }
std::string AppOff::user_name() const {
  const std::optional<store::User> user = installation().seats->FindUser(seat());
  return user ? user->name : user_name_;
}
std::string AppOff::user_folder() const { return services_->files.folder(); }
FrameOff& AppOff::frame() const { return *services_->frame; }

// ---- Documents

bool AppOff::OpenFrame(DocOff* document, const DocTemplate& how) {
  // Listed before the window is made, so that Documents() and IsOpen() know the document while its
  // frame and view are being built.
  documents_.push_back(document);
  const CMultiDocTemplate parts(how.kind, {.document = nullptr, .frame = how.make_frame, .view = how.make_view});
  // The view of a frame that fails must not take the document with it.
  const bool auto_delete = std::exchange(document->m_bAutoDelete, false);
  CFrameWnd* made = parts.CreateNewFrame(document);
  document->m_bAutoDelete = auto_delete;
  if (!made) {
    delete document;
    AfxMessageBox(LoadString(text::kCannotCreateDocument));
    return false;
  }
  document->SetFrameIcon();
  parts.InitialUpdateFrame(made, document);
  return true;
}

bool AppOff::IsOpen(const DocOff* document) const {
  // Only addresses are compared and the pointer is never followed, so it may belong to a document
  // that has been deleted.
  return std::ranges::find(documents_, document) != documents_.end();
}

// RestoreDeskEntry has raised the counter to the highest number on the desk: with "Stand3" there,
// this gives "Stand4".
std::string AppOff::NextStandName() { return core::FormatStr("Stand%1!lu!", ++last_stand_); }
std::string AppOff::NextMailListName() { return core::FormatStr("MailList %1!lu!", ++last_mail_list_); }

// ---- The message loop

int AppOff::Run() {
  int count = 0;  // The first round of idle work lets the buttons ask for their state.
  for (MSG next;;) {
    while (!PeekMessage(&next, 0, 0, 0, PM_NOREMOVE) && OnIdle(std::exchange(count, 1))) continue;
    if (!PumpMessage()) return ExitInstance();
    // Only a message that may have changed something starts again with round 0, in which buttons
    // ask for their state.
    if (IsIdleMessage(m_msgCur)) count = 0;
    ApplyNotices();
  }
}

// Whoever holds the mouse is in the midst of a drag.
void AppOff::ApplyNotices() {
  if (m_pMainWnd && IsRunning() && !input_blocked_ && !GetCapture()) frame().ApplyNotices();
}

// Unsigned subtraction stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 gives 32.
DWORD AppOff::GetIdleTime() const { return GetTickCount() - last_input_; }

bool AppOff::OnIdle(int count) {
  if (CWinApp::OnIdle(count) || (IsRunning() && core::RunIdleTasks(GetIdleTime()))) return true;
  core::EntropyStir();
  return false;
}

bool AppOff::PreTranslateMessage(const MSG& message) {
  if (IsInput(message.message)) {
    last_input_ = GetTickCount();
    core::EntropyFeed(core::FormatStr("%1!lu! %2!lu! %3!lu!", message.wParam, message.lParam, message.time));
    // Blocked input still counts as activity, but the main window never gets it. Dialogs are
    // top-level windows of their own and go on working.
    if (input_blocked_ && GetTopLevelWindow(message.hwnd) == main_window()) return true;
    if (IsPlainInsertKey(message)) overtyping_ = !overtyping_;
  }
  if (IsHelpKey(message)) return OnCmdMsg({.id = ID_HELP});  // also in dialogs, which have no key tables
  if (!m_pMainWnd) return CWinApp::PreTranslateMessage(message);
  if (!input_blocked_) frame().hover_tracker().OnMessage(message);
  const FindReplaceDialog* find = frame().find_dialog();
  // The find dialog is modeless, so its keys must be offered to it here, before the framework's
  // handling.
  return (find && IsDialogMessage(find->window(), message)) || CWinApp::PreTranslateMessage(message);
}

int AppOff::DoMessageBox(std::string_view text, UINT type) {
  if (!services_) return CWinApp::DoMessageBox(text, type);
  if (!(type & MB_ICONMASK)) {
    const UINT buttons = type & MB_TYPEMASK;
    // A box that asks for no icon gets one by its buttons: MB_OK an exclamation mark, MB_YESNO a
    // question mark.
    type |= buttons == MB_OK || buttons == MB_OKCANCEL ? MB_ICONEXCLAMATION : MB_ICONQUESTION;
  }
  return uikit::AlertBoxText(CWnd::GetSafeOwner(), type, {}, text);
}

int AppOff::ExitInstance() {
  if (!services_) return exit_code_;
  // Set before the windows go, so that IsRunning() is false and neither notices nor idle tasks
  // start during the teardown.
  closing_ = true;
  // The frame deletes itself with its window, so it is looked up by the kept handle and not by the
  // pointer.
  if (CWnd* frame = CWnd::FromHandle(services_->frame_window)) frame->DestroyWindow();
  StopNews();
  DeleteViewedCopies();
  // The environment holds a pointer to the settings, and the user rights below one to the seat
  // tables. Both must be cleared before services_ is reset.
  GetDisplayEnvironment() = {};
  StopSpelling();
  services_->settings.Save();
  uikit::StopAlertThread();
  core::GetUserRights().SetTables(nullptr);
  services_.reset();
  return exit_code_;
}

}  // namespace mailapp
