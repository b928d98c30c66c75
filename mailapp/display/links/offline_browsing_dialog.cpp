/*
 * Shows the stored URL settings in a modal dialog and, on OK, builds new settings from its fields,
 * stores them and saves the file. Cancel leaves the file as it was, since nothing is written
 * before OK.
 */
#include "mailapp/display/links/offline_browsing_dialog.h"

#include "core/base/text.h"
#include "core/file/profile_file.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/links/strings.h"
#include "mailapp/display/links/url_settings.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

// The controls are numbered on from the dialog, so kProgram is 2681 and kUseAlways 2685. A new
// name in the middle would shift those behind it, and the tests use 2684 by number.
enum : unsigned { kDialog = 2680, kProgram, kBrowse, kParameters, kOnlyIfConnected, kUseAlways };

using namespace layout;
const DialogTable kTable{
    kDialog,
    "Offline browsing options",
    Group{"Program that fetches URLs", Row{Label{"&Program:"}, Edit{kProgram}.Width(40), Button{kBrowse, "&Browse"}},
          Row{Label{"Pa&rameters:"}, Edit{kParameters}}, Check{kUseAlways, "&Always use this program to fetch URLs"}},
    Check{kOnlyIfConnected, "&Fetch URLs only if connected"},
    Buttons{IDOK, IDCANCEL},
};

class OfflineBrowsingDialog : public uikit::XModalDialog {
 public:
  // Load leaves out a program that doesn't count as the user's own choice, and then both its
  // fields come up empty.
  OfflineBrowsingDialog(HWND owner, core::ProfileFile& file) : XModalDialog(kDialog, owner), file_(file) {
    const UrlSettings settings = UrlSettings::Load(file, GetDisplayEnvironment().user_folder);
    program_.SetText(settings.program);
    parameters_.SetText(settings.parameters);
    only_if_connected_.SetCheck(settings.only_if_connected);
    use_always_.SetCheck(settings.use_always);
  }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(), {OnCommand(kBrowse, &OfflineBrowsingDialog::OnBrowse)}};
    return map;
  }

 private:
  // Settings are stored as "program","parameters", and Load reads the program up to the next
  // quote, so it mustn't hold any. A path pasted as "/opt/a b" becomes /opt/a b.
  std::string Program() {
    std::string program(core::Trim(program_.GetText()));
    std::erase(program, '"');
    return program;
  }

  void OnBrowse() {
    std::string path = Program();
    if (!uikit::BrowseForProgram(m_hWnd, LoadString(text::kSelectUrlProgram), path)) return;
    program_.SetText(path);
    // The parameters were meant for the program that has just been replaced.
    parameters_.Clear();
  }

  void OnOK() override {
    UrlSettings{Program(), parameters_.GetText(), only_if_connected_.GetCheck() != 0, use_always_.GetCheck() != 0}
        .Store(file_);
    file_.Save();
    EndDialog(IDOK);
  }

  core::ProfileFile& file_;
  uikit::XEdit program_{*this, kProgram}, parameters_{*this, kParameters};
  uikit::XCheckBox only_if_connected_{*this, kOnlyIfConnected}, use_always_{*this, kUseAlways};
};

}  // namespace

void ShowOfflineBrowsingDialog(HWND owner) {
  // Without settings there is nowhere to store a choice, so no dialog appears.
  if (core::ProfileFile* file = GetDisplayEnvironment().settings) OfflineBrowsingDialog(owner, *file).DoModal();
}

}  // namespace mailapp
