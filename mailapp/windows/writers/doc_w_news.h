// The document of the news writer: a new thread, a follow-up, an article that is edited again, or a cancel.
#pragma once

#include "mailapp/windows/writers/doc_w_text.h"
#include "mailapp/windows/writers/header/news_header_form.h"

namespace mailapp {

class DocWNews : public DocWText {
 public:
  DocWNews(Type type, DocStand& origin) : DocWText(Kind::kNews, type, origin) {}

  MenuContext BarContext() const override { return MenuContext::kNewsWriterBars; }
  void AppendContextMenu(HMENU menu) override { AppendMenuTable(menu, MenuContext::kNewsWriterText); }

 private:
  HeaderForm* MakeHeaderForm() override { return new NewsHeaderForm; }
};

}  // namespace mailapp
