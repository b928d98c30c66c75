/*
 * Turns a list of header fields into panes, a label and a value for each labelled field and one
 * blank stretch for a field without a label, and hides the bar when the list is empty.
 */
#include "mailapp/windows/readers/summary_bar.h"

#include "uikit/mdi/xmdi_child_wnd.h"

namespace mailapp {

bool SummaryBar::Create(HWND frame, unsigned id) { return PaneStatusBar::Create(frame, 1, CBRS_TOP, id); }

void SummaryBar::Fill(const std::vector<Field>& fields) {
  panes_.clear();
  const auto add_pane = [this] {
    // The new pane is the last, so the first labelled field gets the indexes 0 and 1.
    panes_.emplace_back();
    return GetCount() - 1;
  };
  for (const Field& field : fields) {
    if (!field.label) {
      SetPane(add_pane(), SBPS_NOBORDERS | SBPS_STRETCH, {" "});
      continue;
    }
    SetPaneFromRes(add_pane(), SBPS_NOBORDERS, {field.label, field.aligned_with ? field.aligned_with : field.label});
    const int value = add_pane();
    SetPane(value, field.stretches ? SBPS_STRETCH : SBPS_NORMAL, {field.stretches ? "" : field.value});
    SetPaneText(value, field.value);
  }
  SetPane(add_pane(), SBPS_NOBORDERS, {" "});
  uikit::XMDIChildWnd::ShowPart(m_hWnd, !fields.empty());
  Invalidate();
}

}  // namespace mailapp
