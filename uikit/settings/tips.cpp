#include "uikit/settings/tips.h"

#include "core/kit/bundle_file.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/text_view_edit.h"

namespace uikit {
namespace {

using namespace layout;

constexpr std::string_view kSection = "TIPS", kShowKey = "ShowTips", kNextKey = "NextTip";
constexpr unsigned kDialog = 380, kText = 382, kShow = 383;

const DialogTable kTips{
    kDialog,
    "Hints and Tips",
    Edit{kText}.Lines(10).Width(64).ReadOnly(),
    Check{kShow, "&Show this 'Hints and Tips' screen next time you start Larkmoor"},
    Buttons{layout::Button{IDOK, "&Next Tip"}, layout::Button{IDCANCEL, "&Close"}.Default()},
};

class TipText : public TextViewEdit {
 public:
  using TextViewEdit::TextViewEdit;

 protected:
  LOGFONT MakeLogFont(const LOGFONT& window_font) override {
    LOGFONT font = TextViewEdit::MakeLogFont(window_font);
    font.lfHeight = font.lfHeight * 5 / 4;
    return font;
  }
  bool AcceptFont(const LOGFONT&) override { return true; }
  void OnScrollNeeded(bool needed) override { ShowScrollBar(m_hWnd, SB_VERT, needed); }
};

class TipsDialog : public XModalDialog {
 public:
  TipsDialog(HWND owner, ProfileFile& settings, std::string_view file)
      : XModalDialog(kDialog, owner), settings_(settings) {
    loaded_ = bundle_.Load(file);
  }

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    CenterWindow();
    ShowNextTip();
    return result;
  }
  void OnOK() override { ShowNextTip(); }
  void OnCancel() override {
    settings_.SetBool(kSection, {}, kShowKey, show_.GetCheck());
    settings_.Save();
    XModalDialog::OnCancel();
  }

 private:
  void ShowNextTip() {
    if (!loaded_ || bundle_.entries().empty()) return;
    std::uint32_t next = settings_.GetNumber(kSection, {}, kNextKey, 0);
    if (next >= bundle_.entries().size()) next = 0;
    if (const auto tip = bundle_.ReadText(bundle_.entries()[next])) text_.SetWindowText(*tip);
    settings_.SetNumber(kSection, {}, kNextKey, next + 1);
    settings_.Save();
  }

  ProfileFile& settings_;
  BundleFile bundle_;
  bool loaded_ = false;
  TipText text_{*this, kText, ""};
  XCheckBox show_{*this, kShow, 1};
};

}  // namespace

bool Tips::AreShownAtStartup() const { return settings_.GetBool(kSection, {}, kShowKey, true); }

void Tips::ShowTipsDialog(HWND owner) {
  if (AreShownAtStartup()) TipsDialog(owner, settings_, file_).DoModal();
}

void Tips::ToggleTipsAtStartup(HWND owner) {
  settings_.SetBool(kSection, {}, kShowKey, !AreShownAtStartup());
  settings_.Save();
  ShowTipsDialog(owner);
}

}  // namespace uikit
