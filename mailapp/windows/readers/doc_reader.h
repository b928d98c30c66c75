// What the mail reader and the news reader have in common: the header lines above the text, the raw display, and
// showing one item after another in the same window.
#pragma once

#include "mailapp/windows/readers/doc_r_text.h"

namespace mailapp {

class DocReader : public DocRText {
 public:
  bool IsMimeProcessing() const override { return !is_raw_; }
  bool RemoveAttachmentsNow() override;
  const MessageMap& Messages() override;

 protected:
  DocReader(Kind kind, DocStand& origin) : DocRText(kind, Type::kReading, origin) {}

  // Reads GetItem() and shows it, in the window if there is one already.
  [[nodiscard]] bool ShowCurrentItem(bool with_headers);
  // Stores the item again without the attachments that are marked. None is marked afterwards.
  bool ApplyAttachmentRemovals();

  virtual void ResetQuoteTracking() {}
  virtual void OnItemLoaded() = 0;
  virtual bool RemoveFromStore(const std::vector<items::RemovedPart>& removed) = 0;

 private:
  bool Reload(bool with_headers);
  void ToggleHeaderLines();
  void OnDisplayHeader();
  void OnUpdateDisplayHeader(CCmdUI& ui) { ui.SetCheck(headers_shown_); }
  void OnDisplayRaw();
  void OnUpdateDisplayRaw(CCmdUI& ui) { ui.SetCheck(is_raw_); }

  bool headers_shown_ = false;
  bool keeps_headers_ = false;  // The user's last choice, which holds for the next item too.
  bool is_raw_ = false;
};

}  // namespace mailapp
