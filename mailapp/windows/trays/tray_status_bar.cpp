/*
 * Builds the status bar of a tray window and ties its two choice lists to the tray.
 * MakeTrayStatusBar picks a variant by the tray's class; Create makes the panes, lets the variant
 * add its controls and calls Update, where the variant's Fill writes the panes before the controls
 * are placed. Choices go the other way: a notification sets the order or the shown direction in
 * the tray, then EndChoice returns the focus and updates the bar.
 */
#include "mailapp/windows/trays/tray_status_bar.h"

#include "mailapp/commands.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/trays/strings.h"
#include "platform/base/resources.h"
#include "uikit/views/list_view.h"

namespace mailapp {
namespace {

// The message map covers both as one range, so they must stay next to each other in this order.
constexpr unsigned kOrderCombo = 2545, kShownCombo = 2546;

// Both lists, a name, and a button at the right.
class ButtonStatusBar : public TrayStatusBar {
 public:
  // Resource numbers of the two texts, and the command that the button stands for.
  struct Look {
    unsigned name, caption, command;
  };
  ButtonStatusBar(DocTray& tray, const Look& look) : TrayStatusBar(tray, kPanes), look_(look), button_(look.command) {}

 protected:
  // Asked in each Fill, so the button follows a change only after the next Update.
  virtual bool CanPress() const { return true; }

 private:
  // A combo takes two panes, the label and the list behind it, hence the steps of two. The name
  // has one pane, so the free pane is 5, the button 6, and there are 7 in all.
  enum { kOrderPane = 0, kShownPane = 2, kNamePane = 4, kFreePane, kButtonPane, kPanes };

  bool CreateControls() override {
    AddItem(button_, kButtonPane, look_.caption);
    return CreateOrderCombo() && CreateShownCombo();
  }
  void Fill() override {
    PutOrderCombo(kOrderPane);
    PutShownCombo(kShownPane);
    PutLabel(kNamePane, look_.name);
    PutStretch(kFreePane);
    SetPane(kButtonPane, SBPS_NOBORDERS, {LoadString(look_.caption) + "   "});
    button_.Enable(CanPress());
  }

