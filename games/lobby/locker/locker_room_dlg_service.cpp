// What a locker room reads from the service, and what it does about the service's events.
#include <algorithm>

#include "games/client/objects/game_objects.h"
#include "games/lobby/locker/locker_room_dlg.h"
#include "outside/languages/english/lobby.h"

namespace games {

void CLockerRoomDlg::Refresh() {
  RefreshChat();
  RefreshPlayers();
  RefreshParameters();
}

// The service lists the newest line first. What was said before that, such as during a game, may still come as an
// event, too, and of a game's lines there may be more than it lists. It can't be told whether a line that comes while
// the list is read stands in it, so the list is read again.
void CLockerRoomDlg::RefreshChat() {
  constexpr int kMostReadings = 2;
  const char* const count = settings().HasOption(kOptionLongLockerChat) ? ",25" : ",11";
  std::vector<CTSChatMsg> earlier, listed, meanwhile = TakeWaitingLines();
  int readings = 0;
  do {
    std::ranges::move(meanwhile, std::back_inserter(earlier));
    listed.clear();
    Browse<CTSChatMsg>(browser::kChat, "", key() + count, [&](const CTSChatMsg& line) { listed.push_back(line); });
    meanwhile = TakeWaitingLines();
  } while (!meanwhile.empty() && ++readings < kMostReadings);
  std::ranges::reverse(listed);
  chat_.Clear();
  for (const auto& lines : {earlier.size() > listed.size() ? earlier : listed, meanwhile})
    for (const CTSChatMsg& line : lines) AddChatLine(line);
}

std::vector<CTSChatMsg> CLockerRoomDlg::TakeWaitingLines() {
  std::vector<CTSChatMsg> lines;
  for (mtype kind; (kind = api()->GetAPIMessage()) != mtype::kNone;) {
    if (kind == mtype::kMessage)
      lines.push_back(api()->GetChatMsg(ChatKind::kMessage));
    else
      api()->PushAPIMessage();
  }
  return lines;
}

void CLockerRoomDlg::RefreshPlayers() {
  std::vector<CTSUser> users;
  Browse<CTSUser>(browser::kRoom, key(), "", [&](const CTSUser& user) { users.push_back(user); });
  Browse<CTSOffer>(browser::kOffer, key(), "", [&](const CTSOffer& offer) { users.emplace_back(offer); });
  players_.Replace(users);
  ListPlayers();
}

void CLockerRoomDlg::RefreshParameters() {
  Parameters read;
  Browse<CTSGameParam>(browser::kParameter, "proposal", key(),
                       [&](const CTSGameParam& parameter) { read.emplace_back(parameter.name, parameter.value); });
  parameters_ = std::move(read);
  std::vector<std::string> rows;
  for (const auto& [name, value] : parameters_) rows.push_back(skin::Cells({skin::Escape(name), skin::Escape(value)}));
  parameter_list_.SetItems(rows);
  for (CTSRadio* radio : {&show_players_, &show_parameters_}) radio->SetVisible(!parameters_.empty());
}

bool CLockerRoomDlg::OnEvent(mtype kind) {
  if ((kind >= mtype::kOffer && kind <= mtype::kDeselect) || kind == mtype::kLeft || kind == mtype::kArrived) {
    UpdatePlayerStatus(kind);
  } else if (kind == mtype::kWithdrawn) {
    OnWithdrawn();
    PostAction([this] {
      const HWND window = m_hWnd;
      ShowMessageBox(text::kLockerCancelled, MessageStyle::kBare);
      if (IsWindow(window)) ExitLocker();
    });
  } else if (kind == mtype::kMessage) {
    ProcessChatMessage();
  } else if (kind == mtype::kSetparam) {
    PostRequest("RefreshParameters", [this] { RefreshParameters(); });
  } else if (kind == mtype::kStart) {
    PostPlay(Play::kFollow);
  } else {
    return LobbyDialog::OnEvent(kind);
  }
  api()->LogMessage(kind);
  return true;
}

void CLockerRoomDlg::UpdatePlayerStatus(mtype kind) {
  const std::string player = api()->event().nickname;
  const bool is_here = kind == mtype::kLeft || kind == mtype::kArrived || api()->event().id == proposal_->id;
  const bool is_offered = kind == mtype::kOffer && (!is_here || IsProposer());
  const bool is_selected = (kind == mtype::kAccept || kind == mtype::kSelect) && player == nickname();
  if (is_offered) SendToMainWnd(kSetOfferLight, true);
  if (is_selected) SendToMainWnd(kSetSelectionLight, true);
  if (!is_here) {
    offered_elsewhere_ |= is_offered;
    selected_elsewhere_ |= is_selected;
    return;
  }
  if (players_.Apply(kind, player)) return ListPlayers();
  PostRequest("RefreshPlayers", [this] { RefreshPlayers(); });
}

void CLockerRoomDlg::ProcessChatMessage() { AddChatLine(api()->GetChatMsg(ChatKind::kMessage)); }

// "{F1}" to "{F3}" stand for three phrases, and so do "{F5}" to "{F7}".
void CLockerRoomDlg::AddChatLine(const CTSChatMsg& line) {
  constexpr std::string_view kPhraseMark = "{F", kPhraseDigits = "123567";
  constexpr unsigned kPhrases[] = {text::kLockerFirstPhrase, text::kLockerSecondPhrase, text::kLockerThirdPhrase};
  const CTSUser* speaker = players_.GetUser(line.nickname);
  if (line.text.empty() || (speaker && speaker->ignore)) return;
  const std::size_t phrase =
      line.text.starts_with(kPhraseMark) ? kPhraseDigits.find(line.text[kPhraseMark.size()]) : line.text.npos;
  chat_.AddChatLine(line.nickname,
                    phrase == line.text.npos ? line.text : LoadText(kPhrases[phrase % std::size(kPhrases)]));
}

}  // namespace games
