/*
 * Lets the user choose, make and alter tags. ReadUsableTags supplies the rows of TagList, which
 * loads itself anew whenever a tag is added and carries the ticks over. TagPicker puts that list
 * in a dialog for ChooseTags, while EditTag runs TagDialog on a copy of a tag and hands back the
 * id under which it was stored. TagDialog moves its fields into that copy while it validates, so
 * storing must come after validation.
 */
#include "mailapp/admin/tags/tag_choices.h"

#include "core/base/format.h"
#include "items/offline_mail_base.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/tags/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/name_combos.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {
namespace {

using namespace layout;

enum : unsigned { kPickerDialog = 2340, kTags, kNewTag };
enum : unsigned { kTagDialog = 2380, kName, kOwner, kUsers };
constexpr int kLongestName = 100;

const DialogTable kPickerTable{
    kPickerDialog,
    "Select tags",
    Label{"Tick the &tags that the message is to have:"},
    Row{TickListField(kTags).Lines(10).Width(40), Buttons{Button{kNewTag, "&New..."}}.Stacked()},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kTagTable{
    kTagDialog,
    "Edit tag",
    Row{Label{"&Name:"}, Edit{kName}.Width(34)},
    Row{Label{"&Owner:"}, Combo{kOwner}},
    Label{"&Further users who may use the tag:"},
    TickListField(kUsers),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class TagDialog : public uikit::XModalDialog {
 public:
  TagDialog(HWND owner, const store::Tag& tag) : XModalDialog(kTagDialog, owner), tag_(tag) { name_.SetText(tag.name); }
  std::uint32_t id() const { return tag_.id; }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(), {OnControl(kOwner, CBN_SELCHANGE, &TagDialog::ShowOwner)}};
    return map;
  }

 private:
  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    owner_combo_.SelectString(GetApp().installation().seats->DescribeSeat(store::kEveryone), store::kEveryone);
    // An owner that the combo does not offer is replaced by the signed-on user.
    if (!owner_combo_.SelectSeat(tag_.owner)) owner_combo_.SelectSeat(GetApp().seat());
    // Selecting an entry in code sends no CBN_SELCHANGE, so the state of the user list has to be
    // set here.
    ShowOwner();
    return true;
  }

  // A tag that belongs to everyone has no further users to choose.
  void ShowOwner() { users_.EnableWindow(owner_combo_.GetSelectedSeat() != store::kEveryone); }

  // Fills tag_ from the fields before it checks them, and Create, Update and NameTaken then work
  // on tag_.
  void GetInvalidControl(uikit::InvalidField& invalid) override {
    tag_.name = name_.GetCollapsedText();
    tag_.owner = owner_combo_.GetSelectedSeat();
    tag_.access = tag_.owner == store::kEveryone ? store::Seats() : users_.GetSeats();
    // The owner is not listed as a further user as well: owner 7 with 3 and 7 ticked leaves just
    // 3.
    std::erase(tag_.access, tag_.owner);
    name_.RequireText(invalid, text::kTagsTitle, text::kTagNameBlank, tag_.name);
    if (invalid.id) return;
    const std::optional<std::uint32_t> named = GetApp().mail().base().FindTagByName(tag_.name, tag_.owner);
    if (!named) invalid.id = kName;
    // The search gives 0 if the name is free. While tag 12 is edited, 0 and 12 pass, since a tag
    // may keep its own name, but 15 is another tag with that name.
    if (named != 0u && named != tag_.id) name_.SetError(invalid, text::kTagsTitle, 0, NameTaken());
  }

  void OnOK() override {
    // Id 0 stands for a tag not yet stored. If storing fails, the dialog stays open with what was
    // entered.
    if (Validate() && (tag_.id ? Update() : Create())) EndDialog(IDOK);
  }

  bool Create() {
    const auto made = GetApp().mail().base().WriteNamedEntry(tag_.name, tag_.owner, tag_.access);
    // EditTag returns this id after the dialog has closed. It is set only on success, so that
    // another OK after a failure creates the tag again instead of updating it.
    if (made) tag_.id = made->id;
    return made.has_value();
  }

