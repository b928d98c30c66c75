/*
 * Edits a list of people by ticking its members among all the persons in the book. OnInitDialog
 * adds the rows and their entry numbers in step, and TickedPersons turns the ticks back into
 * numbers for both the check and the write. list_ stays as it was at the start until the write has
 * succeeded, so OnOK can tell the user's changes from those another user has stored.
 */
#include "mailapp/admin/addresses/person_list_dialog.h"

#include <set>

#include "core/base/format.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/addresses/strings.h"
#include "mailapp/admin/merge_changes.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

const DialogTable kTable{
    PersonListDialog::kDialog,
    "List of people",
    layout::Label{"&Name:"},
    layout::Edit{PersonListDialog::kName},
    layout::Label{"&People on this list:"},
    layout::List{PersonListDialog::kPersons}.Lines(14).Width(72).Style(LBS_OWNERDRAWFIXED),
    layout::Buttons{IDOK, IDCANCEL},
};

}  // namespace

PersonListDialog::PersonListDialog(HWND owner, store::PersonList list)
    : XModalDialog(kDialog, owner), list_(std::move(list)) {
  name_.SetText(list_.name);
}

bool PersonListDialog::OnInitDialog() {
  if (list_.number == 0) SetWindowText(LoadString(text::kNewPersonListTitle));
  const bool result = XModalDialog::OnInitDialog();
  // The address starts at two fifths of the width, at 200 of 500 pixels. Multiplying first
  // matters, as 2 / 5 alone is 0 in whole numbers.
  const int address_column[] = {Width(persons_.GetClientRect()) * 2 / 5};
  persons_.tab_stops().Set(address_column, false);
  persons_.tab_stops().SetClip(true);

  // A set, because membership is looked up once for each person in the book.
  const std::set<std::uint32_t> members(list_.persons.begin(), list_.persons.end());
  // Drawing is off while the rows go in and has to be on again before any way out.
  persons_.SetRedraw(false);
  const bool is_read = GetAddressBook().VisitPersons([&](const store::Person& person) {
    const std::string address = person.addresses.empty() ? "" : person.addresses.front().text;
    // A number is kept only for a row that was really added. One too many would shift all later
    // rows onto the wrong person.
    if (persons_.AppendItem(person.name + '\t' + address, members.contains(person.number)))
      row_numbers_.push_back(person.number);
  });
  persons_.SetRedraw(true);
  if (!is_read) EndDialog(IDCANCEL);  // OK would drop the members that aren't shown.
  return result;
}

// The numbers come in the order of the rows, not in that of list_.persons.
std::vector<std::uint32_t> PersonListDialog::TickedPersons() const {
  std::vector<std::uint32_t> ticked;
  for (std::size_t row = 0; row < row_numbers_.size(); ++row)
    if (persons_.IsChecked(static_cast<int>(row))) ticked.push_back(row_numbers_[row]);
  return ticked;
}

void PersonListDialog::GetInvalidControl(uikit::InvalidField& invalid) {
  // Unlike a person, a list can't do without a name.
  name_.RequireText(invalid, text::kPersonListTitle, text::kListNeedsName, name_.GetCollapsedText());
  if (TickedPersons().size() > store::PersonList::kMostPersons)
    persons_.SetError(invalid, text::kPersonListTitle, 0,
                      core::FormatRes(text::kTooManyPersons, store::PersonList::kMostPersons));
}

void PersonListDialog::OnOK() {
  if (!Validate()) return;
  // For an existing list, `stored` receives what the book holds now; for a new one it stays
  // unused.
  store::PersonList list{list_.number, name_.GetText(), TickedPersons()}, stored;
  // Another user may have altered the list while the dialog was open.
  const store::Found found = list.number ? GetAddressBook().ReadList(list.number, stored) : store::Found::kNone;
  // Without the stored state another user's changes could be overwritten, so nothing is written
  // and the dialog stays open.
  if (found == store::Found::kFailed) return;
  if (found == store::Found::kFound) {
    // A name the user didn't touch gives way to the stored one. The members are merged from the
    // ticked, the opened and the stored numbers.
    if (list.name == list_.name) list.name = stored.name;
    list.persons = MergeChanges(std::move(list.persons), list_.persons, stored.persons);
  }
  if (!GetAddressBook().WriteList(list)) return;
  list_ = std::move(list);
  EndDialog(IDOK);
}

}  // namespace mailapp
