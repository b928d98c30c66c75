/*
 * Turns a RoomFilter into controls and back again. The constructor sets the controls from the old
 * filter, and filter() builds a new one from whatever they hold at the time of the call.
 */
#include "games/lobby/chat/chat_search_dlg.h"

#include "outside/languages/english/lobby.h"

namespace games {

CChatSearchDlg::CChatSearchDlg(CWnd* parent, const RoomFilter& filter)
    : CTSDialog(parent, kDisableParentStyle | kDragStyle, kIdChatSearch) {
  all_.SetValue(filter.kind == RoomFilter::Kind::kAll);
  official_.SetValue(filter.kind == RoomFilter::Kind::kOfficial);
  players_.SetValue(filter.kind == RoomFilter::Kind::kPlayers);
  name_.SetMaxLength(kLongestRoomName);
  name_.SetText(filter.name);
  moderator_.SetText(filter.moderator);
}

RoomFilter CChatSearchDlg::filter() const {
  using enum RoomFilter::Kind;
  std::string name = name_.GetText();
  // Without a comma, find gives npos, which erase would reject with an exception. The smaller
  // value, size(), erases nothing. "Den, blue" becomes "Den".
  name.erase(std::min(name.find(','), name.size()));  // A comma would end the field.
  // The third button is not asked: if neither of the others is set, the choice is kPlayers.
  return {all_.GetValue() ? kAll : official_.GetValue() ? kOfficial : kPlayers, name, moderator_.GetText()};
}

const MessageMap& CChatSearchDlg::Messages() {
  static const MessageMap map{
      CTSDialog::Messages(),
      {OnCommand(kSearch, &CChatSearchDlg::OnSearch), OnCommand(kCancel, &CChatSearchDlg::OnCancel)}};
  return map;
}

skin::Form CChatSearchDlg::Layout() {
  using namespace skin;
  return Popup(
      Title(text::kRoomSearchTitle),
      {Field(text::kRoomSearchName, Put(name_, kName).Focused()),
       Field(text::kRoomSearchModerator, Put(moderator_, kModerator)),
       Group({Put(all_, kAllRooms, text::kRoomSearchAll), Put(official_, kOfficialOnly, text::kRoomSearchOfficial),
              Put(players_, kPlayersOnly, text::kRoomSearchPlayers)})},
      {Button(kSearch, text::kLobbySearch).Default(), Button(kCancel, text::kLobbyCancel)});
}

}  // namespace games
