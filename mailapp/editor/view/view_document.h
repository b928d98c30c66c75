// What a text view asks of its document. The document of an EView derives from both CDocument and this class.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/layout/text_colours.h"
#include "mailapp/editor/model/ruler_format.h"
#include "mailapp/editor/model/text_record.h"
#include "platform/window/window.h"

namespace mailapp {

class DocumentText;
class EView;

// The settings of the stand or tray, or those that were stored with a message.
struct ViewSettings {
  LOGFONT font;
  LOGFONT html_font;  // For formatted text, unless `font` is proportional itself.
  TextColours colours;
  std::optional<RulerSpec> ruler;  // None keeps the text's own.
  TextOffset caret = 0;
};

struct PrintSettings;  // See layout/text_print_job.h.

class ViewDocument {
 public:
  virtual ~ViewDocument() = default;

  // These three are called from the view's OnInitialUpdate, in this order. The text must outlive the view's window,
  // unless EView::AttachText replaces it. OnViewReady is the place to tell the frame where its placement is kept.
  virtual DocumentText& GetText() = 0;
  virtual ViewSettings GetViewSettings() = 0;
  virtual void OnViewReady(EView&) {}
  virtual void OnViewDestroyed() {}

  virtual PrintSettings GetPrintSettings() = 0;
  virtual bool SendsMime() const { return false; }
  // Adds the window's own entries to the menu of the right mouse button.
  virtual void AppendContextMenu(HMENU) {}
  // Asks which file to insert, beginning in the import folder. None when the user cancels.
  virtual std::optional<std::string> AskInsertFile(std::string_view /*title*/) { return {}; }
  // The notices about changed items that reach the view.
  virtual void OnListNotice(UINT /*message*/, WPARAM, LPARAM) {}
  // The space bar was pressed at the end of a read-only text. The document may replace the text or close.
  virtual void GoToNextUnread() {}
  // Whether a search through the items of its stand or tray goes on when this text has no more matches.
  virtual bool HoldsItemSearch() const { return false; }

  // For the spelling check of a writer.
  virtual bool HasSubjectLine() const { return false; }
  virtual std::string GetSubjectText() const { return {}; }
  virtual RECT SubjectRect() const { return {}; }  // On the screen.
  virtual void SelectSubjectRange(TextRange) {}
  virtual void ReplaceSubjectSelection(std::string_view) {}
  virtual void SetHeaderLabel(std::string_view /*language*/) {}
  virtual void ShowText() {}             // If something else, such as a header form, is shown in its place.
  virtual void OnSendCheckFinished() {}  // The post command follows.
};

}  // namespace mailapp
