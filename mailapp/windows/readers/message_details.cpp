/*
 * Turns a stored message into display texts and finds a place for a window beside a list row.
 * DescribeMessage asks once whether the user may see the item, and on that answer either fills in
 * the subject, both ends and the tags or puts the private text in their place. Access, owner and
 * location are told in either case.
 */
#include "mailapp/windows/readers/message_details.h"

#include <algorithm>

#include "core/base/format.h"
#include "items/offline_mail_base.h"
#include "mailapp/windows/readers/strings.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"

namespace mailapp {

using core::FormatRes;
using items::MessageItem;
using store::Tray;

namespace {

std::string AddressOrName(const std::optional<store::TextPair>& person) {
  return !person ? "" : person->second.empty() ? person->first : person->second;
}

std::string DescribeAccess(const MessageItem& item) {
  if (item.access_kind == MessageItem::kPrivate) return LoadString(text::kAccessOwner);
  if (item.access_kind == MessageItem::kRestricted) return LoadString(text::kAccessTags);
  // A public item which the user still may not see reads as private, and so does an access kind
  // not handled above.
  const bool is_public = item.access_kind == MessageItem::kPublic && item.IsVisibleToUser();
  return LoadString(is_public ? text::kAccessPublic : text::kPrivateDetail);
}

std::string DescribeTray(const MessageItem& item, const std::string& box_title) {
  const Tray tray = item.tray();
  const bool is_own = item.seat == item.mail().seat();
  if (tray == Tray::kWasteBasket) return LoadString(text::kInWasteBasket);
  // From here on the tray is one of these three, which the choice of the base text below relies
  // on.
  if (tray != Tray::kInTray && tray != Tray::kPending && tray != Tray::kOutTray) return LoadString(text::kInFiles);

  const std::string base = LoadString(tray == Tray::kInTray    ? text::kInInTray
                                      : tray == Tray::kPending ? text::kInPendingTray
                                                               : text::kInOutTray);
  // Tested before ownership, as seat 0 stands for mail that nobody has been given yet.
  if (item.seat == 0) return FormatRes(text::kUnassignedWorkgroupMail, base);
  if (is_own && tray == Tray::kOutTray) return base;
  if (is_own) return item.box ? FormatRes(text::kInOwnBox, base, box_title) : FormatRes(text::kUnassignedMail, base);
  const std::string user = item.mail().installation().seats->DescribeSeat(item.seat);
  return tray == Tray::kOutTray ? FormatRes(text::kInOthersOutTray, user) : FormatRes(text::kInOthersBox, base, user);
}

std::string DescribeLocation(const MessageItem& item, const std::string& box_title) {
  // The mirrored flag alone isn't enough: the note is added only for the user's own mail in the in
  // tray, or for anything in the waste basket.
  const bool is_own_new = item.tray() == Tray::kInTray && item.seat == item.mail().seat();
  const bool is_on_server = (item.flags & MessageItem::kMirrored) && (is_own_new || item.tray() == Tray::kWasteBasket);
  return DescribeTray(item, box_title) + (is_on_server ? LoadString(text::kAlsoOnServer) : "");
}

}  // namespace

MessageDetails DescribeMessage(const MessageItem& item, ListedIn listed_in, const std::string& box_title) {
  const std::string hidden = LoadString(text::kPrivateDetail);
  const bool is_visible = item.IsVisibleToUser();
  // A mail list names the member of the household at one end of a private message.
  const bool in_list = listed_in == ListedIn::kMailList, is_outgoing = item.Is(MessageItem::kOutgoing);
  return {
      .subject = is_visible ? item.GetSubject().value_or("") : hidden,
      .from = is_visible || (in_list && is_outgoing) ? AddressOrName(item.GetSender()) : hidden,
      .to = is_visible || (in_list && !is_outgoing) ? AddressOrName(item.GetRecipient()) : hidden,
      .access = DescribeAccess(item),
      .owner = item.access_seat ? item.mail().installation().seats->DescribeSeat(item.access_seat) : "",
      .location = DescribeLocation(item, box_title),
      .tags = is_visible ? DescribeTags(item.mail(), item.tags, text::kNoTagsDetail) : hidden,
  };
}

std::string DescribeTags(items::OfflineMailBase& mail, const std::vector<std::uint32_t>& tags, unsigned text_without) {
  const auto [line, has_hidden] = mail.FormatTags(tags);
  // Visible tags stand before the note, with a colon between them; if all are hidden, the note
  // stands alone.
  if (has_hidden) return line + (line.empty() ? "" : ": ") + LoadString(text::kPrivateTagsExist);
  return line.empty() ? LoadString(text_without) : line;
}

POINT PlaceBelowRow(SIZE size, const RECT& row, const RECT& desktop) {
  // A window that would just touch the lower edge already goes above the row.
  const int top = row.bottom + size.cy >= desktop.bottom ? row.top - size.cy : row.bottom;
  const int left = std::min<int>(row.left, desktop.right - size.cx);
  // The left and top limits are applied last, so a window larger than the desktop keeps its top
  // left corner in view.
  return {std::max<int>(left, desktop.left), std::max<int>(top, desktop.top)};
}

}  // namespace mailapp
