/*
 * Shows who has asked for a receipt, next to a combo box with the possible answers. Fill() runs
 * for each message and decides whether the bar is visible at all; DropList() does nothing while it
 * is hidden.
 */
#include "mailapp/windows/readers/acknowledgement_bar.h"

#include <utility>

#include "mailapp/windows/readers/strings.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/mdi/xmdi_child_wnd.h"

namespace mailapp {
namespace {

constexpr unsigned kBarId = 59406, kComboId = 2546;
enum Pane { kLabel, kAddress, kChoice, kEnd, kPaneCount };

}  // namespace

bool AcknowledgementBar::Create(HWND frame) {
  return ProgressStatusBar::Create(frame, kPaneCount, CBRS_BOTTOM, kBarId) &&
         AddComboBox(combo_, CBS_DROPDOWNLIST, kComboId);
}

void AcknowledgementBar::Fill(const HeaderSummary& summary, MdnAction setting) {
  is_shown_ = setting != MdnAction::kDefer && !summary.ack_to.empty();
  uikit::XMDIChildWnd::ShowPart(m_hWnd, is_shown_);
  if (!is_shown_) return;
  // Only the first Fill() after ForgetChoice() presets the combo box. Later ones for the same
  // message keep what the user has picked.
  if (!std::exchange(has_choice_, true)) combo_.Fill(setting == MdnAction::kSend, !summary.ack_expected);

  // The pane is sized for the widest choice, so it fits whichever is selected.
  std::string longest;
  for (const std::string& choice : combo_.GetAllTexts())
    if (MeasureText(choice) > MeasureText(longest)) longest = choice;
  SetPaneFromRes(kLabel, SBPS_NOBORDERS, {text::kAcknowledgePane});
  SetPane(kAddress, SBPS_STRETCH, {""});
  SetPaneText(kAddress, summary.ack_to);
  SetPane(kEnd, SBPS_NOBORDERS, {" "});
  SizePaneToText(kChoice, combo_, longest);
}

void AcknowledgementBar::DropList() {
  if (!is_shown_) return;
  combo_.SetFocus();
  combo_.SendMessage(CB_SHOWDROPDOWN, true);
}

bool AcknowledgementBar::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  // Once the list closes, the keyboard belongs to the reader again.
  if (HIWORD(wparam) == CBN_CLOSEUP) GetParentFrame()->SetFocus();
  return ProgressStatusBar::OnWmCommand(wparam, lparam);
}

}  // namespace mailapp
