// One mail box of the user, in two panes: its in tray above, its pending tray below.
#pragma once

#include <cstdint>
#include <string>

#include "mailapp/windows/boxes/doc_tray.h"
#include "store/mail/mail_box.h"

namespace mailapp {

class DocMailBox : public DocTray {
 public:
  explicit DocMailBox(const std::string& name);  // a box that the base doesn't have is made
  ~DocMailBox() override;

  const store::MailBox& record() const { return record_; }  // as it was last read, with the counts of both panes
  unsigned WaitingCount() const override;

  // Gives the box's record the owner, access and address-book mode of identity(), and these tags.
  [[nodiscard]] bool StoreBoxSettings(const std::vector<std::uint32_t>& tags);
  [[nodiscard]] bool RenameBox(const std::string& name);
  // Removes the box from the base, but only an empty one; the user is told why not. The caller then shuts it.
  [[nodiscard]] bool DestroyBox();

  // ---- New mail
  // Reads the record again. Returns true when the panes don't show what the box holds.
  bool CheckForChanges();
  bool WantsAttention() const;  // it has mail that the user hasn't seen, and may flash
  void SetChangesSeen(bool seen);

  TrayKind KindFor(const CView& view) const override;
  DocStand& OwnerBox() override { return *this; }
  bool AcceptsItem(const CView& view, const items::MessageItem& item) const override;
  void ViewActivated(CView& view) override;
  void RefreshState() override;
  void OnItemsChanged(const ChangedBoxes& boxes, unsigned bits) override;
  HICON FrameIcon() const override;
  const MessageMap& Messages() override;

 protected:
  unsigned OwnEmptyTextId(const CView& view) const override;
  IdentityPlace GetIdentityPlace() const override;

 private:
  void ReadBoxState();
  void MarkShown();
  void OnAlter();
  void OnImport();

  store::MailBox record_;
  std::uint32_t shown_changes_ = 0, shown_arrivals_ = 0;  // the record's counts when the panes were last told
  bool changes_seen_ = false;
};

DocMailBox* DefaultBoxDoc();                // null only during start-up and exit
DocMailBox* FindBoxDoc(std::uint32_t box);  // null for a box that has no window

}  // namespace mailapp
