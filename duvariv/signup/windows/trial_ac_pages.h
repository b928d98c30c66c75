// The pages of the sign-up wizard. Those that differ between the online and the telephone sign-up have two dialogs.
#pragma once

#include <deque>

#include "duvariv/signup/windows/olr_data_page.h"
#include "duvariv/signup/windows/sign_up_fields.h"
#include "uikit/dialogs/xbuttons.h"

namespace duvariv {

// Both kinds of sign-up share one welcome dialog, so the constructor can name it outright.
// TrialAcInfo, TrialAcPayment, TrialAcHostnames and TrialAcFinish have a second dialog for the
// telephone.
class TrialAcWelcome : public TrialAcPage {
 public:
  TrialAcWelcome(WizardSheet& sheet, SignUpState& state) : TrialAcPage(sheet, state, trial_ac::kWelcomePage) {}
  bool OnSetActive() override;
};

class TrialAcInfo : public TrialAcPage {
 public:
  TrialAcInfo(WizardSheet& sheet, SignUpState& state);
  bool OnSetActive() override;
};

class TrialAcProduct : public OLRDataPage {
 public:
  TrialAcProduct(WizardSheet& sheet, SignUpState& state);

 private:
  void TakeAnswers() override { details_.product_code = code_.GetText(); }
  void GetInvalidControl(InvalidField& invalid) override;

  XEdit code_;
};

class TrialAcTerms : public TrialAcPage {
 public:
  TrialAcTerms(WizardSheet& sheet, SignUpState& state) : TrialAcPage(sheet, state, trial_ac::kTermsPage) {}
  bool OnSetActive() override;

 private:
  bool OnInitDialog() override;
  LRESULT OnFocusPending() override;
  void GetInvalidControl(InvalidField& invalid) override;

  bool has_terms_ = false;  // without them, there is nothing to accept yet
  std::string shown_terms_;
  XEdit terms_{*this, trial_ac::kTermsText, {.select_on_tab = false}};
  XCheckBox accept_{*this, trial_ac::kAcceptTerms};
};

class TrialAcUser : public OLRDataPage {
 public:
  TrialAcUser(WizardSheet& sheet, SignUpState& state);

 private:
  void TakeAnswers() override;
  void GetInvalidControl(InvalidField& invalid) override;

  // Covers the rows for title, forenames, surname, address and postcode. The cardholder's page has
  // the same rows under IDs of its own, so it uses the same type.
  PersonFields person_;
  XEdit organisation_;
};

class TrialAcPayment : public OLRDataPage {
 public:
  TrialAcPayment(WizardSheet& sheet, SignUpState& state);
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void TakeAnswers() override;
  void GetInvalidControl(InvalidField& invalid) override;
  void ShowCharges();
  // The group's value is taken as the distance of the chosen button from kMonthly, so it is
  // compared with a difference of IDs and not with kAnnually itself.
  bool PaysAnnually() { return frequency_.GetValue() == trial_ac::kAnnually - trial_ac::kMonthly; }

  // Each names the first button of its group. The dialog starts a new group at kPersonalCard, so
  // that choosing a card leaves the frequency alone. The telephone dialog has the frequency
  // buttons only, so code that uses the card's controls must allow for their absence.
  XRadioButton frequency_{*this, trial_ac::kMonthly}, card_kind_{*this, trial_ac::kPersonalCard};
  XEdit number_, month_, year_, reference_;
};

class TrialAcCardAddress : public OLRDataPage {
 public:
  TrialAcCardAddress(WizardSheet& sheet, SignUpState& state);
  const MessageMap& Messages() override;
  bool OnSetActive() override;

 private:
  void TakeAnswers() override;
  void GetInvalidControl(InvalidField& invalid) override;
  void Refresh();

  XCheckBox is_other_{*this, trial_ac::kOtherHolder}, authorise_{*this, trial_ac::kAuthorise};
  XEdit shown_title_{*this, trial_ac::kShownTitle, {.grey_read_only = true}};
  PersonFields person_;
  std::string shown_authorisation_;
};

class TrialAcSecurity : public OLRDataPage {
 public:
  TrialAcSecurity(WizardSheet& sheet, SignUpState& state);

 private:
  void TakeAnswers() override;
  void GetInvalidControl(InvalidField& invalid) override;

  PhoneNumberEdit daytime_, evening_;
  ExtensionEdit daytime_extension_{*this, trial_ac::kDaytimeExtension};
  ExtensionEdit evening_extension_{*this, trial_ac::kEveningExtension};
  XEdit phrase_;
};

class TrialAcHostnames : public OLRDataPage {
 public:
  TrialAcHostnames(WizardSheet& sheet, SignUpState& state);
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void TakeAnswers() override;
  void GetInvalidControl(InvalidField& invalid) override;
  void OnAdvice(UINT button);

  // A deque that grows at its end leaves its elements where they are, so a control's address stays
  // valid while others are added. A vector would move them.
  std::deque<SmallHostNameEdit> suggestions_;
  // The telephone dialog has no box for this. There the password is given during the call and
  // typed on TrialAcFinal.
  PasswordEdit password_{*this, trial_ac::kPassword};
};

// The last page online, but by telephone TrialAcFinal follows it and the text tells the user to
// press Next, so one set of wizard buttons cannot serve both.
class TrialAcFinish : public TrialAcPage {
 public:
  TrialAcFinish(WizardSheet& sheet, SignUpState& state);
  bool OnSetActive() override;

 private:
  WizardButtons GetWizardButtons() override;
  LRESULT OnFocusPending() override;
};

// Takes down the host name and the password that the sales line has given.
class TrialAcFinal : public OLRDataPage {
 public:
  TrialAcFinal(WizardSheet& sheet, SignUpState& state)
      : OLRDataPage(sheet, state, trial_ac::kFinalPage, DataPage::kFinal) {}
  const MessageMap& Messages() override;
  bool OnSetActive() override;

 private:
  bool OnInitDialog() override;
  void TakeAnswers() override;
  void GetInvalidControl(InvalidField& invalid) override;
  void OfferNames();
  bool IsSuggestionChosen();
  void OnChoice(UINT button);
  void ShowCheckLetter();

  std::vector<std::string> offered_names_;
  // The group holds four buttons for agreed names, kFirstAgreedName to kFirstAgreedName + 3, and
  // then kOtherNameChoice, whose name is typed into other_name_.
  XRadioButton choice_{*this, trial_ac::kFirstAgreedName};
  SmallHostNameEdit other_name_{*this, trial_ac::kOtherName};
  PasswordEdit password_{*this, trial_ac::kGivenPassword};
};

}  // namespace duvariv
