// Dialog units, and the controls of a dialog by their ids.
#include <charconv>

#include "platform/dialogs/dialog_state.h"

// Selects the font into a DC of its own, as a font can be measured only there, and puts the old
// one back before the DC goes.
SIZE GetFontBaseUnits(HFONT font) {
  constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  HDC dc = CreateDC(nullptr);
  HFONT old = SelectObject(dc, font);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  int width = GetTextExtent(dc, letters).cx;
  SelectObject(dc, old);
  DeleteDC(dc);
  // The sample has 52 letters, so width / 26 is twice their average, and the halving rounds up:
  // 390 pixels give 15, then 8.
  return {(width / 26 + 1) / 2, metrics.tmHeight};
}

SIZE GetDialogBaseUnits() { return GetFontBaseUnits(GetStockObject(SYSTEM_FONT)); }

HFONT CreateDialogFont(std::string_view face, int points) {
  HDC dc = CreateDC(nullptr);
  LOGFONT font;
  // Points are 72nds of an inch and 36 rounds to the nearest pixel: 8 points at 96 dots an inch
  // give 804 / 72 = 11. The minus sign asks for the height of the letters without the leading.
  font.lfHeight = -(points * GetDeviceCaps(dc, LOGPIXELSY) + 36) / 72;
  font.lfFaceName = face;
  DeleteDC(dc);
  return CreateFontIndirect(font);
}

RECT MapDialogRect(HWND dialog, const RECT& units) {
  auto font = reinterpret_cast<HFONT>(SendMessage(dialog, WM_GETFONT));
  return DialogUnits{font ? GetFontBaseUnits(font) : GetDialogBaseUnits()}.Place(units);
}

bool SetDlgItemText(HWND dialog, unsigned id, std::string_view text) {
  HWND control = GetDlgItem(dialog, id);
  if (control) SetWindowText(control, text);
  return control != 0;
}

std::string GetDlgItemText(HWND dialog, unsigned id) {
  HWND control = GetDlgItem(dialog, id);
  return control ? GetWindowText(control) : std::string();
}

bool SetDlgItemInt(HWND dialog, unsigned id, int value) { return SetDlgItemText(dialog, id, std::to_string(value)); }

// Blanks are skipped in front only: " 12" gives 12, but "12 ", "+5", an empty text and a number
// too large for int give nothing.
std::optional<int> GetDlgItemInt(HWND dialog, unsigned id) {
  std::string text = GetDlgItemText(dialog, id);
  int value = 0;
  size_t start = text.find_first_not_of(' ');
  if (start == std::string::npos) return std::nullopt;
  const char* end = text.data() + text.size();
  auto [stop, error] = std::from_chars(text.data() + start, end, value);
  if (error != std::errc() || stop != end) return std::nullopt;
  return value;
}

LRESULT SendDlgItemMessage(HWND dialog, unsigned id, UINT message, WPARAM wparam, LPARAM lparam) {
  HWND control = GetDlgItem(dialog, id);
  return control ? SendMessage(control, message, wparam, lparam) : 0;
}

// The result tells whether the control exists, not whether its state changed.
bool CheckDlgButton(HWND dialog, unsigned id, unsigned state) {
  SendDlgItemMessage(dialog, id, BM_SETCHECK, state);
  return GetDlgItem(dialog, id) != 0;
}

unsigned IsDlgButtonChecked(HWND dialog, unsigned id) { return unsigned(SendDlgItemMessage(dialog, id, BM_GETCHECK)); }

// Ids in the range that have no control are passed over.
bool CheckRadioButton(HWND dialog, unsigned first, unsigned last, unsigned checked) {
  for (unsigned id = first; id <= last; id++) CheckDlgButton(dialog, id, id == checked ? BST_CHECKED : BST_UNCHECKED);
  return GetDlgItem(dialog, checked) != 0;
}
