/*
 * Builds the top-level windows of documents in layers: first the menu, keys and window class of a
 * text, then a message by which the document is closed, then a title that blinks with a star. Each
 * layer's message map names its base's map first and adds its own entries. Two free functions
 * write a window's place to the settings and read it back.
 */
#include "duvariv/shell/documents/id_frame.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/commands.h"
#include "duvariv/messages.h"
#include "duvariv/shell/frame/menus.h"
#include "duvariv/shell/frame/pictures.h"
#include "platform/frame/standard_commands.h"

namespace duvariv {
namespace {

constexpr unsigned kFlashTimer = 1, kFlashPeriod = 600;

}  // namespace

IdFrame::IdFrame() { m_pAccelTable = &TextKeys(); }

IdFrame::~IdFrame() {
  if (m_hMenuDefault) DestroyMenu(m_hMenuDefault);
}

const MessageMap& IdFrame::Messages() {
  static const MessageMap map{
      CFrameWnd::Messages(),
      {OnCommand(ID_FILE_CLOSE, &IdFrame::OnFileClose), OnCommand(command::kCloseWindow, &IdFrame::OnFileClose)}};
  return map;
}

bool IdFrame::LoadFrame(unsigned id, DWORD style, CCreateContext* context) {
  if (!m_hMenuDefault) m_hMenuDefault = MakeTextMenuBar();
  return CFrameWnd::LoadFrame(id, style, context);
}

bool IdFrame::PreCreateWindow(CREATESTRUCT& window) {
  window.class_name = AfxRegisterWndClass(CS_DBLCLKS, LoadCursor(IDC_ARROW), GetSysColorBrush(COLOR_WINDOW),
                                          LoadIcon(picture::kDuvariv));
  return true;
}

const MessageMap& ConFrame::Messages() {
  static const MessageMap map{IdFrame::Messages(), {On(msg::kCloseDocument, &ConFrame::OnCloseDocument)}};
  return map;
}

void ConFrame::OnCloseDocument() {
  if (CDocument* document = GetActiveDocument()) document->OnCloseDocument();
}

const MessageMap& FlashFrame::Messages() {
  static const MessageMap map{ConFrame::Messages(),
                              {On(WM_ACTIVATE, &FlashFrame::OnActivate), On(WM_TIMER, &FlashFrame::OnTimer)}};
  return map;
}

void FlashFrame::StartFlashing() {
  // Repeated calls use the same timer id, so they restart the one timer instead of adding more.
  if (GetActiveWindow() != m_hWnd) SetTimer(kFlashTimer, kFlashPeriod);
}

std::string FlashFrame::ComposeTitle(bool add_to_title) const {
  return (is_marked_ ? "* " : "") + ConFrame::ComposeTitle(add_to_title);
}

void FlashFrame::OnTimer(UINT timer) {
  if (timer != kFlashTimer) return ConFrame::OnTimer(timer);
  is_marked_ = !is_marked_;
  OnUpdateFrameTitle(true);
}

void FlashFrame::OnActivate(UINT state, HWND other, bool minimized) {
  ConFrame::OnActivate(state, other, minimized);
  if (state == WA_INACTIVE) return;
  KillTimer(kFlashTimer);
  // The title is set again only if the last tick left the star in it.
  if (std::exchange(is_marked_, false)) OnUpdateFrameTitle(true);
}

int RestorePosition(CWnd& window, const ProfileStore& settings, std::string_view section) {
  constexpr int kSmallest = 100;
  std::string numbers = settings.GetString(section, "", "Position");
  const auto next = [&] { return static_cast<std::int16_t>(ParseNumber(CutToken(numbers, ','))); };
  // A braced list is evaluated from left to right, so the calls take left, top, right and bottom
  // in the order they were stored.
  const RECT place{next(), next(), next(), next()};
  const RECT seen = IntersectRect(place, MonitorFromRect(place).work);
  // At least 100 pixels must be visible each way. A window of which a strip of 70 would show stays
  // where it was created.
  if (Width(seen) >= kSmallest && Height(seen) >= kSmallest) window.MoveWindow(place);
  // Reads the fifth number, so it must come after the four edges. It counts even if the place was
  // refused.
  return next() ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
}

void SavePosition(const CWnd& window, ProfileStore& settings, std::string_view section) {
  WINDOWPLACEMENT placement;
  if (!window.GetWindowPlacement(&placement)) return;
  // The normal position is the restored one, even while the window is maximised or minimised.
  const RECT& place = placement.rcNormalPosition;
  settings.SetString(section, "", "Position",
                     FormatStr("%1!ld!,%2!ld!,%3!ld!,%4!ld!,%5!ld!", place.left, place.top, place.right, place.bottom,
                               int{window.IsZoomed()}));
}

}  // namespace duvariv
