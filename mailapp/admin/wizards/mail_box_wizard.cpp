// File, New, New mailbox.
#include "items/offline_mail_base.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/wizards/box_fields.h"
#include "mailapp/admin/wizards/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/window_kind.h"
#include "mailapp/shell/settings/identity_combo.h"
#include "mailapp/shell/settings/option_edits.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/boxes/pages/name_pages.h"
#include "platform/base/resources.h"
#include "uikit/mdi/wizard_sheet.h"

namespace mailapp {
namespace {

using namespace layout;

enum : unsigned { kIdentityPage = 3200, kRulesPage = 3220, kOptionsPage = 3240, kTagsPage = 3260, kNamePage = 3280 };
constexpr unsigned kName = 3281;
constexpr DialogOptions kPage{.page = true, .width = 340};
constexpr int kLongestName = 200;

Part BesideIcon(Part fields) { return Row{Column{Icon{kMailBoxWindow}}, std::move(fields)}; }

const DialogTable kIdentityTable{
    kIdentityPage, "", kPage,
    BesideIcon(Group{"Personal identity",
                     Label{"Choose the normal email address placed on messages written from this mailbox. It allows "
                           "people who read your messages to know who wrote them, and where to send their replies."},
                     IdentityFields()})};

const DialogTable kRulesTable{kRulesPage, "", kPage, BesideIcon(Group{"Rules", BoxRuleFields::Layout()})};
const DialogTable kOptionsTable{kOptionsPage, "", kPage, BesideIcon(BoxSwitchFields())};
const DialogTable kTagsTable{kTagsPage, "", kPage, BesideIcon(Group{"Tags", BoxTagFields::Layout()})};

const DialogTable kNameTable{
    kNamePage, "", kPage,
    BesideIcon(Column{
        Label{"The Mailbox Setup Wizard will now create a new &mailbox called:"},
        Edit{kName},
        Label{"You can further customise the mailbox after it has been created by first selecting the mailbox and then "
              "choosing the 'Alter mailbox' option from the File Menu."},
        Label{"Click Finish to create the new mailbox or click Back to review and/or change any of the details you "
              "have just supplied."},
    })};

struct IdentityPage : uikit::WizardPage {
  explicit IdentityPage(uikit::WizardSheet& sheet) : WizardPage(sheet, kIdentityPage) {}

  // The fields get the command first, and the page handles only what they leave.
  bool OnCmdMsg(const Command& command) override { return fields.OnCmdMsg(command) || WizardPage::OnCmdMsg(command); }
  void GetInvalidControl(uikit::InvalidField& invalid) override {
    fields.Validate(invalid, LoadString(message_title_));
  }

  IdentityCombo fields{*this};
};

struct RulesPage : uikit::WizardPage {
  explicit RulesPage(uikit::WizardSheet& sheet) : WizardPage(sheet, kRulesPage) {}

  bool OnCmdMsg(const Command& command) override { return fields.OnCmdMsg(command) || WizardPage::OnCmdMsg(command); }

  BoxRuleFields fields{*this, nullptr};
};

struct OptionsPage : uikit::WizardPage {
  explicit OptionsPage(uikit::WizardSheet& sheet) : WizardPage(sheet, kOptionsPage) {}

  // CreateBox casts the value of this button group back to Flash, so the order of the buttons must
  // match the values of that enum. The wizard starts with kWhileMail.
  uikit::XRadioButton flash{*this, BoxNamePage::kFlash, int(Flash::kWhileMail)};
  // Starts at 0. CreateBox turns a value of 1 into ignore_addresses and anything else into false.
  uikit::XRadioButton address_book{*this, BoxNamePage::kAddressBook, 0};
};

struct TagsPage : uikit::WizardPage {
  explicit TagsPage(uikit::WizardSheet& sheet) : WizardPage(sheet, kTagsPage) {}

  bool OnCmdMsg(const Command& command) override { return fields.OnCmdMsg(command) || WizardPage::OnCmdMsg(command); }
  bool OnInitDialog() override {
    WizardPage::OnInitDialog();
    // Selects the starting owner and visibility. With no box the stored owner is 0, and Show falls
    // back on the user's seat if the combo can't select that.
    fields.Show();
    return true;
  }
  // Nothing here can be invalid. The call takes owner and visibility from the controls, so that
  // CreateBox can apply them after the sheet has closed.
  void GetInvalidControl(uikit::InvalidField&) override { fields.Read(); }

  BoxTagFields fields{*this, nullptr};
};

struct BoxNameWizardPage : uikit::WizardPage {
  explicit BoxNameWizardPage(uikit::WizardSheet& sheet) : WizardPage(sheet, kNamePage) { pending_focus_ = kName; }

  void GetInvalidControl(uikit::InvalidField& invalid) override { name.Check(invalid, LoadString(message_title_)); }

  MailboxNameEdit name{*this, kName, {.limit = kLongestName}};
};

class MailWizSheet : public uikit::WizardSheet {
 public:
  // The pages are members, so they are already constructed when the body takes their addresses,
  // and they live as long as the sheet. The order of this list is the order in which the user
  // meets them.
  explicit MailWizSheet(HWND owner) : WizardSheet(text::kBoxWizardCaption, owner, text::kBoxWizardTitle) {
    for (CPropertyPage* page : std::initializer_list<CPropertyPage*>{&identity_, &rules_, &options_, &tags_, &name_})
      AddPage(page);
  }

  // Runs after the sheet has closed and works from the values that the page objects still hold.
  // The mailbox is created and opened first, because identity, tags and rules are all set on an
  // open DocMailBox. If either step fails, nothing further is applied.
  void CreateBox() {
    const std::string name = name_.name.GetCollapsedText();
    if (!GetApp().mail().base().CreateBox(name, GetApp().seat())) return;
    DocMailBox* box = OpenMailBox(name);
    if (!box) return;
    identity_.fields.ApplyTo(box->identity());
    // The button group yields a plain int, which is taken as the enum value without a range check.
    // It therefore relies on the buttons of the options page keeping to the values of Flash.
    box->identity().flash = Flash(options_.flash.GetValue());
    box->identity().ignore_addresses = options_.address_book.GetValue() == 1;
    // The rules come last, so that no mail arrives without its owner and tags.
    tags_.fields.ApplyTo(*box);
    rules_.fields.ApplyTo(*box);
    // Must follow the tag fields: they put the default owner and access into the identity but
    // leave saving it to the caller. This one call also covers the email identity, the flash
    // setting and ignore_addresses, which were set on the same object above.
    box->SaveIdentity();
    ReloadAllIdentities();
  }

 private:
  // Each page takes the sheet in its constructor. That works with *this because the WizardSheet
  // base is complete before any member is built.
  IdentityPage identity_{*this};
  RulesPage rules_{*this};
  OptionsPage options_{*this};
  TagsPage tags_{*this};
  BoxNameWizardPage name_{*this};
};

}  // namespace

void RunMailBoxWizard(HWND owner) {
  MailWizSheet wizard(owner);
  // The wizard object outlives DoModal, so CreateBox can still read its pages. Any result other
  // than IDOK creates nothing.
  if (wizard.DoModal() == IDOK) wizard.CreateBox();
}

}  // namespace mailapp
