/*
 * Lets the user try out the colours of readers, writers and lists on sample labels before they
 * take effect. The page works on its own copy of the colours: OnAlter and OnDefault change the
 * copy, ShowColours repaints the samples from it, and Apply writes it back to the place.
 * OnCtlColor paints each sample through kSamples, with brushes that are made when first needed and
 * dropped whenever the colours change.
 */
#include "mailapp/windows/boxes/pages/colours_page.h"

#include <algorithm>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/boxes/pages/strings.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/settings/color_dialog.h"

namespace mailapp {
namespace {

using namespace layout;

// These numbers tie the labels in kTable to their rows in kSamples; a sample without a row there
// is painted like any other control.
enum : unsigned {
  kListGroup = 2481,
  kReaderGroup = 2483,
  kWriterGroup,
  kNormalEntry,
  kSelectedEntry,
  kAuthorName,
  kReadNormal,
  kReadSelected,
  kReadQuoted,
  kReadHeader,
  kWriteNormal,
  kWriteSelected,
  kWriteQuoted,
  kWriteSignature,
};

Label Sample(unsigned id, std::string_view caption) { return Label{id, caption}.Center().Grow(); }

// The captions of the three groups are replaced in OnInitDialog, where it is known whether the
// place is for news or for mail.
const DialogTable kTable{
    ColoursPage::kDialog,
    "Colours",
    {.page = true, .width = 280},
    Row{Group{kReaderGroup, "Read message", Sample(kReadNormal, "normal text"), Sample(kReadSelected, "selected text"),
              Sample(kReadQuoted, "quoted text"), Sample(kReadHeader, "header text")},
        Group{kWriterGroup, "Write message", Sample(kWriteNormal, "normal text"),
              Sample(kWriteSelected, "selected text"), Sample(kWriteQuoted, "quoted text"),
              Sample(kWriteSignature, "signature text")}},
    Group{kListGroup, "Mailbox", Sample(kNormalEntry, "normal entry"), Sample(kSelectedEntry, "selected entry"),
          Sample(kAuthorName, "author name")},
    Row{Space{}, Button{ColoursPage::kAlter, "&Alter..."}, Button{ColoursPage::kDefault, "&Default"}},
};

struct SampleColours {
  unsigned id;
  ColorSlot text, background;
};
// Samples may share a background slot, and then share its brush: normal, quoted and header text of
// the reader all use kReaderBackground. The eleven samples need six brushes.
constexpr SampleColours kSamples[] = {
    {kReadNormal, kReaderText, kReaderBackground},
    {kReadSelected, kReaderSelectedText, kReaderSelectedBackground},
    {kReadQuoted, kReaderQuotedText, kReaderBackground},
    {kReadHeader, kReaderHeaderText, kReaderBackground},
    {kWriteNormal, kWriterText, kWriterBackground},
    {kWriteSelected, kWriterSelectedText, kWriterSelectedBackground},
    {kWriteQuoted, kWriterQuotedText, kWriterBackground},
    {kWriteSignature, kWriterSignatureText, kWriterBackground},
    {kNormalEntry, kListText, kListBackground},
    {kSelectedEntry, kListSelectedText, kListSelectedBackground},
    {kAuthorName, kListAuthorText, kListBackground},
};

// Indexed by ColorSlot, so the order must follow that enumeration: six names for the reader, six
// for the writer, five for the list.
constexpr unsigned kSlotNames[kColorSlots] = {
    text::kColourText,          text::kColourBackground,
    text::kColourSelectedText,  text::kColourSelectedBackground,
    text::kColourQuotedText,    text::kColourHeaderText,
    text::kColourText,          text::kColourBackground,
    text::kColourSelectedText,  text::kColourSelectedBackground,
    text::kColourQuotedText,    text::kColourSignatureText,
    text::kColourEntryText,     text::kColourEntryBackground,
    text::kColourSelectedEntry, text::kColourSelectedEntryBackground,
    text::kColourAuthorNames,
};

// Relies on the slots lying in the order reader, writer, list. The tests are strict, so
// kWriterText itself already belongs to the writer and kListText to the list.
unsigned GroupName(std::size_t slot, bool is_news) {
  if (slot < kWriterText) return is_news ? text::kColoursOfArticleReader : text::kColoursOfMessageReader;
  if (slot < kListText) return is_news ? text::kColoursOfArticleWriter : text::kColoursOfMessageWriter;
  return is_news ? text::kColoursOfNewsstand : text::kColoursOfMailbox;
}

}  // namespace

ColoursPage::ColoursPage(CPropertySheet& sheet, DocStand& place)
    : SettingsPage(sheet, kDialog), place_(place), colors_(place.identity().colors) {}

ColoursPage::~ColoursPage() { DeleteBrushes(); }

const MessageMap& ColoursPage::Messages() {
  static const MessageMap map{SettingsPage::Messages(),
                              {
                                  On(WM_CTLCOLOR, &ColoursPage::OnCtlColor),
                                  OnCommand(kAlter, &ColoursPage::OnAlter),
                                  OnCommand(kDefault, &ColoursPage::OnDefault),
                              }};
  return map;
}

bool ColoursPage::OnInitDialog() {
  SetDlgItemText(m_hWnd, kReaderGroup, LoadString(GroupName(kReaderText, place_.IsNews())));
  SetDlgItemText(m_hWnd, kWriterGroup, LoadString(GroupName(kWriterText, place_.IsNews())));
  SetDlgItemText(m_hWnd, kListGroup, LoadString(GroupName(kListText, place_.IsNews())));
  // Mail boxes don't offer the colour of author names; OnAlter leaves out its slot as well.
  if (!place_.IsNews()) ::ShowWindow(GetDlgItem(kAuthorName), SW_HIDE);
  return SettingsPage::OnInitDialog();
}

HBRUSH ColoursPage::OnCtlColor(HDC dc, HWND control, UINT kind) {
  const auto* sample = std::ranges::find(kSamples, ::GetDlgCtrlID(control), &SampleColours::id);
  if (sample == std::end(kSamples)) return SettingsPage::OnCtlColor(dc, control, kind);
  SetTextColor(dc, colors_[sample->text]);
  SetBkColor(dc, colors_[sample->background]);
  HBRUSH& brush = brushes_[sample->background];
  // The brush stays with the page after it is returned, because Windows doesn't delete it. Keeping
  // it by slot avoids making a new one with each repaint.
  if (!brush) brush = CreateSolidBrush(colors_[sample->background]);
  return brush;
}

void ColoursPage::OnAlter() {
  const bool is_news = place_.IsNews();
  std::vector<uikit::ColorEntry> entries;
  // For mail the loop stops just before kListAuthorText, which has to stay the last slot for this
  // to leave out nothing else. Each entry points into colors_, so the dialog works on the page's
  // copy and not on the place.
  for (std::size_t slot = 0; slot < (is_news ? kColorSlots : kListAuthorText); slot++)
    entries.push_back({GroupName(slot, is_news), kSlotNames[slot], &colors_[slot]});
  const std::string title = LoadString(is_news ? text::kAlterNewsstandSheet : text::kAlterMailboxSheet);
  if (int shown = 0; uikit::ChooseColors(m_hWnd, GetApp().settings(), title, entries, shown)) ShowColours();
}

void ColoursPage::OnDefault() {
  // Replaces all slots at once, including any that the page doesn't show. The place keeps its old
  // colours until Apply.
  colors_ = DefaultColors();
  ShowColours();
}

void ColoursPage::ShowColours() {
  // The old brushes must go first, or OnCtlColor would find them and paint the former backgrounds.
  // The redraw includes the child windows, since the samples are labels that ask for their colours
  // when they are painted.
  DeleteBrushes();
  RedrawWindow(m_hWnd, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

void ColoursPage::DeleteBrushes() {
  for (HBRUSH& brush : brushes_)
    if (brush) DeleteObject(std::exchange(brush, nullptr));
}

void ColoursPage::Apply() { place_.identity().colors = colors_; }

}  // namespace mailapp
