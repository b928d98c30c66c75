// The kinds of mail tray, and which changes concern them.
#pragma once

#include "store/mail/tray_key.h"

namespace mailapp {

// kAll is the mailroom view; kMailList holds the messages of an entry of the address book.
using TrayKind = store::Tray;

// How commands and notices group the kinds.
enum class TrayClass { kInTray, kPending, kFiled, kOutTray, kWasteBasket };

constexpr TrayClass ClassOf(TrayKind kind) {
  switch (kind) {
    case TrayKind::kInTray:
      return TrayClass::kInTray;
    case TrayKind::kPending:
      return TrayClass::kPending;
    case TrayKind::kOutTray:
      return TrayClass::kOutTray;
    case TrayKind::kWasteBasket:
      return TrayClass::kWasteBasket;
    default:
      return TrayClass::kFiled;
  }
}
constexpr TrayKind KindOf(TrayClass tray_class) {
  constexpr TrayKind kKinds[] = {TrayKind::kInTray, TrayKind::kPending, TrayKind::kFiled, TrayKind::kOutTray,
                                 TrayKind::kWasteBasket};
  return kKinds[int(tray_class)];
}
constexpr bool IsBoxPane(TrayClass tray_class) {
  return tray_class == TrayClass::kInTray || tray_class == TrayClass::kPending;
}

enum class ShownDirection { kAll, kIncoming, kOutgoing };  // in the order of DirectionCombo

// The bits of a notice that say which trays may have changed.
enum TrayChange : unsigned {
  kInTraysChanged = 0x01,
  kPendingChanged = 0x02,
  kFiledChanged = 0x04,
  kOutTrayChanged = 0x08,
  kWasteChanged = 0x10,
  kTagListsChanged = 0x20,
  kEntryListsChanged = 0x40,
  kMessageLeft = 0x100,  // A message has left its place. A reader that shows it should look.
  kAllTraysChanged = 0x11F,
};

// What a move from or to a tray of this kind touches.
constexpr unsigned TrayChangeBits(TrayKind kind) {
  constexpr unsigned kBits[] = {kInTraysChanged | kFiledChanged, kPendingChanged | kFiledChanged, 0,
                                kOutTrayChanged | kFiledChanged, kWasteChanged | kFiledChanged};
  return kBits[int(ClassOf(kind))];
}

}  // namespace mailapp
