/*
 * Looks for an open CallcostDoc and brings it forward, or makes one and shows it.
 */
#include "duvariv/costs/windows/call_cost_window.h"

#include "duvariv/costs/windows/callcost_doc.h"
#include "duvariv/costs/windows/callcost_frame.h"
#include "duvariv/costs/windows/callcost_view.h"

namespace duvariv {

void OpenCallCostWindow() {
  constexpr unsigned kCallCostWindows = 1015;
  // Made at the first call and kept, as the documents it opens outlive this function.
  static const CManyDocTemplate windows(kCallCostWindows, NewParts<CallcostDoc, CallcostFrame, CallcostView>());
  if (const std::vector<CallcostDoc*> open = IdDocument::All<CallcostDoc>(); !open.empty())
    return open.front()->BringToFront();
  auto* document = static_cast<CallcostDoc*>(windows.OpenNewDocument());
  if (!document) return;
  const std::size_t expired = document->Open();
  windows.InitialUpdateFrame(document->frame(), document);
  document->BringToFront();
  // Reports come last, when the frame that owns them is in front.
  CallcostDoc::ShowReports(document->frame()->m_hWnd, expired);
}

}  // namespace duvariv
