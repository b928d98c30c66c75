/*
 * Builds a frame with two stacked panes and keeps the height of the split in the settings of its
 * document. OnCreateClient reads that height before it makes the panes, and SavePlacement writes
 * it back under the same key. While the window is an icon, animation ticks redraw it and drops go
 * on to the upper pane.
 */
#include "mailapp/windows/boxes/frame_mail_box.h"

#include "core/app/window_messages.h"
#include "core/file/profile_file.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"

namespace mailapp {
namespace {

constexpr char kSplitKey[] = "Split";
constexpr int kPanes = 2, kSmallestPane = 20, kSplitOfTinyWindow = 100;

}  // namespace

const MessageMap& FrameMailBox::Messages() {
  static const MessageMap map{FrameMailTray::Messages(),
                              {
                                  On(WM_SIZE, &FrameMailBox::OnSize),
                                  On(wm::kAnimationTick, &FrameMailBox::OnAnimationTick),
                                  OnRegistered(DragDropMessage(), &FrameMailBox::OnDragDrop),
                              }};
  return map;
}

bool FrameMailBox::OnCreateClient(CREATESTRUCT&, CCreateContext* context) {
  // The default for a box without a stored split: a window 400 high with a frame of 4 and a
  // caption of 20 gives 200 - 8 - 20 = 172. Where the result is below zero, 100 is used.
  const int half = Height(GetWindowRect()) / 2 - 2 * GetSystemMetrics(SM_CYFRAME) - GetSystemMetrics(SM_CYCAPTION);
  const int split = std::uint16_t(GetApp().settings().GetNumber(tray()->section(), tray()->name(), kSplitKey,
                                                                std::uint32_t(half < 0 ? kSplitOfTinyWindow : half)));
  if (!splitter_.CreateStatic(m_hWnd, kPanes, 1)) return false;
  splitter_.SetPaneLimits(split, kSmallestPane);
  for (int row = 0; row < kPanes; row++) {
    splitter_.SetRowInfo(row, split, 0);
    if (!splitter_.CreateView(row, 0, *context)) return false;
  }
  return true;
}

void FrameMailBox::SetRowHeight(int height) {
  constexpr int kPaneBorders = 4;
  // A row of 13 gives 17 and is raised to 20; a row of 18 gives 22. The present split is passed
  // along unchanged.
  splitter_.SetPaneLimits(splitter_.GetFirstRowHeight(), std::max(height + kPaneBorders, kSmallestPane));
  const RECT area = splitter_.GetClientRect();  // The limits take effect with a size.
  splitter_.SendMessage(WM_SIZE, SIZE_RESTORED, MAKELPARAM(Width(area), Height(area)));
}

void FrameMailBox::SavePlacement() {
  GetApp().settings().SetNumber(tray()->section(), tray()->name(), kSplitKey,
                                std::uint32_t(splitter_.GetFirstRowHeight()));
  FrameMailTray::SavePlacement();
}

// Mail that was there when the user put the box away is no news; mail that is there at the start is.
void FrameMailBox::OnSize(UINT kind, int cx, int cy) {
  FrameMailTray::OnSize(kind, cx, cy);
  auto* box = static_cast<DocMailBox*>(tray());
  // The exchange stores the new state and yields the old one, so the rest runs when the window
  // turns into an icon or back, not with every change of size.
  if (!box || std::exchange(is_icon_, IsMinimized()) == IsMinimized()) return;
  box->SetChangesSeen(!is_icon_ || !GetApp().IsStarting());
  box->SetFrameIcon();
}

void FrameMailBox::OnAnimationTick() {
  if (auto* box = static_cast<DocMailBox*>(tray()); IsMinimized() && box && box->WantsAttention()) box->SetFrameIcon();
}

// What is dropped on the icon goes into the in tray.
LRESULT FrameMailBox::OnDragDrop(WPARAM kind, LPARAM drag) {
  return IsMinimized() ? ::SendMessage(splitter_.GetPane(0, 0), DragDropMessage(), kind, drag) : 0;
}

}  // namespace mailapp
