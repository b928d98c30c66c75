// A window divided into rows and columns of panes by bars that can be dragged.
//
//   splitter.CreateStatic(frame, 2, 1);
//   splitter.SetRowInfo(0, 120, 30);
//   splitter.CreateView(0, 0, context);
//   splitter.CreateView(1, 0, context);
#pragma once

#include <vector>

#include "platform/frame/frame_wnd.h"

class CSplitterWnd : public CWnd {
 public:
  struct CRowColInfo {
    int nMinSize = 0, nIdealSize = 0, nCurSize = 0;
  };

  bool CreateStatic(HWND parent, int rows, int columns, DWORD style = WS_CHILD | WS_VISIBLE,
                    unsigned id = AFX_IDW_PANE_FIRST);
  // A view of the context, which is then the pane of that row and column.
  CView* CreateView(int row, int column, CCreateContext& context, SIZE size = {});
  unsigned IdFromRowCol(int row, int column) const { return AFX_IDW_PANE_FIRST + unsigned(row * 16 + column); }
  HWND GetPane(int row, int column) const { return GetDlgItem(IdFromRowCol(row, column)); }

  void SetRowInfo(int row, int ideal, int minimum);
  virtual void RecalcLayout();  // by the ideal sizes; the last row and column take the rest
  void ActivateNext(HWND pane, bool backwards);

  const MessageMap& Messages() override;

 protected:
  void OnLButtonDown(UINT flags, POINT at);
  void OnMouseMove(UINT flags, POINT at);
  void OnLButtonUp(UINT flags, POINT at);
  void OnCancelMode();
  void OnSize(UINT kind, int cx, int cy);
  bool OnSetCursor(HWND under, UINT hit, UINT message);
  bool OnEraseBkgnd(HDC dc);
  void OnSetFocus(HWND before);

  std::vector<CRowColInfo> m_RowInfo, m_ColInfo;
  int m_cxSplitter = 0, m_cySplitter = 0;  // the bars' thickness
  bool m_bTracking = false;
  RECT m_rectLimit;  // where a dragged bar may go

 private:
  struct Bar {
    int row = -1, column = -1;  // the row and column that the bar follows; -1 for none
    bool Any() const { return row >= 0 || column >= 0; }
  };
  Bar BarAt(POINT at) const;

  Bar dragged_;
};
