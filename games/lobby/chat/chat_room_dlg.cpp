/*
 * Runs the player's stay in one room. UpdateVisitors reads who is there, and from then on OnEvent
 * passes arrivals and departures to ProcessVisitors and lines to ProcessChatMessage, which also
 * shows the player's own lines after OnOK has sent them. visitors_ is the shared state: it gives
 * the rows of the visitor list, decides whose lines are accepted and remembers who is ignored.
 * After a change to it ListVisitors has to run, or rows and entries no longer match. The focus
 * keeps going back to entry_, so that typing is not interrupted.
 */
#include "games/lobby/chat/chat_room_dlg.h"

#include "games/lobby/base/lobby_layout.h"
#include "games/lobby/chat/room_filter.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr unsigned kPollTimer = 8;
constexpr int kMarkWidth = 24, kModeratorTalkHeight = 3 * skin::kRowHeight + skin::kGrid;

}  // namespace

const MessageMap& CChatRoomDlg::Messages() {
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  On(kQuitMessage, &CChatRoomDlg::OnQuit),
                                  OnCommandRange(kChatArea, kNoticeBoard, &CChatRoomDlg::ExitChatRoom),
                                  OnCommand(kVisitorList, &CChatRoomDlg::OnClickChatroomVisitorlist),
                                  OnCommand(kChatLines, &CChatRoomDlg::OnClickLines),
                                  OnCommand(kModeratorTalk, &CChatRoomDlg::OnClickLines),
                              }};
  return map;
}

skin::Form CChatRoomDlg::Layout() {
  using namespace skin;
  visitor_list_.SetColumns({0, kMarkWidth});
  Items talk{Put(lines_, kChatLines), Put(entry_, kEntry).Focused()};
  // Official and temporary rooms have no separate box for what the moderator says.
  if (room_.kind != kOfficialRoom && room_.kind != CTSChatRoom::kTemporary)
    talk.insert(talk.begin(), Put(moderator_talk_, kModeratorTalk).Height(kModeratorTalkHeight));
  return LobbyPanel(Title(text::kRoomTitle),
                    {Field(text::kRoomName, Put(name_, 0, room_.name)),
                     Above(text::kRoomVisitors, Put(visitor_list_, kVisitorList)), EntryHint(text::kRoomPrompt)},
                    std::move(talk),
                    {Button(kNewProposal, text::kRoomNewProposal), Button(kNoticeBoard, text::kRoomNoticeBoard),
                     Button(kChatArea, text::kRoomChatArea)});
}

bool CChatRoomDlg::OnInitDialog() {
  InitDialog();
  StartPolling(kPollTimer);
  PostRequest("UpdateVisitors", [this] { UpdateVisitors(); });
  return true;
}

bool CChatRoomDlg::OnEvent(mtype kind) {
  // This relies on the order of mtype: the events of a room lie between kForumArrived and
  // kForumChat, and whatever lies between those two is taken as a departure.
  if (kind < mtype::kForumArrived || kind > mtype::kForumChat) return LobbyDialog::OnEvent(kind);
  api()->LogMessage(kind);
  if (kind != mtype::kForumChat)
    ProcessVisitors(kind == mtype::kForumArrived ? CTSPLAYER_TYPE::kArrived : CTSPLAYER_TYPE::kLeft);
  else if (const std::string& speaker = api()->event().nickname; speaker == nickname() || visitors_.GetUser(speaker))
    ProcessChatMessage();
  return true;
}

// ---- Visitors

void CChatRoomDlg::UpdateVisitors() {
  Browse<CTSUser>(browser::kForumWho, std::to_string(room_.id), "", [this](CTSUser visitor) {
    visitor.presence = presence::kOnline;
    visitors_.push_back(visitor);
  });
  // The moderator has a row even while absent, marked as offline and placed first.
  if (!visitors_.GetUser(room_.owner)) {
    CTSUser& moderator = *visitors_.emplace(visitors_.begin());
    moderator.nickname = room_.owner;
    moderator.presence = presence::kOffline;
  }
  ListVisitors();
}

