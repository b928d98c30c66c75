// The bar below a mail tray: its counts, the lists that choose its order and direction, and its button.
#pragma once

#include <memory>

#include "mailapp/shell/settings/option_combos.h"
#include "mailapp/windows/boxes/tray_kind.h"
#include "uikit/bars/progress_status_bar.h"

namespace mailapp {

class DocTray;

class TrayStatusBar : public uikit::ProgressStatusBar {
 public:
  [[nodiscard]] bool Create(HWND frame);  // as its status bar
  void Update();                          // shows the tray's state

  static TrayStatusBar* Of(const DocTray& tray);  // null without a frame

  // Nothing happens in a bar that doesn't have the list.
  void DropOrderCombo() { DropCombo(order_, shown_); }
  void DropShownCombo() { DropCombo(shown_, order_); }

  void OnUpdateCmdUI(CFrameWnd*, bool) override {}
  const MessageMap& Messages() override;

 protected:
  TrayStatusBar(DocTray& tray, int panes) : tray_(tray), pane_count_(panes) {}

  [[nodiscard]] virtual bool CreateControls() { return true; }
  virtual void Fill() = 0;

  [[nodiscard]] bool CreateOrderCombo();
  [[nodiscard]] bool CreateShownCombo();
  // Each fills two panes, a label and what it names.
  void PutOrderCombo(int pane);
  void PutShownCombo(int pane);
  void PutCount(int pane, unsigned label, unsigned count);
  void PutLabel(int pane, unsigned label);
  void PutStretch(int pane);

  DocTray& tray_;

 private:
  void PutCombo(int pane, unsigned label, OptionCombo& combo, int chosen);
  void DropCombo(OptionCombo& combo, OptionCombo& other);
  void OnOrderChosen();
  void OnShownChosen();
  void EndChoice();
  LRESULT OnSetFont(WPARAM font, LPARAM redraw);

  const int pane_count_;
  DateKindCombo order_;
  DirectionCombo shown_;
};

// The bar that suits the tray. Its frame owns and creates it.
std::unique_ptr<TrayStatusBar> MakeTrayStatusBar(DocTray& tray);

}  // namespace mailapp
