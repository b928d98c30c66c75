// The commands of a mail tray that act on the selected messages of its active view: move, file, delete, reject, reply,
// forward, cancel, next unread and search, and the keys that open the lists of its status bar. The DocTray owns one of
// these and passes every command on; those that don't suit the tray stay grey.
//
// The functions below are the same commands for a reader, which names its own message.
#pragma once

#include "items/message_item.h"
#include "mailapp/windows/boxes/tray_kind.h"
#include "platform/frame/cmd_target.h"

namespace mailapp {

class DocTray;

class TrayCommands : public CCmdTarget {
 public:
  explicit TrayCommands(DocTray& tray) : tray_(tray) {}
  const MessageMap& Messages() override;

 private:
  std::optional<items::MessageItem> CurrentItem() const;
  bool CanMoveSelection() const;
  bool CanMoveTo(TrayClass target) const;
  bool CanForward() const;

  void OnMove(UINT command);
  void OnUpdateMove(CCmdUI& ui);
  void OnReply();
  void OnUpdateReply(CCmdUI& ui);
  void OnForward(UINT command);
  void OnUpdateForward(CCmdUI& ui);
  void OnReject();
  void OnUpdateReject(CCmdUI& ui);
  void OnCancelArticle();
  void OnUpdateCancelArticle(CCmdUI& ui);
  void OnNextUnread();
  void OnUpdateNextUnread(CCmdUI& ui);
  void OnSearch();
  void OnDropOrder();
  void OnDropShown();

  DocTray& tray_;
};

// Shows the next unread message behind the current row in the kept reader, or closes that and says that all are read.
// `current` is the message that the reader shows, if any.
void NextUnread(DocTray& tray, const items::MessageItem* current = nullptr);

// Returns false when the search dialog was cancelled.
bool SearchTray(DocTray& tray);

// A reader of the tray has closed, which showed this message. If the tray owns the search, that is offered again as
// soon as the reader is gone.
void ReaderClosed(DocTray& tray, const items::MessageItem& shown);

// An article that waits in the out tray goes to the waste basket; for any other, a writer opens with its cancel.
void CancelOrWithdraw(DocTray& tray, const items::MessageItem& item);

}  // namespace mailapp
