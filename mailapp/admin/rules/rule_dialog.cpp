/*
 * Builds one dialog per rule table from a shared set of rows, and turns what is entered into a
 * Rule. The constructor makes a field for each kind that the table offers and fills the one in
 * use; ShowKind then keeps the buttons and fields in step with kind_. On OK, GetInvalidControl
 * both checks the fields and writes them into rule_, so the result counts only once the dialog has
 * closed with IDOK. Fields that a table lacks stay empty optionals, and the code tests those
 * rather than the table.
 */
#include "mailapp/admin/rules/rule_dialog.h"

#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "core/base/text.h"
#include "core/text/address.h"
#include "mailapp/admin/rules/strings.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/option_edits.h"
#include "message/body/wildcards.h"
#include "message/header/address_checker.h"
#include "message/header/mailbox.h"
#include "store/admin/site_settings.h"
#include "store/rules/rule_compiler.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;
using enum RuleDialog::Control;

constexpr unsigned kFirstRuleDialog = 2940;  // plus the table
// Exists in the dialog alone. ReadText stores this choice as a custom rule with an empty text, and
// the constructor turns such a list back into it.
constexpr unsigned kNoRule = 0;
constexpr int kLongestRule = 8000, kLongestListText = 200;
constexpr long kLargestSize = 0x7FFFFFFF;
constexpr int kKindWidth = 27, kFieldWidth = 36;

unsigned DialogOf(RuleTable table) { return kFirstRuleDialog + unsigned(table); }

// The order is that of the rows on screen, and the first kind is also the one the constructor
// falls back on. The template, the fields and ShowKind all go by this list, so a kind added here
// needs a row in KindRow as well.
std::vector<unsigned> KindsOf(RuleTable table) {
  switch (table) {
    case RuleTable::kMailingLists:
      return {kNoRule, Rule::kEmailName, Rule::kSender, Rule::kSubject, Rule::kCustom};
    case RuleTable::kEnvelope:
      return {Rule::kEmailName, Rule::kRecipient, Rule::kEnvelopeSender, Rule::kCustom, Rule::kUnknownRecipient};
    case RuleTable::kContents:
      return {Rule::kSender, Rule::kSubject, Rule::kBody, Rule::kSize, Rule::kCustom};
    default:
      return {Rule::kEmailName, Rule::kSender, Rule::kSubject, Rule::kCustom};
  }
}

// Both controls get their ids from the kind: kind 3 would have its button at 2943 and its field at
// 2963. The two blocks lie 20 apart, so a kind of 20 or more would give its button the id of
// another kind's field. Two kinds, kNoRule and kUnknownRecipient, are a button without a field.
Part KindRow(unsigned kind) {
  const auto with_field = [kind](std::string_view caption, Part field) {
    return Row{Radio{kKindButtons + kind, caption}.Width(kKindWidth), std::move(field)};
  };
  const Part edit = Edit{kKindFields + kind}.Width(kFieldWidth).Grow();
  switch (kind) {
    case kNoRule:
      return Radio{kKindButtons + kind, "It is addressed to the &list, or sent by the list's owner"};
    case Rule::kEmailName:
      return with_field("It is for the &email name:", Combo{kKindFields + kind}.Editable());
    case Rule::kSender:
      return with_field("It is &from:", edit);
    case Rule::kSubject:
      return with_field("Its &subject is:", edit);
    case Rule::kUnknownRecipient:
      return Radio{kKindButtons + kind, "It is for a name that is &not one of our email names"};
    case Rule::kRecipient:
      return with_field("Its re&cipient contains:", edit);
    case Rule::kEnvelopeSender:
      return with_field("Its &sender contains:", edit);
    case Rule::kBody:
      return with_field("Its &body contains:", edit);
    case Rule::kSize:
      return with_field("It has more b&ytes than:", edit);
    default:
      return with_field("It matches the c&ustom rule:", edit);
  }
}

// Explains the custom rules of a table.
Part RuleTextHint(RuleTable table) {
  const auto hint = [](const std::string& letters, std::string_view example) {
    return Column{Label{kRuleTextHint + letters}.Plain(), Label{example}.Plain()};
  };
  constexpr std::string_view kExample = "Example: /invoice/s & !/@example\\.com$/a";
  switch (table) {
    case RuleTable::kEnvelope:
      return hint("t = recipient's address, u = the part of it before the @, f = sender's address.",
                  "Example: /^sales/u & !/@example\\.com$/f");
    case RuleTable::kContents:
      return hint("s = subject, a = sender's address, n = sender's name, h = header, b = body.", kExample);
    default:
      return hint("s = subject, a = sender's address, t = recipient's address, h = header.", kExample);
  }
}

