#include "uikit/sign_on/guide_window.h"

#include <atomic>

#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/text_view_edit.h"

namespace uikit {
namespace {

using namespace layout;

enum : unsigned { kGuideDialog = 38500, kText = 301 };

const DialogTable kTable{
    kGuideDialog,
    "Guide",
    {.resizable = true},
    Edit{kText}.Lines(30).Width(96).Grow().ReadOnly(),
    Buttons{layout::Button{IDCANCEL, "&Close"}},
};

class GuideText : public TextViewEdit {
  using TextViewEdit::TextViewEdit;

  LOGFONT MakeLogFont(const LOGFONT& window_font) override {
    LOGFONT font = TextViewEdit::MakeLogFont(window_font);
    font.lfHeight = font.lfHeight * 5 / 4;
    return font;
  }
  bool AcceptFont(const LOGFONT&) override { return true; }
};

class GuideWindow : public XModalDialog {
 public:
  GuideWindow(const std::string& title, const std::string& text)
      : XModalDialog(kGuideDialog, GetActiveWindow()), title_(title), text_(*this, kText, text) {}

 private:
  bool OnInitDialog() override {
    SetWindowText(title_);
    return XModalDialog::OnInitDialog();
  }

  const std::string title_;
  GuideText text_;
};

}  // namespace

void ShowGuide(const std::string& title, const std::string& text) {
  static std::atomic<bool> is_open = false;
  if (is_open.exchange(true)) return;
  GuideWindow(title, text).DoModal();
  is_open = false;
}

}  // namespace uikit
