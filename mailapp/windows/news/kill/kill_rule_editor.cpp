/*
 * Edits a single rule, with a radio button and a text field for each kind. Kinds, buttons and
 * fields share one index, from which the control ids are reckoned. Typing in a field chooses its
 * kind, and choosing a kind moves the focus to its field. On OK only the chosen field is read and
 * checked, and the held rule is replaced only when a complete new one could be made.
 */
#include "mailapp/windows/news/kill/kill_rule_editor.h"

#include "core/base/text.h"
#include "mailapp/shell/settings/option_edits.h"
#include "mailapp/windows/news/kill/strings.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "message/body/wildcards.h"
#include "message/header/mailbox.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

using enum KillRuleEditor::Control;
using store::KillRule;

constexpr unsigned kRuleEditorDialog = 2640;
constexpr std::string_view kFieldLetters = "sanh";

// The kind is the offset from kFirstKind: a line limit, kind 2, gets button 2645 and belongs with
// field 2649.
layout::Row KindRow(KillRule::Kind kind, std::string_view caption, layout::Part field) {
  constexpr int kCaptionWidth = 26;
  return {layout::Radio{kFirstKind + unsigned{kind}, caption}.Width(kCaptionWidth), std::move(field)};
}

const DialogTable kRuleEditor{
    kRuleEditorDialog,
    "News article kill rule",
    layout::Row{layout::Radio{kAccept, "&Accept"}, layout::Radio{kReject, "&Reject"}},
    layout::Group{
        "the articles", KindRow(KillRule::kAddress, "&Written by:", layout::Edit{kFirstField}.Width(44)),
        KindRow(KillRule::kSubject, "&Subject line matching:", layout::Edit{kFirstField + 1}.Width(44)),
        KindRow(KillRule::kLineLimit,
                "&Longer than:", layout::Row{layout::Edit{kFirstField + 2}.Width(8), layout::Label{"lines"}}),
        KindRow(KillRule::kExpression, "&Custom rule:", layout::Edit{kFirstField + 3}.Width(44)),
        layout::Label{kRuleTextHint + std::string("s = subject, a = author's address, n = author's name, h = header.")}
            .Plain(),
        layout::Label{"Example: /for sale/s & !/@example\\.com$/a"}.Plain()},
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

}  // namespace

const MessageMap& KillRuleEditor::Messages() {
  // The first range covers the four kind buttons, 2643 to 2646, as the fields begin right after
  // them. Accept and reject lie below it and don't change the kind.
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnCommandRange(kFirstKind, kFirstField - 1, &KillRuleEditor::OnKind),
                                  OnControlRange(kFirstField, kFirstField + 3, EN_CHANGE, &KillRuleEditor::OnTyped),
                              }};
  return map;
}

KillRuleEditor::KillRuleEditor(HWND owner, KillRule rule)
    : XModalDialog(kRuleEditorDialog, owner), rule_(std::move(rule)) {}

bool KillRuleEditor::OnInitDialog() {
  XModalDialog::OnInitDialog();
  // Button 0 is accept, which is a set flag; button 1 is reject. GetInvalidControl turns this
  // back.
  action_.SetValue(rule_.flag ? 0 : 1);
  // Only the field of the rule's own kind is filled. An address is shown with its names decoded,
  // and encoded again when it is read.
  fields_[rule_.kind].SetText(rule_.kind == KillRule::kAddress ? DecodeNames(rule_.text) : rule_.text);
  OnKind(kFirstKind + unsigned{rule_.kind});
  // False keeps Windows from setting the default focus, since OnKind has just put it in the rule's
  // field.
  return false;
}

void KillRuleEditor::ChooseKind(unsigned kind) {
  kind_ = KillRule::Kind(kind);
  // Goes through all four buttons, so the earlier choice is cleared as the new one is set.
  for (unsigned other = 0; other < fields_.size(); other++)
    ::SendMessage(GetDlgItem(kFirstKind + other), BM_SETCHECK, other == kind);
}

void KillRuleEditor::OnKind(UINT button) {
  ChooseKind(button - kFirstKind);
  fields_[kind_].SetFocus();
}

void KillRuleEditor::OnTyped(UINT field) {
  // EN_CHANGE also comes when the program fills a field, as at the start. Only the field with the
  // focus is being typed in, so only that one may change the kind.
  if (GetFocus() == GetDlgItem(field)) ChooseKind(field - kFirstField);
}

// Says what is wrong with it. Of a mailbox, only the address is kept.
bool KillRuleEditor::CheckText(std::string& text) {
  const auto refuse = [this](unsigned why) {
    uikit::ReportValidationError(m_hWnd, text::kKillRuleEditing, why);
    return false;
  };
  switch (kind_) {
    case KillRule::kAddress: {
      if (text.empty()) return refuse(text::kKillAddressBlank);
      // A pattern such as *@example.com is no mailbox, so it is kept as typed and skips the
      // mailbox check.
      if (message::HasWildcard(text)) return true;
      message::NamedAddress mailbox;
      const bool is_sound = message::CheckMailbox(text, LoadString(text::kKillRuleEditing), mailbox);
      text = mailbox.address;
      return is_sound;
    }
    case KillRule::kSubject:
      if (text.empty()) return refuse(text::kKillSubjectBlank);
      // Compiled only to see whether it is valid. The rule itself keeps the wildcard text, not
      // this expression.
      return bool(store::CompileRuleText("/" + message::WildcardToRegExp(text) + "/s", kFieldLetters, 's',
                                         LoadString(text::kSubjectRuleEditing)));
    case KillRule::kLineLimit:
      // The empty test comes first because front() needs a character. Demanding a digit there
      // turns away signs: "200" passes, "-5" and "0" are refused.
      return (!text.empty() && core::IsDigit(text.front()) && core::ParseNumber(text) > 0) ||
             refuse(text::kLinesNoNumber);
    default:
      return bool(store::CompileRuleText(text, kFieldLetters, 's', LoadString(text::kCustomKillRuleEditing)));
  }
}

void KillRuleEditor::GetInvalidControl(uikit::InvalidField& invalid) {
  std::string text = fields_[kind_].GetCollapsedText();
  if (kind_ == KillRule::kAddress) text = EncodeNames(text);
  // CheckText runs before Make and may shorten `text` to the bare address, so Make gets the
  // checked form. Its result is empty as well when Make refuses, and the field is then reported as
  // invalid.
  const std::optional<KillRule> made =
      CheckText(text) ? KillRule::Make(rule_.group, kind_, action_.GetValue() == 0, text) : std::nullopt;
  if (made)
    rule_ = *made;
  else
    invalid.id = fields_[kind_].id();
}

void KillRuleEditor::OnOK() {
  // When Validate succeeds, rule_ already holds the new rule, ready for the caller.
  if (Validate()) EndDialog(IDOK);
}

}  // namespace mailapp
