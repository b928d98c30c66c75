#include "uikit/dialogs/xedit.h"

#include <algorithm>

#include "core/base/text.h"
#include "platform/base/letters.h"
#include "platform/window/clipboard.h"

namespace uikit {
namespace {

std::string JoinLines(std::string_view lines) {
  std::string list;
  while (!lines.empty()) {
    std::string_view line = core::Trim(lines.substr(0, lines.find_first_of("\r\n")));
    lines.remove_prefix(std::min(lines.find_first_of("\r\n"), lines.size() - 1) + 1);
    if (line.ends_with(',')) line.remove_suffix(1);
    if (line.empty()) continue;
    // An address may stand on the line after its name.
    const bool ends_with_name = list.find('@', list.rfind(',') + 1) == std::string::npos;
    if (!list.empty()) list += line.starts_with('<') && ends_with_name ? " " : ", ";
    list += line;
  }
  return list;
}

}  // namespace

bool EditCharFilter(char c, unsigned filter, std::string_view extra) {
  const auto code = static_cast<unsigned char>(c);
  const auto may = [&](unsigned bit, bool is) { return filter & bit && is; };
  const char upper = ::ToUpper(c);
  const bool listed = may(kFilterDigits, core::IsDigit(c)) || may(kFilterUpper, IsLetter(c) && c == upper) ||
                      may(kFilterLower, IsLetter(c) && c == ::ToLower(c)) || may(kFilterSpace, c == ' ') ||
                      may(kFilterPoint, c == '.') || may(kFilterComma, c == ',') || may(kFilterAt, c == '@') ||
                      may(kFilterPlus, c == '+') || may(kFilterMinus, c == '-') ||
                      may(kFilterHexLetters, upper >= 'A' && upper <= 'F') ||
                      may(kFilterVisibleAscii, code > ' ' && code < 0x7F) || may(kFilterAboveAscii, code >= 0x7F) ||
                      may(kFilterExtra, extra.find(c) != extra.npos);
  return listed != ((filter & kFilterInvert) != 0);
}

HBRUSH UseButtonColors(HDC dc) {
  const COLORREF face = GetSysColor(COLOR_BTNFACE);
  SetBkColor(dc, face);
  if (GetTextColor(dc) == face) SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  return GetSysColorBrush(COLOR_BTNFACE);
}

const MessageMap& XEdit::Messages() {
  static const MessageMap map{CEdit::Messages(),
                              {
                                  On(WM_CHAR, &XEdit::OnChar),
                                  On(WM_PASTE, &XEdit::OnPaste),
                                  On(WM_GETDLGCODE, &XEdit::OnGetDlgCode),
                                  OnCommand(ID_EDIT_COPY, &XEdit::OnEditCopy),
                                  OnCommand(ID_EDIT_CUT, &XEdit::OnEditCut),
                                  OnCommand(ID_EDIT_PASTE, &XEdit::OnEditPaste),
                                  OnCommand(ID_EDIT_UNDO, &XEdit::OnEditUndo),
                                  OnCommand(ID_EDIT_SELECT_ALL, &XEdit::OnEditSelectAll),
                                  OnUpdate(ID_EDIT_COPY, &XEdit::OnUpdateSelection),
                                  OnUpdate(ID_EDIT_CUT, &XEdit::OnUpdateSelection),
                                  OnUpdate(ID_EDIT_PASTE, &XEdit::OnUpdatePaste),
                                  OnUpdate(ID_EDIT_UNDO, &XEdit::OnUpdateUndo),
                              }};
  return map;
}

void XEdit::Attach() {
  LimitText(options_.limit);
  SetSel(0, 0);
  SendMessage(EM_SCROLLCARET);
}

void XEdit::Exchange(CDataExchange* exchange) {
  DDX_Control(exchange, id(), *this);
  DDX_Text(exchange, id(), text_);
}

// ---- The text

void XEdit::SetText(std::string_view text) {
  text_ = text;
  ends_line_ = text.ends_with("\r\n");
  if (m_hWnd) SetWindowText(text_);
}

void XEdit::Clear() {
  SetText({});
  ends_line_ = true;
}

const std::string& XEdit::GetText() {
  if (m_hWnd) text_ = GetWindowText();
  return text_;
}

std::string XEdit::GetCollapsedText() {
  std::string text = GetText();
  CollapseBlanks(text, Blanks::kSingle);
  return text;
}

void XEdit::AppendText(std::string_view text, bool on_new_line) {
  std::string piece = on_new_line && !ends_line_ ? "\r\n" : "";
  for (char c : text)
    if (c == '\n')
      piece += "\r\n";
    else if (c != '\r')
      piece += c;
  if (!piece.empty()) ends_line_ = piece.back() == '\n';
  if (!m_hWnd) {
    text_ += piece;
    return;
  }

  int start = 0, end = 0;
  SendMessage(EM_GETSEL, WPARAM(&start), LPARAM(&end));
  const int length = GetWindowTextLength(m_hWnd);
  SetSel(length, length);
  ReplaceSel(piece);
  if (start != end) return SetSel(start, end);
  SetSel(length + int(piece.size()), length + int(piece.size()));
  SendMessage(EM_SCROLLCARET);
}

void XEdit::SetLines(const std::vector<std::string>& lines, bool end_last) {
  std::string text;
  for (const std::string& line : lines) text += line + "\r\n";
  if (!end_last && !lines.empty()) StringDropRight(text, 2);
  Clear();
  AppendText(text);
}

std::vector<std::string> XEdit::GetLines(bool skip_empty) const {
  std::vector<std::string> lines;
  const int count = GetLineCount();
  for (int i = 0; i < count; i++) {
    const LRESULT length = SendMessage(EM_LINELENGTH, WPARAM(SendMessage(EM_LINEINDEX, WPARAM(i))));
    std::string line(size_t(std::max<LRESULT>(length, 2)), '\0');
    line[0] = char(line.size());  // room for so many
    line[1] = char(line.size() >> 8);
    line.resize(size_t(SendMessage(EM_GETLINE, WPARAM(i), LPARAM(line.data()))));
    if (!skip_empty || !line.empty()) lines.push_back(std::move(line));
  }
  return lines;
}

std::vector<std::string> XEdit::GetLinesFromText(bool skip_empty) {
  std::vector<std::string> lines;
  const std::string text = GetText();
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view line = rest.substr(0, rest.find('\r'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (rest.starts_with('\n')) rest.remove_prefix(1);
    if (!skip_empty || !line.empty()) lines.emplace_back(line);
  }
  return lines;
}

void XEdit::SetReadOnly(bool on) {
  CEdit::SetReadOnly(on);
  Invalidate();
}

// ---- Typing and pasting

void XEdit::OnChar(UINT character, UINT repeat, UINT flags) {
  constexpr UINT kExtendedOrAlt = 0x2100;
  if (!options_.filter || character < 32 || flags & kExtendedOrAlt || Allows(char(character)))
    return CEdit::OnChar(character, repeat, flags);
  MessageBeep();
}

LRESULT XEdit::OnPaste(WPARAM, LPARAM) {
  std::optional<std::string> text;
  if ((options_.filter || options_.is_list) && OpenClipboard(m_hWnd)) {
    text = GetClipboardData(CF_TEXT);
    CloseClipboard();
  }
  if (options_.filter) {
    const bool fits = text && !text->empty() && text->size() < 0xFFFF &&
                      std::ranges::all_of(*text, [this](char c) { return Allows(c); });
    if (!fits) {
      MessageBeep();
      return 0;
    }
  }
  const bool has_lines = text && text->find_first_of("\r\n") != text->npos;
  if (!options_.is_list || !has_lines || GetStyle() & ES_READONLY) return Default();
  ReplaceSel(JoinLines(*text), true);
  return 0;
}

bool XEdit::HasSelection() const {
  int start = 0, end = 0;
  SendMessage(EM_GETSEL, WPARAM(&start), LPARAM(&end));
  return start != end;
}

void XEdit::OnUpdatePaste(CCmdUI& ui) {
  ui.Enable(IsClipboardFormatAvailable(CF_TEXT) || IsClipboardFormatAvailable(CF_OEMTEXT));
}

LRESULT XEdit::OnGetDlgCode(WPARAM, LPARAM) {
  const LRESULT code = Default();
  return options_.select_on_tab ? code : code & ~LRESULT{DLGC_HASSETSEL};
}

bool XEdit::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  const bool color = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORSTATIC;
  if (!color || !options_.grey_read_only || !(GetStyle() & ES_READONLY))
    return CEdit::OnChildNotify(message, wparam, lparam, result);
  *result = reinterpret_cast<LRESULT>(UseButtonColors(reinterpret_cast<HDC>(wparam)));
  return true;
}

}  // namespace uikit
