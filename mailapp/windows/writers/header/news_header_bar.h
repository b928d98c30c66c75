// The bar at the top of the news writer: the subject and the newsgroups.
#pragma once

#include "mailapp/windows/writers/header/writer_bar.h"

namespace mailapp {

class NewsHeaderBar : public WriterBar {
 public:
  static constexpr unsigned kNewsgroups = 1443;

  NewsHeaderBar();
  void ReadInto(items::ReplyBuilder& header) override;
  const MessageMap& Messages() override;

 private:
  bool SetUp(const items::ReplyBuilder& header) override;
  std::vector<std::string> Addressees() override { return {newsgroups_.GetWindowText()}; }
  HWND LastField() override { return newsgroups_; }
  void OnNewsgroupsChange();

  uikit::XEdit newsgroups_{*this, kNewsgroups, {.grey_read_only = true, .is_list = true}};
};

}  // namespace mailapp
