/*
 * Offers the channels that the user's billing and protocol allow, and starts the connection to the
 * one chosen. Fill builds shown_ and list_ side by side, so a row number serves for both. The list
 * holds the selection even while pictures are shown in its place, and ApplySelection copies it to
 * the settings, from which the connection is made.
 */
#include "games/app/dialogs/channel_setup.h"

#include "games/app/session/connection_setup.h"
#include "games/news/channel_info_dlg.h"
#include "outside/languages/english/app.h"
#include "outside/skin/pictures.h"

namespace games {
namespace {

// For each number of channels, the row that each picture shows. The pictures stand in two lines:
//
//   0   1   2
//    3  5  4
constexpr int kNone = -1;
// Indexed by the number of channels, then by the picture. With four channels, picture 5 shows row
// 3 and pictures 3 and 4 stay hidden. Six channels or more are beyond the table and go to the
// list.
constexpr std::array<int, 6> kRowsOfPictures[] = {
    {kNone, kNone, kNone, kNone, kNone, kNone},
    {kNone, 0, kNone, kNone, kNone, kNone},
    {0, kNone, 1, kNone, kNone, kNone},
    {0, kNone, 1, kNone, kNone, 2},
    {0, 1, 2, kNone, kNone, 3},
    {0, 1, 2, 3, 4, kNone},
};

}  // namespace

const MessageMap& CChannelSetup::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kChannelList, skin::kChanged, &CChannelSetup::ApplySelection),
                                  OnControl(kChannelList, skin::kDoubleClicked, &CChannelSetup::OnConnect),
                                  OnCommand(kConnectButton, &CChannelSetup::OnConnect),
                                  OnCommandRange(kFirstPicture, kLastPicture, &CChannelSetup::OnPicture),
                                  On(kQuitMessage, &CChannelSetup::OnQuit),
                                  On(kUpdateAccessMessage, &CChannelSetup::UpdateAccess),
                              }};
  return map;
}

skin::Form CChannelSetup::Layout() {
  using namespace skin;
  constexpr SIZE kPictureSize{128, 120};
  constexpr int kEmblemSize = 72;
  const auto picture = [&](unsigned index) { return Put(pictures_[index], kFirstPicture + index).Size(kPictureSize); };
  // The list and the pictures share one place, since Fill shows one or the other. Picture 5 stands
  // between 3 and 4 so that a fourth channel is centred.
  return LobbyPanel(
      Title(text::kChannelsTitle),
      {Note(text::kChannelsHint), Space(), Row({Picture(picture::kSkinChannels, kEmblemSize)}).Centre(), Space()},
      {Stack({Put(list_, kChannelList), Column({Row({picture(0), picture(1), picture(2)}).Centre(),
                                                Row({picture(3), picture(5), picture(4)}).Centre()})})},
      {Put(connect_, kConnectButton, text::kConnectButton).Default()});
}

bool CChannelSetup::OnInitDialog() {
  InitDialog();
  Fill();
  return true;
}

void CChannelSetup::Fill() {
  // Emptied first, because Fill runs again when the setup closes.
  shown_.clear();
  list_.ResetContent();
  for (const CTSChannel& channel : settings().channels) {
    if (!settings().BillingSupport(channel.billing) || !settings().ProtocolSupport(channel.protocols)) continue;
    shown_.push_back(channel);
    const int row = list_.AddItem(skin::Escape(channel.name));
    if (channel.name == settings().channel) list_.SetListIndex(row);
  }
  // A remembered channel that was filtered out has no row, so this clears it from the settings
  // too.
  ApplySelection();

  const bool as_list = shown_.size() >= std::size(kRowsOfPictures);
  list_.SetVisible(as_list);
  connect_.SetVisible(as_list);
  for (std::size_t i = 0; i < kPictures; i++) {
    const int row = RowOfPicture(i);
    pictures_[i].SetVisible(row != kNone);
    if (row == kNone) continue;
    const CTSChannel& channel = shown_[std::size_t(row)];
    pictures_[i].SetGraphics(channel.bitmap);
    pictures_[i].SetCaption(channel.name);
    pictures_[i].SetToolTipText(channel.description);
  }
}

int CChannelSetup::RowOfPicture(std::size_t picture) const {
  return shown_.size() < std::size(kRowsOfPictures) ? kRowsOfPictures[shown_.size()][picture] : kNone;
}

void CChannelSetup::ApplySelection() {
  const int row = list_.GetListIndex();
  connect_.SetEnabled(row >= 0);
  settings().channel = row >= 0 ? shown_[std::size_t(row)].name : "";
}

void CChannelSetup::OnPicture(UINT id) {
  // Setting the index comes first, as ApplySelection reads the choice from the list. An unused
  // picture gives -1, which selects nothing.
  list_.SetListIndex(RowOfPicture(id - kFirstPicture));
  ApplySelection();
  OnConnect();
}

void CChannelSetup::OnConnect() {
  const CTSChannel* channel = settings().GetChannel();
  if (!settings().channel_info || !channel) return ChooseConnection();
  // Locks the selector while the description is open; OnQuit unlocks it.
  UpdateAccess(false, 0);
  // May live on the stack, because SendMessage returns after the main window has handled it.
  const ChannelInfoRequest request{m_hWnd, channel};
  ::SendMessage(parent_window(), kShowDialogMessage, kIdChannelInfo, LPARAM(&request));
}

void CChannelSetup::ChooseConnection() {
  // An empty string means success.
  if (const std::string failure = games::ChooseConnection(app()); failure.empty())
    SendQuit(kConnect);
  else
    ShowMessageBox(failure);
}

// The results of windows opened from here arrive here as well. After the setup the list is filled
// anew, as other channels may now be allowed; after a description, a result other than 0 goes on
// to connect.
LRESULT CChannelSetup::OnQuit(WPARAM id, LPARAM code) {
  if (id == kIdSetupHub) {
    Fill();
  } else if (id == kIdChannelInfo) {
    UpdateAccess(true, 0);
    if (code) ChooseConnection();
  } else {
    CTSDialog::OnQuit(id, code);
  }
  return 0;
}

LRESULT CChannelSetup::UpdateAccess(WPARAM on, LPARAM) {
  list_.SetEnabled(on);
  // Unlocking must not enable the button when no row is selected.
  connect_.SetEnabled(on && list_.GetListIndex() >= 0);
  for (CTSBitmapButton& picture : pictures_) picture.SetEnabled(on);
  EnableWindow(on);
  return 0;
}

}  // namespace games