// Builds all rows anew in the order of visitors_, so that a clicked row can be used as an index
// into it.
void CChatRoomDlg::ListVisitors() {
  std::vector<std::string> rows;
  for (const CTSUser& visitor : visitors_)
    rows.push_back(skin::Cells({skin::Escape(visitor.nickname), PlayerMark(visitor, visitor.nickname == room_.owner,
                                                                           visitor.presence != presence::kOffline)}));
  visitor_list_.SetItems(rows);
}

// Somebody who arrives while the list is being read is in it already.
void CChatRoomDlg::ProcessVisitors(CTSPLAYER_TYPE how) {
  CTSUser user;
  api()->GetUser(how, user);
  user.presence = how == CTSPLAYER_TYPE::kArrived ? presence::kOnline : presence::kOffline;
  CTSUser* known = visitors_.GetUser(user.nickname);
  // Only the moderator keeps a row after leaving and is merely marked offline. On the moderator's
  // return the entry is found again and set to online, which avoids a second row.
  if (how == CTSPLAYER_TYPE::kLeft && user.nickname != room_.owner)
    visitors_.RemoveUser(user.nickname);
  else if (known)
    known->presence = user.presence;
  else
    visitors_.push_back(user);
  ListVisitors();
}

void CChatRoomDlg::OnClickChatroomVisitorlist() {
  const int row = visitor_list_.GetListIndex();
  // While a details window is open, a click opens no other.
  if (chained_child_ || row == CTSListBox::kNone) return Focus(entry_);
  visitor_list_.SetListIndex(CTSListBox::kNone);
  const std::string& visitor = visitors_[row].nickname;
  // Neither the moderator nor the player's own entry can be ignored.
  const bool may_ignore = visitor != room_.owner && visitor != nickname();
  OpenPlayerDetails(kIdChatPlayerDetails, visitor, kClosePlayerDetails | (may_ignore ? kIgnorePlayer : 0u), &visitors_);
}

LRESULT CChatRoomDlg::OnQuit(WPARAM child_id, LPARAM code) {
  if (child_id != kIdChatPlayerDetails) return LobbyDialog::OnQuit(child_id, code);
  ClosePlayerDetails();
  // The details window was given visitors_ itself and may have marked a player as ignored, so the
  // marks are drawn again.
  ListVisitors();
  Focus(entry_);
  return 0;
}

// ---- Lines

// The player goes on typing.
void CChatRoomDlg::OnClickLines(UINT list) {
  Find<CTSListBox>(list)->SetListIndex(CTSListBox::kNone);
  Focus(entry_);
}

// Takes the line from the API before it looks at the speaker, so an ignored player's line is
// fetched and then dropped. The moderator's lines go into both lists.
void CChatRoomDlg::ProcessChatMessage() {
  const CTSChatMsg line = api()->GetChatMsg(ChatKind::kRoomLine);
  if (const CTSUser* speaker = visitors_.GetUser(line.nickname); speaker && speaker->ignore) return;
  lines_.AddChatLine(line.nickname, line.text);
  if (line.nickname != room_.owner) return;
  moderator_talk_.AddChatLine(line.nickname, line.text);
  moderator_talk_.ScrollToEnd();
}

// The line leaves the entry before it is sent, so the player can type the next one at once. If
// sending fails, GiveBack returns it to the entry. A line of nothing but spaces comes back empty
// from TakeLine and is not sent.
void CChatRoomDlg::OnOK() {
  const std::string line = entry_.TakeLine();
  if (line.empty()) return;
  PostInBackground(
      "SendMessage",
      [=, this] {
        api()->SendChatMessage(room_.id, line);
        ProcessChatMessage();
      },
      [=, this](bool is_sent) {
        if (!is_sent) entry_.GiveBack(line);
      });
}

// The window closes even when the service has refused.
void CChatRoomDlg::ExitChatRoom(UINT button) {
  const Result result = button == kNoticeBoard ? kToNoticeBoard : button == kNewProposal ? kToNewProposal : kToChatArea;
  PostRequest(
      "ExitChatRoom", [this] { api()->ExitChat(room_.id); },
      [=, this](bool) {
        StopTimer();
        SendQuit(result);
      });
}

}  // namespace games
