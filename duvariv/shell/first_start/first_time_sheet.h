// The first-time wizard and its pages.
//
//   welcome -> access -> (new account) ---------------> name -> phone -> finish
//                     -> existing account: Zenor -----^
//                     -> other provider: list --------^
#pragma once

#include "core/kit/bundle_file.h"
#include "duvariv/dial/windows/line_fields.h"
#include "duvariv/shell/first_start/checked_fields.h"
#include "duvariv/shell/first_start/first_start.h"
#include "uikit/dialogs/xstatic.h"
#include "uikit/lists/xlist_box.h"
#include "uikit/mdi/wizard_sheet.h"

namespace duvariv {

// The numbers of the pages' dialogs, each followed by those of its controls.
namespace first_wiz {
// A control without a value of its own takes the next number after the one above it: kNewAccount
// is 2161 and kOtherProvider 2163. A control added in the middle of a page moves those after it,
// and they must stay below the next page's number.
enum : unsigned {
  kWelcomePage = 2100,
  kAccessPage = 2160,
  kNewAccount,
  kExistingAccount,
  kOtherProvider,
  kTrialNote,
  kNamePage = 2180,
  kFullName,
  kEmailName,
  kExample,
  kZenorPage = 2200,
  kHostName,
  kPassword,
  kDomain,
  kOtherPage = 2220,
  kProviders,
  kFinishPage = 2240,
  kPhonePage = 2260,
  kModem,
  kIsdn,
  kPopNote,
  kPopLabel,
  kNumberLabel,
  kPop,
  kNumber,
  // Set by hand, as counting on from kNumber, which is 2267, would give 2268.
  kInstallModem = 2271,
};
}  // namespace first_wiz

class FirstTimeSheet;

// Each page puts what it has checked into the sheet's answers.
class FirstWizPage : public WizardPage {
 public:
  FirstWizPage(FirstTimeSheet& sheet, unsigned number);

 protected:
  // Gives the phone page if the names are not to be asked, else the name page.
  std::intptr_t PageAfterProvider() const;

  // Both refer to the sheet that owns the page, so a page can't be used once its sheet is gone.
  FirstTimeSheet& wizard_;
  WizardAnswers& answers_;
};

class FirstWizAccess : public FirstWizPage {
 public:
  explicit FirstWizAccess(FirstTimeSheet& sheet) : FirstWizPage(sheet, first_wiz::kAccessPage) {}
  // Returns the number of the page to show next, or -1 to stay.
  std::intptr_t OnWizardNext() override;

 private:
  bool OnInitDialog() override;

  // One object stands for the whole group and is tied to the first button. Its value is the number
  // of the choice.
  XRadioButton choice_{*this, first_wiz::kNewAccount};
};

class FirstWizZenor : public FirstWizPage {
 public:
  explicit FirstWizZenor(FirstTimeSheet& sheet) : FirstWizPage(sheet, first_wiz::kZenorPage) {}
  std::intptr_t OnWizardNext() override;

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(InvalidField& invalid) override;

  HostNameEdit host_name_{*this, first_wiz::kHostName};
  PasswordEdit password_{*this, first_wiz::kPassword};
  XEdit domain_{*this, first_wiz::kDomain};
};

class FirstWizOther : public FirstWizPage {
 public:
  explicit FirstWizOther(FirstTimeSheet& sheet) : FirstWizPage(sheet, first_wiz::kOtherPage) {}
  std::intptr_t OnWizardNext() override;
  // Installs the chosen provider's script, or else the sign-up provider's. Returns its file's name, or "".
  std::string ExtractScript();

 private:
  // Fills the list, and this loads the bundle if nothing has asked for it yet.
  bool OnInitDialog() override;
  void GetInvalidControl(InvalidField& invalid) override;
  const std::vector<BundleEntry>& Providers();

  BundleFile bundle_;
  // Says that loading was tried, not that it succeeded.
  bool is_loaded_ = false;
  // Index into Providers(). It counts only when another provider is chosen.
  std::size_t chosen_ = 0;
  XListBox list_{*this, first_wiz::kProviders};
};

class FirstWizName : public FirstWizPage {
 public:
  explicit FirstWizName(FirstTimeSheet& sheet) : FirstWizPage(sheet, first_wiz::kNamePage) {}
  // Rebuilds the example address, which depends on answers from earlier pages.
  bool OnSetActive() override;

 private:
  void GetInvalidControl(InvalidField& invalid) override;

  XEdit full_name_{*this, first_wiz::kFullName}, email_name_{*this, first_wiz::kEmailName};
  XStatic example_{*this, first_wiz::kExample};
};

class FirstWizPhone : public FirstWizPage {
 public:
  explicit FirstWizPhone(FirstTimeSheet& sheet);
  const MessageMap& Messages() override;
  bool OnSetActive() override;

 private:
  void GetInvalidControl(InvalidField& invalid) override;
  // Overwrites the line's fields with those of the connection that fits the current script.
  void Reload();
  void OfferSignUpNumber();
  void OnInstallModem() { line_.InstallModem(m_hWnd); }
  void OnModem() { line_.OnModemChosen(); }
  void OnPop() { line_.OnPopChosen(); }
  void OnIsdn();

  XComboBox modem_{*this, first_wiz::kModem}, pop_{*this, first_wiz::kPop};
  XCheckBox isdn_{*this, first_wiz::kIsdn};
  PhoneNumberEdit number_{*this, first_wiz::kNumber};
  // Works on the four controls above, so it must be declared after them.
  LineFields line_;
  bool is_loaded_ = false;
};

class FirstWizFinish : public FirstWizPage {
 public:
  explicit FirstWizFinish(FirstTimeSheet& sheet) : FirstWizPage(sheet, first_wiz::kFinishPage) {}

 private:
  WizardButtons GetWizardButtons() override;
};

// Owns the pages and what they share. The pages reach each other's results only through it: the
// phone page, for instance, gets its script from the list page by way of ProviderScript.
class FirstTimeSheet : public WizardSheet {
 public:
  FirstTimeSheet(HWND owner, Configuration& configuration, WizardMode mode);

  // These three follow the shared answers, so they change as soon as the access page stores a
  // choice.
  bool IsNewAccount() const { return answers.account == WizardAnswers::Account::kNew; }
  bool IsExistingAccount() const { return answers.account == WizardAnswers::Account::kExisting; }
  bool IsOtherProvider() const { return answers.account == WizardAnswers::Account::kOtherProvider; }
  // May write to disk, since it installs the script unless the provider is preset.
  std::string ProviderScript();
  std::string EarlierHostName() const;  // of an account that was signed up on this computer

  // This and the next two lines stand before the pages, because members are built in order and the
  // pages take references to the configuration and the answers while they are built.
  Configuration& configuration;
  const bool skips_name, is_provider_preset;
  WizardAnswers answers;

 private:
  // The pages are built in any mode, even those that are not added. The list page supplies the
  // script for new and existing accounts, too, although it isn't shown for them.
  WizardPage welcome_{*this, first_wiz::kWelcomePage};
  FirstWizAccess access_{*this};
  FirstWizName name_{*this};
  FirstWizZenor zenor_{*this};
  FirstWizOther other_{*this};
  FirstWizPhone phone_{*this};
  FirstWizFinish finish_{*this};
};

}  // namespace duvariv
