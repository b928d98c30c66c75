// What the windows that show a page share: the view, following its links, and the way back.
//
// Each is a panel: its owner holds it, calls Create once, and Hide when it has reported its closing.
#pragma once

#include "games/client/dialogs/ts_dialog.h"
#include "games/news/html.h"
#include "outside/pages/page_view.h"

namespace games {

class PageDlg : public CTSDialog {
 public:
  enum : unsigned { kPageView = 100, kBackButton, kCloseButton, kAcceptButton, kRefuseButton };

  virtual void Hide() { HideDialog(); }
  const pages::Page& page() const { return view_.page(); }
  const MessageMap& Messages() override;

 protected:
  PageDlg(CWnd* parent, DWORD style) : CTSDialog(parent, style | kPanelStyle) {}

  // The usual pop-up, with a CLOSE button unless others are given.
  skin::Form PagePopup(skin::Caption title, SIZE size, skin::Items buttons = {});
  skin::Item TitleRow(skin::Item title);  // with the button that leads back
  skin::Item View() { return skin::Put(view_, kPageView).Focused(); }
  void ShowPage(CTSDIALOG_ID id, const std::string& address);
  virtual void OnCloseButton() { SendQuit(0); }

 private:
  struct Visit {
    std::string address;
    int scroll_position;
  };

  void Open(const std::string& address);
  void OnLink();
  void OnBack();

  CHtml html_;
  pages::PageView view_;
  CTSBitmapButton back_{"Back"};
  std::vector<Visit> history_;
};

}  // namespace games
