// The messages that the client's windows send one another.
#pragma once

#include "platform/base/types.h"
#include "platform/window/messages.h"

namespace games {

enum : UINT {
  // To the main window: show a window. wParam is its CTSDIALOG_ID, and lParam is
  //   kIdChatRoom      a const CTSChatRoom*
  //   kIdLockerRoom    a const std::shared_ptr<CTSProposal>*
  //   kIdNews          a help page: kHelpContents, kHelpGames, or the page's name as a const char*
  //   kIdMail, Pager   a const char*: kPlayerMark and a nickname, or kClubMark and a club
  //   kIdChannelInfo   the channel information window's request
  //   kIdContextHelp   the id of the dialog to explain
  //   kIdGameSession   1 when this player joins a game that another started
  // Whatever carries a pointer is sent, never posted.
  kShowDialogMessage = WM_APP,
  kUpdateAccessMessage = WM_APP + 1,  // sent; wParam: whether the window's own controls are enabled
  kLayoutMessage = WM_APP + 2,        // to the main window; wParam: whether to repaint
  kEnableQuitMessage = WM_APP + 3,    // posted to the main window; wParam: whether Quit is enabled
  kStatusMessage = WM_APP + 4,        // sent to the main window; wParam: a StatusRequest
  // To a dialog with wParam 0: close. The dialog posts it on to its parent with its id in wParam. lParam is its result.
  kQuitMessage = WM_APP + 5,
  kPagerMessage = WM_APP + 7,           // sent to the main window; wParam: a const CTSPagerMsg*
  kFirstRequestMessage = WM_APP + 100,  // from here up, a window's own requests
};

constexpr char kPlayerMark = 'P', kClubMark = 'C';
enum : LPARAM { kHelpContents = 0, kHelpGames = 2 };

enum StatusRequest : WPARAM {
  kSetSelectionLight = 1,  // lParam: on or off
  kSetOfferLight = 2,      // lParam: on or off
  kGetMinutesLeft = 3,     // lParam: an int* for the minutes that parental control still allows
  kSetGameIndicator = 4,   // lParam: on or off
  kGetServerClock = 5,     // lParam: a std::int64_t* for the server's time, in seconds since 1970
  kSetServerClock = 6,     // lParam: a const std::int64_t*
};

}  // namespace games
