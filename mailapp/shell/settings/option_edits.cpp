/*
 * Checks typed names, patterns and rules for a dialog, with one IsValid for each kind of field.
 * Check passes it the collapsed text and records the field's id when it fails. Refuse warns and
 * returns false, so it can stand as the last term of a condition.
 */
#include "mailapp/shell/settings/option_edits.h"

#include "core/file/profile_file.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/shell/settings/strings.h"
#include "message/body/wildcards.h"
#include "message/header/mailbox.h"
#include "store/mail/mail_base.h"
#include "store/records/installation.h"
#include "store/rules/rule_compiler.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

void OptionEdit::Check(uikit::InvalidField& invalid, const std::string& title) {
  // An id that is already set means that an earlier field failed. This one is then left alone, so
  // the user doesn't get a second warning.
  if (!invalid.id && !IsValid(GetCollapsedText(), title)) invalid.id = id();
}

bool OptionEdit::Refuse(const std::string& title, const std::string& reason) const {
  uikit::AlertWarn(m_hWnd, title, reason);
  return false;
}

bool MailboxNameEdit::IsValid(const std::string& name, const std::string& title) {
  if (name.empty()) return Refuse(title, LoadString(text::kNewMailboxNameBlank));
  const std::optional<std::uint32_t> box = GetApp().installation().mail->FindBoxByName(GetApp().seat(), name);
  // Without a value the name is refused, with no warning from here. 0 means that no box has the
  // name, and any other number leads to the refusal.
  return box && (*box == 0 || Refuse(title, core::FormatRes(text::kNewMailboxExists, name)));
}

bool NewsstandNameEdit::IsValid(const std::string& name, const std::string& title) {
  if (name.empty()) return Refuse(title, LoadString(text::kNewNewsstandNameBlank));
  return !GetApp().settings().FindSection(kNewsStandSection, name) ||
         Refuse(title, core::FormatRes(text::kNewNewsstandExists, name));
}

bool SenderPatternEdit::IsValid(const std::string& pattern, const std::string& title) {
  if (pattern.empty()) return Refuse(title, LoadString(text::kSenderNameBlank));
  message::NamedAddress parsed;
  // "*@example.org" passes on its wildcard alone, while "ann@" has none and must parse as a
  // mailbox.
  return message::HasWildcard(pattern) || message::CheckMailbox(pattern, title, parsed);
}

bool SubjectPatternEdit::IsValid(const std::string& pattern, const std::string& title) {
  // The pattern must also work as a rule, so it is converted and put between slashes before the
  // check.
  if (!store::CheckRuleText("/" + message::WildcardToRegExp(pattern) + "/s", title)) return false;
  if (message::HasWildcard(pattern)) return true;
  const unsigned question = pattern.empty() ? text::kAskBlankSubject : text::kAskSubjectWithoutWildcard;
  return uikit::AlertAsk(m_hWnd, title, uikit::AlertRequest(question)) == IDYES;
}

bool RuleTextEdit::IsValid(const std::string& rule, const std::string& title) {
  return store::CheckRuleText(rule, title) != nullptr;
}

}  // namespace mailapp
