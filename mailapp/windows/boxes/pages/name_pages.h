// The first page of "Alter newsstand" and of "Alter mailbox": the place's name, and the way to destroy it.
#pragma once

#include "mailapp/shell/settings/settings_page.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class DocMailBox;
class DocStand;

class NamePage : public SettingsPage {
 public:
  enum : unsigned { kName = 2421, kDestroy = 2422 };

  std::string CurrentName() { return name_.GetCollapsedText(); }
  // The page has then cancelled the sheet, whose owner shuts the place.
  bool IsDestroyed() const { return destroyed_; }

  const MessageMap& Messages() override;

 protected:
  NamePage(CPropertySheet& sheet, unsigned dialog, DocStand& place);
  bool IsNewName();  // False if only capitals and small letters differ.
  [[nodiscard]] virtual bool Destroy() = 0;

  DocStand& place_;
  uikit::XEdit name_;

 private:
  void OnDestroyButton();

  bool destroyed_ = false;
};

class StandNamePage : public NamePage {
 public:
  StandNamePage(CPropertySheet& sheet, DocStand& stand);
  void Apply() override;

 private:
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  bool Destroy() override;
};

// "Flash when" and "Address book", which the wizard for a new box has as well.
layout::Part BoxSwitchFields();

// It also has the box's three switches.
class BoxNamePage : public NamePage {
 public:
  enum : unsigned { kFlash = 2431, kAddressBook = 2434, kMdn = 2436 };  // the first button of each group

  BoxNamePage(CPropertySheet& sheet, DocMailBox& box);
  void Apply() override;

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  bool Destroy() override;

  DocMailBox& box_;
  uikit::XRadioButton flash_, address_book_, mdn_;
};

}  // namespace mailapp
