// The dashboard, between the main window's buttons and its log.
#pragma once

#include <vector>

#include "duvariv/shell/frame/dashboard.h"
#include "platform/frame/control_bar.h"

namespace duvariv {

class MainView : public CControlBar {
 public:
  ~MainView() override;

  bool Create(CFrameWnd& frame);
  // Repaints the lines that differ from those that are shown.
  void Show(std::vector<DashboardLine> lines);
  const std::vector<DashboardLine>& lines() const { return lines_; }

  SIZE CalcFixedLayout(bool stretch, bool horizontal) override;
  void OnUpdateCmdUI(CFrameWnd*, bool) override {}
  void DoPaint(HDC dc) override;
  const MessageMap& Messages() override;

 private:
  RECT RowRect(std::size_t index) const;
  void DrawRow(HDC dc, const DashboardLine& line, RECT row) const;
  void OnSize(UINT kind, int cx, int cy);

  std::vector<DashboardLine> lines_ = DescribeDashboard({});
  HFONT font_ = GetStockObject(DEFAULT_GUI_FONT), bold_font_ = nullptr;
  int row_height_ = 0, column_width_ = 0;
};

}  // namespace duvariv
