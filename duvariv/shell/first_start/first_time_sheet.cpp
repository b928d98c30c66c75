/*
 * Lays out the wizard's dialogs, runs them and gathers what is typed in one WizardAnswers that the
 * pages share. RunFirstTimeWizard builds the sheet, which adds the pages that its mode calls for.
 * Pages with text fields check them in GetInvalidControl and store their part of the answers
 * there, while OnWizardNext picks the page to follow from the account chosen. The name and phone
 * pages bring themselves up to date in OnSetActive, since the user can go back and choose another
 * account. The phone page needs the provider's script, so it comes after the provider is settled.
 */
#include "duvariv/shell/first_start/first_time_sheet.h"

#include <algorithm>

#include "duvariv/dial/connections/bundle_install.h"
#include "duvariv/shell/first_start/strings.h"
#include "duvariv/signup/windows/sign_up.h"
#include "message/header/address_checker.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/mdi/pictures.h"

namespace duvariv {
namespace {

using namespace layout;
using namespace first_wiz;
using Account = WizardAnswers::Account;

constexpr int kTextWidth = 60;

Label Paragraph(std::string_view text) { return Label{text}.Width(kTextWidth); }

// Puts the picture to the left of the given controls, which stand below each other in the order of
// the arguments.
template <class... Parts>
DialogTable Page(unsigned number, Parts... parts) {
  constexpr unsigned kPictureControl = 9000;
  return {number,
          "Initial Setup",
          {.page = true},
          Row{layout::Picture{kPictureControl, picture::kWizard}, Column{std::move(parts)...}}};
}

const DialogTable kWelcome = Page(
    kWelcomePage, Paragraph("Welcome to Larkmoor."),
    Paragraph("This program collects your mail and news, and sends what you have written. The next pages set it up."),
    Paragraph(
        "Have ready what your provider has told you: the names of the mail servers, your login and your password."),
    Paragraph("Press Next to begin."));

// The choice is read as a number and cast to Account, so the radio buttons must stay in the order
// of that enum.
const DialogTable kAccess =
    Page(kAccessPage, Paragraph("Which Internet access account would you like to use?"),
         Radio{kNewAccount, "I would like an account with &Zenor Internet."},
         Radio{kExistingAccount, "I &already have a Zenor Internet account."},
         Radio{kOtherProvider, "I have an existing &Internet access account with another access provider."},
         Label{kTrialNote,
               "A new account will be free for an initial trial period.\n"
               "It needs a modem, and the provider's price list."}
             .Width(kTextWidth));

const DialogTable kName = Page(
    kNamePage, Paragraph("Your full name is shown as the sender of your mail."),
    Row{Label{"&Full name:"}, Edit{kFullName}}, Paragraph("Your email name is the part of your address before the @."),
    Row{Label{"&Email name:"}, Edit{kEmailName}}, Label{kExample, ""}.Plain().Lines(2).Width(kTextWidth));

const DialogTable kZenor = Page(
    kZenorPage, Paragraph("Please give the details of your Zenor Internet account."),
    Row{Label{"&Hostname:"}, Edit{kHostName}.Width(20)}, Row{Label{"&Password:"}, Edit{kPassword}.Width(20).Password()},
    Paragraph("If Zenor forwards the mail of a domain of your own, name it here. Otherwise leave this empty."),
    Row{Label{"&Domain:"}, Edit{kDomain}});

const DialogTable kOther =
    Page(kOtherPage, Label{"Select your access &provider:"}, List{kProviders}.Lines(7),
         Paragraph("If yours is not listed, select \"Any provider\". You will be asked for its servers afterwards."));

const DialogTable kPhone = Page(
    kPhonePage,
    Paragraph("How does this computer reach the Internet? If it is connected already, use the direct connection."),
    Row{Label{"&Modem:"}, Combo{kModem}},
    Row{Label{""}, Check{kIsdn, "&ISDN modem"}, Space{}, Button{kInstallModem, "Instal&l Modem..."}},
    Label{kPopNote, "For a modem, select the nearest place to dial, or enter its number."}.Width(kTextWidth),
    Row{Label{kPopLabel, "&Place to dial:"}, Combo{kPop}}, Row{Label{kNumberLabel, "Phone n&umber:"}, Edit{kNumber}});

const DialogTable kFinish =
    Page(kFinishPage, Paragraph("That is all for this wizard."),
         Paragraph("Press Continue. If more needs to be known about your provider, you will be asked next."),
         Paragraph("You can change everything later in the Settings menu."));

}  // namespace

std::optional<WizardAnswers> RunFirstTimeWizard(HWND owner, Configuration& configuration, WizardMode mode) {
  FirstTimeSheet sheet(owner, configuration, mode);
  // The answers are copied out before the sheet goes out of scope. Whatever was typed before a
  // cancel is dropped with it.
  return sheet.DoModal() == IDOK ? std::optional(sheet.answers) : std::nullopt;
}

// ---- The sheet

FirstTimeSheet::FirstTimeSheet(HWND owner, Configuration& settings, WizardMode mode)
    : WizardSheet(text::kWizardCaption, owner, text::kInitialSetup),
      configuration(settings),
      skips_name(mode != WizardMode::kNewUser),
      is_provider_preset(mode == WizardMode::kShort && !settings.account.script.empty()) {
  // With a preset provider the welcome page is followed directly by the phone page. The name page
  // has no OnWizardNext of its own to name a successor, so it stands right before the phone page.
  AddPage(&welcome_);
  if (!is_provider_preset) {
    AddPage(&access_);
    AddPage(&zenor_);
    AddPage(&other_);
    // PageAfterProvider tests the same flag. The two must agree, or the wizard would be sent to a
    // page that was never added.
    if (!skips_name) AddPage(&name_);
  }
  AddPage(&phone_);
  AddPage(&finish_);
}

std::string FirstTimeSheet::ProviderScript() {
  // A preset script is only named, while the other way installs the provider's script from the
  // bundle first.
  return is_provider_preset ? configuration.account.script : other_.ExtractScript();
}

std::string FirstTimeSheet::EarlierHostName() const {
  ProfileFile desktop;
  const bool exists = desktop.Load(configuration.folder() + kDesktopSettings, ProfileFile::Access::kOpenForEachUse,
                                   ProfileFile::Missing::kFail);
  // A missing settings file counts as no earlier account, and so does a file without the entry.
  return exists ? desktop.GetString("Larkmoor", "", "Hostname") : "";
}

FirstWizPage::FirstWizPage(FirstTimeSheet& sheet, unsigned number)
    : WizardPage(sheet, number), wizard_(sheet), answers_(sheet.answers) {}

// Shared by the pages that can settle the provider, so that their ways meet again at the same
// place.
std::intptr_t FirstWizPage::PageAfterProvider() const { return wizard_.skips_name ? kPhonePage : kNamePage; }

// ---- Which account

bool FirstWizAccess::OnInitDialog() {
  const bool result = FirstWizPage::OnInitDialog();
  const Configuration& configuration = wizard_.configuration;
  // The dialler can be null, so it is tested before its modems are listed.
  const bool has_modem = configuration.dialler && !configuration.dialler->ListModems().empty();
  const bool can_sign_up = ReadSignUpPrices(configuration).has_value();
  ::EnableWindow(GetDlgItem(kNewAccount), can_sign_up);
  // A new account is proposed only if it can be had at once: there must be a modem to sign up with
  // and a price list to read. Otherwise the choice starts at another provider, though without a
  // modem the first button can still be picked as long as the prices are there.
  choice_.SetValue(static_cast<int>(has_modem && can_sign_up ? Account::kNew : Account::kOtherProvider));
  return result;
}

std::intptr_t FirstWizAccess::OnWizardNext() {
  // A result of -1 keeps the user on this page and has to be passed on before any answer is
  // stored.
  if (FirstWizPage::OnWizardNext() == -1) return -1;
  answers_.account = static_cast<Account>(choice_.GetValue());
  // Someone who asks for a new account although this computer has signed one up already is asked
  // again. Any reply but the second button turns the choice into the existing account. The radio
  // button is changed as well, so it agrees with the answer when the user comes back.
  if (wizard_.IsNewAccount() && !wizard_.EarlierHostName().empty() &&
      AlertChoiceId(m_hWnd, MB_ICONEXCLAMATION, false, text::kZenorTitle, AlertRequest(text::kAccountExists),
                    text::kUseExisting, text::kMakeNewAccount) != kAlertSecond) {
    answers_.account = Account::kExisting;
    choice_.SetValue(static_cast<int>(answers_.account));
  }
  // Asked afresh, because the question above may have changed the account.
  if (wizard_.IsNewAccount()) return PageAfterProvider();
  return wizard_.IsExistingAccount() ? kZenorPage : kOtherPage;
}

// ---- An existing account

bool FirstWizZenor::OnInitDialog() {
  constexpr std::string_view kSignUpLogin = "olr";
  const bool result = FirstWizPage::OnInitDialog();
  const ProfileStore& settings = wizard_.configuration.settings();
  const std::string login = settings.GetString("ACCESS", kSignUpProvider, "LOGIN");
  // A stored login equal to the one used for signing up isn't the user's own. It counts as empty,
  // and the host name of an earlier account is offered instead.
  host_name_.SetText(login.empty() || EqualsNoCase(login, kSignUpLogin) ? wizard_.EarlierHostName() : login);
  domain_.SetText(settings.GetString("ACCESS", kSignUpProvider, "DOMAIN"));
  return result;
}

void FirstWizZenor::GetInvalidControl(InvalidField& invalid) {
  // The host name and the password need only one character here. Their upper limit of 16 still
  // holds.
  host_name_.Check(invalid, message_title_, 1);
  password_.Check(invalid, message_title_, 1);
  answers_.login = host_name_.GetText();
  answers_.password = password_.GetText();
  answers_.domain = domain_.GetCollapsedText();
  // The domain is optional, so it is checked only when something is left after its spaces are
  // collapsed.
  if (!answers_.domain.empty() && !message::AddressChecker().CheckDomain(answers_.domain))
    domain_.SetError(invalid, message_title_, text::kDomainInvalid);
}

std::intptr_t FirstWizZenor::OnWizardNext() { return FirstWizPage::OnWizardNext() == -1 ? -1 : PageAfterProvider(); }

// ---- Another provider

const std::vector<BundleEntry>& FirstWizOther::Providers() {
  // The flag is set before loading, so the bundle is read at most once, even if that fails. After
  // a failure the callers work with whatever entries there are, and ExtractScript copes with none.
  if (!std::exchange(is_loaded_, true)) static_cast<void>(bundle_.Load(kAccessBundle));
  return bundle_.entries();
}

bool FirstWizOther::OnInitDialog() {
  const bool result = FirstWizPage::OnInitDialog();
  for (const BundleEntry& entry : Providers()) {
    const int index = list_.AddString(entry.identity);
    // The entry for any provider starts selected, so Next works for a user who doesn't find their
    // own.
    if (entry.file_name == kAnyProviderScript) list_.SetCurSel(index);
  }
  return result;
}

void FirstWizOther::GetInvalidControl(InvalidField& invalid) {
  // Nothing selected leaves chosen_ as it was.
  if (list_.GetCurSel() < 0) return list_.SetError(invalid, message_title_, text::kNoProviderSelected);
  // The row serves as an index into Providers(), so the list has to keep the order of the bundle.
  chosen_ = static_cast<std::size_t>(list_.GetCurSel());
}

std::intptr_t FirstWizOther::OnWizardNext() { return FirstWizPage::OnWizardNext() == -1 ? -1 : PageAfterProvider(); }

std::string FirstWizOther::ExtractScript() {
  if (Providers().empty()) return {};
  // Only the choice of another provider uses the selected row. New and existing accounts both take
  // entry 0, which must therefore remain the sign-up provider's script.
  const BundleEntry& entry = Providers().at(wizard_.IsOtherProvider() ? chosen_ : 0);
  return InstallEntry(wizard_.configuration.folder(), text::kInitialSetup, bundle_, entry) ? entry.file_name : "";
}

// ---- The user's names

bool FirstWizName::OnSetActive() {
  // The example address follows the account. A new account shows a sample host and another
  // provider a sample domain. An existing account shows the user's own domain, or the login with
  // the provider's suffix if no domain was given.
  std::string domain = LoadString(wizard_.IsNewAccount() ? text::kExampleHost : text::kExampleDomain);
  if (wizard_.IsExistingAccount())
    domain = answers_.domain.empty() ? answers_.login + LoadString(text::kZenorSuffix) : answers_.domain;
  example_.SetText(FormatRes(text::kExampleAddress, domain));
  return FirstWizPage::OnSetActive();
}

void FirstWizName::GetInvalidControl(InvalidField& invalid) {
  answers_.full_name = full_name_.GetCollapsedText();
  answers_.email_name = email_name_.GetCollapsedText();
  full_name_.RequireText(invalid, message_title_, text::kFullNameBlank, answers_.full_name);
  email_name_.RequireText(invalid, message_title_, text::kEmailNameBlank, answers_.email_name);
  if (!message::AddressChecker().CheckIdentity(answers_.email_name))
    email_name_.SetError(invalid, message_title_, text::kEmailNameInvalid);
}

// ---- The line

FirstWizPhone::FirstWizPhone(FirstTimeSheet& sheet)
    : FirstWizPage(sheet, kPhonePage), line_(sheet.configuration, {modem_, isdn_, pop_, number_}) {}

const MessageMap& FirstWizPhone::Messages() {
  // Built once, at the first call, and chained to the base page's map so that its messages are
  // still handled.
  static const MessageMap map{FirstWizPage::Messages(),
                              {
                                  OnCommand(kInstallModem, &FirstWizPhone::OnInstallModem),
                                  OnCommand(kIsdn, &FirstWizPhone::OnIsdn),
                                  OnControl(kModem, CBN_SELCHANGE, &FirstWizPhone::OnModem),
                                  OnControl(kPop, CBN_SELCHANGE, &FirstWizPhone::OnPop),
                              }};
  return map;
}

bool FirstWizPhone::OnSetActive() {
  // A new account is signed up at one number only.
  for (const unsigned control : {kPopNote, kPopLabel, kPop})
    ::ShowWindow(GetDlgItem(control), wizard_.IsNewAccount() ? SW_HIDE : SW_SHOWNA);
  ::EnableWindow(GetDlgItem(kInstallModem), wizard_.configuration.dialler);
  // Asked at each showing, because the user may have gone back and chosen another provider.
  const std::string script = wizard_.ProviderScript();
  // The first showing loads the fields even if the script's name is empty and so equals the empty
  // answer. Later only a different script does, so what was typed survives a trip back and forth.
  if (!std::exchange(is_loaded_, true) || !EqualsNoCase(script, answers_.script)) {
    answers_.script = script;
    Reload();
  }
  OfferSignUpNumber();
  return FirstWizPage::OnSetActive();
}

// The connection in use is kept if it is this provider's; else the script's title names a new one.
void FirstWizPhone::Reload() {
  Configuration& configuration = wizard_.configuration;
  ScriptUser nobody;
  // Only the header is compiled, which gives the title without running the script.
  const auto header = ScriptFile(configuration, answers_.script, nobody).Compile(RunMode::kHeader);
  answers_.connection = CurrentConnectionName(configuration);
  if (!EqualsNoCase(AccessScriptOf(configuration, answers_.connection), answers_.script))
    answers_.connection = header ? header->title : "";
  ConnectionEntry connection;
  connection.Load(configuration, answers_.connection);
  // Set after loading, so that the script chosen in the wizard wins over the one stored with the
  // connection.
  connection.access_script = answers_.script;
  if (answers_.script == kAnyProviderScript) connection.is_direct = true;  // it can't dial
  line_.Show(connection);
}

void FirstWizPhone::OfferSignUpNumber() {
  // Fills in the first number on offer only while the field is empty, so a number typed by the
  // user is never replaced.
  if (wizard_.IsNewAccount() && !line_.pops().empty() && number_.GetText().empty())
    number_.SetText(line_.pops().front().number);
}

void FirstWizPhone::OnIsdn() {
  // This goes first, as the offer below takes its number from the list that line_ holds.
  line_.OnIsdnChanged();
  OfferSignUpNumber();
}

void FirstWizPhone::GetInvalidControl(InvalidField& invalid) {
  // Cleared first, because an earlier pass over this page may have stored a modem line that the
  // user has since changed to a direct one.
  answers_.dial_up.reset();
  // A direct connection has no number to check, but a new account can't be signed up over it.
  if (line_.IsDirect()) {
    if (wizard_.IsNewAccount()) modem_.SetError(invalid, message_title_, text::kTrialNeedsModem);
    return;
  }
  const std::string number = number_.GetCollapsedText();
  // PhoneNumberEdit accepts an empty number, so a missing one has to be reported here.
  if (number.empty()) number_.SetError(invalid, message_title_, text::kPopOrNumberWanted);
  number_.Check(invalid, message_title_);
  answers_.dial_up = {line_.Modem(), number, wizard_.configuration.dialler->CanRunBuiltInScript()};
  answers_.point_of_presence = line_.Pop();
  answers_.is_isdn = isdn_.GetCheck();
}

WizardButtons FirstWizFinish::GetWizardButtons() { return {PSWIZB_BACK | PSWIZB_FINISH, text::kContinueButton}; }

}  // namespace duvariv
