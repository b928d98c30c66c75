// The pages "Rules" and "Tags" of "Alter mailbox".
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/wizards/box_fields.h"
#include "mailapp/shell/settings/settings_page.h"

namespace mailapp {
namespace {

enum : unsigned { kRulesPage = 2460, kTagsPage = 2520 };
constexpr DialogOptions kPage{.page = true, .width = 340};  // wide enough for all tabs of the sheet

const DialogTable kRulesTable{kRulesPage, "Rules", kPage, BoxRuleFields::Layout()};
const DialogTable kTagsTable{kTagsPage, "Tags", kPage, BoxTagFields::Layout()};

template <class Fields>
class BoxPage : public SettingsPage {
 public:
  // Uses the parameter box, not the member box_, because fields_ is declared first and so is
  // initialised first.
  BoxPage(CPropertySheet& sheet, unsigned number, DocMailBox& box)
      : SettingsPage(sheet, number), fields_(*this, &box), box_(box) {}

  bool OnCmdMsg(const Command& command) override {
    // The fields see a command before the page does, so the buttons inside them work. What they
    // don't handle goes on to the page.
    return fields_.OnCmdMsg(command) || SettingsPage::OnCmdMsg(command);
  }
  void Apply() override { fields_.ApplyTo(box_); }

 protected:
  Fields fields_;

 private:
  DocMailBox& box_;
};

class TagsPage : public BoxPage<BoxTagFields> {
 public:
  using BoxPage::BoxPage;

 private:
  bool OnInitDialog() override {
    BoxPage::OnInitDialog();
    // The base call has to come first, because Show selects entries in controls that must exist by
    // then.
    fields_.Show();
    return true;
  }
  // Reports no field as invalid. It is used to copy owner and visibility out of the controls, and
  // Apply would store the old values without it.
  void GetInvalidControl(uikit::InvalidField&) override { fields_.Read(); }
};

}  // namespace

// The pages keep a reference to the box, so it must outlive them.
std::vector<std::unique_ptr<SettingsPage>> MakeMailBoxPages(uikit::XPropertySheet& sheet, DocMailBox& box) {
  std::vector<std::unique_ptr<SettingsPage>> pages;
  pages.push_back(std::make_unique<TagsPage>(sheet, kTagsPage, box));
  pages.push_back(std::make_unique<BoxPage<BoxRuleFields>>(sheet, kRulesPage, box));
  return pages;
}

}  // namespace mailapp
