/*
 * Shows the rooms that pass the filter and leads on to a room, to the dialogs for creating and
 * searching, or out of the chat area. Resume starts the polling and a Refresh, which reads the
 * rooms into rooms_ and list_ in step, so that a clicked row finds its room. All children report
 * to OnQuit, which decides whether to enter a room, read the list again or pass the report on. The
 * timer runs only while this window is in use: EnterChatRoom stops it, and Resume starts it again
 * when the room has reported 0.
 */
#include "games/lobby/chat/chat_area_dlg.h"

#include "games/lobby/base/lobby_layout.h"
#include "games/lobby/chat/chat_create_dlg.h"
#include "games/lobby/chat/chat_search_dlg.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr unsigned kPollTimer = 10;
constexpr int kModeratorWidth = 120, kVisitorsWidth = 64;

}  // namespace

const MessageMap& CChatAreaDlg::Messages() {
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  On(kQuitMessage, &CChatAreaDlg::OnQuit),
                                  On(kUpdateAccessMessage, &CChatAreaDlg::UpdateAccess),
                                  OnCommand(kRoomList, &CChatAreaDlg::OnClickChatareaProps),
                                  OnCommand(kRefresh, &CChatAreaDlg::Refresh),
                                  OnCommand(kCreate, &CChatAreaDlg::OpenDialog),
                                  OnCommand(kSearch, &CChatAreaDlg::OpenDialog),
                                  OnCommand(kDiary, &CChatAreaDlg::Leave),
                                  OnCommand(kNoticeBoard, &CChatAreaDlg::Leave),
                              }};
  return map;
}

skin::Form CChatAreaDlg::Layout() {
  using namespace skin;
  list_.SetHeadings({{LoadText(text::kAreaModeratorColumn), kModeratorWidth},
                     {LoadText(text::kAreaNameColumn)},
                     {LoadText(text::kAreaVisitorsColumn), kVisitorsWidth}});
  return LobbyPanel(TitleWithRefresh(Title(text::kAreaTitle), Label(ConnectionName()), refresh_, kRefresh),
                    {Heading(text::kAreaRoomsHeading), Field(text::kAreaUsers, Put(users_, kUsers)),
                     Field(text::kAreaVisitors, visitors_), Field(text::kAreaRooms, room_count_),
                     Column({Heading(text::kAreaFilterHeading), Field(text::kAreaModerator, moderator_filter_),
                             Field(text::kAreaName, name_filter_), Field(text::kAreaType, kind_filter_)})},
                    {Put(list_, kRoomList).Focused()},
                    {Button(kCreate, text::kLobbyCreate), Button(kSearch, text::kLobbySearch),
                     Button(kNoticeBoard, text::kAreaNoticeBoard), Button(kDiary, text::kAreaDiary),
                     Button(kChatArea, text::kAreaChatArea).Disabled()});
}

bool CChatAreaDlg::OnInitDialog() {
  InitDialog();
  Resume();
  return true;
}

// Serves both the first opening and the return from a room.
void CChatAreaDlg::Resume() {
  AwaitTyping();
  StartPolling(kPollTimer);
  Refresh();
}

// ---- The list

void CChatAreaDlg::Refresh() {
  ShowFilter();
  // The list and rooms_ are emptied together, in the same request that fills them again, because a
  // row number is used as an index into rooms_.
  PostRequest("UpdateChatRooms", [this] {
    for (CTSText* count : {&users_, &visitors_, &room_count_}) count->SetCaption("0");
    list_.ResetContent();
    rooms_.clear();
    users_.SetCaption(std::to_string(ReadCensus().first_count));
    UpdateChatRooms();
  });
}

void CChatAreaDlg::ShowFilter() {
  // Indexed by RoomFilter::Kind, so the texts must keep the order of that enum.
  constexpr unsigned kKinds[] = {text::kAreaAllRooms, text::kAreaOfficialOnly, text::kAreaPlayerOnly};
  moderator_filter_.SetCaption(filter_.moderator.empty() ? LoadText(text::kAreaAnyModerator) : filter_.moderator);
  name_filter_.SetCaption(filter_.name.empty() ? LoadText(text::kAreaAnyName) : filter_.name);
  kind_filter_.SetCaption(LoadText(kKinds[static_cast<int>(filter_.kind)]));
}

