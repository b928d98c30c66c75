// File, Configure, Email tags.
#include "core/base/format.h"
#include "items/offline_mail_base.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/tags/strings.h"
#include "mailapp/admin/tags/tag_choices.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "store/mail/seat_mail.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;

enum : unsigned { kTagsDialog = 2360, kTags };

const DialogTable kTagsTable{
    kTagsDialog,
    "Email tags",
    ButtonListFields(kTags, {{"Owner", 14}, {"Tag", 22}, {"Further users", 20}}, ListButtons::kEntries, 10),
    Buttons{Button{IDOK, "&Close"}, ID_HELP},
};

// Supplies the rows of the dialog and carries out its buttons. A row number is an index into tags_
// as ReadRows last filled it, so the rows must keep the order of tags_ and be read again after a
// change.
class Tags : public ListContents {
 public:
  std::vector<std::string> ReadRows() override {
    tags_ = ReadUsableTags();
    std::vector<std::string> rows;
    // The tabs part the columns: the label fills the first two, owner and tag, and the further
    // users the third.
    for (const items::TagEntry& tag : tags_) rows.push_back(tag.GetLabel('\t') + "\t" + DescribeSeats(tag.access));
    return rows;
  }

  void Add(HWND owner) override { EditTag(owner, {.owner = GetApp().seat(), .name = {}, .access = {}}); }
  void Alter(HWND owner, std::size_t row) override { EditTag(owner, tags_[row]); }

  // A further user may use a tag, but not change it.
  bool MayAlter(std::size_t row) const override {
    return mail_.installation().seats->IsSeatVisible(tags_[row].owner, mail_.user());
  }

  void Remove(HWND owner, std::size_t row) override {
    const items::TagEntry& tag = tags_[row];
    if (!IsUnused(owner, tag) ||
        uikit::AlertAskId(owner, text::kTagsTitle, core::FormatRes(text::kAskRemoveTag, tag.name)) != IDYES ||
        !IsUnused(owner, tag) || !mail_.base().DeleteTag(tag.id))  // It may have been used while the user was asked.
      return;
    // Only after the base has deleted the tag is it dropped from the loaded table, and only then
    // are the windows told, so that they no longer find it there.
    mail_.tags().Forget(tag.id);
    NotifyTagChanged(tag.id);
  }

 private:
  // A tag is in use if an item carries it or a box has it in its settings. The user is told which,
  // with mail named first if both hold.
  bool IsUnused(HWND owner, const store::Tag& tag) {
    const store::Found on_mail = mail_.base().FindItemWithTag(tag.id);
    const auto boxes = store::ReadUserBoxes(mail_.base());
    // If either search fails, the tag counts as used, so that it is not deleted on incomplete
    // knowledge.
    if (on_mail == store::Found::kFailed || !boxes) return false;
    const auto gives_it = [&](const store::MailBox& box) { return store::ContainsId(box.settings.tags, tag.id); };
    if (on_mail == store::Found::kNone && std::ranges::none_of(*boxes, gives_it)) return true;
    uikit::AlertWarnId(owner, text::kTagsTitle,
                       core::FormatRes(on_mail == store::Found::kFound ? text::kTagOnMail : text::kTagOfBox, tag.name));
    return false;
  }

  items::OfflineMailBase& mail_ = GetApp().mail();
  std::vector<items::TagEntry> tags_;
};

}  // namespace

void ConfigureTags(HWND owner) {
  Tags tags;
  ButtonListDialog(kTagsDialog, owner, kTags, tags).DoModal();
}

}  // namespace mailapp
