/*
 * Lets the user choose three fonts on copies: the constructor takes them from the identity, the
 * handlers change the copies and call Describe to show them, and Apply alone writes them back. A
 * sheet that is cancelled therefore leaves the identity's fonts as they were. The handlers reach
 * the system's font dialog through Choose.
 */
#include "mailapp/windows/boxes/pages/fonts_page.h"

#include "mailapp/windows/boxes/pages/strings.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/settings/appearance_settings.h"

namespace mailapp {
namespace {

using namespace layout;

constexpr int kPointsPerInch = 72;

Group FontGroup(std::string_view title, unsigned description, unsigned button, std::string_view caption) {
  return Group{title, Row{Edit{description}.ReadOnly().NoTab(), Button{button, caption}}};
}

const DialogTable kTable{
    FontsPage::kDialog,
    "Fonts",
    {.page = true, .width = 280},
    FontGroup("Font used on the screen", FontsPage::kScreen, FontsPage::kAlterScreen, "&Alter..."),
    FontGroup("Font used when printing", FontsPage::kPrint, FontsPage::kAlterPrint, "A&lter..."),
    FontGroup("Font used for HTML", FontsPage::kHtml, FontsPage::kAlterHtml, "Al&ter..."),
    Row{Space{}, Button{FontsPage::kDefault, "&Default"}},
};

LOGFONT UsualFont(uikit::FontKind kind) { return uikit::LoadFontSetting({}, {}, {}, {}, kind); }

}  // namespace

FontsPage::FontsPage(CPropertySheet& sheet, Identity& identity, NamePage& name)
    : SettingsPage(sheet, kDialog),
      identity_(identity),
      name_(name),
      screen_(identity.screen_font),
      print_(identity.print_font),
      html_(identity.html_font) {}

const MessageMap& FontsPage::Messages() {
  static const MessageMap map{SettingsPage::Messages(),
                              {
                                  OnCommand(kAlterScreen, &FontsPage::OnAlterScreen),
                                  OnCommand(kAlterPrint, &FontsPage::OnAlterPrint),
                                  OnCommand(kAlterHtml, &FontsPage::OnAlterHtml),
                                  OnCommand(kDefault, &FontsPage::OnDefault),
                              }};
  return map;
}

bool FontsPage::OnInitDialog() {
  Describe();
  return SettingsPage::OnInitDialog();
}

void FontsPage::Describe() {
  SetDlgItemText(m_hWnd, kScreen, uikit::DescribeFont(screen_));
  SetDlgItemText(m_hWnd, kPrint, uikit::DescribeFont(print_, uikit::FontHeight::kPoints));
  SetDlgItemText(m_hWnd, kHtml, uikit::DescribeFont(html_));
}

// Writes to font only after OK, so a caller may pass a member, which keeps its value on Cancel.
// The title takes the name as it now stands on the name page, even when that is not yet applied.
bool FontsPage::Choose(unsigned title, LOGFONT& font, int dots_per_inch) {
  uikit::SystemDialog<CFontDialog> dialog;
  dialog.owner = sheet_;
  dialog.title = core::FormatRes(title, name_.CurrentName());
  dialog.font = font;
  dialog.dots_per_inch = dots_per_inch;
  if (dialog.DoModal() != IDOK) return false;
  font = dialog.font;
  return true;
}

// Messages are written in this font, and most readers show them in one of fixed pitch.
void FontsPage::OnAlterScreen() {
  // A copy, so that a Cancel in a later round leaves screen_ alone. After a font of variable pitch
  // the user is asked: Yes opens the dialog again with that font in it, another answer keeps the
  // choice.
  LOGFONT font = screen_;
  do {
    if (!Choose(text::kScreenFontFor, font)) return;
  } while (font.lfPitchAndFamily & VARIABLE_PITCH &&
           uikit::AlertAskId(m_hWnd, text::kProportionalFontTitle, uikit::AlertRequest(text::kAskOtherFont)) == IDYES);
  screen_ = font;
  Describe();
}

void FontsPage::OnAlterPrint() {
  LOGFONT font = print_;
  // print_ keeps its height as a positive number, while a LOGFONT gives the height of the
  // characters as a negative one. At 72 dots an inch a dot is a point, so 12 goes to the dialog as
  // -12.
  font.lfHeight = -font.lfHeight;
  if (!Choose(text::kPrintFontFor, font, kPointsPerInch)) return;
  print_ = font;
  // A height of -15 from the dialog is kept as 15.
  print_.lfHeight = std::abs(font.lfHeight);
  Describe();
}

void FontsPage::OnAlterHtml() {
  if (Choose(text::kHtmlFontFor, html_)) Describe();
}

void FontsPage::OnDefault() {
  screen_ = UsualFont(uikit::FontKind::kFixed);
  print_ = UsualFont(uikit::FontKind::kPrinted);
  html_ = UsualFont(uikit::FontKind::kDisplayed);
  Describe();
}

void FontsPage::Apply() {
  identity_.screen_font = screen_;
  identity_.print_font = print_;
  identity_.html_font = html_;
}

}  // namespace mailapp
