/*
 * Edits the sender's data in an identity, with addresses decoded for the eye and encoded again
 * when they are checked or stored. While the user types, a change of name or domain flows into
 * Reply-To and the receipt address, and a change of Reply-To into the receipt address. The known_
 * strings tell real changes from mere notices, and was_shown_ holds the handlers and Apply back
 * until OnInitDialog has run. GetInvalidControl checks the fields, and Apply then writes them to
 * the identity.
 */
#include "mailapp/windows/boxes/pages/user_info_page.h"

#include "core/base/text.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/shell/settings/identity_combo.h"
#include "mailapp/windows/boxes/pages/strings.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "message/header/address_checker.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/installation.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;

const DialogTable kTable{
    UserInfoPage::kDialog,
    "User info",
    {.page = true, .width = 280},
    Label{UserInfoPage::kSignedOn, ""}.Plain().Center().Grow(),
    Row{Label{"&Email name:"}, Combo{UserInfoPage::kEmailName}},
    Row{Label{"&Name:"}, Edit{UserInfoPage::kFullName}},
    Row{Label{"&Domain:"}, Edit{UserInfoPage::kDomain}},
    Row{Label{"&Organization:"}, Edit{UserInfoPage::kOrganization}},
    Row{Label{"&Reply-To:"}, Edit{UserInfoPage::kReplyTo}},
    Check{UserInfoPage::kWantsMdn, "Re&quest a receipt, sent to:"},
    Row{Label{""}, Edit{UserInfoPage::kMdnTo}},
    Row{Label{"&Signature:"}, Edit{UserInfoPage::kSignature}, Button{UserInfoPage::kBrowse, "&Browse..."}},
};

}  // namespace

UserInfoPage::UserInfoPage(CPropertySheet& sheet, Identity& identity)
    : SettingsPage(sheet, kDialog), identity_(identity), email_name_(*this, kEmailName, identity.sender) {
  full_name_.SetText(identity.full_name);
  domain_.SetText(identity.domain);
  organization_.SetText(identity.organization);
  reply_to_.SetText(DecodeNames(identity.reply_to));
  signature_.SetText(ShortSignatureName(identity.signature, GetApp().user_folder()));
  // An empty mdn_to stands for "no receipt". The field then offers the Reply-To address, ready for
  // when the box is ticked.
  wants_mdn_.SetCheck(!identity.mdn_to.empty());
  mdn_to_.SetText(DecodeNames(identity.mdn_to.empty() ? identity.reply_to : identity.mdn_to));
}

const MessageMap& UserInfoPage::Messages() {
  // The range covers just the full name and the domain, whose ids are neighbours; an id put
  // between them would be caught too. Needless notices do no harm, as OnNameChanged compares the
  // address first.
  static const MessageMap map{SettingsPage::Messages(),
                              {
                                  OnControl(kEmailName, CBN_SELCHANGE, &UserInfoPage::OnNameChanged),
                                  OnControl(kEmailName, CBN_SELENDCANCEL, &UserInfoPage::OnNameChanged),
                                  OnControlRange(kFullName, kDomain, EN_CHANGE, &UserInfoPage::OnNameChanged),
                                  OnControl(kReplyTo, EN_CHANGE, &UserInfoPage::OnReplyToChanged),
                                  OnCommand(kWantsMdn, &UserInfoPage::OnWantsMdn),
                                  OnCommand(kBrowse, &UserInfoPage::OnBrowse),
                              }};
  return map;
}

bool UserInfoPage::OnInitDialog() {
  const bool result = SettingsPage::OnInitDialog();
  const store::Installation& home = GetApp().installation();
  SetDlgItemText(
      m_hWnd, kSignedOn,
      core::FormatRes(text::kSignedOnAs, home.seat, home.seats->lists()->users.size(), GetApp().user_name()));
  domain_.EnableWindow(home.site->values().may_alter_domain);
  organization_.EnableWindow(home.site->values().may_alter_organization);
  // Brings the receipt field in line with the check box, which has not been clicked yet.
  OnWantsMdn();
  // Taken after the fields have their texts, and before was_shown_ lets the handlers work.
  // Otherwise the notices sent while the page is filled could replace a stored Reply-To with the
  // composed address.
  known_address_ = Address();
  known_reply_to_ = reply_to_.GetText();
  was_shown_ = true;
  return result;
}

