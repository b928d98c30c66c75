// File, New, New mail list.
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/tags/tag_choices.h"
#include "mailapp/admin/wizards/strings.h"
#include "mailapp/shell/frame/window_kind.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/mdi/wizard_sheet.h"

namespace mailapp {
namespace {

using namespace layout;

// The three radio buttons have the numbers kKind plus a ListKind, here 3401 to 3403. A further
// kind needs a number below kTagsPage, 3420.
enum : unsigned { kKindPage = 3400, kKind, kTagsPage = 3420, kTags, kPersonPage = 3440, kPersons };
// These values serve both as offsets of the radio buttons and as the results of GetKind, so they
// must run from 0 without gaps, in the order of the buttons.
enum ListKind { kByTags, kByPerson, kMailroomView };
constexpr DialogOptions kPage{.page = true, .width = 280};

const DialogTable kKindTable{
    kKindPage,
    "",
    kPage,
    Row{Column{Icon{kMailListWindow}},
        Group{"Kind of list",
              Label{"A mail list is a window on the messages that you have received and written. Removing the list "
                    "does not remove its messages."},
              Radio{kKind + unsigned{kByTags}, "Messages with certain &tags"},
              Radio{kKind + unsigned{kByPerson}, "Messages to and from a &person in the address book"},
              Radio{kKind + unsigned{kMailroomView}, "A &mailroom view of all messages"}}},
};

const DialogTable kTagsTable{
    kTagsPage,
    "",
    kPage,
    Row{Column{Icon{kTagListWindow}},
        Column{Label{"Tick the &tags whose messages the list is to show:"}, TickListField(kTags).Lines(10)}},
};

const DialogTable kPersonTable{
    kPersonPage,
    "",
    kPage,
    Row{Column{Icon{kMessageListWindow}},
        Column{Label{"Select the &person whose messages the list is to show:"}, List{kPersons}.Lines(10)}},
};

class KindPage : public uikit::WizardPage {
 public:
  explicit KindPage(uikit::WizardSheet& sheet) : WizardPage(sheet, kKindPage) {}
  int GetKind() { return kind_.GetValue(); }

  const MessageMap& Messages() override {
    // The range ends at the last ListKind. A kind added after kMailroomView would need the end
    // moved, or choosing it would not update the wizard buttons.
    static const MessageMap map{WizardPage::Messages(),
                                {OnCommandRange(kKind, kKind + unsigned{kMailroomView}, &KindPage::OnKind)}};
    return map;
  }

 private:
  uikit::WizardButtons GetWizardButtons() override {
    // The mailroom view needs no further choice, so the wizard can finish on this page. The other
    // kinds go on to a second page.
    return {GetKind() == kMailroomView ? PSWIZB_FINISH : PSWIZB_NEXT};
  }
  // Returns the number of the page to go to, or -1 to stay when the base refuses. The sheet holds
  // the tags page before the person page, so kByPerson has to name its page to skip the tags.
  std::intptr_t OnWizardNext() override {
    if (WizardPage::OnWizardNext() == -1) return -1;
    return GetKind() == kByPerson ? kPersonPage : kTagsPage;
  }
  // Swaps Next and Finish as soon as another kind is chosen, without waiting for the page to be
  // shown again.
  void OnKind(UINT) { sheet_.SetWizardButtons(GetWizardButtons().shown); }

  uikit::XRadioButton kind_{*this, kKind, kByTags};
};

// The tags page and the person page are alternatives, so both offer Finish, although one follows
// the other in the sheet.
struct LastPage : uikit::WizardPage {
  using WizardPage::WizardPage;
  uikit::WizardButtons GetWizardButtons() override { return {PSWIZB_BACK | PSWIZB_FINISH}; }
};

struct TagsPage : LastPage {
  explicit TagsPage(uikit::WizardSheet& sheet) : LastPage(sheet, kTagsPage) { pending_focus_ = kTags; }

  void GetInvalidControl(uikit::InvalidField& invalid) override {
    // An empty choice is refused with one of two messages: either no usable tags exist, or there
    // are some and none is ticked.
    if (tags.GetTicked().empty())
      tags.SetError(invalid, message_title_, ReadUsableTags().empty() ? text::kNoListTags : text::kTickListTags);
  }

  TagList tags{*this, kTags, {}};
};

class PersonPage : public LastPage {
 public:
  explicit PersonPage(uikit::WizardSheet& sheet) : LastPage(sheet, kPersonPage) { pending_focus_ = kPersons; }
  std::uint32_t person() const { return person_; }

 private:
  bool OnInitDialog() override {
    LastPage::OnInitDialog();
    // If the book can't be read, the user has been told and the list stays short.
    static_cast<void>(GetAddressBook().VisitPersons([this](const store::Person& person) {
      const std::optional<message::NamedAddress> mailbox = person.Mailbox();
      // The person's number is kept as item data, so the choice doesn't depend on the text or
      // position of the entry. Persons without a mailbox are left out and can't be chosen.
      if (mailbox) list_.SetItemData(list_.AddString(DecodeNames(message::FormatMailbox(*mailbox))), person.number);
    }));
    return true;
  }

  void GetInvalidControl(uikit::InvalidField& invalid) override {
    if (list_.GetCurSel() < 0) return list_.SetError(invalid, message_title_, text::kSelectListPerson);
    // Copied while the list box still exists, because person() is asked after the sheet has
    // closed.
    person_ = std::uint32_t(list_.GetItemData(list_.GetCurSel()));
  }

  uikit::XListBox list_{*this, kPersons};
  // Stays 0 until a selection has passed GetInvalidControl.
  std::uint32_t person_ = 0;
};

}  // namespace

// The pages are declared after the sheet, so they are destroyed before it, and they stay readable
// once DoModal has returned. Only the page that belongs to the chosen kind is read, since the user
// may never have seen the other.
void RunMailListWizard(HWND owner) {
  uikit::WizardSheet sheet(text::kListWizardCaption, owner, text::kListWizardTitle);
  KindPage kind(sheet);
  TagsPage tags(sheet);
  PersonPage person(sheet);
  sheet.AddPage(&kind);
  sheet.AddPage(&tags);
  sheet.AddPage(&person);
  if (sheet.DoModal() != IDOK) return;
  if (kind.GetKind() == kByTags)
    OpenTagList(tags.tags.GetTicked());
  else if (kind.GetKind() == kByPerson)
    OpenMessagesOfPerson(person.person());
  else
    OpenMailroomView();
}

}  // namespace mailapp
