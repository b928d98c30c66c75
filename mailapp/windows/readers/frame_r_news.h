// The frame of the news reader, with subject, author, newsgroups and where answers go above the text.
#pragma once

#include "mailapp/windows/readers/frame_text.h"
#include "mailapp/windows/readers/summary_bar.h"

namespace mailapp {

class FrameRNews : public FrameText {
 private:
  bool CreateBars() override;
  void FillBars() override;

  SummaryBar subject_bar_, author_bar_, newsgroups_bar_, followup_bar_;
};

}  // namespace mailapp
