/*
 * Puts up a waiting window, then ends the connection in a request that the window posts to itself,
 * so the dialog is set up before the line is dropped. OnDisconnect paints, logs, disconnects and
 * quits, in that order.
 */
#include "games/app/dialogs/disconnect_dlg.h"

#include "games/app/dialogs/connecting_dlg.h"
#include "games/client/api/client_api.h"
#include "outside/languages/english/app.h"
#include "outside/skin/pictures.h"

namespace games {
namespace {

constexpr UINT kDisconnectRequest = kFirstRequestMessage;

}  // namespace

const MessageMap& CDisconnectDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(), {On(kDisconnectRequest, &CDisconnectDlg::OnDisconnect)}};
  return map;
}

skin::Form CDisconnectDlg::Layout() {
  return WaitingForm(picture::kSkinUnplug,
                     {skin::Put(heading_, 0, text::kDisconnectingTitle), skin::Put(wait_, 0, text::kPleaseWait)});
}

bool CDisconnectDlg::OnInitDialog() {
  InitDialog();
  PostEvent(kDisconnectRequest);
  return true;
}

LRESULT CDisconnectDlg::OnDisconnect(WPARAM, LPARAM) {
  const auto disconnect = [this] {
    // Paints now instead of leaving it to a later paint message, so the text is visible before
    // tsDisconnect begins.
    RedrawWindow(GetParent(), nullptr, RDW_ALLCHILDREN | RDW_UPDATENOW);
    api()->LogEvent(this, "Ending connection");
    tsDisconnect();
    SendQuit(0);
  };
  return Request("OnDisconnect", disconnect, WhenHeld::kGoOn);
}

}  // namespace games
