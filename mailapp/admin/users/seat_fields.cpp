/*
 * Supplies what the dialogs of users and workgroups share: check boxes for rights, the check of a
 * name and the removal of an entry. One table of captions drives the building, filling and reading
 * of the boxes, and each box's id is computed from the bit of its right, so the three functions
 * agree without further bookkeeping. The name check leaves its verdict in the InvalidField of the
 * caller. Removal looks for obstacles before it asks and again takes the answer of RemoveSeat
 * afterwards, so both stages end in the same warning.
 */
#include "mailapp/admin/users/seat_fields.h"

#include <bit>

#include "core/base/format.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/admin/users/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "message/header/address_checker.h"
#include "store/admin/admin_file.h"
#include "store/admin/site_settings.h"
#include "store/records/installation.h"
#include "store/rules/rule_tables.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

struct RightCaption {
  core::Right right;
  const char* caption;
};

// The order is that on the screen: the first eight of these sixteen go to the left column, the
// rest to the right. A right missing here gets no box, and ReadRights never returns it.
constexpr RightCaption kCaptions[] = {
    {core::kAdministrator, "Have administrator status"},
    {core::kConnect, "Connect to the Internet"},
    {core::kRebuildDatabases, "Rebuild databases"},
    {core::kMakeEmailNames, "Make email names"},
    {core::kSubscribeToLists, "Subscribe to mailing lists"},
    {core::kKeepArticles, "Keep articles"},
    {core::kKillArticles, "Kill articles"},
    {core::kLocalPop3, "Use the local POP3 server"},
    {core::kAlterUsers, "Alter users"},
    {core::kAlterWorkgroups, "Alter workgroups"},
    {core::kAlterEmailNames, "Alter email names"},
    {core::kAdministrateNewsgroups, "Administrate newsgroups"},
    {core::kAdministrateRouteing, "Administrate email routeing"},
    {core::kAdministrateDuvariv, "Administrate Duvariv"},
    {core::kAlterDialling, "Alter dialling details"},
    {core::kAlterRatings, "Alter rating details"},
};

// Bit 0 has the id 2811, bit 3 has 2814. The highest possible, bit 31, has 2842, just below
// kPasswordAgain with 2845. `right` must be a single bit.
unsigned ControlOf(core::Right right) { return kFirstRight + unsigned(std::countr_zero(std::uint32_t{right})); }

unsigned TextOf(Obstacle obstacle) {
  switch (obstacle) {
    case Obstacle::kIsSelf:
      return text::kCannotRemoveSelf;
    case Obstacle::kIsAdministrator:
      return text::kCannotRemoveAdministrator;
    case Obstacle::kIsSignedOn:
      return text::kSeatIsSignedOn;
    case Obstacle::kHasMail:
      return text::kSeatHasMail;
    case Obstacle::kHasTag:
      return text::kSeatHasTag;
    case Obstacle::kHasEmailName:
      return text::kSeatHasEmailName;
    case Obstacle::kHasRule:
      return text::kSeatHasRule;
    case Obstacle::kHasBox:
      return text::kSeatHasBox;
    // kFailed and kIsEveryone have no text of their own and share the general one.
    default:
      return text::kSeatNotRemoved;
  }
}

// A list may have an address in one of our domains. Its letters would go to whoever takes that name.
bool IsNewNameOfList(const std::string& name) {
  const store::Installation& files = GetApp().installation();
  const std::optional<store::MailingList> list = files.rules->FindMailingList(name);
  return list && files.site->IsLocalDomain(list->domain) && !files.seats->FindEmailName(name);
}

}  // namespace

layout::Part RightsFields(std::uint32_t rights) {
  using namespace layout;
  Column columns[2] = {Column{}, Column{}};
  // The column follows from the place in the table, not from the number of boxes shown, so a mask
  // that leaves out rights can make the columns uneven.
  for (std::size_t index = 0; index < std::size(kCaptions); index++)
    if (const auto& [right, caption] = kCaptions[index]; rights & right)
      columns[index >= std::size(kCaptions) / 2].parts.push_back(Check{ControlOf(right), caption});
  return Group{"Permission to", Row{columns[0], columns[1]}};
}

void ShowRights(HWND dialog, std::uint32_t rights) {
  for (const RightCaption& box : kCaptions) CheckDlgButton(dialog, ControlOf(box.right), (rights & box.right) != 0);
}

std::uint32_t ReadRights(HWND dialog) {
  // A right without a box in this dialog reads as not given, whereas a disabled box still counts
  // with its tick.
  std::uint32_t rights = 0;
  for (const RightCaption& box : kCaptions)
    if (IsDlgButtonChecked(dialog, ControlOf(box.right))) rights |= box.right;
  return rights;
}

void CheckEntryName(uikit::InvalidField& invalid, const uikit::XEdit& field, unsigned title,
                    const store::AdminEntry& entry, std::optional<std::uint16_t> own_number) {
  field.RequireText(invalid, title, text::kEntryNameBlank, entry.name);
  // Also returns when an earlier check has already marked a field.
  if (invalid.id) return;
  store::AdminFile& admin = *GetApp().installation().admin;
  const store::Found conflict = admin.FindNameConflict(entry.name, own_number);
  const bool is_former_name = own_number && admin.IsOwnEmailName(entry.name, *own_number);  // It can be taken back.
  // A name in use is reported first. The last branch sets no text here and just marks the field,
  // which is enough to keep the dialog from storing.
  if (conflict == store::Found::kFound && !is_former_name)
    field.SetError(invalid, title, 0, core::FormatRes(text::kEntryNameTaken, entry.name));
  else if (entry.is_email_name && IsNewNameOfList(entry.name))
    field.SetError(invalid, title, 0, core::FormatRes(text::kEntryIsMailingList, entry.name));
  else if (conflict == store::Found::kFailed ||
           (entry.is_email_name && !message::AddressChecker(LoadString(title)).CheckIdentity(entry.name)))
    invalid.id = field.id();
}

void AskAndRemoveSeat(HWND owner, unsigned title, const store::AdminEntry& seat) {
  Obstacle obstacle = FindRemovalObstacle(seat);
  if (obstacle == Obstacle::kNone &&
      uikit::AlertAskId(owner, title, core::FormatRes(text::kAskRemoveEntry, seat.name)) == IDYES)
    obstacle = RemoveSeat(seat);
  // Whoever answers No leaves the obstacle at kNone and sees no warning.
  if (obstacle != Obstacle::kNone) uikit::AlertWarnId(owner, title, core::FormatRes(TextOf(obstacle), seat.name));
}

}  // namespace mailapp
