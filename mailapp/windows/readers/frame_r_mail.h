// The frame of the mail reader: sender and recipients above the text; owner, tags and the read receipt below it.
#pragma once

#include "mailapp/windows/readers/acknowledgement_bar.h"
#include "mailapp/windows/readers/frame_text.h"
#include "mailapp/windows/readers/owner_tags_bar.h"
#include "mailapp/windows/readers/summary_bar.h"

namespace mailapp {

class FrameRMail : public FrameText {
 public:
  OwnerTagsBar& owner_bar() { return owner_bar_; }
  MdnAction ChosenMdnAction() const { return acknowledgement_bar_.GetAction(); }
  void ForgetMdnChoice() { acknowledgement_bar_.ForgetChoice(); }

  const MessageMap& Messages() override;
  bool OnCmdMsg(const Command& command) override {
    return FrameText::OnCmdMsg(command) || owner_bar_.OnCmdMsg(command);
  }

 private:
  bool CreateBars() override;
  void FillBars() override;
  void OnDropMdnList() { acknowledgement_bar_.DropList(); }
  void OnIdentityChanged() { InitialLayout(); }

  SummaryBar sender_bar_, recipients_bar_;
  OwnerTagsBar owner_bar_;
  AcknowledgementBar acknowledgement_bar_;
};

}  // namespace mailapp
