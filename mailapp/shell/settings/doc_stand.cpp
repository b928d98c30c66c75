/*
 * Keeps the settings of a place, such as a mail box or newsstand, under its section and name,
 * along with the identity its mail is sent under. The default mail box stands on its own; other
 * places are loaded and saved against its identity, so it has to be loaded first when all are
 * reloaded. Closing merely ends the document, whereas Shut also removes its settings.
 */
#include "mailapp/shell/settings/doc_stand.h"

#include "core/app/user_rights.h"
#include "core/app/window_messages.h"
#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_search.h"
#include "message/header/mailbox.h"
#include "platform/base/user_folders.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/installation.h"

namespace mailapp {

DocStand::DocStand(std::string section, std::string name) : section_(std::move(section)), name_(std::move(name)) {
  SetTitle(name_);
  LoadIdentity();
}

bool DocStand::IsDefaultBox() const { return GetApp().default_box() == this; }

// There must be a default mail box by now; the pointer is not tested.
DocStand& DocStand::OwnerBox() { return *GetApp().default_box(); }

void DocStand::Rename(const std::string& name) {
  if (name == name_) return;
  // The settings and the window positions are still filed under the old name, so both are moved
  // before name_ changes.
  GetApp().settings().RenameSection(section_, name_, name);
  for (const DocOff* document : GetApp().Documents())  // its readers and writers, too
    if (document->frame()) document->frame()->RenamePositionKey(section_, name_, name);
  name_ = name;
  // The name of a current group goes before that of the place in the title.
  SetTitle(CurrentGroupName().empty() ? name_ : CurrentGroupName());
  if (frame()) frame()->OnUpdateFrameTitle(true);
}

// ---- Settings

IdentityPlace DocStand::GetIdentityPlace() const {
  // The default mail box has no other identity to fall back on. The same holds for a place that is
  // loaded while there is no default mail box yet.
  const DocStand* box = IsDefaultBox() ? nullptr : GetApp().default_box();
  return {section_, name_, IsNews(), box ? &box->identity_ : nullptr, std::nullopt};
}

void DocStand::LoadIdentity() {
  identity_ = mailapp::LoadIdentity(GetApp().settings(), GetIdentityPlace(), GetIdentityDefaults());
}

void DocStand::SaveIdentity() const {
  mailapp::SaveIdentity(GetApp().settings(), GetIdentityPlace(), GetIdentityDefaults(), identity_);
}

std::string DocStand::FromAddress() const {
  return message::FormatMailboxParts(identity_.full_name, identity_.sender, identity_.domain);
}

void DocStand::SetImportPath(const std::string& folder) { SetFolder(identity_.import_path, "ImportPath", folder); }
void DocStand::SetExportPath(const std::string& folder) { SetFolder(identity_.export_path, "ExportPath", folder); }
void DocStand::SetDecodePath(const std::string& folder) { SetFolder(identity_.decode_path, "DecodePath", folder); }

// The folder is kept with a slash at its end, in memory as in the settings, and is written out at
// once.
void DocStand::SetFolder(std::string& member, const char* key, const std::string& folder) {
  member = core::AddTrailingSlash(folder);
  GetApp().settings().SetString(section_, name_, key, member);
  GetApp().settings().Save();
}

// ---- Closing

void DocStand::Shut() {
  // Must be set before closing, since OnCloseDocument tells by it whether the settings are to go.
  shut_ = true;
  OnCloseDocument();
}

void DocStand::OnCloseDocument() {
  AppOff& app = GetApp();
  // The search must not keep a pointer to a document that is about to be deleted.
  if (IsSearchOwner(this)) SetSearchOwner(nullptr);
  for (DocOff* document : app.Documents())
    if (document != this && app.IsOpen(document)) document->OriginClosing(*this);
  // Copies, because no member may be used after DocOff::OnCloseDocument.
  const bool shut = shut_;
  const std::string section = section_, name = name_;
  DocOff::OnCloseDocument();  // deletes this; its views may still write to the section
  if (!shut) return;
  app.settings().RemoveSection(section, name);
  app.settings().Save();
}

// ---- All places

IdentityDefaults GetIdentityDefaults() {
  const AppOff& app = GetApp();
  const store::SiteValues site = app.installation().site->values();
  const store::SeatTables* seats = app.installation().seats;
  const std::optional<store::User> user = seats->FindUser(app.seat());  // The user may have changed the full name.
  // A name that exists but isn't admitted for the user's rights gives nothing, just like an
  // unknown one. The function keeps the pointer to the seat tables and must not outlive them.
  const auto find_email_name = [seats](std::string_view name) -> std::optional<std::uint16_t> {
    const std::optional<store::EmailName> found = seats->FindEmailName(name);
    if (!found || !seats->Admits(found->seats, core::GetUserRights())) return std::nullopt;
    return found->owner;
  };
  // A display name equal to the user name says nothing new, so the full name known to the
  // application is taken instead.
  return {.user_name = app.user_name(),
          .full_name = user && user->display_name != user->name ? user->display_name : app.full_name(),
          .domain = site.domain,
          .organization = site.organization,
          .seat = app.seat(),
          .user_folder = app.user_folder(),
          .home_folder = core::AddTrailingSlash(GetHomeFolder()),
          .find_email_name = find_email_name};
}

void ReloadAllIdentities() {
  const AppOff& app = GetApp();
  // Comes first, because the identities of the other places refer to this one.
  if (app.default_box()) app.default_box()->LoadIdentity();
  for (DocStand* place : app.Documents<DocStand>()) {
    place->LoadIdentity();
    place->SaveIdentity();  // keys that now equal the default mail box's go
  }
  app.settings().Save();
  // Only after all identities are loaded and saved are the windows told, so none of them reads an
  // old one.
  CWnd::SendMessageToDescendants(app.main_window(), wm::kIdentityChanged);
  RedrawWindow(app.main_window(), nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

}  // namespace mailapp