  // Another user may have changed the tags meanwhile.
  bool Update() {
    using enum items::OfflineMailBase::TagChange;
    // The name was checked during validation, but it can be taken or the tag deleted before this
    // call, so both outcomes are handled again.
    const auto change = GetApp().mail().UpdateTag(tag_);
    if (change == kNameTaken) uikit::AlertWarnId(m_hWnd, text::kTagsTitle, NameTaken());
    if (change == kGone) uikit::AlertWarnId(m_hWnd, text::kTagsTitle, uikit::AlertRequest(text::kTagIsGone));
    return change == kChanged;
  }

  std::string NameTaken() const { return core::FormatRes(text::kTagExists, tag_.name); }

  // Must stay ahead of the controls: members are built in the order of their declaration, and
  // users_ reads tag_.access.
  store::Tag tag_;
  uikit::XEdit name_{*this, kName, {.limit = kLongestName}};
  TagCombo owner_combo_{*this, kOwner};
  SeatList users_{*this, kUsers, SeatList::Shows::kUsersAndWorkgroups, tag_.access};
};

class TagPicker : public uikit::XModalDialog {
 public:
  TagPicker(HWND owner, std::uint16_t seat, const TickList::Values& tags)
      : XModalDialog(kPickerDialog, owner), seat_(seat), tags_(*this, kTags, tags) {}
  // ChooseTags calls this once DoModal has returned, when the window is gone.
  const TickList::Values& GetTags() { return tags_.GetTicked(); }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(), {OnCommand(kNewTag, &TagPicker::OnNew)}};
    return map;
  }

 private:
  void OnNew() {
    tags_.AddNewTag(seat_);
    tags_.SetFocus();  // Enter closes the dialog now
  }

  const std::uint16_t seat_;
  TagList tags_;
};

}  // namespace

std::vector<items::TagEntry> ReadUsableTags() {
  items::OfflineMailBase& mail = GetApp().mail();
  std::vector<items::TagEntry> tags;
  // After a failure, which the base has shown, the list is short.
  static_cast<void>(mail.base().VisitTags([&](const store::Tag& tag) {
    const items::TagEntry entry(tag, mail.installation(), mail.user());
    if (entry.kind() != items::TagEntry::kNews && entry.IsUsable()) tags.push_back(entry);
    // True goes on to the next tag.
    return true;
  }));
  return tags;
}

std::optional<std::uint32_t> EditTag(HWND owner, const store::Tag& tag) {
  TagDialog dialog(owner, tag);
  return dialog.DoModal() == IDOK ? std::optional(dialog.id()) : std::nullopt;
}

TagList::TagList(uikit::FieldOwner& owner, unsigned id, Values ticked) : TickList(owner, id) {
  Load(std::move(ticked));
}

// Reads the tags afresh, so that one just made gets a row. Both the choices and the ticks are
// replaced, which is why callers pass in all the ticks that are to remain.
void TagList::Load(Values ticked) {
  std::vector<Choice> choices;
  for (const items::TagEntry& tag : ReadUsableTags()) choices.push_back({tag.OwnerLabel() + ": " + tag.name, tag.id});
  SetChoices(std::move(choices), std::move(ticked));
}

void TagList::AddNewTag(std::uint16_t seat) {
  const std::optional<std::uint32_t> id = EditTag(GetParent(), {.owner = seat, .name = {}, .access = {}});
  if (!id) return;
  // The present ticks are fetched before Load replaces them: with 4 and 9 ticked and a new tag 12,
  // the list comes back with 4, 9 and 12.
  Values ticked = GetTicked();
  ticked.push_back(*id);
  Load(std::move(ticked));
}

bool ChooseTags(HWND owner, std::uint16_t seat, std::vector<std::uint32_t>& tags) {
  TagPicker picker(owner, seat, tags);
  // After Cancel the caller's tags stay as they were, though a tag made in the meantime remains
  // stored.
  if (picker.DoModal() != IDOK) return false;
  tags = picker.GetTags();
  return true;
}

}  // namespace mailapp
