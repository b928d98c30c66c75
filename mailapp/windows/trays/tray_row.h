// What the row of a message shows, apart from its dates.
#pragma once

#include <string>

#include "items/message_item.h"
#include "mailapp/windows/boxes/tray_kind.h"

namespace mailapp {

// The numbers of glyphs of the window kit.
enum TrayGlyph : unsigned {
  kNoGlyph = 0,
  kGlyphFailed = 1600,
  kGlyphDeliveries = 1601,
  kGlyphDelivered = 1602,
  kGlyphBeingSent = 1603,
  kGlyphWaitingMail = 1604,
  kGlyphIncoming = 1605,
  kGlyphOutgoing = 1606,
  kGlyphPosting = 1607,
  kGlyphWaitingArticle = 1608,
  kGlyphInTray = 1612,
  kGlyphPending = 1613,
  kGlyphOutTray = 1614,
  kGlyphMirrored = 1615,
  kGlyphMirroredInTray = 1616,
  kGlyphUnreadOfWorkgroup = 1620,
  kGlyphRead = 1621,
  kGlyphUnread = 1622,
  kGlyphUnclaimed = 1623,
  kGlyphPrivate = 1627,
  kGlyphRestricted = 1628,
  kGlyphForbidden = 1630,
};

struct TrayRow {
  TrayGlyph state = kNoGlyph, place = kNoGlyph, direction = kNoGlyph;
  unsigned deliveries = 0;
  std::string author, recipient, subject;
};

TrayRow PrepareRow(const items::MessageItem& item, TrayKind kind);

// The name of a person, or else the address.
std::string NameOrAddress(const std::optional<store::TextPair>& person);

// Whether the item is an article that the user has posted, rather than a mail message.
bool IsArticle(const items::MessageItem& item);

}  // namespace mailapp
