// The commands that need no window.
#include "mailapp/admin/admin_commands.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_services.h"
#include "mailapp/shell/app/guide.h"
#include "mailapp/shell/app/strings.h"
#include "mailapp/windows/boxes/stand_wizard.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/settings/about_box.h"
#include "uikit/sign_on/guide_window.h"

namespace mailapp {
namespace {

class OfflineAboutBox : public uikit::AboutBox {
 public:
  explicit OfflineAboutBox(HWND owner) : AboutBox(kDialog, owner, LoadString(text::kOfflineProgram)) {}

 private:
  static constexpr unsigned kNotices = 1220;

  bool OnInitDialog() override {
    AboutBox::OnInitDialog();
    SetDlgItemText(m_hWnd, kNotices, LoadString(text::kAboutNotices));
    ::SetFocus(GetDlgItem(IDOK));
    // False tells the dialog code that the focus is already set. With true it would move the focus
    // to its own first choice.
    return false;
  }
};

}  // namespace

// The framework's map comes first and this program's entries are added to it. The map is built
// once, at the first call. ID_HELP closes the range given to OnHelp, so F1, which
// PreTranslateMessage turns into that command, ends there too.
const MessageMap& AppOff::Messages() {
  static const MessageMap map{CWinApp::Messages(),
                              {
                                  OnCommand(command::kNewNewsstand, &AppOff::OnNewStand),
                                  OnCommand(command::kNewMailbox, &AppOff::OnNewMailbox),
                                  OnCommand(command::kNewMailList, &AppOff::OnNewMailList),
                                  OnCommand(command::kShowTips, &AppOff::OnToggleTips),
                                  OnUpdate(command::kShowTips, &AppOff::OnUpdateTips),
                                  OnCommand(ID_FILE_PRINT_SETUP, &AppOff::OnPrintSetup),
                                  OnCommand(ID_APP_ABOUT, &AppOff::OnAbout),
                                  OnCommand(ID_APP_EXIT, &AppOff::OnExit),
                                  OnCommand(command::kTutorial, &AppOff::OnHelp),
                                  OnCommand(ID_HELP_INDEX, &AppOff::OnHelp),
                                  OnCommandRange(ID_HELP_USING, ID_HELP, &AppOff::OnHelp),
                              }};
  return map;
}

// The name is drawn before the wizard opens, so a cancelled wizard uses up its number: after
// "Stand3" is cancelled, the next offer is "Stand4".
void AppOff::OnNewStand() { RunStandWizard(main_window(), NextStandName()); }
void AppOff::OnNewMailbox() { RunMailBoxWizard(main_window()); }
void AppOff::OnNewMailList() { RunMailListWizard(main_window()); }

void AppOff::OnToggleTips() { services_->tips.ToggleTipsAtStartup(main_window()); }
void AppOff::OnUpdateTips(CCmdUI& ui) { ui.SetCheck(services_->tips.AreShownAtStartup()); }

void AppOff::OnPrintSetup() {
  uikit::XPrintDialog dialog(main_window());
  // The dialog works on its own settings, and only OK hands them back. Any other ending leaves the
  // program's printer as it was.
  dialog.settings = GetProgramPrinter();
  if (dialog.DoModal() == IDOK) SetProgramPrinter(dialog.settings);
}

void AppOff::OnAbout() { OfflineAboutBox(main_window()).DoModal(); }
void AppOff::OnHelp() { uikit::ShowGuide(LoadString(text::kGuideTitle), GuideText()); }
// Posted, not sent, so that the command has returned before the frame begins to close. The exit
// thus takes the same way as closing the window.
void AppOff::OnExit() { PostMessage(main_window(), WM_CLOSE); }

}  // namespace mailapp
