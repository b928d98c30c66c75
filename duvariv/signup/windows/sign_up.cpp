/*
 * Leads a sign-up from the wizard to the stored account. Run repeats the price list, the wizard
 * and the dialling until the program is online; StartRegProtocol then opens the connection to the
 * server with the wizard's answers. Its outcome comes to Finish, which hangs up and then completes
 * the account, ends the sign-up or goes back to Run. The wizard is kept between the rounds, and
 * its state holds the answers and the host name that StoreAccount reads. If the price list isn't
 * for signing up online, Run goes straight to Finish without dialling.
 */
#include "duvariv/signup/windows/sign_up.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/dial/windows/script_dialogs.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/signup/windows/reg_dialogs.h"
#include "duvariv/signup/windows/reg_protocol.h"
#include "duvariv/signup/windows/strings.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

namespace {

std::string Server(const Configuration& configuration) {
  return configuration.settings().GetString("SIGNUP", "", "Server");
}

}  // namespace

std::optional<PriceList> ReadSignUpPrices(const Configuration& configuration, unsigned* fault) {
  std::optional<PriceList> prices = ReadPriceList(configuration.folder());
  // Only an online sign-up needs a server, so a price list for the other way is accepted without
  // one.
  const bool lacks_server = prices && prices->is_online && Server(configuration).empty();
  if (fault) *fault = !prices ? text::kPriceListInvalid : lacks_server ? text::kNoSignUpServer : 0;
  return lacks_server ? std::nullopt : prices;
}

SignUp::SignUp(Configuration& configuration) : configuration_(configuration) {}

SignUp::~SignUp() = default;

// The server may have sent new prices. If they come with the other way to sign up, so do the pages.
bool SignUp::LoadPriceList() {
  unsigned fault = 0;
  const std::optional<PriceList> prices = ReadSignUpPrices(configuration_, &fault);
  if (!prices) {
    AlertStopId(GetMainWindow(), text::kTrialTitle, AlertRequest(fault));
    return false;
  }
  // A new wizard starts with a state of its own, so it is made only at first or when the way to
  // sign up has changed; otherwise what was typed is kept.
  if (!wizard_ || wizard_->state().prices.is_online != prices->is_online)
    wizard_ = std::make_unique<TrialAcSetupSheet>(GetMainWindow(), configuration_, *prices);
  // The list is replaced in place, since the pages hold a reference to it.
  wizard_->state().prices = *prices;
  return true;
}

SignUp::Next SignUp::Run() {
  OnlineState& online = GetOnlineState();
  for (bool has_dial_failed = false; LoadPriceList();) {
    // After a failed call the user needn't go through all the pages again and gets only the last
    // one.
    if (!(has_dial_failed ? wizard_->ShowLastPage() : wizard_->ShowFromStart())) {
      // A user who cancels but won't abandon gets the wizard again. If the program is closing, the
      // question is not asked.
      if (online.IsClosing() || ConfirmAbandon(GetMainWindow())) break;
      continue;
    }
    if (!wizard_->state().prices.is_online) return Finish(SignUpOutcome::kContinue);
    online.ToggleOnline(OnlineState::Request::kAutomatic);
    if (online.IsOnline()) return Next::kStayOnline;
    has_dial_failed = true;
  }
  return Next::kClose;
}

SignUp::Next SignUp::Finish(SignUpOutcome outcome) {
  // The line is dropped before any question is asked, so that the call doesn't go on while the
  // user reads.
  GetOnlineState().Disconnect(OnlineState::Tools::kCloseUnasked);
  // If the user says that the account exists, the outcome becomes kContinue and the account is
  // stored like any other. If not, kUnanswered matches none of the tests below and the wizard
  // comes back without a warning.
  if (outcome == SignUpOutcome::kUnanswered && !GetOnlineState().IsClosing() && DoesAccountExist())
    outcome = SignUpOutcome::kContinue;
  if (outcome == SignUpOutcome::kContinue) Complete();
  const bool is_over = outcome == SignUpOutcome::kContinue || outcome == SignUpOutcome::kAbandon;
  if (is_over || GetOnlineState().IsClosing()) return Next::kClose;
  if (outcome == SignUpOutcome::kInterrupted)
    AlertWarnId(GetMainWindow(), text::kTrialTitle, AlertRequest(text::kSignUpInterrupted));
  if (outcome == SignUpOutcome::kNewPrices)
    AlertWarnId(GetMainWindow(), text::kTrialTitle, AlertRequest(text::kPricesChanged));
  // This can't go round without end: Run itself calls Finish only with kContinue, which has
  // returned above.
  return Run();
}

