// The headings of the call cost window. A click sorts; a small triangle marks the sorted column.
#pragma once

#include "duvariv/costs/windows/callcost_doc.h"
#include "uikit/views/column_bar.h"

namespace duvariv {

class CallColHeader : public ColumnBar {
 public:
  // `on_moved` is called when the user has dragged an edge.
  CallColHeader(CallcostDoc& document, std::function<void()> on_moved);

  void LoadLayout(const ProfileStore& settings);
  void SaveLayout(ProfileStore& settings) const;
  int CaptionWidth(std::string_view caption) const;
  std::string GetCaption(int column) const override;

 private:
  unsigned GetCaptionId(int column) const override;
  void OnBarLButtonUp(UINT flags, POINT point) override;
  void OnColumnClick(int column) override;
  void OnColumnsChanged(const RECT&) override { on_moved_(); }
  void DrawExtra(HDC dc) override;
  bool ShowsSummaries() const { return document_.ledger().mode() == ShownMode::kSummaries; }

  CallcostDoc& document_;
  const std::function<void()> on_moved_;
  int clicked_x_ = 0;
};

}  // namespace duvariv
