/*
 * Edits one person and writes it to the shared book without undoing what others have stored
 * meanwhile. person_ keeps the state from when the dialog opened. Validate calls
 * GetInvalidControl, which checks the address lines and fills typed_addresses_, so OnOK must
 * validate before it builds the new person. TakeStoredChanges then compares the opened, typed and
 * stored states, and WritePerson comes last. Number 0 means a person that isn't in the book yet.
 */
#include "mailapp/admin/addresses/person_dialog.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/addresses/strings.h"
#include "mailapp/admin/merge_changes.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;

const DialogTable kTable{
    PersonDialog::kDialog,
    "Person",
    Label{"&Name:"},
    Edit{PersonDialog::kName},
    Label{"&Addresses, one on each line (mail goes to the first):"},
    Edit{PersonDialog::kAddresses}.Lines(3).Width(60).Style(ES_AUTOHSCROLL),
    Group{"Reads MIME", Row{Radio{PersonDialog::kMimeYes, "&Yes"}, Radio{PersonDialog::kMimeNo, "N&o"},
                            Radio{PersonDialog::kMimeUnknown, "&Unknown"}}},
    Label{"No&tes:"},
    Edit{PersonDialog::kNotes}.Lines(5),
    Buttons{IDOK, IDCANCEL},
};

}  // namespace

PersonDialog::PersonDialog(HWND owner, store::Person person)
    : XModalDialog(kDialog, owner), person_(std::move(person)) {
  std::vector<std::string> lines;
  for (store::Person::Address& address : person_.addresses) {
    // In a new person, unknown answers follow the first address, or become kYes if that one is
    // unknown too: kNo and kUnknown turn into kNo and kNo. Otherwise MimeOf would keep kUnknown
    // although the dialog shows another answer.
    if (person_.number == 0 && address.mime == store::ReadsMime::kUnknown) address.mime = ShownMime();
    lines.push_back(address.text);
  }
  name_.SetText(person_.name);
  addresses_.SetLines(lines, false);
  mime_.SetValue(static_cast<int>(ShownMime()));
  notes_.SetText(person_.notes);
}

bool PersonDialog::OnInitDialog() {
  if (person_.number == 0) SetWindowText(LoadString(text::kNewPersonTitle));
  return XModalDialog::OnInitDialog();
}

// Nearly everybody reads MIME today, so that is the start for a new person.
store::ReadsMime PersonDialog::ShownMime() const {
  using enum store::ReadsMime;
  // The dialog has one answer for the whole person, and the first address supplies it.
  const store::ReadsMime known = person_.addresses.empty() ? kUnknown : person_.addresses.front().mime;
  return person_.number == 0 && known == kUnknown ? kYes : known;
}

// What is known of each address stays unless the user chooses another answer.
store::ReadsMime PersonDialog::MimeOf(const std::string& address) {
  // A button that still stands on ShownMime counts as untouched. With kYes and kNo stored for two
  // addresses the dialog shows kYes; left so, both keep their own answer, but choosing kNo sets
  // both to kNo. A newly typed address gets the button's answer.
  const auto chosen = static_cast<store::ReadsMime>(mime_.GetValue());
  for (const store::Person::Address& known : person_.addresses)
    if (chosen == ShownMime() && store::SameName(known.text, address)) return known.mime;
  return chosen;
}

void PersonDialog::GetInvalidControl(uikit::InvalidField& invalid) {
  // Each attempt at OK runs this again, so the addresses of the last attempt have to go first.
  typed_addresses_.clear();
  for (const std::string& line : addresses_.GetLinesFromText()) {
    const std::string typed(core::Trim(line));
    if (typed.empty()) continue;
    message::NamedAddress mailbox;
    if (!message::CheckMailbox(typed, LoadString(text::kPersonTitle), mailbox)) {
      invalid.id = kAddresses;
      return;
    }
    const std::optional<std::string> address = store::ParseBookAddress(typed);
    if (!address)
      return addresses_.SetError(invalid, text::kPersonTitle, 0, core::FormatRes(text::kNotOneAddress, typed));
    typed_addresses_.push_back({*address, MimeOf(*address)});
  }
  // Blank lines were skipped and don't count towards the limit.
  if (typed_addresses_.size() > store::Person::kMostAddresses)
    addresses_.SetError(invalid, text::kPersonTitle, 0,
                        core::FormatRes(text::kTooManyAddresses, store::Person::kMostAddresses));
  // A person may go without a name as long as there is an address.
  if (typed_addresses_.empty())
    name_.RequireText(invalid, text::kPersonTitle, text::kPersonNeedsName, name_.GetCollapsedText());
}

void PersonDialog::OnOK() {
  if (!Validate()) return;
  using Written = store::AddressBookFile::Written;
  store::Person person{person_.number, name_.GetText(), notes_.GetText(), typed_addresses_};
  // When this or the write fails, the dialog stays open with all that was typed.
  if (!TakeStoredChanges(person)) return;
  const Written written = GetAddressBook().WritePerson(person);
  if (written.outcome == Written::kAddressTaken) {
    uikit::AlertWarnId(m_hWnd, text::kPersonTitle,
                       core::FormatRes(text::kAddressIsTaken, written.address, written.holder));
    // Puts the user back where the address that another entry holds can be changed.
    addresses_.SetFocus();
  }
  if (written.outcome != Written::kDone) return;
  // number() is read from person_ after the dialog has closed, so it takes over the written
  // person.
  person_ = std::move(person);
  EndDialog(IDOK);
}

// All users share the book, and another one may have altered the person while the dialog was open.
bool PersonDialog::TakeStoredChanges(store::Person& person) {
  store::Person stored;
  const store::Found found = person.number ? GetAddressBook().ReadPerson(person.number, stored) : store::Found::kNone;
  // Only a failed read returns false. kNone means a new person or one that is gone from the book;
  // there is nothing to merge then, and the typed data stands.
  if (found != store::Found::kFound) return found == store::Found::kNone;
  // A field the user left alone takes the stored value; an edited one wins. Opened as "Ann" and
  // stored by now as "Anne", an untouched name becomes "Anne", but a typed "Anna" stays.
  if (person.name == person_.name) person.name = stored.name;
  if (person.notes == person_.notes) person.notes = stored.notes;
  using Address = store::Person::Address;
  // Addresses are matched by their text alone, so a different MIME answer doesn't make two of one.
  const auto is_same = [](const Address& a, const Address& b) { return store::SameName(a.text, b.text); };
  person.addresses = MergeChanges(std::move(person.addresses), person_.addresses, stored.addresses, is_same);
  for (Address& address : person.addresses) {
    const auto is_it = [&](const Address& other) { return is_same(other, address); };
    const auto read = std::ranges::find_if(person_.addresses, is_it),
               now = std::ranges::find_if(stored.addresses, is_it);
    // The MIME answers follow the same rule as the name. Read as kUnknown and stored since as
    // kYes, an untouched answer becomes kYes, while a chosen kNo stays. An address missing from
    // either state keeps the answer it has.
    if (read != person_.addresses.end() && now != stored.addresses.end() && address.mime == read->mime)
      address.mime = now->mime;
  }
  return true;
}

}  // namespace mailapp
