/*
 * The pages of the trial account wizard, which fill in one shared SignUpState. A page shows texts
 * made from the prices and the answers so far, copies its controls into details_ in TakeAnswers,
 * and reports faults in GetInvalidControl. Several of those checks read details_, so the answers
 * have to be taken first. Whether the prices allow signing up online decides which dialog a page
 * uses and which fields it asks for. Later pages depend on earlier ones: the card holder's page
 * follows the subscriber and the payment, and the last page offers the suggested host names.
 */
#include "duvariv/signup/windows/trial_ac_pages.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/shell/first_start/strings.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/signup/field_checks.h"
#include "duvariv/signup/sign_up_files.h"
#include "duvariv/signup/windows/strings.h"
#include "platform/base/resources.h"
#include "uikit/sign_on/guide_window.h"

namespace duvariv {
namespace {

using namespace trial_ac;

constexpr int kLongestProductCode = 12, kLongestOrganisation = 64, kLongestReference = 32, kLongestPassword = 16;
constexpr std::size_t kShortestHostName = 3, kShortestPassword = 6;
// The buttons for names are numbered without a gap from kFirstAgreedName up to kOtherNameChoice.
// So this is also the index of "Another" in the group.
constexpr unsigned kMostOfferedNames = kOtherNameChoice - kFirstAgreedName;
constexpr PhoneNumberRule kContactRule{.limit = 20, .must_be_complete = true};
const EditOptions kTwoDigits{.limit = 2, .filter = kFilterDigits};

// If the local time can't be worked out, the checks get default date fields instead of failing.
DateFields Now() { return CurrentTime().ToLocalFields().value_or(DateFields()); }

}  // namespace

// ---- The introduction

bool TrialAcWelcome::OnSetActive() {
  ShowText(kWelcomeText, FormatRes(text::kTrialWelcome, prices_.trial_period));
  return TrialAcPage::OnSetActive();
}

// The page number is chosen from `state`, since the base class and its members don't exist yet at
// this point.
TrialAcInfo::TrialAcInfo(WizardSheet& sheet, SignUpState& state)
    : TrialAcPage(sheet, state, state.prices.is_online ? kInfoPage : kPhoneInfoPage) {}

bool TrialAcInfo::OnSetActive() {
  // The telephone page has no trial text to fill in; its note on sales hours appears only while
  // the line is closed.
  if (prices_.is_online)
    ShowText(kInfoText, FormatRes(text::kTrialInfo, prices_.trial_period, prices_.trial_duration));
  else
    ::ShowWindow(GetDlgItem(kSalesHours), IsSalesLineOpen(Now()) ? SW_HIDE : SW_SHOWNA);
  return TrialAcPage::OnSetActive();
}

TrialAcProduct::TrialAcProduct(WizardSheet& sheet, SignUpState& state)
    : OLRDataPage(sheet, state, kProductPage, DataPage::kProduct),
      code_(*this, kProductCode, {.limit = kLongestProductCode}) {}

void TrialAcProduct::GetInvalidControl(InvalidField& invalid) {
  code_.RequireText(invalid, message_title_, text::kProductCodeMissing, details_.product_code);
}

bool TrialAcTerms::OnInitDialog() {
  // An absent or empty file leaves `terms` empty. The page then explains where the terms will come
  // from, and there is nothing to accept.
  const std::string terms = ReadableText(ReadSignUpFile(state_.configuration.folder(), kTermsFile).content);
  const unsigned source = state_.prices.is_online ? text::kTermsComeLater : text::kTermsByPhone;
  terms_.SetText(terms.empty() ? LoadString(source) : terms);
  has_terms_ = !terms.empty();
  // The terms last shown are remembered, so reopening the page with the same text keeps the tick.
  // If the wizard was first passed without terms and they have arrived since, the texts differ and
  // the user has to accept them.
  if (std::exchange(shown_terms_, terms) != terms) accept_.SetCheck(false);  // others were accepted
  const bool result = TrialAcPage::OnInitDialog();
  if (!has_terms_) accept_.ShowWindow(SW_HIDE);
  return result;
}

bool TrialAcTerms::OnSetActive() {
  if (has_terms_) pending_focus_ = kAcceptTerms;
  const bool result = TrialAcPage::OnSetActive();
  // Puts the caret at the start with nothing selected, so that reading begins at the top.
  terms_.SetSel(0, 0);
  return result;
}

LRESULT TrialAcTerms::OnFocusPending() {
  // The box that would take the focus is hidden when there are no terms, so Next gets it.
  if (!has_terms_) FocusButton(ID_WIZNEXT);
  return TrialAcPage::OnFocusPending();
}

void TrialAcTerms::GetInvalidControl(InvalidField& invalid) {
  if (has_terms_ && !accept_.GetCheck()) accept_.SetError(invalid, message_title_, text::kTermsNotAccepted);
}

// ---- The subscriber

TrialAcUser::TrialAcUser(WizardSheet& sheet, SignUpState& state)
    : OLRDataPage(sheet, state, kUserPage, DataPage::kUser),
      person_(*this, {kTitle, kForenames, kSurname, kAddress, kPostcode}),
      organisation_(*this, kOrganisation, {.limit = kLongestOrganisation}) {
  // The last blank divides the name: "Ann Marie Example" gives the forenames "Ann Marie" and the
  // surname "Example". A single word is taken as the surname. Either part may exceed its field's
  // limit, which PersonFields::Check reports.
  const std::string name = state.configuration.FullName();
  const std::size_t blank = name.rfind(' ');
  person_.forenames.SetText(blank == name.npos ? "" : name.substr(0, blank));
  person_.surname.SetText(blank == name.npos ? name : name.substr(blank + 1));
}

void TrialAcUser::TakeAnswers() {
  details_.subscriber = person_.Get();
  details_.organisation = organisation_.GetText();
}

void TrialAcUser::GetInvalidControl(InvalidField& invalid) {
  person_.Check(invalid, message_title_, text::kSurnameMissing, text::kAddressMissing);
}

// ---- The payment

TrialAcPayment::TrialAcPayment(WizardSheet& sheet, SignUpState& state)
    : OLRDataPage(sheet, state, state.prices.is_online ? kPaymentPage : kPhonePaymentPage, DataPage::kPayment),
      number_(*this, kCardNumber, {.limit = kLongestCardNumber, .filter = kFilterDigits | kFilterSpace}),
      month_(*this, kExpiryMonth, kTwoDigits),
      year_(*this, kExpiryYear, kTwoDigits),
      reference_(*this, kReference, {.limit = kLongestReference}) {}

const MessageMap& TrialAcPayment::Messages() {
  // Built once and chained to the base class's map. Either button makes the text of the charges
  // anew.
  static const MessageMap map{
      OLRDataPage::Messages(),
      {OnCommand(kMonthly, &TrialAcPayment::ShowCharges), OnCommand(kAnnually, &TrialAcPayment::ShowCharges)}};
  return map;
}

bool TrialAcPayment::OnInitDialog() {
  const bool result = OLRDataPage::OnInitDialog();
  // No button has been clicked yet, so the first text has to be asked for here.
  ShowCharges();
  return result;
}

void TrialAcPayment::ShowCharges() {
  // Put together from the start, a joining fee if there is one, and the regular charge. These
  // amounts are without VAT, while the authorisation on the card holder's page includes it.
  std::string charges = FormatRes(text::kChargesStart, prices_.trial_duration) + " ";
  if (!prices_.is_free_to_join) charges += FormatRes(text::kChargesJoining, prices_.joining_fee.without_vat) + " ";
  charges += FormatRes(PaysAnnually() ? text::kChargesAnnual : text::kChargesMonthly, prices_.trial_duration,
                       prices_.Regular(PaysAnnually()).without_vat);
  if (prices_.is_online) ShowText(kCharges, charges);
}

void TrialAcPayment::TakeAnswers() {
  details_.pays_annually = PaysAnnually();
  // The group's value counts from 0 at kPersonalCard, so the company card's value is the distance
  // between the two control numbers. With nothing chosen this is false, and RequireChoice reports
  // it.
  details_.is_company_card = card_kind_.GetValue() == kCompanyCard - kPersonalCard;
  details_.card_number = number_.GetText();
  details_.expiry_month = ParseNumber(month_.GetText());
  details_.expiry_year = ParseNumber(year_.GetText());
  details_.reference = reference_.GetText();
}

void TrialAcPayment::GetInvalidControl(InvalidField& invalid) {
  frequency_.RequireChoice(invalid, message_title_, text::kFrequencyMissing);
  // By telephone only the frequency is asked for; the checks below concern the card.
  if (!prices_.is_online) return;
  card_kind_.RequireChoice(invalid, message_title_, text::kCardKindMissing);
  ReportFault(number_, invalid, message_title_, FindCardNumberFault(details_.card_number));
  ReportFault(month_, invalid, message_title_, FindExpiryMonthFault(month_.GetText()));
  // The year is judged together with the month and today's date, as the year alone can't tell
  // whether a card has run out.
  ReportFault(year_, invalid, message_title_, FindExpiryFault(details_.expiry_month, year_.GetText(), Now()));
}

// ---- The card holder

TrialAcCardAddress::TrialAcCardAddress(WizardSheet& sheet, SignUpState& state)
    : OLRDataPage(sheet, state, kCardAddressPage, DataPage::kCardAddress),
      person_(*this, {kHolderTitle, kHolderForenames, kHolderSurname, kHolderAddress, kHolderPostcode}) {}

const MessageMap& TrialAcCardAddress::Messages() {
  static const MessageMap map{OLRDataPage::Messages(), {OnCommand(kOtherHolder, &TrialAcCardAddress::Refresh)}};
  return map;
}

bool TrialAcCardAddress::OnSetActive() {
  const bool result = OLRDataPage::OnSetActive();
  // The subscriber or the frequency may have been changed on an earlier page since the last visit,
  // so everything is derived again each time.
  Refresh();
  return result;
}

void TrialAcCardAddress::Refresh() {
  const bool is_other = is_other_.GetCheck(), annually = details_.pays_annually;
  // While the holder is the subscriber, the fields are overwritten at each refresh and so follow
  // the user page. Clearing the box therefore replaces whatever was typed for another holder.
  if (!is_other) person_.Set(details_.subscriber);
  shown_title_.SetText(details_.subscriber.title);
  // The two titles take turns in one place.
  RECT place = person_.title.GetWindowRect();
  // GetWindowRect answers in screen coordinates and MoveWindow wants those of the page. With the
  // page's origin at 100, a left edge at 130 becomes 30. The height comes from the surname field,
  // so that the shown title lines up with the edits.
  const POINT origin = ClientToScreen(POINT{});
  place = OffsetRect(place, -origin.x, -origin.y);
  ::MoveWindow(shown_title_, {place.left, place.top, place.right, place.top + Height(person_.surname.GetWindowRect())});
  person_.title.ShowWindow(is_other ? SW_SHOWNA : SW_HIDE);
  shown_title_.ShowWindow(is_other ? SW_HIDE : SW_SHOWNA);
  for (XEdit* field :
       std::initializer_list<XEdit*>{&person_.forenames, &person_.surname, &person_.address, &person_.postcode})
    field->SetReadOnly(!is_other);
  // The sentence holds the amounts and the frequency, so comparing it with the one last shown
  // catches a change in either. Going from monthly to yearly payment, or a new price from the
  // server, clears the tick.
  const std::string authorisation = FormatRes(text::kAuthorisationStart, prices_.First(annually).with_vat,
                                              prices_.trial_period, prices_.Regular(annually).with_vat) +
                                    " " + LoadString(annually ? text::kYearlyThereafter : text::kMonthlyThereafter);
  ShowText(kAuthorisation, authorisation);
  // Another charge was authorised.
  if (std::exchange(shown_authorisation_, authorisation) != authorisation) authorise_.SetCheck(false);
}

void TrialAcCardAddress::TakeAnswers() {
  details_.has_other_card_holder = is_other_.GetCheck();
  // Filled in either way; without another holder it is a copy of the subscriber, and
  // has_other_card_holder tells the two cases apart.
  details_.other_card_holder = person_.Get();
}

void TrialAcCardAddress::GetInvalidControl(InvalidField& invalid) {
  // Applies to the copied subscriber too, whose fields are read-only here and have to be mended on
  // the user page.
  person_.Check(invalid, message_title_, text::kHolderSurnameMissing, text::kHolderAddressMissing);
  if (!authorise_.GetCheck()) authorise_.SetError(invalid, message_title_, text::kNotAuthorised);
}

// ---- Contact numbers and the security phrase

TrialAcSecurity::TrialAcSecurity(WizardSheet& sheet, SignUpState& state)
    : OLRDataPage(sheet, state, kSecurityPage, DataPage::kSecurity),
      daytime_(*this, kDaytimeNumber, kContactRule),
      evening_(*this, kEveningNumber, kContactRule),
      phrase_(*this, kSecurityPhrase, {.limit = kLongestPhrase}) {}

void TrialAcSecurity::TakeAnswers() {
  details_.daytime = {daytime_.GetText(), daytime_extension_.GetText()};
  details_.evening = {evening_.GetText(), evening_extension_.GetText()};
  details_.security_phrase = phrase_.GetText();
}

void TrialAcSecurity::GetInvalidControl(InvalidField& invalid) {
  daytime_.Check(invalid, message_title_);
  evening_.Check(invalid, message_title_);
  // Joining the two numbers gives an empty text only if both are empty. An evening number alone is
  // therefore enough, and the fault is shown at the daytime field.
  daytime_.RequireText(invalid, message_title_, text::kContactNumberMissing,
                       details_.daytime.number + details_.evening.number);
  ReportFault(phrase_, invalid, message_title_, FindSecurityPhraseFault(details_.security_phrase));
}

// ---- Host names and the password

TrialAcHostnames::TrialAcHostnames(WizardSheet& sheet, SignUpState& state)
    : OLRDataPage(sheet, state, state.prices.is_online ? kHostnamesPage : kPhoneHostnamesPage, DataPage::kHostnames) {
  // One edit for each slot in details_, with consecutive control numbers. TakeAnswers relies on
  // the equal counts when it copies edit by edit.
  for (unsigned index = 0; index < details_.suggestions.size(); ++index)
    suggestions_.emplace_back(*this, kFirstSuggestion + index);
}

const MessageMap& TrialAcHostnames::Messages() {
  static const MessageMap map{OLRDataPage::Messages(),
                              {OnCommandRange(kHostnameAdvice, kPasswordAdvice, &TrialAcHostnames::OnAdvice)}};
  return map;
}

bool TrialAcHostnames::OnInitDialog() {
  const bool result = OLRDataPage::OnInitDialog();
  // The telephone version has no password here; it is typed on the last page.
  if (prices_.is_online) password_.LimitText(kLongestPassword);
  ShowText(kExampleAddress,
           FormatRes(text::kHostnameExample, state_.configuration.SeatName(), LoadString(text::kExampleHost)));
  return result;
}

void TrialAcHostnames::OnAdvice(UINT button) {
  ShowGuide(LoadString(text::kAdviceTitle),
            LoadString(button == kHostnameAdvice ? text::kAdviceOnHostnames : text::kAdviceOnPasswords));
}

void TrialAcHostnames::TakeAnswers() {
  // Empty edits are copied as well, so each suggestion keeps its slot.
  std::ranges::transform(suggestions_, details_.suggestions.begin(), &XEdit::GetText);
  if (prices_.is_online) details_.password = password_.GetText();
}

void TrialAcHostnames::GetInvalidControl(InvalidField& invalid) {
  // A suggestion may be left out, so only those with text are checked for form. The test below
  // then insists on at least one.
  for (SmallHostNameEdit& suggestion : suggestions_)
    if (!suggestion.GetText().empty()) suggestion.Check(invalid, message_title_, kShortestHostName);
  if (std::ranges::all_of(details_.suggestions, &std::string::empty))
    suggestions_.front().SetError(invalid, message_title_, text::kSuggestionMissing);
  if (prices_.is_online) password_.Check(invalid, message_title_, kShortestPassword);
}

// ---- The end

TrialAcFinish::TrialAcFinish(WizardSheet& sheet, SignUpState& state)
    : TrialAcPage(sheet, state, state.prices.is_online ? kFinishPage : kPhoneFinishPage) {}

bool TrialAcFinish::OnSetActive() {
  if (!prices_.is_online) {
    // The frequency and the product code come from details_, so their pages must have been passed
    // before this one is shown.
    const bool annually = details_.pays_annually;
    ShowText(kNoChargeText, FormatRes(text::kNoChargeUntil, prices_.trial_period));
    ShowText(kLaterChargeText,
             FormatRes(text::kChargeAfterTrial, prices_.trial_duration, prices_.Regular(annually).with_vat,
                       LoadString(annually ? text::kPeriodYear : text::kPeriodMonth)));
    ShowText(kProductText, FormatRes(text::kYourProductCode, details_.product_code));
  }
  return TrialAcPage::OnSetActive();
}

WizardButtons TrialAcFinish::GetWizardButtons() {
  // Keeps the base class's choice of buttons and changes only the text of the last one.
  return {TrialAcPage::GetWizardButtons().shown, text::kConnectButton};
}

// A wizard that opens at this page would give the focus to Back.
LRESULT TrialAcFinish::OnFocusPending() {
  if (prices_.is_online) FocusButton(ID_WIZFINISH);
  return 0;
}

const MessageMap& TrialAcFinal::Messages() {
  // The range covers every name and "Another", so that OnChoice hears of each click. Each change
  // of the password renews its check letter.
  static const MessageMap map{OLRDataPage::Messages(),
                              {OnCommandRange(kFirstAgreedName, kOtherNameChoice, &TrialAcFinal::OnChoice),
                               OnControl(kGivenPassword, EN_CHANGE, &TrialAcFinal::ShowCheckLetter)}};
  return map;
}

bool TrialAcFinal::OnInitDialog() {
  // The dialog starts with all rows in place and "Another" beneath them. Counting them as in use
  // gives OfferNames the right number of rows to start from.
  offered_names_.resize(kMostOfferedNames);  // the dialog has room for so many
  return OLRDataPage::OnInitDialog();
}

bool TrialAcFinal::OnSetActive() {
  const bool result = OLRDataPage::OnSetActive();
  // Comes before OnChoice because it may move the choice to "Another", which decides whether the
  // other name can be edited.
  OfferNames();
  password_.LimitText(kLongestPassword);
  // With nothing chosen the value is -1 and the sum wraps round to kFirstAgreedName - 1. That
  // isn't kOtherNameChoice, so the other name stays read-only.
  OnChoice(kFirstAgreedName + static_cast<unsigned>(choice_.GetValue()));
  ShowCheckLetter();
  return result;
}

// The first suggestions, and right below them "Another".
void TrialAcFinal::OfferNames() {
  const auto place_of = [&](unsigned control) {
    return MapWindowRect(0, m_hWnd, ::GetWindowRect(GetDlgItem(control)));
  };
  // The distance between the first two buttons is the height of a row, whatever the size of the
  // dialog's font.
  const int row = place_of(kFirstAgreedName + 1).top - place_of(kFirstAgreedName).top;
  const std::ptrdiff_t rows_before = std::ssize(offered_names_);
  offered_names_.clear();
  // Empty slots are skipped, so the names move up, and any beyond the room in the dialog are left
  // out.
  for (const std::string& name : details_.suggestions)
    if (!name.empty() && offered_names_.size() < kMostOfferedNames) offered_names_.push_back(name);
  for (unsigned index = 0; index < kMostOfferedNames; ++index) {
    const bool is_used = index < offered_names_.size();
    if (is_used) ShowText(kFirstAgreedName + index, offered_names_.at(index));
    ::ShowWindow(GetDlgItem(kFirstAgreedName + index), is_used ? SW_SHOWNA : SW_HIDE);
  }
  // Relative to the last visit: going from 4 names to 2 with rows of 20 moves "Another" by (2 - 4)
  // * 20 = -40, which is up. Coming back with 3 names moves it down by 20.
  const int moved = static_cast<int>(std::ssize(offered_names_) - rows_before) * row;
  for (const unsigned control : {kOtherNameChoice, kOtherName})
    ::MoveWindow(GetDlgItem(control), OffsetRect(place_of(control), 0, moved));
  // The chosen suggestion may have been taken back.
  if (choice_.GetValue() >= 0 && !IsSuggestionChosen()) choice_.SetValue(static_cast<int>(kMostOfferedNames));
}

void TrialAcFinal::OnChoice(UINT button) { other_name_.SetReadOnly(button != kOtherNameChoice); }

void TrialAcFinal::ShowCheckLetter() { ShowText(kCheckLetter, std::string(1, CheckLetter(password_.GetText()))); }

// With two names offered, 0 and 1 are suggestions. -1 means no choice, and kMostOfferedNames means
// "Another", which offered_names_ can never reach since OfferNames stops at that size.
bool TrialAcFinal::IsSuggestionChosen() {
  return choice_.GetValue() >= 0 && std::cmp_less(choice_.GetValue(), offered_names_.size());
}

void TrialAcFinal::TakeAnswers() {
  // Without a suggestion the typed name is taken, even if no button is chosen; GetInvalidControl
  // reports that case.
  state_.host_name =
      IsSuggestionChosen() ? offered_names_.at(static_cast<std::size_t>(choice_.GetValue())) : other_name_.GetText();
  details_.password = password_.GetText();
}

void TrialAcFinal::GetInvalidControl(InvalidField& invalid) {
  choice_.RequireChoice(invalid, message_title_, text::kHostnameNotChosen);
  // The typed name matters only when no suggestion is chosen. state_.host_name then holds that
  // same text, provided TakeAnswers has run.
  if (!IsSuggestionChosen()) {
    other_name_.RequireText(invalid, message_title_, text::kHostnameNotChosen, state_.host_name);
    other_name_.Check(invalid, message_title_, kShortestHostName);
  }
  password_.Check(invalid, message_title_, kShortestPassword);
}

}  // namespace duvariv