// Decoded like the text in reply_to_, so that the result can be compared with it and shown there.
std::string UserInfoPage::Address() {
  return DecodeNames(
      ComposeAddress(full_name_.GetCollapsedText(), email_name_.GetText().text, domain_.GetCollapsedText()));
}

void UserInfoPage::OnNameChanged() {
  if (!was_shown_ || Address() == known_address_) return;
  known_address_ = known_reply_to_ = Address();
  reply_to_.SetText(known_address_);
  mdn_to_.SetText(known_address_);
}

void UserInfoPage::OnReplyToChanged() {
  if (!was_shown_ || reply_to_.GetText() == known_reply_to_) return;
  known_reply_to_ = reply_to_.GetText();
  mdn_to_.SetText(known_reply_to_);
}

void UserInfoPage::OnBrowse() {
  // The field may hold a short name, so the full path is worked out for the dialog and shortened
  // again after a choice.
  std::string path = FullSignaturePath(core::Trim(signature_.GetText()), GetApp().user_folder());
  if (ChooseSignatureFile(m_hWnd, path)) signature_.SetText(ShortSignatureName(path, GetApp().user_folder()));
}

void UserInfoPage::GetInvalidControl(uikit::InvalidField& invalid) {
  const std::string title = LoadString(text::kPersonalityTitle);
  email_name_.Check(invalid, title);
  if (!invalid.id && !message::AddressChecker(title).CheckDomain(domain_.GetCollapsedText())) invalid.id = kDomain;
  const std::string sender = email_name_.GetText().text;
  // The user's own name is allowed even when the lookup does not find it; Apply has a fallback for
  // that case.
  if (sender != GetApp().user_name() && !GetIdentityDefaults().find_email_name(sender))
    email_name_.SetError(invalid, text::kPersonalityTitle, text::kIdentityNotPermitted);
  // These checks can ask questions, so they wait until the fields above have passed. The receipt
  // address counts only if the box is ticked and Reply-To is an address.
  if (!invalid.id && CheckAddress(invalid, reply_to_, "Reply-To", text::kAskReplyToDomain) && wants_mdn_.GetCheck())
    CheckAddress(invalid, mdn_to_, "Receipt request", text::kAskMdnDomain);
}

// Returns false for a text that is no address. About one in another domain the user is asked.
bool UserInfoPage::CheckAddress(uikit::InvalidField& invalid, uikit::XEdit& field, const char* name,
                                unsigned question) {
  const std::string title = LoadString(text::kPersonalityTitle);
  std::string domain;
  const bool is_address =
      message::AddressChecker(title).CheckAddress(EncodeNames(field.GetCollapsedText()), name, domain);
  if (!is_address || (!core::EqualsNoCase(domain, domain_.GetCollapsedText()) &&
                      uikit::AlertAsk(m_hWnd, title, uikit::AlertRequest(question)) != IDYES))
    invalid.id = field.id();
  return is_address;
}

void UserInfoPage::Apply() {
  // A page that was never opened leaves the identity as it is.
  if (!was_shown_) return;
  const std::string sender = email_name_.GetText().text;
  const std::optional<std::uint16_t> seat = GetIdentityDefaults().find_email_name(sender);
  // Name and seat fall back together to those of the user, so the two cannot point to different
  // people.
  identity_.sender = seat ? sender : GetApp().user_name();
  identity_.sender_seat = seat.value_or(GetApp().seat());
  identity_.full_name = full_name_.GetCollapsedText();
  identity_.domain = domain_.GetCollapsedText();
  identity_.organization = organization_.GetCollapsedText();
  identity_.reply_to = EncodeNames(reply_to_.GetCollapsedText());
  identity_.signature = FullSignaturePath(core::Trim(signature_.GetText()), GetApp().user_folder());
  identity_.mdn_to = wants_mdn_.GetCheck() ? EncodeNames(mdn_to_.GetCollapsedText()) : std::string();
}

}  // namespace mailapp