void CChatAreaDlg::UpdateChatRooms() {
  // All rooms and official rooms are read from the same source, and there only the key tells the
  // two apart.
  const browser kind = filter_.kind == RoomFilter::Kind::kPlayers ? browser::kForum : browser::kRegistryForum;
  std::int64_t visitors = 0;
  Browse<CTSChatRoom>(kind, "", filter_.Key(), [&](const CTSChatRoom& room) {
    AddChatRoom(room);
    // The totals grow with each room that arrives: rooms with 3 and 4 visitors show 3 and then 7.
    visitors_.SetCaption(std::to_string(visitors += room.visitors));
    room_count_.SetCaption(std::to_string(rooms_.size()));
  });
}

void CChatAreaDlg::AddChatRoom(const CTSChatRoom& room) {
  // The brackets are only for display. rooms_ keeps the plain name.
  const std::string name = room.kind == kOfficialRoom && state().user_forums ? "[" + room.name + "]" : room.name;
  rooms_.push_back(room);
  list_.AddItem(skin::Cells({skin::Escape(room.owner), skin::Escape(name), std::to_string(room.visitors)}));
}

// ---- Entering a room

void CChatAreaDlg::OnClickChatareaProps() {
  const int row = list_.GetListIndex();
  if (row == CTSListBox::kNone) return;
  list_.SetListIndex(CTSListBox::kNone);
  // These numbers date from the last refresh. With a limit of 2, a room with 1 visitor is tried
  // and one with 2 is refused here. The service can still refuse a room that has filled up since,
  // and EnterChatRoom handles that.
  if (rooms_[row].visitors < rooms_[row].visitor_limit) return EnterChatRoom(rooms_[row]);
  // The handle is copied first because this object may be gone when the message box closes. Until
  // IsWindow has confirmed the window, no member may be touched.
  const HWND window = m_hWnd;
  ShowMessageBox(text::kAreaRoomFull);
  if (IsWindow(window)) DropWaitingInput();  // The connection may have ended meanwhile.
}

// Both lambdas hold their own copy of the room, since the caller's may be an element of rooms_ or
// a local variable that is gone when they run. The main window gets a pointer to such a copy. It
// is valid only during SendMessage, so the receiver must copy the room before it returns.
void CChatAreaDlg::EnterChatRoom(const CTSChatRoom& room) {
  PostRequest(
      "EnterChatRoom", [=, this] { api()->EnterChat(room.id); },
      [=, this](bool entered) {
        if (!entered) return DropWaitingInput();
        StopTimer();
        AfxGetMainWnd()->SendMessage(kShowDialogMessage, kIdChatRoom, LPARAM(&room));
      });
}

// ---- Other windows

void CChatAreaDlg::OpenDialog(UINT button) {
  if (chained_child_) return;
  // OnQuit posts the matching true when the dialog has reported.
  PostToMainWnd(kUpdateAccessMessage, false);
  button == kCreate ? OpenChild(new CChatCreateDlg(this)) : OpenChild(new CChatSearchDlg(this, filter_));
}

LRESULT CChatAreaDlg::OnQuit(WPARAM child_id, LPARAM code) {
  if (child_id == kIdChatRoom) {
    // A room's code other than 0 ends this window too and is passed on as its own result.
    code ? SendQuit(code) : Resume();
    return 0;
  }
  if (child_id != kIdChatCreate && child_id != kIdChatSearch) return ReportToParent(code), 0;
  if (!chained_child_) return 0;
  // The room and the filter are copied out of the dialog before DestroyChild, which ends the
  // object that holds them. After CANCEL the code is 0, and neither the filter nor the list
  // changes.
  std::optional<CTSChatRoom> room;
  if (auto* create = dynamic_cast<CChatCreateDlg*>(chained_child_); create && code) room = create->result();
  if (auto* search = dynamic_cast<CChatSearchDlg*>(chained_child_); search && code) filter_ = search->filter();
  DestroyChild(chained_child_);
  PostToMainWnd(kUpdateAccessMessage, true);
  if (code) room ? EnterChatRoom(*room) : Refresh();
  return 0;
}

}  // namespace games
