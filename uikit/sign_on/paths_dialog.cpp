#include "uikit/sign_on/paths_dialog.h"

#include <algorithm>
#include <vector>

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/settings/path_dialog.h"
#include "uikit/sign_on/strings.h"

namespace uikit {
namespace {

using namespace layout;

enum : unsigned { kPathsDialog = 220, kAdmin, kMail, kNews, kBrowseAdmin, kBrowseMail, kBrowseNews };
constexpr std::size_t kRemembered = 4;
constexpr int kPathWidth = 48;
constexpr char kSection[] = "PATHS";

const DialogTable kTable{
    kPathsDialog,
    "Larkmoor file paths",
    Row{Label{"&Configuration path:"}, Combo{kAdmin}.Editable().Width(kPathWidth),
        layout::Button{kBrowseAdmin, "&Browse..."}},
    Row{Label{"&Email path:"}, Combo{kMail}.Editable().Width(kPathWidth), layout::Button{kBrowseMail, "B&rowse..."}},
    Row{Label{"&News path:"}, Combo{kNews}.Editable().Width(kPathWidth), layout::Button{kBrowseNews, "Br&owse..."}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// The paths with the same number belong together.
std::vector<FilePaths> LoadHistory(const ProfileStore& settings) {
  std::vector<FilePaths> history;
  for (std::size_t i = 1; i <= kRemembered; i++) {
    const auto read = [&](const char* key) {
      return AddTrailingSlash(settings.GetString(kSection, {}, key + std::to_string(i)));
    };
    if (!read("Adminpath").empty()) history.push_back({read("Adminpath"), read("Mailpath"), read("Newspath")});
  }
  return history;
}

void SaveHistory(ProfileStore& settings, std::vector<FilePaths> history) {
  history.resize(kRemembered);
  for (std::size_t i = 0; i < kRemembered; i++) {
    const std::string number = std::to_string(i + 1);
    settings.SetString(kSection, {}, "Adminpath" + number, history[i].admin);
    settings.SetString(kSection, {}, "Mailpath" + number, history[i].mail);
    settings.SetString(kSection, {}, "Newspath" + number, history[i].news);
  }
}

std::string AsFolder(std::string_view text) { return AddTrailingSlash(std::string(Trim(text))); }

class PathsDialog : public XModalDialog {
 public:
  PathsDialog(HWND owner, ProfileFile& settings, const PathChecks& checks)
      : XModalDialog(kPathsDialog, owner), settings_(settings), checks_(checks), history_(LoadHistory(settings)) {}

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnControl(kAdmin, CBN_EDITCHANGE, &PathsDialog::OnAdminTyped),
                                    OnControl(kAdmin, CBN_SELCHANGE, &PathsDialog::OnAdminChosen),
                                    OnCommandRange(kBrowseAdmin, kBrowseNews, &PathsDialog::OnBrowse),
                                }};
    return map;
  }

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    for (const FilePaths& paths : history_) {
      admin_.SelectString(paths.admin);
      mail_.SelectString(paths.mail);
      news_.SelectString(paths.news);
    }
    const FilePaths& current = history_.empty() ? checks_.usual : history_.front();
    Show(admin_, current.admin);
    Show(mail_, current.mail);
    Show(news_, current.news);
    return result;
  }

  static void Show(XComboBox& field, const std::string& path) {
    field.SetCurSel(-1);
    field.SetWindowText(path);
  }

  // The mail and news paths that were last used with it, or else its own subfolders.
  void Follow(const std::string& admin) {
    const auto known = std::ranges::find(history_, admin, &FilePaths::admin);
    Show(mail_, known != history_.end() ? known->mail : admin.empty() ? admin : admin + "MAIL/");
    Show(news_, known != history_.end() ? known->news : admin.empty() ? admin : admin + "NEWS/");
  }
  void OnAdminTyped() { Follow(Chosen().admin); }
  void OnAdminChosen() { Follow(AsFolder(admin_.GetText().text)); }

  void OnBrowse(UINT button) {
    XComboBox& field = button == kBrowseAdmin ? admin_ : button == kBrowseMail ? mail_ : news_;
    std::string path = field.GetWindowText();
    if (!ChoosePath(m_hWnd, path)) return;
    Show(field, AsFolder(path));
    if (button == kBrowseAdmin) Follow(AsFolder(path));
  }

  FilePaths Chosen() const {
    return {AsFolder(admin_.GetWindowText()), AsFolder(mail_.GetWindowText()), AsFolder(news_.GetWindowText())};
  }

  void GetInvalidControl(InvalidField& invalid) override {
    const FilePaths paths = Chosen();
    admin_.RequireText(invalid, text::kFilePathsTitle, text::kServerPathBlank, paths.admin);
    mail_.RequireText(invalid, text::kFilePathsTitle, text::kMailPathBlank, paths.mail);
    news_.RequireText(invalid, text::kFilePathsTitle, text::kNewsPathBlank, paths.news);
    if (!invalid.id && !checks_.confirm_admin(paths)) invalid.id = kAdmin;
    if (!invalid.id && !checks_.confirm_mail(paths)) invalid.id = kMail;
    if (!invalid.id && !checks_.confirm_news(paths)) invalid.id = kNews;
  }

  void OnOK() override {
    if (!Validate()) return;
    const FilePaths chosen = Chosen();
    std::erase_if(history_, [&](const FilePaths& paths) { return paths.admin == chosen.admin; });
    history_.insert(history_.begin(), chosen);
    SaveHistory(settings_, history_);
    settings_.Save();
    EndDialog(IDOK);
  }

  ProfileFile& settings_;
  const PathChecks& checks_;
  std::vector<FilePaths> history_;
  XComboBox admin_{*this, kAdmin}, mail_{*this, kMail}, news_{*this, kNews};
};

}  // namespace

bool RunPathsDialog(HWND owner, ProfileFile& settings, const PathChecks& checks) {
  return PathsDialog(owner, settings, checks).DoModal() == IDOK;
}

}  // namespace uikit
