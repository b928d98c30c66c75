/*
 * Leads the user through two or three wizard pages and, after Finish, makes a newsstand from what
 * they hold. The pages gather the newsgroups, the identity and the name, and the stand is opened
 * only when the sheet has closed with IDOK, so Cancel leaves no half-made stand behind.
 * RunStandWizard then reads the pages, which are its own locals, and fills the stand in a fixed
 * order. Each dialog table is tied to its page class by the dialog id.
 */
#include "mailapp/windows/boxes/stand_wizard.h"

#include "mailapp/shell/frame/window_kind.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/shell/settings/identity_combo.h"
#include "mailapp/shell/settings/option_edits.h"
#include "mailapp/windows/boxes/pages/strings.h"
#include "mailapp/windows/news/open_news.h"
#include "platform/base/resources.h"
#include "uikit/mdi/wizard_sheet.h"

namespace mailapp {
namespace {

using namespace layout;

// kStandName joins the Edit in kNameTable to the NewsstandNameEdit of StandWizName, so both must
// use the same id.
enum : unsigned { kStandName = 3291, kProfileDialog = 3320, kNameDialog = 3340 };
constexpr DialogOptions kPage{.page = true, .width = 310};
constexpr int kLongestName = 200;

const DialogTable kProfileTable{
    kProfileDialog,
    "",
    kPage,
    Row{Column{Icon{kNewsStandWindow}},
        Group{"Personal identity",
              Label{"Choose the normal email address placed on articles written from this newsstand. It allows people "
                    "who read your articles to know who wrote them, and where to send any email replies."},
              IdentityFields()}},
};

const DialogTable kNameTable{
    kNameDialog,
    "",
    kPage,
    Row{Column{Icon{kNewsStandWindow}},
        Column{
            Label{"The Newsstand Setup Wizard will now create a new newsstand called:"},
            Edit{kStandName},
            Label{"You can further customise the newsstand after it has been created by first selecting the newsstand "
                  "and then choosing the 'Alter newsstand' option from the File Menu."},
            Label{"You can, for example, specify the font and colours used when reading and writing your articles."},
            Label{"Click Finish to create the new newsstand or click Back to review and/or change any of the details "
                  "you have just supplied."},
        }},
};

struct StandWizProfile : uikit::WizardPage {
  explicit StandWizProfile(uikit::WizardSheet& sheet) : WizardPage(sheet, kProfileDialog) {}

  // The identity controls see a command first; the page gets it only if they return false.
  bool OnCmdMsg(const Command& command) override { return identity.OnCmdMsg(command) || WizardPage::OnCmdMsg(command); }
  void GetInvalidControl(uikit::InvalidField& invalid) override {
    identity.Validate(invalid, LoadString(message_title_));
  }

  IdentityCombo identity{*this};
};

struct StandWizName : uikit::WizardPage {
  StandWizName(uikit::WizardSheet& sheet, const std::string& proposed) : WizardPage(sheet, kNameDialog) {
    name.SetText(proposed);
  }

  void GetInvalidControl(uikit::InvalidField& invalid) override { name.Check(invalid, LoadString(message_title_)); }

  NewsstandNameEdit name{*this, kStandName, {.limit = kLongestName}};
};

}  // namespace

void RunStandWizard(HWND owner, const std::string& proposed_name) {
  uikit::WizardSheet sheet(text::kStandWizardCaption, owner, text::kStandWizardTitle);
  // The groups page is given this vector and it is read after the sheet has closed, so it is
  // declared before the page and outlives it.
  std::vector<std::string> groups;
  const std::unique_ptr<uikit::WizardPage> groups_page = MakeStandGroupsPage(sheet, groups);
  StandWizProfile profile(sheet);
  StandWizName name_page(sheet, proposed_name);
  // Without a groups page the wizard begins with the identity.
  if (groups_page) sheet.AddPage(groups_page.get());
  // The sheet gets bare pointers, so the pages must live until DoModal has returned.
  sheet.AddPage(&profile);
  sheet.AddPage(&name_page);
  if (sheet.DoModal() != IDOK) return;

  DocStand* stand = OpenNewsStand(name_page.name.GetCollapsedText());
  if (!stand) return;
  profile.identity.ApplyTo(stand->identity());
  // Saved before ReloadAllIdentities, which would otherwise run without the new identity in store.
  stand->SaveIdentity();
  AddGroupsToStand(*stand, groups);
  ReloadAllIdentities();
}

}  // namespace mailapp
