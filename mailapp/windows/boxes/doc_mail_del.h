// The user's waste basket.
#pragma once

#include "mailapp/windows/boxes/doc_tray.h"

namespace mailapp {

class DocMailDel : public DocTray {
 public:
  DocMailDel();

  void RefreshState() override;
  HICON FrameIcon() const override;
  const MessageMap& Messages() override;

 private:
  unsigned OwnEmptyTextId(const CView& view) const override;
  void OnEmpty();

  // Starts true, so the first RefreshState sets an icon only if the count is above 0.
  bool is_empty_ = true;
};

}  // namespace mailapp
