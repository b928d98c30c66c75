// Puts the windows of the last session back on the desk, and those that every desk has.
#include <algorithm>
#include <ranges>

#include "core/base/busy_cursor.h"
#include "core/base/text.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_services.h"
#include "mailapp/shell/app/strings.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/news/open_news.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

constexpr std::string_view kDeskPrefix = "DESK";

void StartupWarning(unsigned message) { uikit::AlertWarnId(0, text::kInitialisation, uikit::AlertRequest(message)); }

// The open place of that section; any of them without a name.
DocStand* FindPlace(std::string_view section, std::string_view name = {}) {
  for (DocStand* place : GetApp().Documents<DocStand>())
    if (place->section() == section && (name.empty() || core::EqualsNoCase(place->name(), name))) return place;
  return nullptr;
}

// Why the entry can't have a window; 0 when it can.
unsigned ObjectionTo(const std::string& section, const std::string& name) {
  if (section == kOutTraySection) return FindPlace(section) ? text::kOnlyOneOutTray : 0;
  if (section == kWasteBasketSection) return FindPlace(section) ? text::kOnlyOneWasteBasket : 0;
  if (section == kAddressBookSection) return AddressBookDoc() ? text::kOnlyOneAddressBook : 0;
  return FindPlace(section, name) ? text::kDuplicateMailbox : 0;
}

// So that the next name of this kind is a new one.
void RaiseCounter(unsigned& counter, std::string_view name, std::string_view stem) {
  if (core::StartsWithNoCase(name, stem)) counter = std::max(counter, core::ParseNumber(name.substr(stem.size())));
}

bool AsIcon(DocOff* document) {
  if (document) document->frame()->ShowFrame(SW_SHOWMINNOACTIVE);
  return document;
}

}  // namespace

bool AppOff::OpenDesk() {
  m_pMainWnd = &frame();
  uikit::SetDefaultAlertOwner(frame());
  frame().RestorePlacement();
  const core::BusyCursor busy;

  RestoreDesk();
  // A desk that has never had the mail box on it begins with that in front.
  CMDIChildWnd* front = default_box_ ? frame().MDIGetActive() : nullptr;
  if (!OpenMissingBoxWindows()) return false;
  const bool whole = (FindPlace(kOutTraySection) || AsIcon(OpenOutTray())) &&
                     (FindPlace(kWasteBasketSection) || AsIcon(OpenWasteBasket())) &&
                     (AddressBookDoc() || AsIcon(OpenAddressBook())) &&
                     (FindPlace(kMailListSection) || AsIcon(OpenMailroomView()));
  (front ? front : default_box_->frame())->MDIActivate();
  // Those that opened before the default mail box could not inherit from it.
  for (DocTray* tray : Documents<DocTray>()) {
    tray->LoadDateDisplays();
    tray->UpdateAllViews(nullptr);
  }
  return whole;
}

// The last section is the window at the back.
void AppOff::RestoreDesk() {
  const std::vector<core::ProfileStore::SectionName> sections = settings().SectionNames();
  for (const auto& [section, name] : sections | std::views::reverse)
    if (core::StartsWithNoCase(section, kDeskPrefix)) RestoreDeskEntry(core::ToUpper(section), name);
}

void AppOff::RestoreDeskEntry(const std::string& section, const std::string& name) {
  const bool is_filed = section == kMailListSection || section == kMessageListSection || section == kTagListSection;
  if (const unsigned objection = ObjectionTo(section, name)) {
    // The one that exists once keeps its settings under the standard name, whichever entry opened it.
    if (!FindPlace(section, name) && !core::EqualsNoCase(name, kStandardName)) settings().RemoveSection(section, name);
    StartupWarning(objection);
  } else if (section == kMailBoxSection && !name.empty()) {
    OpenMailBox(name);
  } else if (section == kNewsStandSection && !name.empty()) {
    RaiseCounter(last_stand_, name, "Stand");
    OpenNewsStand(name);
  } else if (is_filed && !name.empty()) {
    RaiseCounter(last_mail_list_, name, "MailList");
    RestoreFiledList(section, name);
  } else if (section == kOutTraySection) {
    OpenOutTray();
  } else if (section == kWasteBasketSection) {
    OpenWasteBasket();
  } else if (section == kAddressBookSection) {
    OpenAddressBook();
  } else {
    StartupWarning(text::kUnknownDeskEntry);
  }
}

bool AppOff::OpenMissingBoxWindows() {
  const auto boxes = installation().mail->GetSeatBoxes(seat());
  const auto is_open = [](const store::MailBox& box) { return FindBoxDoc(box.id) || OpenMailBox(box.name); };
  return boxes && std::ranges::all_of(*boxes, is_open) && default_box_;
}

}  // namespace mailapp
