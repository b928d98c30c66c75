/*
 * Pairs each kind of mail list with its frame, view and window kind, and opens it through the
 * application. New filed lists go through OpenNewList, which also writes their settings; the fixed
 * trays and the lists restored from the last session go straight to Open. Two lookups find the out
 * tray that is already open.
 */
#include "mailapp/windows/boxes/open_trays.h"

#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/doc_mail_del.h"
#include "mailapp/windows/boxes/doc_mail_msg.h"
#include "mailapp/windows/boxes/doc_mail_out.h"
#include "mailapp/windows/boxes/doc_mail_tag.h"
#include "mailapp/windows/boxes/frame_mail_box.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

DocTray* Open(DocTray* tray, WindowKind kind) {
  return GetApp().OpenFrame(tray, DocTemplate::Of<FrameMailTray, MailTrayView>(kind)) ? tray : nullptr;
}

// Its section is saved at once, so that the list is there again also after a crash.
DocTray* OpenNewList(DocTray* list, WindowKind kind) {
  // Copied first, so that the failure path can remove the section without touching the list again.
  const std::string section = list->section(), name = list->name();
  list->SaveIdentity();
  DocTray* opened = Open(list, kind);
  if (!opened) {
    GetApp().settings().RemoveSection(section, name);
    uikit::AlertWarn(0, {}, uikit::AlertRequest(text::kFailedToShowMailList));
  }
  // This runs after a failure too, so that the removal of the section also reaches the file.
  GetApp().settings().Save();
  for (DocMailLst* view : GetApp().Documents<DocMailLst>()) view->UpdateStatus();  // now it may be shut
  return opened;
}

}  // namespace

DocMailBox* OpenMailBox(const std::string& name) {
  auto* box = new DocMailBox(name);
  // Takes FrameMailBox instead of the frame in Open, since a box needs the splitter with its two
  // panes.
  return GetApp().OpenFrame(box, DocTemplate::Of<FrameMailBox, MailTrayView>(kMailBoxWindow)) ? box : nullptr;
}

DocTray* OpenOutTray() { return Open(new DocMailOut, kOutTrayWindow); }
DocTray* OpenWasteBasket() { return Open(new DocMailDel, kWasteBasketWindow); }

DocTray* OutTrayDoc() {
  const std::vector<DocMailOut*> open = GetApp().Documents<DocMailOut>();
  return open.empty() ? nullptr : open.front();
}

DocTray* OutTrayOf(const items::MessageItem& letter) {
  // The refresh works on a copy, so the caller's item keeps its old state.
  items::MessageItem now = letter;  // duvariv may have sent it since the list was filled.
  // The order matters: the tray and the seat are compared only once the base has found the item. A
  // letter waiting under another seat gives null, as does one that has left the out tray.
  const bool waits = GetApp().mail().RefreshItem(now) == store::Found::kFound && now.tray() == TrayKind::kOutTray &&
                     now.seat == GetApp().seat();
  return waits ? OutTrayDoc() : nullptr;
}

DocTray* OpenMailroomView() { return OpenNewList(new DocMailLst(GetApp().NextMailListName()), kMailListWindow); }

DocTray* OpenTagList(const std::vector<std::uint32_t>& tags) {
  return OpenNewList(new DocMailTag(GetApp().NextMailListName(), tags), kTagListWindow);
}

DocTray* OpenMessageList(const std::string& title, std::uint32_t entry, const std::vector<std::uint32_t>& entries) {
  return OpenNewList(new DocMailMsg(GetApp().NextMailListName(), title, entry, entries), kMessageListWindow);
}

DocTray* RestoreFiledList(const std::string& section, const std::string& name) {
  // The constructors used here take just the name, unlike those for new lists, which also get tags
  // or entries. A section that is neither of these two opens as a plain mail list.
  if (section == kTagListSection) return Open(new DocMailTag(name), kTagListWindow);
  if (section == kMessageListSection) return Open(new DocMailMsg(name), kMessageListWindow);
  return Open(new DocMailLst(name), kMailListWindow);
}

}  // namespace mailapp