Part KindFields(RuleTable table, std::string_view title) {
  Group group{title};
  for (const unsigned kind : KindsOf(table)) group.parts.push_back(KindRow(kind));
  group.parts.push_back(Label{"In a pattern, * stands for any text and ? for any one character."});
  group.parts.push_back(RuleTextHint(table));
  return group;
}

Part ActionFields(std::string_view accept, std::string_view refuse) {
  return Group{"Then", Radio{kAccept, accept}, Radio{kRefuse, refuse}};
}

const DialogTable kBoxTable{
    DialogOf(RuleTable::kBox),
    "Mailbox rule",
    KindFields(RuleTable::kBox, "When a message arrives"),
    ActionFields("&Accept it into this mailbox", "&Refuse it, whatever the later rules say"),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kRouteingTable{
    DialogOf(RuleTable::kRouteing),
    "Routeing rule",
    KindFields(RuleTable::kRouteing, "When a message arrives"),
    Group{"Then", Radio{kAccept, "&Route it to the ticked users and workgroups"},
          Radio{kRefuse, "E&xclude the ticked users and workgroups from the later rules"}, TickListField(kSeats)},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kListTable{
    DialogOf(RuleTable::kMailingLists),
    "Mailing list",
    Row{Label{"List &name:"}, Edit{kListName}, Label{"@ &domain:"}, Edit{kListDomain}},
    Row{Label{"&Request address:"}, Edit{kListRequest}},
    Label{"Email to subscribe and unsubscribe is sent to the request address. It may be left blank."},
    KindFields(RuleTable::kMailingLists, "A message belongs to the list when"),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kEnvelopeTable{
    DialogOf(RuleTable::kEnvelope),
    "Rejection by addresses",
    KindFields(RuleTable::kEnvelope, "When a message is offered"),
    ActionFields("&Accept it", "&Refuse it"),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kContentsTable{
    DialogOf(RuleTable::kContents),
    "Rejection by contents",
    KindFields(RuleTable::kContents, "When a message is offered"),
    ActionFields("&Accept it", "&Refuse it"),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

bool IsRejection(RuleTable table) { return table == RuleTable::kEnvelope || table == RuleTable::kContents; }

// The edit's class decides how ReadText checks it. Custom rules of the rejection tables get a
// plain edit, because their letters differ and IsValidText compiles them with the table's own set.
std::unique_ptr<uikit::XEdit> MakeEdit(uikit::FieldOwner& dialog, RuleTable table, unsigned kind) {
  const unsigned id = kKindFields + kind;
  const uikit::EditOptions options{.limit = kLongestRule, .filter = kind == Rule::kSize ? uikit::kFilterDigits : 0u};
  if (kind == Rule::kSender) return std::make_unique<SenderPatternEdit>(dialog, id, options);
  if (kind == Rule::kSubject) return std::make_unique<SubjectPatternEdit>(dialog, id, options);
  if (kind == Rule::kCustom && !IsRejection(table)) return std::make_unique<RuleTextEdit>(dialog, id, options);
  return std::make_unique<uikit::XEdit>(dialog, id, options);
}

}  // namespace

RuleDialog::RuleDialog(HWND owner, RuleTable table, const Rule& rule, const Rules& others)
    : XModalDialog(DialogOf(table), owner),
      table_(table),
      others_(others),
      is_new_list_(rule.list.name.empty()),
      may_choose_kind_(table != RuleTable::kMailingLists || core::GetUserRights().Has(core::kAdministrateRouteing)),
      rule_(rule),
      kind_(table == RuleTable::kMailingLists && rule.text.empty() ? kNoRule : unsigned{rule.kind}) {
  const std::vector<unsigned> kinds = KindsOf(table);
  // A kind that the table doesn't offer gives way to the table's first one. This has to come
  // before the loop, which puts the rule's text into the field of kind_ and leaves the others
  // blank.
  if (!std::ranges::count(kinds, kind_)) kind_ = kinds.front();
  for (const unsigned kind : kinds) {
    const std::string text = kind == kind_ ? rule.text : "";
    if (kind == Rule::kEmailName)
      email_name_.emplace(*this, kKindFields + kind, text);
    else if (kind != kNoRule && kind != Rule::kUnknownRecipient)
      (edits_[kind] = MakeEdit(*this, table, kind))->SetText(text);
  }
  if (table == RuleTable::kRouteing) seats_.emplace(*this, kSeats, SeatList::Shows::kUsersAndWorkgroups, rule.seats);
  if (table != RuleTable::kMailingLists) {
    // Button 0 accepts and button 1 refuses; GetInvalidControl reads the value back the same way.
    action_.emplace(*this, kAccept, rule.accepts ? 0 : 1);
    return;
  }
  const uikit::EditOptions options{.limit = kLongestListText, .grey_read_only = true};
  list_name_.emplace(*this, kListName, options).SetText(rule.list.name);
  list_domain_.emplace(*this, kListDomain, options).SetText(rule.list.domain);
  list_request_.emplace(*this, kListRequest, options).SetText(rule.list.note);
}

const MessageMap& RuleDialog::Messages() {
  // The range starts at the bare kKindButtons, which is kNoRule, and ends at kSize. A button for a
  // kind numbered above kSize would never reach OnKind.
  static const MessageMap map{
      XModalDialog::Messages(),
      {OnCommandRange(kKindButtons, kKindButtons + unsigned{Rule::kSize}, &RuleDialog::OnKind)}};
  return map;
}

bool RuleDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  if (email_name_) email_name_->LimitText(kLongestRule);
  if (list_name_) list_name_->SetReadOnly(!is_new_list_);
  ShowKind();
  // A new list starts at its name. A list that has one starts at the domain, since its name is
  // read-only. Other rules start in the field of their kind, or on the radio button if that kind
  // has no field.
  const HWND first = GetDlgItem(!list_name_ ? kKindFields + kind_ : is_new_list_ ? kListName : kListDomain);
  ::SetFocus(first ? first : GetDlgItem(kKindButtons + kind_));
  // False tells Windows that the focus has been set here; with true it would move to the first
  // control.
  return false;
}

void RuleDialog::OnKind(UINT id) {
  kind_ = id - kKindButtons;
  ShowKind();
  if (const HWND field = GetDlgItem(kKindFields + kind_)) ::SetFocus(field);
}

// With fields between them, the radio buttons are no group that unchecks the others by itself.
void RuleDialog::ShowKind() {
  // Sets each button, not just the new one, so exactly one stays checked. For a user who may not
  // choose, the other buttons are disabled and so is the field of the current kind: the rule can
  // be seen but not changed.
  for (const unsigned kind : KindsOf(table_)) {
    CheckDlgButton(m_hWnd, kKindButtons + kind, kind == kind_);
    ::EnableWindow(GetDlgItem(kKindButtons + kind), may_choose_kind_ || kind == kind_);
    if (const HWND field = GetDlgItem(kKindFields + kind)) ::EnableWindow(field, may_choose_kind_ && kind == kind_);
  }
}

void RuleDialog::OnOK() {
  if (Validate()) EndDialog(IDOK);
}

// Fills rule_ along with the checks, even when one of them fails. The caller is meant to take the
// rule after IDOK alone.
void RuleDialog::GetInvalidControl(uikit::InvalidField& invalid) {
  if (list_name_) ReadList(invalid);
  // Skipped for a user who may not choose the kind, so an administrator's rule text stays as it
  // was stored when such a user changes the list's domain.
  if (!invalid.id && may_choose_kind_) ReadText(invalid);
  if (action_) rule_.accepts = action_->GetValue() == 0;
  if (seats_) rule_.seats = seats_->GetSeats();
  if (seats_ && rule_.seats.empty()) seats_->SetError(invalid, text::kRuleTitle, text::kTickRouteingSeats);
  // Comes last because it measures the finished rule, seats included. A text within kLongestRule
  // can still be too long together with many seats.
  if (invalid.id || FitsRulePage(table_, rule_)) return;
  uikit::ReportValidationError(m_hWnd, text::kRuleTitle, text::kRuleTooLong);
  invalid.id = kKindFields + kind_;
}

void RuleDialog::ReadList(uikit::InvalidField& invalid) {
  const std::string title = LoadString(text::kMailingListTitle);
  store::MailingList& list = rule_.list;
  list.name = list_name_->GetCollapsedText();
  list.domain = list_domain_->GetCollapsedText();
  list.note = list_request_->GetCollapsedText();

  list_name_->RequireText(invalid, text::kMailingListTitle, text::kListNameBlank, list.name);
  if (!invalid.id && !message::AddressChecker(title).CheckIdentity(list.name)) invalid.id = kListName;
  const auto has_name = [&](const Rule& other) { return core::EqualsNoCase(other.list.name, list.name); };
  // Only a new list is compared. A list being altered is itself among others_ and would be found
  // as its own duplicate.
  if (is_new_list_ && std::ranges::any_of(others_, has_name))
    list_name_->SetError(invalid, text::kMailingListTitle, 0, core::FormatRes(text::kListExists, list.name));
  list_domain_->RequireText(invalid, text::kMailingListTitle, text::kListDomainBlank, list.domain);
  if (!invalid.id && !message::AddressChecker(title).CheckDomain(list.domain)) invalid.id = kListDomain;
  const store::Installation& files = GetApp().installation();
  const std::string address = core::JoinAddress(list.name, list.domain);
  const bool is_own_name = files.seats->FindEmailName(list.name) || IsLoginOfMailbox(list.name);
  if (IsLoginOfMailbox(address) || (is_own_name && files.site->IsLocalDomain(list.domain)))
    list_name_->SetError(invalid, text::kMailingListTitle, 0, core::FormatRes(text::kListIsOwnAddress, address));
  message::NamedAddress request;
  // A blank request address is allowed and means that no mail is written for the list. The parsed
  // result isn't needed; the text is stored as typed.
  if (!invalid.id && !list.note.empty() && !message::CheckMailbox(list.note, title, request)) invalid.id = kListRequest;
}

void RuleDialog::ReadText(uikit::InvalidField& invalid) {
  const std::string title = LoadString(text::kRuleTitle);
  rule_.kind = kind_ == kNoRule ? Rule::kCustom : Rule::Kind(kind_);
  // Kinds without a field keep this empty text, so nothing is left over from the kind the rule had
  // before.
  rule_.text.clear();
  if (kind_ == Rule::kEmailName) {
    email_name_->Check(invalid, title);
    rule_.text = core::Trim(email_name_->GetText().text);
  } else if (const auto found = edits_.find(kind_); found != edits_.end()) {
    uikit::XEdit& edit = *found->second;
    rule_.text = core::Trim(edit.GetText());
    // A blank pattern on a mailing list goes to RequireText instead. Stored with an empty text,
    // the list would open the next time as one without a rule, so the user has to pick that choice
    // openly.
    if (auto* checking = dynamic_cast<OptionEdit*>(&edit); checking && !(list_name_ && rule_.text.empty()))
      checking->Check(invalid, title);
    else if (kind_ == Rule::kSize)
      edit.RequireNumber(invalid, {text::kRuleTitle, text::kSizeInvalid, text::kSizeInvalid, 1, kLargestSize});
    else
      edit.RequireText(invalid, text::kRuleTitle, text::kRuleTextBlank, rule_.text);
  }
  if (!invalid.id && !IsValidText(title)) invalid.id = kKindFields + kind_;

  // Rules look at the bare address, so a name beside it would keep this one from ever matching.
  message::NamedAddress sender;
  if (kind_ == Rule::kSender && message::ParseMailbox(rule_.text, sender) && !sender.address.empty())
    rule_.text = sender.address;
}

// A rule that doesn't compile would be stored, and then left out whenever the rules are loaded.
bool RuleDialog::IsValidText(const std::string& title) {
  // Blank texts are dealt with in ReadText, and a size is a number that is never compiled.
  if (rule_.text.empty() || kind_ == Rule::kSize) return true;
  // Other kinds are patterns, compiled here as the regular expression they stand for. The letter s
  // merely completes the rule for this trial, whatever kind was chosen.
  if (kind_ != Rule::kCustom)
    return store::CheckRuleText("/" + message::WildcardToRegExp(rule_.text) + "/s", title) != nullptr;
  // An envelope has its own letters: "/offer/s" is refused, as there is no subject to look at yet.
  if (table_ == RuleTable::kEnvelope)
    return store::CompileRuleText(rule_.text, store::kEnvelopeRuleLetters, 'u', title) != nullptr;
  // Custom rules of the remaining tables pass, since MakeEdit gave them a RuleTextEdit in place of
  // the plain edit.
  return table_ != RuleTable::kContents || store::CompileRuleText(rule_.text, store::kRefusalRuleLetters, 's', title);
}

}  // namespace mailapp