  const Look look_;
  uikit::HotSpot button_;
};

struct WasteStatusBar : ButtonStatusBar {
  explicit WasteStatusBar(DocTray& tray)
      : ButtonStatusBar(tray, {text::kWasteBasketPane, text::kEmptyButton, command::kEmptyWasteBasket}) {}
};

struct FiledStatusBar : ButtonStatusBar {
  explicit FiledStatusBar(DocTray& tray)
      : ButtonStatusBar(tray, {text::kFiledMailPane, text::kShutButton, command::kShut}) {}
  bool CanPress() const override { return tray_.CanShut(); }
};

struct OutTrayStatusBar : TrayStatusBar {
  // The count fills panes 0 and 1, its label and its number.
  enum { kCountPane = 0, kFreePane = 2, kPanes };
  explicit OutTrayStatusBar(DocTray& tray) : TrayStatusBar(tray, kPanes) {}
  void Fill() override {
    PutCount(kCountPane, text::kOutTrayPane, tray_.WaitingCount());
    PutStretch(kFreePane);
  }
};

struct BoxStatusBar : TrayStatusBar {
  // Three pairs of label and value fill panes 0 to 5, before the free one.
  enum { kOrderPane = 0, kInPane = 2, kPendingPane = 4, kFreePane = 6, kPanes };
  explicit BoxStatusBar(DocTray& tray) : TrayStatusBar(tray, kPanes) {}
  bool CreateControls() override { return CreateOrderCombo(); }
  void Fill() override {
    // The cast holds only if the tray is a DocMailBox. MakeTrayStatusBar gives this bar to every
    // class it doesn't name, so a new class of tray needs a case there unless it is a mail box
    // too.
    const store::MailBox& box = static_cast<DocMailBox&>(tray_).record();
    PutOrderCombo(kOrderPane);
    PutCount(kInPane, text::kInTrayPane, box.items);
    PutCount(kPendingPane, text::kPendingTrayPane, box.pending);
    PutStretch(kFreePane);
  }
};

}  // namespace

std::unique_ptr<TrayStatusBar> MakeTrayStatusBar(DocTray& tray) {
  switch (ClassOf(tray.kind())) {
    case TrayClass::kWasteBasket:
      return std::make_unique<WasteStatusBar>(tray);
    case TrayClass::kFiled:
      return std::make_unique<FiledStatusBar>(tray);
    case TrayClass::kOutTray:
      return std::make_unique<OutTrayStatusBar>(tray);
    default:
      return std::make_unique<BoxStatusBar>(tray);
  }
}

const MessageMap& TrayStatusBar::Messages() {
  // CBN_SELENDOK reports an accepted choice, unlike CBN_SELCHANGE, which also comes for lines
  // merely passed with the arrow keys in the open list.
  static const MessageMap map{ProgressStatusBar::Messages(),
                              {
                                  On(WM_SETFONT, &TrayStatusBar::OnSetFont),
                                  OnControl(kOrderCombo, CBN_SELENDOK, &TrayStatusBar::OnOrderChosen),
                                  OnControl(kShownCombo, CBN_SELENDOK, &TrayStatusBar::OnShownChosen),
                                  OnControlRange(kOrderCombo, kShownCombo, CBN_SELENDCANCEL, &TrayStatusBar::EndChoice),
                              }};
  return map;
}

TrayStatusBar* TrayStatusBar::Of(const DocTray& tray) {
  // Found by the control number that Create gives the bar; null while the tray has no frame.
  return tray.frame() ? FromHandle<TrayStatusBar>(tray.frame()->GetDlgItem(AFX_IDW_STATUS_BAR)) : nullptr;
}

bool TrayStatusBar::Create(HWND frame) {
  // The controls must exist before Update, since Fill puts them into their panes.
  if (!ProgressStatusBar::Create(frame, pane_count_, CBRS_BOTTOM, AFX_IDW_STATUS_BAR) || !CreateControls())
    return false;
  Update();
  return true;
}

bool TrayStatusBar::CreateOrderCombo() {
  if (!AddComboBox(order_, WS_VISIBLE | CBS_DROPDOWNLIST, kOrderCombo)) return false;
  SetToolTip(order_, LoadString(text::kOrderComboPrompt));
  return true;
}

bool TrayStatusBar::CreateShownCombo() {
  if (!AddComboBox(shown_, WS_VISIBLE | CBS_DROPDOWNLIST, kShownCombo)) return false;
  SetToolTip(shown_, LoadString(text::kShownComboPrompt));
  return true;
}

void TrayStatusBar::Update() {
  // Callers may ask for an update before the window exists; then nothing happens.
  if (!m_hWnd) return;
  Fill();
  LayoutItems();
  PlaceControls();
}

LRESULT TrayStatusBar::OnSetFont(WPARAM font, LPARAM redraw) {
  // The base class goes first, so that GetFont returns the new font for the combos.
  ProgressStatusBar::OnSetFont(font, redraw);
  for (OptionCombo* combo : std::initializer_list<OptionCombo*>{&order_, &shown_})
    if (combo->m_hWnd) combo->SetFont(GetFont());
  // Without panes there is nothing to fill yet. Otherwise the texts need new widths.
  if (GetCount()) Update();
  return 0;
}

// ---- Panes

void TrayStatusBar::PutLabel(int pane, unsigned label) { SetPaneFromRes(pane, SBPS_NOBORDERS, {label}); }
void TrayStatusBar::PutStretch(int pane) { SetPane(pane, SBPS_NOBORDERS | SBPS_STRETCH, {" "}); }

void TrayStatusBar::PutCount(int pane, unsigned label, unsigned count) {
  // The number goes into the next pane, which the caller must leave free.
  PutLabel(pane, label);
  SetPane(pane + 1, SBPS_NORMAL, {std::to_string(count)});
}

void TrayStatusBar::PutCombo(int pane, unsigned label, OptionCombo& combo, int chosen) {
  PutLabel(pane, label);
  // The pane is sized for the longest entry, not the chosen one, so its width doesn't change with
  // the choice. Length is counted in characters.
  std::string longest;
  for (int i = 0; i < combo.GetCount(); i++)
    if (combo.Text(i).size() > longest.size()) longest = combo.Text(i);
  SizePaneToText(pane + 1, combo, longest + " ");
  // An open list is left alone, or an update from elsewhere would move the selection while the
  // user is choosing.
  if (!combo.SendMessage(CB_GETDROPPEDSTATE)) combo.SelectIndex(chosen);
}

void TrayStatusBar::PutOrderCombo(int pane) {
  PutCombo(pane, text::kOrderPane, order_, tray_.order() == store::TrayOrder::kArrival ? 0 : 1);
}

// The entries must be in the order of ShownDirection, as its number serves as the index here and
// OnShownChosen turns the index back.
void TrayStatusBar::PutShownCombo(int pane) { PutCombo(pane, text::kShownPane, shown_, int(tray_.shown())); }

// ---- Choosing

void TrayStatusBar::DropCombo(OptionCombo& combo, OptionCombo& other) {
  // Not every bar has both lists: that of a box creates only the one for the order.
  if (!combo.m_hWnd) return;
  // The other list is closed first, so that the two are never left open together.
  if (other.m_hWnd && other.SendMessage(CB_GETDROPPEDSTATE)) other.SendMessage(CB_SHOWDROPDOWN, false);
  combo.SetFocus();
  combo.SendMessage(CB_SHOWDROPDOWN, true);
}

void TrayStatusBar::OnOrderChosen() {
  // The tray must be set before EndChoice, whose Update reads the order back from it.
  tray_.SetOrder(order_.IsArrival() ? store::TrayOrder::kArrival : store::TrayOrder::kSent);
  EndChoice();
}

void TrayStatusBar::OnShownChosen() {
  // Without a selection the index is -1, which is no direction.
  if (shown_.GetCurSel() >= 0) tray_.SetShown(ShownDirection(shown_.GetCurSel()));
  EndChoice();
}

// The list gets the keys back, unless the user has gone to another window.
void TrayStatusBar::EndChoice() {
  if (CView* view = tray_.ActiveView(); view && IsChild(m_hWnd, GetFocus())) uikit::ActivateViewFocus(*view);
  Update();
}

}  // namespace mailapp
