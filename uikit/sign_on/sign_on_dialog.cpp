#include "uikit/sign_on/sign_on_dialog.h"

#include "core/base/text.h"
#include "message/header/address_checker.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/draw/pictures.h"
#include "uikit/lists/history_combo.h"
#include "uikit/settings/about_box.h"
#include "uikit/sign_on/strings.h"

namespace uikit {
namespace {

using namespace layout;

enum : unsigned { kTitle = 201, kVersion = 202, kBuilt = 205, kSignOnDialog = 210, kName, kPassword, kPaths };
constexpr int kRememberedNames = 10;

const DialogTable kTable{
    kSignOnDialog,
    "Sign on",
    {.width = 250},
    Row{Icon{picture::kLark},
        Column{Label{kTitle, ""}.Lines(2).Grow(), Label{kVersion, ""}.Grow(), Label{kBuilt, ""}.Grow()}},
    Line{},
    Row{Label{"&Sign on as:"}, Combo{kName}.Editable()},
    Row{Label{"&Password:"}, Edit{kPassword}.Password()},
    Buttons{IDOK, IDCANCEL, layout::Button{kPaths, "P&aths..."}, ID_HELP},
};

class SignOnDialog : public AboutBox {
 public:
  SignOnDialog(HWND owner, const std::string& title, ProfileFile& settings, const SignOnChecks& checks)
      : AboutBox(kSignOnDialog, owner, title), settings_(settings), checks_(checks) {}

  const MessageMap& Messages() override {
    static const MessageMap map{AboutBox::Messages(), {OnCommand(kPaths, &SignOnDialog::OnPaths)}};
    return map;
  }

 private:
  bool OnInitDialog() override {
    AboutBox::OnInitDialog();
    SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(picture::kLark)));
    name_.Load(settings_);
    if (!checks_.name.empty()) name_.SetWindowText(checks_.name);
    ::SetFocus(name_.GetText().text.empty() ? name_.m_hWnd : password_.m_hWnd);
    return false;
  }

  void GetInvalidControl(InvalidField& invalid) override {
    const std::string name = Name();
    name_.RequireText(invalid, text::kLoginTitle, text::kSignOnNameBlank, name);
    if (!invalid.id && !message::AddressChecker(LoadString(text::kLoginTitle)).CheckIdentity(name)) invalid.id = kName;
  }

  void OnOK() override {
    if (!Validate()) return;
    const std::string name = Name();
    switch (checks_.sign_on(name, password_.GetText())) {
      case SignOnResult::kDone:
        name_.AddRecent(name);  // not before: it may be the password, typed into the wrong field
        ForgetUnknownNames();
        return EndDialog(IDOK);
      case SignOnResult::kFailed:
        return EndDialog(IDCANCEL);
      case SignOnResult::kRefused:
        password_.Clear();
        password_.SetFocus();
    }
  }

  void OnPaths() { RunPathsDialog(m_hWnd, settings_, checks_.paths); }

  std::string Name() const { return std::string(Trim(name_.GetWindowText())); }

  void ForgetUnknownNames() {
    for (int i = name_.GetCount() - 1; i >= 0; i--)
      if (!checks_.is_known(name_.GetLBText(i))) name_.DeleteString(i);
    SaveNames();
  }

  void SaveNames() {
    name_.Save(settings_, /*purge=*/true);
    settings_.Save();
  }

  ProfileFile& settings_;
  const SignOnChecks& checks_;
  HistoryCombo name_{*this, kName, {"PATHS", "", "Name"}, {.list_limit = kRememberedNames}};
  XEdit password_{*this, kPassword};
};

}  // namespace

bool RunSignOnDialog(HWND owner, const std::string& title, ProfileFile& settings, const SignOnChecks& checks) {
  return SignOnDialog(owner, title, settings, checks).DoModal() == IDOK;
}

void RenameRememberedUser(ProfileFile& settings, const std::string& old_name, const std::string& new_name) {
  for (int number = 1; number <= kRememberedNames; ++number) {
    const std::string key = "Name" + std::to_string(number);
    if (core::EqualsNoCase(settings.GetString("PATHS", "", key), old_name))
      settings.SetString("PATHS", "", key, new_name);
  }
  settings.Save();
}

}  // namespace uikit
