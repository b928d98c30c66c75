// The document of the mail reader. A tray keeps one and shows one message after another in it.
//
// Leaving a message marks it as read, answers its request for a receipt and removes the attachments that are marked.
// The reader closes by itself when its message leaves the tray.
#pragma once

#include <vector>

#include "items/message_item.h"
#include "mailapp/windows/readers/doc_reader.h"
#include "mailapp/windows/readers/owner_tags_bar.h"
#include "mailapp/windows/trays/tray_moves.h"

namespace mailapp {

class DocTray;
class FrameRMail;

class DocRMail : public DocReader {
 public:
  explicit DocRMail(DocTray& tray);

  // After a failure, which the user has been told of, the reader has to be closed.
  [[nodiscard]] bool ShowItem(const items::MessageItem& item, bool with_headers);
  [[nodiscard]] bool ClaimAll();  // For the tray's box. False when somebody else was faster.
  const items::MessageItem& item() const { return item_; }
  void FillTagsBar();

  const MessageMap& Messages() override;
  MenuContext BarContext() const override;
  void OnFrameClosing() override;
  Answer FillHeaderSummary(const message::MessageHeader& header) override;
  void AppendContextMenu(HMENU menu) override { AppendMenuTable(menu, MenuContext::kMailReaderText); }
  void OnListNotice(UINT message, WPARAM bits, LPARAM data) override;
  void GoToNextUnread() override;

 protected:
  items::StoredItem* GetItem() override { return item_.message ? &item_ : nullptr; }
  void OnItemLoaded() override;
  bool CanRemoveAttachments() override;
  bool RemoveFromStore(const std::vector<items::RemovedPart>& removed) override;

 private:
  enum class Marking { kNone, kRead };

  DocTray& tray() const;
  FrameRMail* window() const;
  TrayClass tray_class() const { return ClassOf(place_.kind); }
  std::vector<items::MessageItem> AllItems() const;  // In the order of the sections.
  bool CanMark() const;
  void MarkRead(bool read);
  void FinishWithMessage(Marking marking);
  void AnswerReceiptRequest();
  void Reexamine();

  // doc_r_mail_commands.cpp
  bool IsCommandEnabled(UINT id) const;
  void OnUpdateCommand(CCmdUI& ui) { EnableIfShown(ui, item_.message && IsCommandEnabled(ui.m_nID)); }
  void OnWriteFile(UINT id);
  void OnMark(UINT id);
  void OnMove(UINT id);
  void OnSearch();
  void OnReply();
  void OnForward(UINT id);
  void OnNewMail();
  void OnCancelArticle();
  void OnReject();
  void OnOwnershipChosen();
  void OnChangeTags();

  items::MessageItem item_;                         // Its number is 0 once it has left the tray.
  std::vector<items::MessageItem> other_sections_;  // Those that are shown with it.
  TrayPlace place_;
  bool marks_read_on_leave_ = false;
  bool is_leaving_ = false;  // Notices about the message don't count meanwhile.
  bool is_closed_ = false;
};

}  // namespace mailapp
