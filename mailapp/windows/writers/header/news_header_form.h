// The header form of the news writer: where answers go, the author's addresses, summary, keywords and further lines.
#pragma once

#include "mailapp/windows/writers/header/header_form.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class NewsHeaderForm : public HeaderForm {
 public:
  enum Control : unsigned { kFollowupTo = 1481, kSender, kFrom, kReplyTo, kSummary, kKeywords, kOthers };

  NewsHeaderForm();

  void Save(items::ReplyBuilder& header) override;
  const MessageMap& Messages() override;

 private:
  bool Fill(const items::ReplyBuilder& header) override;
  HWND SenderField() override { return sender_; }
  void OnFromChange();

  uikit::XEdit followup_to_{*this, kFollowupTo, {.is_list = true}};
  uikit::XEdit sender_{*this, kSender, {.grey_read_only = true}};
  uikit::XEdit from_{*this, kFrom}, reply_to_{*this, kReplyTo}, keywords_{*this, kKeywords};
  uikit::XEdit summary_{*this, kSummary, {.select_on_tab = false}}, others_{*this, kOthers, {.select_on_tab = false}};
};

}  // namespace mailapp