// Only the provider can say so. "No" is the default, which loses nothing.
bool SignUp::DoesAccountExist() {
  return AlertBoxId(GetMainWindow(), MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2, text::kTrialTitle,
                    FormatRes(text::kOrderUnanswered, wizard_->state().host_name)) == IDYES;
}

void SignUp::StartRegProtocol() {
  // Without a wizard, no sign-up has begun and going online starts nothing. A protocol that still
  // exists keeps a second from being opened. The pointer isn't kept, because the document deletes
  // itself.
  if (wizard_ && IdDocument::All<RegProtocol>().empty()) (new RegProtocol(*wizard_))->Open(Server(configuration_));
}

void SignUp::CancelAllRegProtocols() {
  for (RegProtocol* protocol : IdDocument::All<RegProtocol>()) protocol->Stop(SignUpOutcome::kInterrupted);
}

// ---- The new account

// The sign-up is over even if the account can't be stored: another one would be charged to the same card.
void SignUp::Complete() {
  configuration_.SetSignUpPending(false);
  configuration_.MarkSetUp();
  const bool is_stored = StoreAccount();
  // Save stands first in the condition, so the settings are written even if the account couldn't
  // be stored.
  if (!configuration_.settings().Save() || !is_stored) {
    AlertStopId(GetMainWindow(), text::kTrialTitle, FormatRes(text::kAccountNotStored, wizard_->state().host_name));
    return;
  }
  const std::string welcome = ReadableText(ReadSignUpFile(configuration_.folder(), kWelcomeFile).content);
  // The program ends next, which it must not do without a word.
  if (welcome.empty())
    AlertInfoId(GetMainWindow(), text::kTrialTitle, FormatRes(text::kAccountOpened, wizard_->state().host_name));
  else
    RegMessageDialog(GetMainWindow(), welcome, {}).DoModal();
}

bool SignUp::StoreAccount() {
  const SignUpState& state = wizard_->state();
  // A desktop file that can't be loaded is passed over and doesn't make the storing fail, unlike
  // the site's settings below.
  if (ProfileFile desktop;
      desktop.Load(configuration_.folder() + kDesktopSettings, ProfileFile::Access::kOpenForEachUse))
    desktop.SetString("Larkmoor", "", "Hostname", state.host_name);
  if (!configuration_.site.Change([](ProfileStore& site) { site.SetBool("INFO", "", "Registered", true); }))
    return false;

  AccessAccount& account = configuration_.account;
  account.login = state.host_name;
  account.password = state.details.password;
  account.domain.clear();
  // The mark is set only while the access script is being set up, and is cleared whether or not
  // that succeeds.
  account.is_from_wizard = true;
  ScriptDialogs questions(GetMainWindow());
  const std::string script = AccessScriptOf(configuration_, CurrentConnectionName(configuration_));
  const bool is_set_up = RunAccessScriptSetup(configuration_, questions, script, Questions::kAlways).has_value();
  account.is_from_wizard = false;
  // After a sign-up that wasn't online, the script's result is the final one, and no full name is
  // set.
  if (!is_set_up || !state.prices.is_online) return is_set_up;

  const store::Installation& installation = configuration_.files().installation();
  const std::string name = state.details.subscriber.forenames + " " + state.details.subscriber.surname;
  // If the name can't be set, the account counts as not stored, and Complete tells the user so.
  // Trimming removes the blank that an empty forename or surname would leave at the end: "" and
  // "Lee" give "Lee".
  return installation.admin->SetFullName(static_cast<std::uint16_t>(installation.seat), Trim(name));
}

}  // namespace duvariv
