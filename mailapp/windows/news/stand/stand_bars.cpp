/*
 * Lays out the two status bars of a stand as rows of panes and keeps their counts and buttons
 * current. Create sets up the panes, which the enums number from left to right, and places hot
 * spots on those that serve as buttons. Update then writes into these panes, so Create must have
 * succeeded first. The bar below the group list also paints its two count panes itself, with the
 * number over a glyph.
 */
#include "mailapp/windows/news/stand/stand_bars.h"

#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/stand_view.h"
#include "mailapp/windows/news/stand/strings.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

// Both bars are children of the same frame, so this one needs an id of its own.
constexpr unsigned kGroupBarId = AFX_IDW_STATUS_BAR + 1;

namespace list_pane {
// The values are pane indices, and kCount passes their number to Create. A new pane goes before
// kCount, at the place where it is to appear.
enum {
  kMargin,
  kInteresting,
  kGap,
  kUnread,
  kFree,
  kAlter,
  kSpace,
  kAdd,
  kRemove,
  kMoreSpace,
  kUp,
  kDown,
  kEnd,
  kCount
};
}
namespace group_pane {
enum { kUnreadLabel, kUnread, kOfWhich, kInteresting, kInterestingLabel, kChanged, kRefresh, kEnd, kCount };
}

std::string Padded(unsigned caption) { return LoadString(caption) + "   "; }

}  // namespace

// ---- StandStatusBar

bool StandStatusBar::Create(HWND frame) {
  using namespace list_pane;
  if (!ProgressStatusBar::Create(frame, kCount, CBRS_BOTTOM, AFX_IDW_STATUS_BAR)) return false;
  // The totals stand below their columns.
  for (const auto& [pane, width] : {std::pair{kMargin, 0}, {kInteresting, 36}, {kGap, 8}, {kUnread, 36}})
    SetPaneInfo(pane, 0, SBPS_NOBORDERS | SBPS_CENTER, width);
  // Takes up the spare width, which pushes the buttons to the right end.
  SetPane(kFree, SBPS_NOBORDERS | SBPS_STRETCH, {""});
  for (const int pane : {kSpace, kMoreSpace, kEnd}) SetPane(pane, SBPS_NOBORDERS, {" "});

  // The second caption is there for the width: Add and Remove name each other, as do Up and Down,
  // so the panes of a pair measure the same two texts.
  const auto add_button = [this](uikit::HotSpot& button, int pane, unsigned caption, unsigned as_wide_as) {
    SetPane(pane, SBPS_NOBORDERS | SBPS_DISABLED, {Padded(caption), Padded(as_wide_as)});
    AddItem(button, pane, caption);
  };
  add_button(alter_, kAlter, text::kAlterStandButton, text::kRemoveGroupsButton);
  add_button(add_, kAdd, text::kAddGroupsButton, text::kRemoveGroupsButton);
  add_button(remove_, kRemove, text::kRemoveGroupsButton, text::kAddGroupsButton);
  add_button(move_up_, kUp, text::kMoveGroupsUpButton, text::kMoveGroupsDownButton);
  add_button(move_down_, kDown, text::kMoveGroupsDownButton, text::kMoveGroupsUpButton);
  // These two need no selection, so they are enabled once here. Update switches the others.
  alter_.Enable(true);
  add_.Enable(true);
  SetMinHeight(GetSystemMetrics(SM_CYMENU) + 2 * GetSystemMetrics(SM_CYEDGE));
  return true;
}

void StandStatusBar::Update(const NewsStand& stand) {
  const NewsStand::Totals totals = stand.GetTotals();
  SetPaneText(list_pane::kInteresting, std::to_string(totals.unread_interesting));
  SetPaneText(list_pane::kUnread, std::to_string(totals.unread));
  remove_.Enable(stand.list_view().HasSelection());
  move_up_.Enable(stand.list_view().CanMove(-1));
  move_down_.Enable(stand.list_view().CanMove(1));
}

void StandStatusBar::DrawPane(HDC dc, const Pane& pane, const RECT& place) {
  // Gives an index only because the pane is an element of panes_ itself; a copy would make the
  // subtraction meaningless.
  const auto index = &pane - panes_.data();
  if (index != list_pane::kInteresting && index != list_pane::kUnread)
    return ProgressStatusBar::DrawPane(dc, pane, place);
  FillSolidRect(dc, place, GetSysColor(COLOR_BTNFACE));
  uikit::DrawImage(index == list_pane::kUnread ? kGlyphUnreadCount : kGlyphInterestingCount)
      .DrawInRect(dc, place, uikit::kAlignCenter | uikit::kAlignMiddle);
  RECT area = place;
  SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  // Keeps the number's background from covering the glyph drawn before it.
  SetBkMode(dc, TRANSPARENT);
  DrawText(dc, pane.text, &area, DT_CENTER | DT_SINGLELINE | DT_VCENTER);
}

// ---- GroupStatusBar

bool GroupStatusBar::Create(HWND frame) {
  using namespace group_pane;
  if (!ProgressStatusBar::Create(frame, kCount, CBRS_BOTTOM, kGroupBarId)) return false;
  SetPaneFromRes(kUnreadLabel, SBPS_NOBORDERS, {text::kUnreadPane});
  SetPaneFromRes(kOfWhich, SBPS_NOBORDERS, {text::kOfWhichPane});
  // The sample text leaves room for six digits.
  for (const int pane : {kUnread, kInteresting}) SetPane(pane, SBPS_NORMAL | SBPS_CENTER, {"", "999999"});
  SetPaneFromRes(kInterestingLabel, SBPS_NOBORDERS | SBPS_STRETCH, {text::kAreInterestingPane});
  SetPane(kRefresh, SBPS_NOBORDERS | SBPS_DISABLED, {Padded(text::kRefreshGroupButton)});
  SetPane(kEnd, SBPS_NOBORDERS, {" "});
  AddItem(refresh_, kRefresh, text::kRefreshGroupButton);
  refresh_.Enable(true);
  SetMinHeight(GetSystemMetrics(SM_CYMENU) + 2 * GetSystemMetrics(SM_CYEDGE));
  return true;
}

void GroupStatusBar::Update(const ItemList& list, bool has_changed) {
  using namespace group_pane;
  SetPaneText(kUnread, std::to_string(list.unread()));
  SetPaneText(kInteresting, std::to_string(list.unread_interesting()));
  // Only 1 takes the singular; 0 and 2 take the plural.
  SetPaneText(kInterestingLabel,
              LoadString(list.unread_interesting() == 1 ? text::kIsInterestingPane : text::kAreInterestingPane));
  // Create leaves this pane alone, so its style is set here along with the text.
  SetPane(kChanged, SBPS_NOBORDERS, {has_changed ? LoadString(text::kGroupChangedPane) : ""});
}

}  // namespace mailapp
