// The list of a stand's newsgroups, each with its counts of unread articles. Groups are reordered by dragging them.
#pragma once

#include <set>
#include <string>

#include "mailapp/windows/news/stand/news_list_view.h"
#include "uikit/draw/mouse_capture.h"

namespace mailapp {

// The numbers of glyphs of the window kit: bars with room for a count, and those that stand for an unknown one.
enum StandGlyph : unsigned {
  kGlyphUnreadCount = 1680,
  kGlyphUnreadUnknown = 1681,
  kGlyphInterestingCount = 1683,
  kGlyphInterestingUnknown = 1684,
};

class StandView : public NewsListView {
 public:
  void OnGroupsChanged();
  bool CanMove(int direction) const;

  ItemDisplay RowDisplay(int row) const override;
  std::optional<int> RowOfDisplay(const ItemDisplay& key) const override;
  ItemWalk StartSearch(SearchScope scope) override;

  void OnInitialUpdate() override;
  LRESULT DoContextMenu(HWND window, POINT screen) override;
  const MessageMap& Messages() override;

 private:
  std::set<std::uint32_t> SelectedGroups() const;
  ItemWalk WalkGroups(const std::function<bool(int row)>& takes, ListCommand command);
  ItemWalk WalkSelection(ListCommand command) override;

  void PaintRow(RowPainter& painter, int row) override;
  unsigned EmptyTextId() override;
  void OpenCurrent() override;
  void ClickAt(int row, int x) override;
  void OnSelectionChanged() override;

  void OnDestroy();
  LRESULT OnQueryClose(WPARAM, LPARAM);
  void OnRestored();
  void OnAdd();
  void OnRemove();
  void OnUpdateRemove(CCmdUI& ui) { ui.Enable(HasSelection()); }
  void OnMove(UINT command);
  void OnUpdateMove(CCmdUI& ui);
  void OnUpdateCopy(CCmdUI& ui) { ui.Enable(false); }

  void BeginDrag(int row, const RECT& start) override;
  void OnDocMouseMove(UINT keys, POINT at) override;
  void OnDocLButtonUp(UINT keys, POINT at) override;
  void OnKillFocus(HWND after);
  void OnTimer(UINT id);
  void StepDrag();
  void EndDrag(bool is_released);

  struct Drag {
    int row = 0;  // The row that the mouse holds.
    int y = 0;    // of the mouse, in the client area
    bool has_moved = false;
  };
  std::optional<Drag> drag_;
  uikit::MouseCapture capture_;
  std::string last_picked_;
};

}  // namespace mailapp
