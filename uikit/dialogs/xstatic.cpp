#include "uikit/dialogs/xstatic.h"

#include <algorithm>

#include "core/base/text.h"

namespace uikit {

const MessageMap& XStatic::Messages() {
  static const MessageMap map{CStatic::Messages(),
                              {On(WM_ERASEBKGND, &XStatic::OnEraseBkgnd), On(WM_PAINT, &XStatic::OnPaint)}};
  return map;
}

void XStatic::SetText(std::string_view text) {
  if (text == text_) return;
  text_ = text;
  if (!m_hWnd) return;
  if (!options_.own_paint) SetWindowText(text_);
  Invalidate();
}

std::string XStatic::GetText() const {
  std::string text = text_;
  TrimTrailingBlanks(text);
  return text;
}

void XStatic::Exchange(CDataExchange* exchange) {
  DDX_Control(exchange, id(), *this);
  if (!exchange->m_bSaveAndValidate && !options_.own_paint) SetWindowText(text_);
}

bool XStatic::OnEraseBkgnd(HDC dc) { return options_.own_paint || CStatic::OnEraseBkgnd(dc); }

// Each pixel is painted once: the text with its background, then what is around it.
void XStatic::OnPaint() {
  if (!options_.own_paint) return CStatic::OnPaint();
  const CPaintDC dc(m_hWnd);
  SelectObject(dc, GetFont());
  SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
  SetBkColor(dc, GetSysColor(COLOR_BTNFACE));
  auto brush = reinterpret_cast<HBRUSH>(::SendMessage(GetParent(), WM_CTLCOLORSTATIC, WPARAM(HDC(dc)), m_hWnd));
  if (!brush) brush = GetSysColorBrush(COLOR_BTNFACE);
  SetBkMode(dc, OPAQUE);

  const RECT client = GetClientRect();
  const SIZE size = GetTextExtent(dc, text_);
  RECT box{0, 0, std::min(size.cx, client.right), std::min(size.cy, client.bottom)};
  if (options_.center) box = OffsetRect(box, (client.right - box.right) / 2, (client.bottom - box.bottom) / 2);
  if (!text_.empty()) DrawText(dc, text_, &box, DT_SINGLELINE | DT_NOPREFIX);
  ExcludeClipRect(dc, box);
  FillRect(dc, client, brush);
}

}  // namespace uikit
