// What the rest of the program asks of the news windows.
#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/base/types.h"

namespace items {
class ScoreRules;
}
namespace uikit {
class WizardPage;
class WizardSheet;
}  // namespace uikit

namespace mailapp {

class DocStand;

// ---- Start and end

// Once the user's files are open, before the first stand. The rules must live until StopNews.
void StartNews(const items::ScoreRules& scores);
// Once the desk is there: notes which groups the user reads, and offers to unsubscribe from those that nobody does.
void CheckUnplacedSubscriptions();
// After the last stand has closed, before the files do.
void StopNews();

// ---- Stands. They handle the Import command themselves, and DocStand::Shut removes one.

// Opens the stand of that name with the groups of its section of the settings, if it has one. Null when that failed.
DocStand* OpenNewsStand(const std::string& name);
std::vector<DocStand*> OpenNewsStands();

// Asks before it subscribes to any of them.
void AddGroupsToStand(DocStand& stand, const std::vector<std::string>& groups);

// The first page of the wizard for a new stand. Next puts the names of the chosen groups into `chosen`.
std::unique_ptr<uikit::WizardPage> MakeStandGroupsPage(uikit::WizardSheet& sheet, std::vector<std::string>& chosen);

// For a link: shows the group in a stand that has it, or else offers it to the first one. False without a stand.
bool OpenNewsgroup(const std::string& name);

// File, Configure, Newsgroups.
void ConfigureNewsgroups(HWND owner);

// ---- Changes in the files

// For the main frame's queue of news notices; 0 stands for every group. Returns those that are to be offered again
// later, because their windows can't show the changes now.
std::vector<std::uint32_t> ShowNewsChanges(const std::set<std::uint32_t>& groups);

// This program has filed articles into these groups, as a posting does.
void NotifyGroupsChanged(const std::vector<std::string>& groups);

}  // namespace mailapp
