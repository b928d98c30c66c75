/*
 * Shows the program's title, version, notice and file date in a modal dialog. The constructor just
 * keeps the title; the texts are written once the window exists, in OnInitDialog. That method also
 * makes an enlarged font for two of the texts.
 */
#include "uikit/settings/about_box.h"

#include "core/base/format.h"
#include "core/base/time_value.h"
#include "core/base/version.h"
#include "platform/base/file.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/draw/pictures.h"
#include "uikit/settings/strings.h"

namespace uikit {
namespace {

using namespace layout;

enum : unsigned { kTitle = 201, kVersion = 202, kNotice = 204, kBuilt = 205, kMore = 1220 };

const DialogTable kAbout{
    AboutBox::kDialog,
    "About Larkmoor",
    {.width = 320},
    Row{Icon{picture::kLark},
        Column{Label{kTitle, ""}.Lines(2).Grow(), Label{kVersion, ""}.Grow(), Label{kBuilt, ""}.Grow()}},
    Label{kNotice, ""}.Lines(2).Grow(),
    Edit{kMore}.Lines(9).ReadOnly(),
    Buttons{IDOK},
};

std::string ProgramDate() {
  // The date is the modification time of the running program's own file; it is empty when the file
  // isn't found.
  const auto program = FindFiles(GetModuleFileName());
  return program.empty() ? std::string() : TimeValue::FromSystemSeconds(program[0].modified).FormatLong();
}

}  // namespace

AboutBox::AboutBox(unsigned dialog, HWND owner, std::string_view title) : XModalDialog(dialog, owner), title_(title) {}

AboutBox::~AboutBox() {
  // Controls don't take over a font set with WM_SETFONT, so it is deleted here.
  if (font_) DeleteObject(font_);
}

bool AboutBox::OnInitDialog() {
  const bool result = XModalDialog::OnInitDialog();
  CenterWindow();
  SetDlgItemText(m_hWnd, kTitle, title_);
  SetDlgItemText(m_hWnd, kVersion, FormatRes(text::kAboutVersion, kProgramVersion));
  SetDlgItemText(m_hWnd, kNotice, LoadString(text::kAboutNotice));
  SetDlgItemText(m_hWnd, kBuilt, FormatRes(text::kProgramBuilt, ProgramDate()));
  LOGFONT font;
  if (!GetObject(GetFont(), &font)) return result;
  font.lfWidth = 0;
  // Multiplies before it divides to keep the fraction: -11 becomes -154 / 8 = -19, while 14 / 8
  // alone would be 1.
  font.lfHeight = font.lfHeight * 14 / 8;
  font_ = CreateFontIndirect(font);
  for (unsigned id : {kTitle, kNotice})
    if (HWND text = GetDlgItem(id)) ::SendMessage(text, WM_SETFONT, WPARAM(font_), true);
  return result;
}

}  // namespace uikit
