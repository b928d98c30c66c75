/*
 * Checks a nickname and password with the service and gives up after a fixed number of attempts.
 * OnUse counts the attempt and posts the request; LogIn runs the check, then quits or sends the
 * user back to the box to correct. The nickname is passed through the shared state, which
 * OnNewUser also uses to ask for a new user instead of a login.
 */
#include "games/app/dialogs/login_dlg.h"

#include "core/base/text.h"
#include "games/app/dialogs/user_setup_dlg.h"
#include "games/app/session/login_check.h"
#include "games/client/api/client_api.h"
#include "games/client/texts.h"
#include "outside/languages/english/app.h"

namespace games {
namespace {

constexpr UINT kLoginRequest = kFirstRequestMessage;
// A remembered password that failed counts as the first attempt: attempts_ then starts at 1, the
// first try here makes it 2 and may be repeated, and the second makes it 3 and is the last.
constexpr int kMostAttempts = 3;

}  // namespace

const MessageMap& CLoginDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kPasswordBox, skin::kChanged, &CLoginDlg::OnPasswordChanged),
                                  OnControl(kPasswordBox, skin::kGotFocus, &CLoginDlg::OnPasswordFocus),
                                  OnControl(kNameBox, skin::kGotFocus, &CLoginDlg::OnNameFocus),
                                  OnCommand(kNewUser, &CLoginDlg::OnNewUser),
                                  OnCommand(kUse, &CLoginDlg::OnUse),
                                  On(kLoginRequest, &CLoginDlg::LogIn),
                              }};
  return map;
}

skin::Form CLoginDlg::Layout() {
  using namespace skin;
  MakeNicknameBox(name_);
  password_.SetPassword(true);
  password_.SetConvertCase(CTSEditBox::kCapitals);
  password_.SetMaxLength(kPasswordLength);
  // The Use button starts disabled because the password box is empty; OnPasswordChanged enables
  // it.
  return Popup(Title(text::kLoginTitle),
               {Field(text::kNicknameLabel, Put(name_, kNameBox)),
                Field(text::kLoginPasswordLabel, Put(password_, kPasswordBox).Focused()),
                Put(remember_, kRemember, text::kRememberPassword)},
               {Put(use_, kUse, text::kUseButton).Default().Disabled(), Button(kNewUser, text::kNewUserButton)});
}

bool CLoginDlg::OnInitDialog() {
  name_.SetText(state().nickname);
  return InitDialog();
}

void CLoginDlg::OnNewUser() {
  state().nickname = core::Trim(name_.GetText());
  state().new_user = true;
  SendQuit(kDone);
}

void CLoginDlg::OnUse() {
  attempts_++;
  PostEvent(kLoginRequest);
}

LRESULT CLoginDlg::LogIn(WPARAM, LPARAM) {
  // Chosen inside the request but used after it has returned. It stays null when the dialog quits
  // or its window has gone, so no control is touched then.
  CTSEditBox* to_correct = nullptr;
  const HWND window = m_hWnd;  // It may be closed while a message box is open.
  Request("Login", [&] {
    state().nickname = core::Trim(name_.GetText());
    const LoginResult result = CheckLogin(app(), state().nickname, password_.GetText());
    if (result.logged_in) {
      RememberUser();
      SendQuit(kDone);
    } else if (result.message.empty() && api()->CheckConnection() != ts_error::kOk) {
      // An empty message alone does not lead here. If the connection is still good, the try counts
      // as an ordinary failed attempt, and no box is shown while attempts remain.
      SendQuit(kGivenUp);  // the user knows already that the connection is lost
    } else if (attempts_ < kMostAttempts) {
      if (!result.message.empty()) ShowMessageBox(result.message, MessageStyle::kNotice);
      if (IsWindow(window)) to_correct = result.wrong_password ? &password_ : &name_;
    } else {
      const std::string end = LoadLangString(text::kTooManyLogins);
      ShowMessageBox(result.message.empty() ? end : ClientText(text::kLastLoginFailed, end), MessageStyle::kNotice);
      if (IsWindow(window)) SendQuit(kGivenUp);
    }
  });
  if (to_correct) {
    use_.SetCaption(LoadLangString(text::kRetryButton));
    to_correct->TypeAgain();
  }
  return 0;
}

void CLoginDlg::RememberUser() {
  // Removed and added again so that the stored password is replaced. With the box unticked an
  // empty password is stored, which keeps the nickname but not the password.
  settings().RemoveUser(state().nickname);
  settings().AddUser(state().nickname, remember_.GetValue() ? password_.GetText() : "");
  if (!settings().Save()) ShowMessageBox(text::kClientIdNotSaved);
}

}  // namespace games
