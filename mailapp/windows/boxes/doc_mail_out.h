// The user's out tray: what waits to be sent.
#pragma once

#include "mailapp/windows/boxes/doc_tray.h"

namespace mailapp {

class DocMailOut : public DocTray {
 public:
  DocMailOut();

  unsigned WaitingCount() const override { return waiting_; }
  void RefreshState() override;
  void ReEdit(const items::MessageItem& item) override;
  HICON FrameIcon() const override;

 private:
  unsigned OwnEmptyTextId(const CView& view) const override;
  std::vector<items::MessageItem> PartsToWithdraw(const items::MessageItem& opened);

  unsigned waiting_ = 0;
};

}  // namespace mailapp
