/*
 * Works out the glyphs and texts of one list row from a message and the kind of tray that shows
 * it. PrepareRow takes state, place and direction from one function each, which go by the class of
 * the tray, and lets the user's right to see the message decide on names and subject. Nothing is
 * kept between calls.
 */
#include "mailapp/windows/trays/tray_row.h"

#include "items/offline_mail_base.h"
#include "mailapp/windows/trays/strings.h"
#include "message/header/message_header.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

using items::MessageItem;

TrayGlyph StateGlyph(const MessageItem& item, TrayClass tray_class) {
  const bool is_untouched = item.tray() == TrayKind::kInTray && !item.IsRead();
  const bool is_own = item.access_kind == MessageItem::kPrivate && item.access_seat == item.mail().seat();
  // These cases come before the access kind: even a public message counts as private while it lies
  // unread in an in tray. A private one of another seat ends up as restricted.
  if (tray_class == TrayClass::kWasteBasket || is_untouched || is_own) return kGlyphPrivate;
  return item.access_kind == MessageItem::kPublic ? kNoGlyph : kGlyphRestricted;
}

TrayGlyph PlaceGlyph(const MessageItem& item, TrayClass tray_class) {
  const bool is_mirrored = item.flags & MessageItem::kMirrored;
  // The list decides first what is worth showing: in trays and waste baskets only tell whether a
  // message is mirrored, while filed lists tell where it still lies.
  if (tray_class == TrayClass::kInTray || tray_class == TrayClass::kWasteBasket)
    return is_mirrored ? kGlyphMirrored : kNoGlyph;
  if (tray_class != TrayClass::kFiled) return kNoGlyph;
  switch (item.tray()) {
    case TrayKind::kInTray:
      return is_mirrored ? kGlyphMirroredInTray : kGlyphInTray;
    case TrayKind::kPending:
      return kGlyphPending;
    case TrayKind::kOutTray:
      return kGlyphOutTray;
    default:
      return kNoGlyph;
  }
}

TrayGlyph DirectionGlyph(const MessageItem& item, TrayClass tray_class) {
  if (IsBoxPane(tray_class)) {
    // Being read outweighs the rest. An unread message for several boxes shows whether its seat
    // came from a claim.
    if (item.IsRead()) return kGlyphRead;
    if (!item.Is(MessageItem::kSeveralBoxes)) return kGlyphUnread;
    return item.Is(MessageItem::kSeatFromClaim) ? kGlyphUnreadOfWorkgroup : kGlyphUnclaimed;
  }
  if (tray_class == TrayClass::kOutTray) {
    // The order matters: a row that stands for several deliveries has no single status, and a held
    // item shows as being sent whatever its status bits say. With both bits set, kDone wins over
    // kFailed.
    if (item.out_row.count) return kGlyphDeliveries;
    if (item.flags & MessageItem::kHeld) return kGlyphBeingSent;
    if (item.out_row.status & store::Envelope::kDone) return kGlyphDelivered;
    if (item.out_row.status & store::Envelope::kFailed) return kGlyphFailed;
    return IsArticle(item) ? kGlyphWaitingArticle : kGlyphWaitingMail;
  }
  // The article test must come first, or an outgoing article would show as outgoing mail.
  return IsArticle(item) ? kGlyphPosting : item.Is(MessageItem::kOutgoing) ? kGlyphOutgoing : kGlyphIncoming;
}

}  // namespace

bool IsArticle(const MessageItem& item) { return !(item.flags & message::MessageHeader::kIsMail); }

std::string NameOrAddress(const std::optional<store::TextPair>& person) {
  return !person ? std::string() : person->first.empty() ? person->second : person->first;
}

// Of a message that the user may not see, the mailroom view shows whose it is, and nothing else.
TrayRow PrepareRow(const MessageItem& item, TrayKind kind) {
  const bool is_visible = item.IsVisibleToUser(), is_outgoing = item.Is(MessageItem::kOutgoing);
  const bool names_owner = kind == TrayKind::kAll;
  TrayRow row{.state = is_visible ? StateGlyph(item, ClassOf(kind)) : kGlyphForbidden,
              .place = PlaceGlyph(item, ClassOf(kind)),
              .direction = DirectionGlyph(item, ClassOf(kind)),
              .deliveries = item.out_row.count};
  // A recipient's own row has no author. In a kAll list, a hidden outgoing message still names its
  // sender and a hidden incoming one its recipient; in other lists both stay empty.
  if (!item.out_row.number && (is_visible || (names_owner && is_outgoing)))
    row.author = NameOrAddress(item.GetSender());
  if (is_visible || (names_owner && !is_outgoing))
    row.recipient = item.out_row.count ? LoadString(text::kMultipleRecipients) : NameOrAddress(item.GetRecipient());
  row.subject = is_visible ? item.GetSubject().value_or("") : LoadString(text::kPrivateSubject);
  return row;
}

}  // namespace mailapp
