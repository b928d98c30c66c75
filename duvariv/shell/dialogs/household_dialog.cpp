// What is set for all users of the installation at once.
#include "core/base/text.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/dialogs/settings_dialog.h"
#include "duvariv/shell/dialogs/settings_dialogs.h"
#include "duvariv/shell/dialogs/strings.h"
#include "duvariv/shell/settings/household_settings.h"
#include "message/header/address_checker.h"
#include "message/header/mailbox.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xedit.h"

namespace duvariv {
namespace {

using namespace layout;

// The controls are numbered on from the dialog, 2891 to 2894, so a new one goes after the last to
// leave the others as they are.
enum : unsigned { kHouseholdDialog = 2890, kMayAlterDomain, kMayAlterOrganization, kModeratorDomain, kFirstGroups };

constexpr int kNoteWidth = 62;

const DialogTable kHousehold{
    kHouseholdDialog,
    "Household",
    Group{"Each user may alter, in Larkmoor", Check{kMayAlterDomain, "The &domain of their own address"},
          Check{kMayAlterOrganization, "The &organisation"}},
    Group{"Moderated newsgroups", Row{Label{"&Moderators' mail domain:"}, Edit{kModeratorDomain}},
          Label{"An article for comp.misc is then mailed to comp-misc at this domain. Without it, the news server gets "
                "the article."}
              .Width(kNoteWidth)},
    Group{"First newsstand", Label{"Offer a new user these &newsgroups, one on each line:"},
          Edit{kFirstGroups}.Lines(5)},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class HouseholdDialog : public SettingsDialog {
 public:
  explicit HouseholdDialog(HWND owner) : SettingsDialog(kHouseholdDialog, owner) {
    Bind(kMayAlterDomain, settings_.may_alter_domain);
    Bind(kMayAlterOrganization, settings_.may_alter_organization);
    // An empty domain passes, since it means that the news server gets the article itself.
    // CheckDomain sees only text with something in it.
    Bind(
        kModeratorDomain, settings_.moderator_domain,
        [](const std::string& text) { return text.empty() || message::AddressChecker().CheckDomain(text); },
        text::kBadModeratorDomain);
    // The list isn't bound, as Bind takes no vectors. It is filled here and read back in Save.
    groups_.SetLines(settings_.first_groups, false);
  }

 private:
  // The list is built anew from the field on each OK. After a refusal it holds just the groups
  // before the bad line, but nothing has been written, and the next OK clears it again. The loop
  // keeps order and duplicates.
  bool Save() override {
    settings_.first_groups.clear();
    for (const std::string& line : groups_.GetLinesFromText(true)) {
      const std::string group(Trim(line));
      if (group.empty()) continue;
      if (!message::IsValidNewsgroupName(group)) return Refuse(kFirstGroups, LoadString(text::kBadFirstGroup));
      settings_.first_groups.push_back(group);
    }
    return settings_.Write(GetConfiguration());
  }

  // Ready before the constructor's body runs, so that Bind can keep references into it. Cancel
  // drops this copy.
  HouseholdSettings settings_ = HouseholdSettings::Read(GetConfiguration());
  XEdit groups_{*this, kFirstGroups, {.select_on_tab = false}};
};

}  // namespace

bool RunHouseholdDialog(HWND owner) { return HouseholdDialog(owner).Run(); }

}  // namespace duvariv
