// The list of the messages that have every one of some tags.
#pragma once

#include "mailapp/windows/boxes/doc_mail_fil.h"

namespace mailapp {

class DocMailTag : public DocMailFil {
 public:
  explicit DocMailTag(const std::string& name);  // as its section of the settings describes it
  DocMailTag(const std::string& name, const std::vector<std::uint32_t>& tags);
  ~DocMailTag() override;

  bool AcceptsItem(const CView& view, const items::MessageItem& item) const override;
  void OnTagChanged(std::uint32_t tag) override;
  void NewMessage(const std::string& path) override;

 private:
  unsigned OwnEmptyTextId(const CView& view) const override;
  void ShowTags(const std::vector<std::uint32_t>& tags);
  void BuildTitle();
};

}  // namespace mailapp
