/*
 * Lets the user enter who writes, and shows the resulting address along the way. A change of the
 * e-mail name or the full name composes the address again, with the domain from the user's
 * defaults because the page has no field for it. ApplyTo stores that same address as the reply
 * address. The signature field may hold a short name, which becomes a full path whenever it is
 * read.
 */
#include "mailapp/shell/settings/identity_combo.h"

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/shell/settings/strings.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "message/header/mailbox.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

enum : unsigned { kBrowse = 3201, kEmailName, kFullName, kSignature, kAddress };

}  // namespace

layout::Part IdentityFields() {
  using namespace layout;
  return Column{
      Row{Label{"&Email name:"}, Combo{kEmailName}},
      Row{Label{"Na&me:"}, Edit{kFullName}},
      Row{Label{"&Signature:"}, Edit{kSignature}, Button{kBrowse, "Bro&wse..."}},
      Label{"Your email address will be:"},
      Label{kAddress, ""}.Plain().Center().Lines(2).Grow(),
  };
}

IdentityCombo::IdentityCombo(uikit::FieldOwner& page)
    : EmailNameCombo(page, kEmailName, GetApp().user_name()),
      full_name_(page, kFullName),
      signature_(page, kSignature),
      address_(page, kAddress) {
  full_name_.SetText(GetIdentityDefaults().full_name);
  // With both arguments empty this is just "standard.sig", the short form that the field shows for
  // a file in the user's folder.
  signature_.SetText(FullSignaturePath({}, {}));
}

const MessageMap& IdentityCombo::Messages() {
  // The map is built once, on the first call, and includes the handlers of the base class. A
  // cancelled list is handled as well, since moving through it may already have changed the
  // address shown.
  static const MessageMap map{EmailNameCombo::Messages(),
                              {
                                  OnControl(kEmailName, CBN_SELCHANGE, &IdentityCombo::ShowAddress),
                                  OnControl(kEmailName, CBN_SELENDCANCEL, &IdentityCombo::ShowAddress),
                                  OnControl(kFullName, EN_CHANGE, &IdentityCombo::ShowAddress),
                                  OnCommand(kBrowse, &IdentityCombo::OnBrowse),
                              }};
  return map;
}

// The base goes first, because the address is composed from the name that it holds.
void IdentityCombo::Attach() {
  EmailNameCombo::Attach();
  ShowAddress();
}

// Only the display is decoded. ApplyTo takes AddressText as it is.
void IdentityCombo::ShowAddress() { address_.SetText(DecodeNames(AddressText())); }

void IdentityCombo::OnBrowse() {
  // The dialog begins at the current file. If it is cancelled, the field keeps its text.
  if (std::string path = SignaturePath(); ChooseSignatureFile(m_hWnd, path))
    signature_.SetText(ShortSignatureName(path, GetApp().user_folder()));
}

void IdentityCombo::Validate(uikit::InvalidField& invalid, const std::string& title) {
  Check(invalid, title);
  // An invalid field found earlier, by Check or before it, ends the validation here, so that the
  // blank name isn't reported on top of it.
  if (invalid.id || !full_name_.GetCollapsedText().empty()) return;
  uikit::AlertWarn(invalid.owner, title, uikit::AlertRequest(text::kFullNameBlank));
  invalid.id = kFullName;
}

std::string IdentityCombo::SignaturePath() {
  // A field left blank gives the path of standard.sig.
  return FullSignaturePath(core::Trim(signature_.GetText()), GetApp().user_folder());
}

std::string IdentityCombo::AddressText() {
  return ComposeAddress(full_name_.GetCollapsedText(), GetText().text, GetIdentityDefaults().domain);
}

void IdentityCombo::ApplyTo(Identity& identity) {
  identity.sender = GetText().text;
  // A name without a seat of its own to be found gets the seat of the signed-on user.
  identity.sender_seat = GetIdentityDefaults().find_email_name(identity.sender).value_or(GetApp().seat());
  identity.full_name = full_name_.GetCollapsedText();
  identity.reply_to = AddressText();
  identity.signature = SignaturePath();
}

std::string ComposeAddress(std::string_view full_name, std::string_view email_name, std::string_view domain) {
  // With nothing to show, the formatter is bypassed and the address stays empty.
  if (full_name.empty() && email_name.empty() && domain.empty()) return {};
  return message::FormatMailboxParts(full_name, email_name, domain);
}

bool ChooseSignatureFile(HWND owner, std::string& path) {
  uikit::XFileDialog dialog(owner, LoadString(text::kChooseSignatureTitle),
                            {.types = {uikit::kSignatureFiles}, .flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY});
  // The name is cut off by the folder's length, so the folder must be the exact beginning of the
  // path, with its separator.
  const std::string folder = core::SplitPath(path).folder;
  using Error = uikit::XFileDialog::Error;
  uikit::FileChoice choice = dialog.Run({.name = path.substr(folder.size()), .folder = folder});
  // A stored name that no file can have must not keep the user from choosing another.
  if (dialog.GetErrorKind() == Error::kInvalidName) choice = dialog.Run({.folder = folder});
  // This looks at the last attempt, so an invalid name that the second run has got past isn't
  // reported.
  if (dialog.GetErrorKind() != Error::kNone)
    core::GetPrompts().Show({.title = LoadString(text::kChooseSignature), .lines = {LoadString(text::kDialogFailed)}});
  if (choice == uikit::FileChoice::kCancelled) return false;
  // Until here `path` is unchanged, which callers can rely on after a cancelled dialog.
  path = dialog.GetPathName();
  return true;
}

}  // namespace mailapp
