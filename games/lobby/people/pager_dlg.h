// Sends short pages to a player or a club, and shows those that arrive. The main window makes it once.
#pragma once

#include <set>
#include <string>

#include "games/lobby/base/chat_list.h"
#include "games/lobby/base/lobby_dialog.h"
#include "games/lobby/people/squelch_book.h"

namespace games {

class cPagerDlg : public LobbyDialog {
 public:
  enum : unsigned {
    kConversation = 18005,
    kToPlayer = 18010,
    kToClub,
    kMessageBox,
    kRecipientBox = 18014,
    kSend = 18016,
    kCancel,
    kDontDisturb = 18019,
    kSquelch,
  };

  explicit cPagerDlg(CWnd* parent);

  void Show(std::string_view name, bool to_player);  // for the player, who is to type a page
  void Hide() { HideDialog(); }
  void EndSession();  // hides it; the service forgets "Don't disturb me" with the login
  void PagerMessage(const CTSPagerMsg& page);
  const MessageMap& Messages() override;
  bool LetsPlayerGoOn(HWND control) const override { return control != GetDlgItem(kSquelch); }

 private:
  struct Page {
    bool to_club;
    std::string recipient, text;
  };

  skin::Form Layout() override;
  void Open(std::string_view name, bool to_player, OpenedBy opened_by);
  void OnCancel() override { SendQuit(0); }
  void OnOK() override { recipient_.SetFocus(); }  // Enter, while no name is given
  void Address(std::string_view name, bool to_player);
  bool DoSquelch(const CTSPagerMsg& page);
  void AddPage(std::string_view speaker, std::string_view text);
  void AddServiceLine(std::string_view text);

  void OnClickSendButton();
  void OnSendPage(const Page& page);
  void GiveBack(const Page& page);
  void OnDontDisturb();
  void OnClickRecipientKind();
  void ShowRecipientKind();
  void OnBoxChanged();
  void OnSelectionChanged();
  void OnClickPagerlistbox();
  void OnClickPgtsSquelch();

  SquelchBook squelched_;
  std::set<std::string> awaiting_answer_;  // squelched players whose automatic answer is on its way
  unsigned refusal_ = 0;                   // why the page can't be sent, until the player is told
  std::string cut_off_;  // the player who was writing a page when the session ended, and can go on with it
  ChatList conversation_{ChatList::kAllRows};
  CTSRadio to_player_{1}, to_club_{1}, dont_disturb_;
  CTSText recipient_label_{CTSText::kLabel};
  CTSEditBox recipient_, message_;
  CTSButton send_;
};

}  // namespace games
