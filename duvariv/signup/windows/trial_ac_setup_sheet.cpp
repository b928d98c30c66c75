/*
 * Describes the dialogs of the sign-up wizard as layout tables, and puts the pages together into a
 * sheet that is run modally. The price list decides in the constructor which pages follow the four
 * common ones, and that order gives each page its index. All pages work on the one SignUpState
 * that the sheet owns. To have answers corrected, the sheet puts the problems and a flag into that
 * state, opens at the page concerned, and resets both once the dialog has closed.
 */
#include "duvariv/signup/windows/trial_ac_setup_sheet.h"

#include "duvariv/signup/windows/strings.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/mdi/pictures.h"

namespace duvariv {
namespace {

using namespace layout;
using namespace trial_ac;

constexpr int kTextWidth = 60, kNameWidth = 18;

Label Paragraph(std::string_view text) { return Label{text}.Width(kTextWidth); }
// Reserves room for words that are known only at run time. The label starts empty, and its ID lets
// the page fill it in; the text has to fit the given number of lines.
Label LaterText(unsigned id, int lines) { return Label{id, ""}.Plain().Lines(lines).Width(kTextWidth); }

// The problem box lies over the picture.
template <class... Parts>
DialogTable Page(unsigned number, Parts... parts) {
  // Every page gets the same two problem controls, hidden at first, so that any page can report
  // bad answers under the same IDs. They are placed by coordinates, outside the row of picture and
  // column, and so take no room from the page's own parts.
  return {number,
          "Trial Account Setup",
          {.page = true},
          Row{layout::Picture{kSidePicture, picture::kWizard}, Column{std::move(parts)...}},
          Label{kProblemHeading, "There are some problems with your answers which need to be corrected:"}.Hidden().At(
              5, 7, 75, 34),
          Edit{kProblemText}.Lines(1).ReadOnly().NoTab().Hidden().At(5, 42, 75, 100)};
}

// Makes two numbered boxes side by side. An index of 2 gives the labels 3 and 4 and the controls
// kFirstSuggestion + 2 and + 3, so callers must step by two. Each label stands just before its
// box, because a label's access key moves the focus to the control that follows it.
Row SuggestionRow(unsigned index) {
  const auto label = [](unsigned at) { return Label{"&" + std::to_string(at + 1)}; };
  const unsigned beside = index + 1;
  return Row{label(index), Edit{kFirstSuggestion + index}.Width(kNameWidth), label(beside),
             Edit{kFirstSuggestion + beside}.Width(kNameWidth)};
}

// Both hostname dialogs are built from this, so the suggestions and the advice button have the
// same IDs in each, and one page class can handle either.
Column Suggestions() {
  return Column{
      Paragraph("Your account needs a hostname that no other customer has. Suggest up to six, your favourite first."),
      SuggestionRow(0), SuggestionRow(2), SuggestionRow(4),
      Row{Label{kExampleAddress, ""}.Plain().Lines(2).Width(44), Space{}, Button{kHostnameAdvice, "&Advice..."}}};
}

// Shared by the online and the telephone payment dialogs, which lets PaysAnnually work on the same
// two IDs in both.
Row Frequency() {
  return Row{Label{"I wish to pay"}, Radio{kMonthly, "&monthly"}.Width(12), Radio{kAnnually, "&annually"}};
}

// Welcome, product and terms have one table for both sign-ups. The tables from kPhoneInfoPage on
// belong to the telephone alone. Access keys must differ within a page, hence such spellings as
// "E&xt." beside "Ex&t.", and "&Advice..." beside "Ad&vice...". On the payment page NewGroup keeps
// the card buttons apart from the frequency buttons, which would otherwise form one group with a
// single choice.
const DialogTable kTables[] = {
    Page(kWelcomePage, Paragraph("Welcome to Zenor Internet."), LaterText(kWelcomeText, 3),
         Paragraph("Press Next to begin.")),
    Page(kInfoPage,
         Paragraph("You will need your product code and a credit card. When you have answered all questions, your "
                   "modem calls Zenor and your account is opened."),
         LaterText(kInfoText, 3), Paragraph("Your answers are sent without encryption.")),
    Page(kProductPage, Paragraph("Please enter the product code that came with your copy of Larkmoor."),
         Row{Label{"&Product code:"}, Edit{kProductCode}.Width(kNameWidth)}),
    Page(kTermsPage, Label{"Please read the &Conditions of Use."}, Edit{kTermsText}.Lines(12).ReadOnly(),
         Check{kAcceptTerms, "&I have read and accept the Conditions of Use"}),
    Page(kUserPage, Paragraph("Who is the account for?"),
         Row{Label{"&Title:"}, Combo{kTitle}.Editable().Lines(11).Width(10)},
         Row{Label{"&Forenames:"}, Edit{kForenames}}, Row{Label{"&Surname:"}, Edit{kSurname}},
         Row{Label{"&Organisation:"}, Edit{kOrganisation}}, Row{Label{"&Address:"}, Edit{kAddress}.Lines(5)},
         Row{Label{"&Postcode:"}, Edit{kPostcode}.Width(12)}),
    Page(kPaymentPage, Frequency(),
         Row{Label{"The card is"}, Radio{kPersonalCard, "&personal"}.NewGroup().Width(12),
             Radio{kCompanyCard, "c&ompany"}},
         Row{Label{"&Card number:"}, Edit{kCardNumber}.Width(24)},
         Row{Label{"&Expires:"}, Edit{kExpiryMonth}.Width(4), Label{"/"}, Edit{kExpiryYear}.Width(4), Label{"(MM/YY)"}},
         Paragraph("If you would like a reference of your own on the invoices, give it here."),
         Row{Label{"&Reference:"}, Edit{kReference}}, LaterText(kCharges, 3), Paragraph("These prices exclude VAT.")),
    Page(kCardAddressPage, Check{kOtherHolder, "&Different cardholder details"},
         Row{Label{"&Title:"}, Combo{kHolderTitle}.Editable().Lines(11).Width(10),
             Edit{kShownTitle}.ReadOnly().NoTab().Width(10)},
         Row{Label{"&Forenames:"}, Edit{kHolderForenames}}, Row{Label{"&Surname:"}, Edit{kHolderSurname}},
         Row{Label{"&Address:"}, Edit{kHolderAddress}.Lines(5)},
         Row{Label{"&Postcode:"}, Edit{kHolderPostcode}.Width(12)},
         Check{kAuthorise, "&I accept the Zenor Internet Conditions of Use"}, LaterText(kAuthorisation, 3)),
    Page(kSecurityPage, Paragraph("Where can Zenor telephone you? Give at least one number, with its area code."),
         Row{Label{"&Daytime:"}, Edit{kDaytimeNumber}.Width(22), Label{"E&xt."}, Edit{kDaytimeExtension}.Width(9)},
         Row{Label{"&Evening:"}, Edit{kEveningNumber}.Width(22), Label{"Ex&t."}, Edit{kEveningExtension}.Width(9)},
         Paragraph("When you call Zenor, you will be asked for a security phrase to prove who you are."),
         Row{Label{"&Security phrase:"}, Edit{kSecurityPhrase}}),
    Page(kHostnamesPage, Suggestions(), Paragraph("Choose a password of 6 to 16 characters, and remember it."),
         Row{Label{"&Password:"}, Edit{kPassword}.Width(kNameWidth).Password(), Space{},
             Button{kPasswordAdvice, "Ad&vice..."}}),
    Page(kFinishPage, Paragraph("That is all that Zenor needs to know."),
         Paragraph("Make sure that your modem is switched on and connected to the telephone line. Then press Connect "
                   "to call Zenor and open your account.")),

    Page(kPhoneInfoPage,
         Paragraph("Your account is opened by telephone. These pages prepare you for the call to Zenor's Sales line. "
                   "You will need your product code and a credit card."),
         Label{kSalesHours,
               "The Sales line is only open from 09:00-17:30 Mon-Fri.\nOutside these hours you will not be able to "
               "complete the registration, so you may wish to Cancel now and start again later."}
             .Width(kTextWidth)),
    Page(kPhonePaymentPage, Paragraph("How would you like to pay? The Sales line will ask for your credit card."),
         Frequency()),
    Page(kPhoneHostnamesPage, Suggestions()),
    Page(kPhoneFinishPage, Paragraph("Please telephone Zenor's Sales line now."), LaterText(kProductText, 1),
         LaterText(kNoChargeText, 2), LaterText(kLaterChargeText, 3),
         Paragraph("Stay on the line and press Next, to agree your hostname and take down your password.")),
    Page(kFinalPage, Paragraph("Which hostname have you agreed with the Sales line?"),
         Radio{kFirstAgreedName, ""}.Width(kTextWidth), Radio{kFirstAgreedName + 1, ""}.Width(kTextWidth),
         Radio{kFirstAgreedName + 2, ""}.Width(kTextWidth), Radio{kFirstAgreedName + 3, ""}.Width(kTextWidth),
         Row{Radio{kOtherNameChoice, "&Another:"}, Edit{kOtherName}.Width(kNameWidth)},
         Paragraph("Type the password that you are given. Read out its check letter, to be sure that it is right."),
         Row{Label{"&Password:"}, Edit{kGivenPassword}.Width(kNameWidth).Password(), Label{"Check letter:"},
             Label{kCheckLetter, ""}.Width(3)}),
};

}  // namespace

// The pages are members that refer to state_, so state_ has to be declared before them. All of
// them are constructed for either sign-up, but only those added below become part of the wizard.
TrialAcSetupSheet::TrialAcSetupSheet(HWND owner, Configuration& configuration, const PriceList& prices)
    : WizardSheet(text::kTrialCaption, owner, text::kTrialTitle), state_{configuration, prices} {
  using Pages = std::vector<WizardPage*>;
  for (WizardPage* page : Pages{&welcome_, &info_, &product_, &terms_}) AddPage(page);
  // The order here is the order in which the user sees the pages. Online there are ten in all, and
  // by telephone eight, so ShowLastPage opens index 9 or 7.
  for (WizardPage* page : prices.is_online ? Pages{&user_, &payment_, &card_address_, &security_, &hostnames_, &finish_}
                                           : Pages{&payment_, &hostnames_, &finish_, &final_})
    AddPage(page);
}

// The page must be chosen first, since DoModal returns only when the wizard has closed. Any result
// but IDOK counts as cancelled.
bool TrialAcSetupSheet::ShowAt(int page) {
  SetActivePage(page);
  return DoModal() == IDOK;
}

// The list must not be empty, because its first entry decides where the wizard opens. The whole
// list goes into the state, so that other pages can find their problems too.
bool TrialAcSetupSheet::ShowProblems(const std::vector<SignUpProblem>& problems) {
  state_.problems = problems;
  return Correct(problems.front().page);
}

// The number of a DataPage is used directly as a page index, so its values must follow the order
// in which the constructor adds the pages. Online, for example, the hostnames are the ninth page
// and have index 8. The flag and the problems are reset after a cancel as well, or the next
// ordinary showing would still find them.
bool TrialAcSetupSheet::Correct(DataPage page) {
  state_.is_correcting = true;
  const bool is_finished = ShowAt(static_cast<int>(page));
  state_.is_correcting = false;
  state_.problems.clear();
  return is_finished;
}

}  // namespace duvariv
