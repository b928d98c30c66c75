/*
 * Spreads news of changed mail: first to the open DocTray documents, then to the windows below the
 * main frame, and for the out-tray to the online program. ConnectTrayNotices hooks the mail base
 * up to these functions, so changes made there take the same path as direct calls.
 */
#include "mailapp/windows/boxes/tray_notices.h"

#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/doc_tray.h"

namespace mailapp {
namespace {

void TellWindows(UINT message, WPARAM wparam, LPARAM lparam) {
  // Without a main window there is nobody to tell.
  if (const HWND frame = GetApp().main_window()) CWnd::SendMessageToDescendants(frame, message, wparam, lparam);
}

}  // namespace

void NotifyItemsChanged(const ChangedBoxes& boxes, unsigned bits, const items::MessageItem* item) {
  for (DocTray* tray : GetApp().Documents<DocTray>()) {
    // For a single item, a tray with a box id always refreshes; others need a shared bit besides
    // kFiledChanged. An in-tray item sends 0x01 | 0x04 | 0x20 = 0x25, which meets an in-tray's
    // 0x01 but nothing of a pending tray's 0x02.
    if (!item)
      tray->OnItemsChanged(boxes, bits);
    else if (tray->box_id() || bits & TrayChangeBits(tray->kind()) & ~kFiledChanged)
      tray->RefreshState();
  }
  if (item) {
    const items::MessageItem copy = *item;  // the row that holds it may go
    TellWindows(wm::kItemChanged, bits, LPARAM(&copy));
  } else {
    TellWindows(wm::kItemsChanged, bits, LPARAM(&boxes));
  }
  if (bits & kOutTrayChanged) core::GetInterApp().PostItemsChanged();
}

void NotifyAllTrays() { NotifyItemsChanged({{0}}, kAllTraysChanged); }

void NotifyTagChanged(std::uint32_t tag) {
  for (DocTray* tray : GetApp().Documents<DocTray>()) tray->OnTagChanged(tag);
  TellWindows(wm::kTagChanged, 0, LPARAM(tag));
}

void ConnectTrayNotices(items::OfflineMailBase& mail) {
  mail.on_item_changed = [](const items::MessageItem& item) {
    NotifyItemsChanged({}, TrayChangeBits(item.tray()) | kFiledChanged | kTagListsChanged, &item);
  };
  mail.on_groups_changed = [](const std::vector<std::uint32_t>& groups) {
    for (const std::uint32_t group : groups) GetApp().frame().QueueNewsNotice(group);
  };
  mail.tags().SetNotice(NotifyTagChanged);
  // This comes in the midst of a change of the base, so the windows look later.
  mail.base().SetWasteNotice([] {
    if (GetApp().IsRunning()) GetApp().frame().QueueMailNotice();
  });
}

}  // namespace mailapp
