#include "mailapp/windows/news/open_news.h"

#include "uikit/mdi/wizard_sheet.h"

namespace mailapp {

// TODO(lists): all of these.
void StartNews(const items::ScoreRules&) {}
void CheckUnplacedSubscriptions() {}
void StopNews() {}
DocStand* OpenNewsStand(const std::string&) { return nullptr; }
std::vector<DocStand*> OpenNewsStands() { return {}; }
void AddGroupsToStand(DocStand&, const std::vector<std::string>&) {}
std::unique_ptr<uikit::WizardPage> MakeStandGroupsPage(uikit::WizardSheet&, std::vector<std::string>&) {
  return nullptr;
}
bool OpenNewsgroup(const std::string&) { return false; }
void ConfigureNewsgroups(HWND) {}
std::vector<std::uint32_t> ShowNewsChanges(const std::set<std::uint32_t>&) { return {}; }
void NotifyGroupsChanged(const std::vector<std::string>&) {}

}  // namespace mailapp
