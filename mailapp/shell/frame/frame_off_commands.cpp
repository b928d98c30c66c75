// The commands that the main window carries out when the active document window doesn't.
#include "core/app/user_rights.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/commands.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/links/offline_browsing_dialog.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/news/open_news.h"
#include "uikit/lists/hover_tracker.h"
#include "uikit/lists/mouse_options_dialog.h"

namespace mailapp {
namespace {

// The document's own window carries the command out, whether it is active or not.
void PassCommand(const DocOff* document, unsigned command) {
  // A null document, or one without a frame, makes the command do nothing, so callers can pass on
  // the result of a lookup unchecked.
  if (document && document->frame()) document->frame()->OnCmdMsg({.id = command});
}

// The document of the frontmost window of that kind.
DocOff* FindDocument(const uikit::XMDIClientWnd& desk, WindowKind kind) {
  // The walk starts at the front. A child that is no FrameKid is cast to null and skipped.
  for (uikit::XMDIChildWnd* child = desk.FirstKitChild(); child; child = child->NextKitChild())
    if (auto* frame = dynamic_cast<FrameKid*>(child); frame && frame->kind() == kind) return frame->document();
  return nullptr;
}

// One of them is enough; 0 when the command needs none. The two rights to administrate have always guarded each
// other's subject, and installations have granted them accordingly.
std::uint32_t RightsFor(unsigned command) {
  switch (command) {
    case command::kConfigureWorkgroups:
      return core::kAlterWorkgroups;
    case command::kConfigureEmailNames:
      // The rights are bits of one mask, which OnUpdateConfigure hands to Has() in a single call.
      return core::kAlterEmailNames | core::kMakeEmailNames;
    case command::kConfigureRouteing:
      return core::kAdministrateRouteing | core::kSubscribeToLists;
    case command::kConfigureNewsgroups:
      return core::kAdministrateNewsgroups;
    default:
      // 0 makes OnUpdateConfigure enable the command without asking for the user's rights.
      return 0;
  }
}

}  // namespace

void FrameOff::OnMouseOptions() {
  // Anything but OK leaves the lists as they are, with no repaint and no new check of the pointer.
  if (uikit::MouseOptionsDialog(m_hWnd).DoModal() != IDOK) return;
  RedrawWindow(m_hWnd, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
  hover_tracker_->Recheck();
}

// Both commands go to the default mail box, whichever window is in front. If there is none,
// PassCommand drops them.
void FrameOff::OnInsertFile() { PassCommand(GetApp().default_box(), command::kInsertFile); }
void FrameOff::OnNewMail() { PassCommand(GetApp().default_box(), command::kStartNewEmail); }

void FrameOff::OnImportMail() {
  // The cast gives null both when no window is active and when the active one is no FrameKid.
  // is_box covers the two cases, so active is only followed where it exists.
  const auto* active = dynamic_cast<FrameKid*>(MDIGetActive());
  const bool is_box = active && active->kind() == kMailBoxWindow;
  PassCommand(is_box ? active->document() : GetApp().default_box(), command::kImport);
}

void FrameOff::OnImportNews() { PassCommand(FindDocument(GetClient(), kNewsStandWindow), command::kImport); }
// The lookup is the same as in OnImportNews, so the command is enabled just when a news stand
// window has a document to take it.
void FrameOff::OnUpdateImportNews(CCmdUI& ui) { ui.Enable(FindDocument(GetClient(), kNewsStandWindow)); }
void FrameOff::OnImportAddresses() { PassCommand(AddressBookDoc(), command::kImport); }

void FrameOff::OnAddressBook() {
  if (DocOff* book = AddressBookDoc()) book->BringToFront();
}

void FrameOff::OnConfigure(UINT id) {
  // An id that is not listed does nothing.
  switch (id) {
    case command::kConfigureTags:
      return ConfigureTags(m_hWnd);
    case command::kConfigureUsers:
      return ConfigureUsers(m_hWnd);
    case command::kConfigureWorkgroups:
      return ConfigureWorkgroups(m_hWnd);
    case command::kConfigureEmailNames:
      return ConfigureEmailNames(m_hWnd);
    case command::kConfigureRouteing:
      return ConfigureRouteing(m_hWnd);
    case command::kConfigureNewsgroups:
      return ConfigureNewsgroups(m_hWnd);
    case command::kConfigureBrowsing:
      return ShowOfflineBrowsingDialog(m_hWnd);
  }
}

void FrameOff::OnUpdateConfigure(CCmdUI& ui) {
  const std::uint32_t rights = RightsFor(ui.m_nID);
  // The test for 0 comes first, so kConfigureTags, for example, is enabled before the rights are
  // looked up.
  ui.Enable(!rights || core::GetUserRights().Has(rights));
}

void FrameOff::OnToggleInlinePictures() {
  // The reference is needed: a copy would be flipped and lost, and the display environment would
  // keep its old value.
  bool& shown = GetDisplayEnvironment().shows_pictures;
  shown = !shown;
}

void FrameOff::OnUpdateInlinePictures(CCmdUI& ui) { ui.SetCheck(!GetDisplayEnvironment().shows_pictures); }

// Enable reports the mode here, not whether a command is possible. A status bar pane updated this
// way shows its text only while it is enabled.
void FrameOff::OnUpdateOvertype(CCmdUI& ui) { ui.Enable(GetApp().IsOvertyping()); }

}  // namespace mailapp
