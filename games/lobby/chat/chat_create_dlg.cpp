/*
 * Offers the official rooms beside a box for a name, and ends with a room in result_ that the
 * opener can enter. The name box and the list follow each other through OnNameChanged and
 * OnExistingChosen, and the selected row decides in OnCreate between picking a room and creating
 * one. RefreshRoomNames fills rooms_ and the list in step, because rows are used as indexes into
 * rooms_.
 */
#include "games/lobby/chat/chat_create_dlg.h"

#include <algorithm>

#include "games/client/texts.h"
#include "games/lobby/chat/room_filter.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr int kFewestVisitors = 2, kMostVisitors = 25, kListHeight = 84;

}  // namespace

const MessageMap& CChatCreateDlg::Messages() {
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  OnControl(kName, skin::kChanged, &CChatCreateDlg::OnNameChanged),
                                  OnControl(kExisting, skin::kChanged, &CChatCreateDlg::OnExistingChosen),
                                  OnCommand(kCreate, &CChatCreateDlg::OnCreate),
                                  OnCommand(kCancel, &CChatCreateDlg::OnCancel),
                              }};
  return map;
}

skin::Form CChatCreateDlg::Layout() {
  using namespace skin;
  name_.SetMaxLength(kLongestRoomName);
  limit_.Set(kMostVisitors);
  return Popup(Title(text::kCreateRoomTitle),
               {Field(text::kCreateRoomName, Put(name_, kName).Focused()),
                Field(text::kCreateRoomLimit, Put(limit_, kLimit).Width(TwoDigitBox::kWidth)),
                Put(moderated_, kModerated, text::kCreateRoomModerated),
                Above(text::kCreateRoomExisting, Put(existing_, kExisting).Height(kListHeight))},
               {Put(create_, kCreate, text::kLobbyCreate).Default().Disabled(), Button(kCancel, text::kLobbyCancel)});
}

bool CChatCreateDlg::OnInitDialog() {
  InitDialog();
  PostRequest("RefreshRoomNames", [this] { RefreshRoomNames(); });
  return true;
}

void CChatCreateDlg::RefreshRoomNames() {
  // The key of a filter for official rooms keeps the players' own rooms out of the list.
  const std::string key = RoomFilter{RoomFilter::Kind::kOfficial}.Key();
  Browse<CTSChatRoom>(browser::kRegistryForum, "", key, [this](const CTSChatRoom& room) {
    rooms_.push_back(room);
    existing_.AddItem(skin::Escape(room.name));
  });
}

// A name that equals a listed room's selects its row, and every other name clears the selection.
// OnCreate relies on this to tell a picked room from a new one.
void CChatCreateDlg::OnNameChanged() {
  const auto room = std::ranges::find(rooms_, name_.GetText(), &CTSChatRoom::name);
  existing_.SetListIndex(room == rooms_.end() ? CTSListBox::kNone : static_cast<int>(room - rooms_.begin()));
  create_.SetEnabled(!name_.GetText().empty());
}

void CChatCreateDlg::OnExistingChosen() {
  const int row = existing_.GetListIndex();
  name_.SetText(row == CTSListBox::kNone ? "" : rooms_[row].name);
}

void CChatCreateDlg::OnCreate() {
  const char kind = moderated_.GetValue() ? CTSChatRoom::kUser : CTSChatRoom::kTemporary;
  if (name_.GetText().empty()) return;
  // A picked room needs neither the right to create rooms nor a valid limit, so this case comes
  // before those checks.
  if (const int row = existing_.GetListIndex(); row != CTSListBox::kNone) {
    result_ = rooms_[row];
    // The room takes the kind chosen here in place of its own. CChatRoomDlg goes by it when it
    // decides whether to show the moderator's talk.
    result_.kind = kind;
    SendQuit(1);
  } else if (!state().user_forums) {
    ShowMessageBox(text::kCreateRoomForbidden);
  } else if (!InRange(limit_.Get(), kFewestVisitors, kMostVisitors)) {
    ShowMessageBox(ClientText(text::kCreateRoomBadLimit, kMostVisitors));
  } else {
    // result_ is filled before the report is sent, so the opener finds it complete. After a
    // failure the dialog stays open with the name ready to be changed.
    PostRequest(
        "CreateChatRoom",
        [=, this] { result_ = api()->CreateChatRoom(nickname(), name_.GetText(), limit_.Get(), kind); },
        [this](bool created) { created ? SendQuit(created) : Focus(name_); });
  }
}

}  // namespace games
