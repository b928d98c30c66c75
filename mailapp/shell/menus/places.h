// The windows in which a menu item stands or a key works: one bit for each WindowKind.
#pragma once

#include "mailapp/shell/frame/window_kind.h"
#include "uikit/bars/menu_table.h"

namespace mailapp {

using uikit::Places;

template <class... Kinds>
constexpr Places In(Kinds... kinds) {
  return ((Places{1} << (kinds == kMainWindow ? 0 : kinds - kNewsStandWindow + 1)) | ...);
}

inline constexpr Places kNews = In(kNewsStandWindow, kNewsReaderWindow);
inline constexpr Places kFiledLists = In(kMailListWindow, kMessageListWindow, kTagListWindow);
inline constexpr Places kMailLists = kFiledLists | In(kMailBoxWindow, kOutTrayWindow, kWasteBasketWindow);
inline constexpr Places kMail = kMailLists | In(kMailReaderWindow);
inline constexpr Places kWriters = In(kNewsWriterWindow, kMailWriterWindow);
inline constexpr Places kTexts = kWriters | In(kNewsReaderWindow, kMailReaderWindow);

}  // namespace mailapp
