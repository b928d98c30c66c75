// What the sign-up wizard gathers, and where on its pages each answer is given. None of it is ever written to a file.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "duvariv/namespace.h"

namespace duvariv {

struct SignUpPerson {
  std::string title, forenames, surname;
  std::vector<std::string> address;  // its lines, none of them blank
  std::string postcode;
};

struct ContactNumber {
  std::string number, extension;
};

struct SignUpDetails {
  const SignUpPerson& CardHolder() const { return has_other_card_holder ? other_card_holder : subscriber; }

  std::string product_code, organisation, reference;
  SignUpPerson subscriber, other_card_holder;
  bool has_other_card_holder = false, is_company_card = false, pays_annually = false;
  std::string card_number;
  unsigned expiry_month = 0, expiry_year = 0;  // the year as it was typed, in two digits
  ContactNumber daytime, evening;
  std::string security_phrase, password;
  std::array<std::string, 6> suggestions;  // for the host name; some may be empty
};

// The pages on which the server may find fault, by their places in the wizard.
enum class DataPage { kProduct = 2, kUser = 4, kPayment, kCardAddress, kSecurity, kHostnames, kFinal = 10 };

// The numbers of the pages' dialogs, each followed by those of its controls.
namespace trial_ac {
enum : unsigned {
  kWelcomePage = 2500,
  kWelcomeText,
  kProductPage = 2520,
  kProductCode,
  kInfoPage = 2540,
  kInfoText,
  kTermsPage = 2560,
  kTermsText,
  kAcceptTerms,
  kUserPage = 2580,
  kTitle,
  kForenames,
  kSurname,
  kOrganisation,
  kAddress,
  kPostcode,
  kPaymentPage = 2600,
  kMonthly,
  kAnnually,
  kPersonalCard,
  kCompanyCard,
  kCardNumber,
  kExpiryMonth,
  kExpiryYear,
  kReference,
  kCardAddressPage = 2620,
  kOtherHolder,
  kHolderTitle,
  kShownTitle,
  kHolderForenames,
  kHolderSurname,
  kHolderAddress,
  kHolderPostcode,
  kAuthorise,
  kAuthorisation,
  kSecurityPage = 2630,
  kDaytimeNumber,
  kDaytimeExtension,
  kEveningNumber,
  kEveningExtension,
  kSecurityPhrase,
  kHostnamesPage = 2660,
  kFirstSuggestion,
  kPassword = 2667,
  kHostnameAdvice,
  kPasswordAdvice,
  kExampleAddress,
  kFinishPage = 2699,
  kProblemHeading = 2760,
  kProblemText,
  kCharges = 2764,

  // Of the sign-up by telephone
  kPhoneInfoPage = 3200,
  kSalesHours,
  kPhonePaymentPage = 3300,
  kPhoneHostnamesPage = 3400,
  kPhoneFinishPage = 3500,
  kNoChargeText,
  kLaterChargeText,
  kProductText = 3504,
  kFinalPage = 3600,
  kGivenPassword,
  kFirstAgreedName = 3603,
  kOtherNameChoice = 3607,
  kOtherName,
  kCheckLetter,

  kSidePicture = 9000,
};
}  // namespace trial_ac

// An answer that the server has refused.
struct SignUpProblem {
  DataPage page;
  unsigned control;
  std::string text;
};

struct HostnameEntry {
  bool is_suggestion;  // of the user; otherwise the server offers it instead of one
  std::string name;
  bool is_available;
};

}  // namespace duvariv
