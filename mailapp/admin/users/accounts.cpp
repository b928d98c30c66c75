/*
 * Keeps the users and workgroups of an installation: lists them, stores them, finds free numbers
 * and removes them. The admin file, the mail base, the news base and the user's folder each hold a
 * part of a user, so StoreUser and RemoveUser go through them in a fixed order that leaves a
 * usable state if a step fails. RemoveSeat first asks FindRemovalObstacle whether anything still
 * depends on the seat. Changes go to the files, and RefreshSeatTables then brings the loaded
 * tables, the rights and the windows into line.
 */
#include "mailapp/admin/users/accounts.h"

#include <algorithm>

#include "core/app/window_messages.h"
#include "core/base/clock.h"
#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/text/address.h"
#include "mailapp/admin/rules/stored_rules.h"
#include "mailapp/admin/users/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "platform/base/letters.h"
#include "platform/base/resources.h"
#include "store/admin/admin_file.h"
#include "store/mail/seat_mail.h"
#include "store/news/news_base.h"
#include "store/news/user_news_file.h"
#include "store/setup/data_paths.h"
#include "uikit/sign_on/sign_on_dialog.h"

namespace mailapp {
namespace {

using store::AdminEntry;
using store::ContainsId;

const store::Installation& Files() { return GetApp().installation(); }

std::string FolderOf(std::uint16_t user) {
  return store::DataPaths{Files().admin_path, Files().mail_path, Files().news_path}.UserFolder(user);
}

// What names a workgroup would be nobody's without it.
Obstacle FindUseOfWorkgroup(std::uint16_t number) {
  bool has_tag = false;
  const bool visited = Files().mail->VisitTags([&](const store::Tag& tag) {
    has_tag = tag.owner == number || ContainsId(tag.access, number);
    // False ends the visit at the first tag that names the workgroup.
    return !has_tag;
  });
  // Tested before the failures below, so that a tag that was found counts whatever VisitTags
  // returns for a visit cut short.
  if (has_tag) return Obstacle::kHasTag;
  const std::optional<Rules> rules = ReadRules(Files(), {RuleTable::kRouteing});
  const auto boxes = store::ReadUserBoxes(*Files().mail);
  const auto entries = Files().admin->ReadEntries();
  // A source that could not be read may hide a use, so the workgroup must not pass as unused.
  if (!visited || !rules || !boxes || !entries) return Obstacle::kFailed;

  const auto is_its_name = [&](const AdminEntry& entry) {
    return entry.kind == AdminEntry::kEmailName && ContainsId(entry.ids, number);
  };
  if (std::ranges::any_of(*entries, is_its_name)) return Obstacle::kHasEmailName;
  if (std::ranges::any_of(*rules, [&](const Rule& rule) { return ContainsId(rule.seats, number); }))
    return Obstacle::kHasRule;
  return std::ranges::count(*boxes, number, &store::MailBox::item_owner) ? Obstacle::kHasBox : Obstacle::kNone;
}

// Dead letters must go somewhere, so the signed-on user takes over from the last recipient.
bool DropDeadLetterRecipient(std::uint16_t user) {
  store::Seats recipients = Files().seats->Expand(Files().seats->lists()->dead_letter_recipients);
  // Nothing is written if the user was not a recipient. If 5 is removed, 5 and 8 become 8, while 5
  // alone becomes the signed-on user.
  if (!std::erase(recipients, user)) return true;
  if (recipients.empty()) recipients = {GetApp().seat()};
  return Files().admin->WriteDeadLetterRecipients(recipients);
}

// Those that nobody else has.
bool DropEmailNames(std::uint16_t user) {
  // The shared pointer keeps this list alive during the loop, even if the tables are replaced
  // meanwhile.
  const std::shared_ptr<const store::SeatLists> lists = Files().seats->lists();
  return std::ranges::all_of(lists->email_names, [user](const store::EmailName& name) {
    // Only a name without an owner whose sole seat is this user is deleted: one for 5 alone goes
    // with user 5, one for 5 and 8 stays. The first failed deletion ends the loop.
    return name.owner != 0 || name.seats != store::Seats{user} || Files().admin->DeleteEmailName(name.name);
  });
}

Obstacle RemoveUser(std::uint16_t user) {
  // The folder outlives the user. FindNewUserNumber passes over numbers that have one, so a later
  // user does not inherit this number.
  if (!core::CreateDirectoryPath(FolderOf(user))) return Obstacle::kFailed;
  using BoxRemoval = store::MailBase::BoxRemoval;
  const BoxRemoval boxes = Files().mail->DeleteSeatBoxes(user);
  // Nothing else has been changed yet, so the removal can simply be refused.
  if (boxes == BoxRemoval::kNotEmpty) return Obstacle::kHasMail;
  // The entry goes last: if an earlier step fails, the user still exists and the removal can be
  // tried again.
  const bool removed = boxes == BoxRemoval::kDeleted && Files().news->RemoveUserReaders(user) &&
                       DropDeadLetterRecipient(user) && DropEmailNames(user) && Files().admin->DeleteEntry(user);
  // A user who stays must have a box again.
  if (!removed) {
    static_cast<void>(Files().mail->EnsureSeatBoxes(user));
    return Obstacle::kFailed;
  }
  // Or else the others would go on without the texts of the threads that this one has killed. What fails here harms
  // nobody more than that. Whoever has such a file counts as a reader when the news are rebuilt.
  const std::string marks = FolderOf(user) + "USERNEWS";
  if (store::UserNewsFile().ReleaseAll(marks, *Files().news) && core::PathExists(marks))
    static_cast<void>(::DeleteFile(marks));
  return Obstacle::kNone;
}

}  // namespace

// Call this after any change to the admin file. Rights, identities and windows are renewed only if
// the tables were in fact loaded again, and the windows come last so that they see the new state.
void RefreshSeatTables() {
  if (Files().admin->Refresh(*Files().seats, *Files().site) == store::Refreshed::kReloaded) {
    static_cast<void>(Files().site->ApplyZone(core::GetClock()));
    // If the rights cannot be read, the present ones stay in force.
    if (const std::optional<std::uint32_t> rights = Files().admin->ReadRights(GetApp().seat()))
      core::GetUserRights().SignOn(GetApp().seat(), *rights);
    ReloadAllIdentities();
    CWnd::SendMessageToDescendants(GetApp().main_window(), wm::kWorkgroupsChanged);
  }
  // The rules are kept apart from the admin file, so they are checked even if that has not
  // changed.
  static_cast<void>(Files().mail->RefreshRules(*Files().rules));
}

std::vector<AdminEntry> ReadAdminEntries(AdminEntry::Kind kind) {
  RefreshSeatTables();
  // A failure gives an empty list, which the caller cannot tell from a file without such entries.
  std::vector<AdminEntry> entries = Files().admin->ReadEntries().value_or(std::vector<AdminEntry>());
  std::erase_if(entries, [kind](const AdminEntry& entry) { return entry.kind != kind; });
  std::ranges::sort(entries, [kind](const AdminEntry& a, const AdminEntry& b) {
    return kind == AdminEntry::kUser ? a.number < b.number : ::CompareNoCase(a.name, b.name) < 0;
  });
  return entries;
}

bool IsLoginOfMailbox(std::string_view name) {
  constexpr std::string_view kMailboxes = "MAILSERVER";  // The online program notes them there.
  const core::ProfileStore site = Files().site->profile();
  return std::ranges::any_of(site.SubKeys(kMailboxes), [&](const std::string& number) {
    const std::string login = site.GetString(kMailboxes, number, "User");
    // A login may be a whole address, so the name is also compared with the part before the @
    // sign.
    return core::EqualsNoCase(login, name) || core::EqualsNoCase(core::SplitAddress(login).local_part, name);
  });
}

// The tables still have the former name.
bool FollowNewName(std::string_view former, const AdminEntry& entry) {
  // Must run before RefreshSeatTables, or the former name would no longer be found. It is kept
  // only if it was this user's own email name and differs in more than case: from "anna" to "Anna"
  // there is nothing to keep.
  const std::optional<store::EmailName> known = Files().seats->FindEmailName(former);
  return entry.is_email_name && known && known->owner == entry.number && !core::EqualsNoCase(former, entry.name) &&
         Files().admin->KeepFormerName(former, entry.name, entry.number);  // The file reports a failure.
}

std::optional<std::uint16_t> FindNewUserNumber() {
  const std::optional<std::uint16_t> lowest = Files().admin->FindFreeUser();
  // No value means a failure, and 0 that no number is free.
  if (!lowest || *lowest == 0) return lowest;
  for (std::uint16_t number = *lowest; number <= store::kLastUser; number++) {
    AdminEntry user;
    const store::Found found = Files().admin->ReadEntry(number, user);
    if (found == store::Found::kFailed) return std::nullopt;
    // If 7 is the lowest free number but its folder remains from a removed user, the search goes
    // on with 8.
    if (found == store::Found::kNone && !core::IsDirectory(FolderOf(number))) return number;
  }
  return 0;
}

// The box comes first, so that mail for the user always has a place.
bool StoreUser(const AdminEntry& user, const std::optional<std::string>& password) {
  // Taken from the loaded tables before they are refreshed, since the former name is needed
  // further down.
  const std::optional<store::User> before = Files().seats->FindUser(user.number);
  const bool stored = Files().mail->EnsureSeatBoxes(user.number) &&
                      (password ? Files().admin->WriteUser(user, *password) : Files().admin->WriteUser(user));
  // The folder also marks the number as used for FindNewUserNumber.
  if (stored) core::CreateDirectoryPath(FolderOf(user.number));
  bool keeps_former_name = false;
  if (stored && before && before->name != user.name) {
    keeps_former_name = FollowNewName(before->name, user);
    // Both programs sign on with the name that they remember.
    for (const std::string& path : {store::GetMailSettingsPath(), store::GetOnlineSettingsPath()}) {
      core::ProfileFile settings;
      // A settings file that does not exist is skipped, not created.
      if (settings.Load(path, core::ProfileFile::Access::kOpenForEachUse, core::ProfileFile::Missing::kFail))
        uikit::RenameRememberedUser(settings, before->name, user.name);
    }
  }
  RefreshSeatTables();
  if (keeps_former_name)
    core::GetPrompts().Show({.icon = core::Alert::Icon::kInformation,
                             .title = LoadString(text::kUsersTitle),
                             .lines = {core::FormatRes(text::kWritesUnderNewName, user.name, before->name)}});
  // Only the boxes and the entry decide the result, not the folder or the remembered names.
  return stored;
}

bool MayChangeAdministrator(const AdminEntry& user) {
  // With one administrator left, that one may not be changed; with two, either may, by a signed-on
  // administrator.
  const bool is_the_last = user.rights & core::kAdministrator && Files().seats->CountAdministrators() <= 1;
  return core::GetUserRights().Has(core::kAdministrator) && !is_the_last;
}

bool MayAlterUser(const AdminEntry& user) {
  return user.number == GetApp().seat() || !(user.rights & core::kAdministrator) ||
         core::GetUserRights().Has(core::kAdministrator);
}

// Returns the first obstacle found. A search that fails counts as an obstacle too, so that doubt
// never leads to a removal.
Obstacle FindRemovalObstacle(const AdminEntry& seat) {
  if (seat.number == GetApp().seat()) return Obstacle::kIsSelf;
  if (seat.number == store::kEveryone) return Obstacle::kIsEveryone;
  if (seat.rights & core::kAdministrator && !MayChangeAdministrator(seat)) return Obstacle::kIsAdministrator;
  // Only a user can be signed on, so workgroups are not asked about.
  if (!store::IsWorkgroup(seat.number) && Files().admin->IsUserSignedOn(seat.number)) return Obstacle::kIsSignedOn;
  const store::Found mail = store::FindMailOfSeat(*Files().mail, seat.number);
  if (mail != store::Found::kNone) return mail == store::Found::kFound ? Obstacle::kHasMail : Obstacle::kFailed;
  return store::IsWorkgroup(seat.number) ? FindUseOfWorkgroup(seat.number) : Obstacle::kNone;
}

Obstacle RemoveSeat(const AdminEntry& seat) {
  // Checked here even if the caller has asked before, as mail may have come or the user signed on
  // since.
  Obstacle obstacle = FindRemovalObstacle(seat);
  if (obstacle != Obstacle::kNone) return obstacle;
  if (!store::IsWorkgroup(seat.number))
    obstacle = RemoveUser(seat.number);
  else if (!Files().admin->DeleteEntry(seat.number))
    obstacle = Obstacle::kFailed;
  // Also after a failure, since some of the steps may have been carried out by then.
  RefreshSeatTables();
  return obstacle;
}

}  // namespace mailapp
