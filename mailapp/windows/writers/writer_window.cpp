/*
 * Makes a writer for mail or news and opens it in the matching frame window. Both forms of
 * OpenWriterWindow take the writer over, and the one with a title also tells the user of a
 * failure.
 */
#include "mailapp/windows/writers/writer_window.h"

#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/writers/doc_w_mail.h"
#include "mailapp/windows/writers/doc_w_news.h"
#include "mailapp/windows/writers/frame_w_text.h"
#include "mailapp/windows/writers/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

std::unique_ptr<DocWText> MakeWriter(DocRText::Kind kind, DocRText::Type type, DocStand& origin) {
  if (kind == DocRText::Kind::kNews) return std::make_unique<DocWNews>(type, origin);
  return std::make_unique<DocWMail>(type, origin);
}

bool OpenWriterWindow(std::unique_ptr<DocWText> writer) {
  // Filling the text may have left another kind set, which would then apply to what is typed next.
  writer->text().set_kind(BlockKind::kPlain);
  const DocTemplate how = writer->is_news() ? DocTemplate::Of<FrameWNews, EView>(kNewsWriterWindow)
                                            : DocTemplate::Of<FrameWMail, EView>(kMailWriterWindow);
  // After release the pointer owns nothing, whatever OpenFrame returns.
  return GetApp().OpenFrame(writer.release(), how);
}

bool OpenWriterWindow(std::unique_ptr<DocWText> writer, unsigned title) {
  // Asked now, since the writer is gone after the move.
  const bool is_news = writer->is_news();
  if (OpenWriterWindow(std::move(writer))) return true;
  if (is_news)
    WarnUser(title, LoadString(text::kArticleNotDisplayed));
  else
    ReportOpenFailed(title);
  return false;
}

}  // namespace mailapp
