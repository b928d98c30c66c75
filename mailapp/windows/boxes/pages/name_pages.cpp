/*
 * Handles the name of a place and the wish to destroy it: GetInvalidControl refuses a blank or
 * taken name, Apply renames, and OnDestroyButton, common to both kinds of page, calls the virtual
 * Destroy and cancels the sheet if that succeeds. The page for boxes also loads three groups of
 * radio buttons from the identity and stores them in Apply.
 */
#include "mailapp/windows/boxes/pages/name_pages.h"

#include "core/base/text.h"
#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/pages/strings.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;

enum : unsigned { kStandDialog = 2420, kIsDefault = 2423, kBoxDialog = 2430 };
constexpr int kLongestName = 200;

const DialogTable kStandTable{
    kStandDialog,
    "Name",
    {.page = true, .width = 280},
    Row{Label{"&Newsstand name:"}, Edit{NamePage::kName}},
    Row{Space{}, Button{NamePage::kDestroy, "&Destroy"}},
};

const DialogTable kBoxTable{
    kBoxDialog,
    "Name",
    {.page = true, .width = 280},
    Row{Label{"&Mailbox name:"}, Edit{NamePage::kName}},
    BoxSwitchFields(),
    Group{"When a sender asks for a receipt", Radio{BoxNamePage::kMdn, "Assume it &will usually be sent"},
          Radio{BoxNamePage::kMdn + 1, "It will only be &sent occasionally"},
          Radio{BoxNamePage::kMdn + 2, "&Never send it"}},
    Row{Label{kIsDefault, "This is the default mailbox"}, Space{}, Button{NamePage::kDestroy, "&Destroy"}},
};

}  // namespace

// The ids run on without a gap: 2431 to 2433 for the flash, 2434 and 2435 for the address book,
// and the receipts start at 2436. Another button in a group would need new ids for those behind
// it.
Part BoxSwitchFields() {
  return Column{
      Group{"Flash when", Radio{BoxNamePage::kFlash, "&In tray contains messages"},
            Radio{BoxNamePage::kFlash + 1, "In tray contains &unread messages"},
            Radio{BoxNamePage::kFlash + 2, "Never &flash"}},
      Group{"Address book", Radio{BoxNamePage::kAddressBook, "&Add addresses automatically"},
            Radio{BoxNamePage::kAddressBook + 1, "D&o not change the address book"}},
  };
}

NamePage::NamePage(CPropertySheet& sheet, unsigned dialog, DocStand& place)
    : SettingsPage(sheet, dialog), place_(place), name_(*this, kName, {.limit = kLongestName}) {
  name_.SetText(place.name());
}

const MessageMap& NamePage::Messages() {
  static const MessageMap map{SettingsPage::Messages(), {OnCommand(kDestroy, &NamePage::OnDestroyButton)}};
  return map;
}

bool NamePage::IsNewName() { return !core::EqualsNoCase(CurrentName(), place_.name()); }

void NamePage::OnDestroyButton() {
  // The cancel is only posted, so the button can be pressed again before it arrives. Once
  // destroyed_ is set, Destroy is not called a second time.
  destroyed_ = destroyed_ || Destroy();
  if (destroyed_) uikit::PostCancel(sheet_);
}

// ---- Of a news stand

StandNamePage::StandNamePage(CPropertySheet& sheet, DocStand& stand) : NamePage(sheet, kStandDialog, stand) {}

void StandNamePage::GetInvalidControl(uikit::InvalidField& invalid) {
  const std::string name = CurrentName();
  name_.RequireText(invalid, text::kAlterNewsstandAlert, text::kNewsstandNameBlank, name);
  if (IsNewName() && GetApp().settings().FindSection(place_.section(), name))
    name_.SetError(invalid, text::kAlterNewsstandAlert, 0, core::FormatRes(text::kNewsstandNameTaken, name));
}

// Only asks. After a Yes, RunSheet shuts the stand when the sheet has closed.
bool StandNamePage::Destroy() {
  return uikit::AlertAskId(m_hWnd, text::kAlterNewsstandAlert, uikit::AlertRequest(text::kAskDeleteNewsstand)) == IDYES;
}

void StandNamePage::Apply() { place_.Rename(CurrentName()); }

// ---- Of a mail box

BoxNamePage::BoxNamePage(CPropertySheet& sheet, DocMailBox& box)
    : NamePage(sheet, kBoxDialog, box),
      box_(box),
      flash_(*this, kFlash, int(box.identity().flash)),
      address_book_(*this, kAddressBook, box.identity().ignore_addresses),
      mdn_(*this, kMdn, int(box.identity().mdn_action)) {}

// The default box shows its label in place of the Destroy button, the others show the button
// alone.
bool BoxNamePage::OnInitDialog() {
  ::ShowWindow(GetDlgItem(box_.IsDefaultBox() ? unsigned{kDestroy} : unsigned{kIsDefault}), SW_HIDE);
  return NamePage::OnInitDialog();
}

void BoxNamePage::GetInvalidControl(uikit::InvalidField& invalid) {
  const std::string name = CurrentName();
  name_.RequireText(invalid, text::kAlterMailboxAlert, text::kMailboxNameBlank, name);
  // A name that differs only in capitals, as "WORK" for "Work", needs no search, which could find
  // this very box.
  if (invalid.id || !IsNewName()) return;
  const std::optional<std::uint32_t> other = GetApp().mail().base().FindBoxByName(GetApp().seat(), name);
  // A result of 0 means that the name is free. No result at all makes the field invalid too, as
  // the name may then be in use.
  if (!other) invalid.id = kName;
  if (other != 0u)
    name_.SetError(invalid, text::kMailboxEditingAlert, 0, core::FormatRes(text::kMailboxNameTaken, name));
}

// A No and a failure of DestroyBox both return false, which leaves the sheet open for another try.
bool BoxNamePage::Destroy() {
  return uikit::AlertAskId(m_hWnd, text::kAlterMailboxAlert, uikit::AlertRequest(text::kAskRemoveMailbox)) == IDYES &&
         box_.DestroyBox();
}

void BoxNamePage::Apply() {
  static_cast<void>(box_.RenameBox(CurrentName()));  // The base says why not, and the box keeps its name.
  Identity& identity = box_.identity();
  // Button 1 of the group is "Do not change the address book".
  identity.ignore_addresses = address_book_.GetValue() == 1;
  identity.mdn_action = MdnAction(mdn_.GetValue());
  // std::exchange stores the new choice and returns the old one, so the box is refreshed only when
  // the two differ.
  if (const auto flash = Flash(flash_.GetValue()); std::exchange(identity.flash, flash) != flash) {
    box_.SetChangesSeen(false);
    box_.RefreshState();
  }
}

}  // namespace mailapp
