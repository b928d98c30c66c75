// A view that scrolls: the base of the mail programs' lists and texts.
//
// What it shows counts in the document's units; its place is kept in dots. A derived view says how large
// its document is and draws a part of it in DrawContent, on the screen and on paper. A header bar above it can follow
// it sideways.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "uikit/kit_query.h"
#include "uikit/views/paint_context.h"
#include "uikit/views/scroll_axis.h"
#include "uikit/views/scroll_layout.h"
#include "uikit/views/xmdi_view.h"

namespace uikit {

class LControlBar;

class LScrollView : public XMDIView, public ScrollSurface {
 public:
  LScrollView();
  ~LScrollView() override;
  const MessageMap& Messages() override;
  bool PreCreateWindow(CREATESTRUCT& window) override;

  // ---- Size and place

  const DocUnits& units() const { return units_; }

  // How far the bars' buttons and pages go; 0: by the size.
  void SetScrollSizes(SIZE total, SIZE page = {}, SIZE line = {}) override;
  void SetVerticalExtent(int position, int height);
  SIZE GetTotalSize() const { return units_.ToDoc(SIZE{x_.total, y_.total}); }
  POINT GetScrollPosition() const override { return units_.ToDoc(GetDevicePosition()); }
  POINT GetDevicePosition() const { return {x_.position, y_.position}; }
  void ScrollToPoint(POINT point) override { ScrollToDevicePos(units_.ToDevice(point)); }
  // With `free` the position is not clamped to the document, and the header bar, which asked for it, isn't told.
  void ScrollToDevicePos(POINT dots, bool free = false);
  bool ScrollBy(SIZE dots);  // Returns whether the view moved.
  void AttachHeaderBar(LControlBar* bar);

  POINT ClientToDoc(POINT point) const;
  POINT DocToClient(POINT point) const { return ClampedOffset(units_.ToDevice(point), Negative(GetDevicePosition())); }
  RECT DocToClient(const RECT& rect) const {
    return ClampedOffset(units_.ToDevice(rect), Negative(GetDevicePosition()));
  }
  RECT DocToScreen(const RECT& rect) const { return MapWindowRect(m_hWnd, 0, DocToClient(rect)); }
  RECT GetClientRectDoc() const override;

  // ---- Drawing

  DrawContext GetDrawContext(HDC dc = nullptr);  // Without `dc` it draws on the window.
  std::optional<TEXTMETRIC> MeasureFont() override { return GetDrawContext().GetTextMetrics(); }

  virtual HFONT GetViewFont() const { return font_; }  // null: the system's
  virtual HFONT GetDrawFont() const { return GetViewFont(); }
  bool SetViewFont(const LOGFONT& font);  // Returns whether the font changed.
  // Asks the user. `name` is what the font is for, as it stands in the title.
  bool ChooseViewFont(std::string_view name, bool fixed_pitch_only = false);

  // ---- Printing: see lscroll_view_printing.cpp

  void OnFilePrintPreview();  // for views that map the command
  void OnPrepareDC(HDC dc, CPrintInfo* info) override;
  void OnDraw(HDC dc) override;
  bool OnPreparePrinting(CPrintInfo* info) override { return PreparePrinting(info); }
  void OnBeginPrinting(HDC dc, CPrintInfo* info) override;
  void OnPrint(HDC dc, CPrintInfo* info) override;
  void OnEndPrinting(HDC dc, CPrintInfo* info) override;

 protected:
  virtual void OnViewFontChanged() {}
  virtual void OnScrolled() {}
  virtual void OnViewSized(UINT, SIZE) {}  // SIZE_..., in the document's units
  // Also takes the maximum and whether the bar is horizontal.
  virtual int AdjustBarPos(int position, int, bool) { return position; }

  virtual void DrawContent(PaintContext& context) = 0;
  virtual std::unique_ptr<PaintContext> CreatePaintContext(DrawContext context);

  // The mouse, with its MK_... flags, in the document's units.
  virtual void OnDocMouseMove(UINT, POINT) {}
  virtual void OnDocLButtonDblClk(UINT, POINT) {}
  virtual void OnDocLButtonDown(UINT, POINT) {}
  virtual void OnDocLButtonUp(UINT, POINT) {}
  virtual void OnDocRButtonDown(UINT, POINT) {}
  virtual void OnDocRButtonUp(UINT, POINT) {}
  virtual LRESULT OnHoverQuery(KitQuery&) { return 0; }  // kTakesPart: supported
  virtual LRESULT OnHoverSelect(KitQuery&) { return 0; }

  // ---- For derived views that lay out their own pages

  bool PreparePrinting(CPrintInfo* info);
  void NextCopyPage(CPrintInfo* info);  // after each page
  bool NextCopy(CPrintInfo* info);      // Call it after the last page. Returns true if another copy begins.

  // Sets m_bContinuePrinting to whether the page exists. Returns false to be called again for the page that it has set.
  virtual bool PreparePage(HDC dc, CPrintInfo* info);
  virtual int GetPageCount() { return 0; }
  virtual int GetPreviewStartPage() { return 1; }
  virtual Mapping GetPrintMapping() { return {}; }
  virtual void OnPrintFontsReady(PaintContext&) {}
  virtual void DrawPrintHeaderExtra(PaintContext&, int&, int) {}  // y, height of a line

  // Lines above and below the pages. Codes at their start: 1 the page's number at the end of the text, 2 a rule, 3 in
  // the middle, 4 at the right.
  std::vector<std::string> header_lines_, footer_lines_;
  virtual int GetHeaderLineCount() { return int(header_lines_.size()); }
  virtual int GetFooterLineCount() { return int(footer_lines_.size()); }
  LOGFONT print_font_;  // height and width in points

  struct Page {  // as long as a job or preview lasts, in the printer's dots or the print mapping's units
    HFONT body_font = nullptr, header_font = nullptr;
    TEXTMETRIC body, header;
    int left = 0, top = 0;  // the margins
    SIZE printable;
    int body_line = 0, header_line = 0, rule = 0;
    int header_block = 0, footer_block = 0;
    int lines = 0;  // of the body
  };
  const Page& page() const { return page_; }

  void OnSize(UINT kind, int cx, int cy);
  void OnScroll(UINT code, UINT position, HWND bar);

 private:
  void OnMouseMove(UINT flags, POINT at);
  void OnLButtonDblClk(UINT flags, POINT at);
  void OnLButtonDown(UINT flags, POINT at);
  void OnLButtonUp(UINT flags, POINT at);
  void OnRButtonDown(UINT flags, POINT at);
  void OnRButtonUp(UINT flags, POINT at);
  LRESULT OnHover(WPARAM, LPARAM query) { return OnHoverQuery(*reinterpret_cast<KitQuery*>(query)); }
  LRESULT OnHoverClick(WPARAM, LPARAM query) { return OnHoverSelect(*reinterpret_cast<KitQuery*>(query)); }

  void UpdateBars(bool scroll);
  bool FitBars(bool scroll);
  void DrawPageLine(PaintContext& context, std::string_view line, int y, int page);
  void DeletePrintFonts();

  DocUnits units_;
  ScrollAxis x_, y_;
  bool updating_bars_ = false, bars_outdated_ = false;
  int size_nesting_ = 0;
  UINT size_kind_ = 0;
  LControlBar* header_bar_ = nullptr;
  HFONT font_ = nullptr;

  Page page_;
  int copies_ = 1, copies_left_ = 1;
};

}  // namespace uikit
