// The page of the wizard for a new stand on which its newsgroups are chosen.
#include "mailapp/windows/boxes/pages/strings.h"
#include "mailapp/windows/news/open_news.h"
#include "mailapp/windows/news/subscriptions/group_pick_list.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/mdi/pictures.h"
#include "uikit/mdi/wizard_sheet.h"

namespace mailapp {
namespace {

constexpr unsigned kGroupsPage = 3300, kNoId = 0xFFFF;
constexpr int kLines = 8, kWidth = 44;
constexpr auto kChoice = GroupListBox::Choice::kSubscribedOrAll;

const DialogTable kGroupsTable{
    kGroupsPage,
    "Newsstand Setup Wizard",
    {.page = true},
    layout::Row{layout::Picture{kNoId, picture::kWizard},
                layout::Column{layout::Label{"Add newsgroups to the newsstand."},
                               GroupPickList::Layout(kChoice, kLines, kWidth)}},
};

// Writes its picks to a list that the caller owns, and does so only on the way forward.
class StandWizNews : public uikit::WizardPage {
 public:
  // Only a reference is kept, so `chosen` must outlive the page.
  StandWizNews(uikit::WizardSheet& sheet, std::vector<std::string>& chosen)
      : WizardPage(sheet, kGroupsPage), chosen_(chosen) {}

  bool OnCmdMsg(const Command& command) override { return list_.OnCmdMsg(command) || WizardPage::OnCmdMsg(command); }

  std::intptr_t OnWizardNext() override {
    // The base class goes first because its answer may be -1. In that case the caller's names stay
    // as they were.
    const std::intptr_t next = WizardPage::OnWizardNext();
    if (next != -1) chosen_ = list_.CollectChosen();
    return next;
  }

 private:
  bool OnInitDialog() override {
    const bool sets_focus = WizardPage::OnInitDialog();
    list_.Show(kSubscribedGroups);
    // Without any stand the user first gets a message, and then the preset groups are filled in as
    // chosen. The user so starts from a suggestion that can be changed, and not from an empty
    // choice.
    if (OpenNewsStands().empty()) {
      uikit::AlertInfoId(m_hWnd, text::kStandWizardTitle, uikit::AlertRequest(text::kFirstStand));
      list_.FillChosen(ReadPresetGroups());
    }
    return sets_focus;
  }

  // An empty choice is the one thing this page checks for itself. The wizard's title is passed
  // along for the list to use.
  void GetInvalidControl(uikit::InvalidField& invalid) override {
    list_.ConfirmIfEmpty(invalid, text::kStandWizardTitle);
  }

  GroupPickList list_{*this, *this, kChoice, ID_WIZNEXT};
  std::vector<std::string>& chosen_;
};

}  // namespace

std::unique_ptr<uikit::WizardPage> MakeStandGroupsPage(uikit::WizardSheet& sheet, std::vector<std::string>& chosen) {
  return std::make_unique<StandWizNews>(sheet, chosen);
}

}  // namespace mailapp
