/*
 * Builds the locker room's window, shows the proposal and its players, and turns clicks and the
 * reports of child windows into requests. Opening it shows what is already known, starts polling
 * and posts the reading of the rest; a world game goes on to joining instead. Changes to players_
 * are shown through ListPlayers, which also works out the free places, the buttons and the lights.
 * When a game session ends, OnQuit either leaves the room or resumes polling and reads everything
 * again.
 */
#include "games/lobby/locker/locker_room_dlg.h"

#include <algorithm>

#include "games/lobby/base/lobby_layout.h"
#include "games/lobby/board/proposal_filter.h"
#include "games/lobby/locker/edit_param_dlg.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr unsigned kPollTimer = 7;
constexpr int kMarkWidth = 28, kStatusWidth = 120, kListHeight = 4 * skin::kRowHeight + skin::kGrid;
// A hex escape takes in all hex digits that follow it, so a digit or a letter from a to f right
// behind \xa3 or \xac would change the character.
constexpr std::string_view kChatSigns = " !\"\xa3$%^&*()_+-=[];'#:@~,./?><\xac`\\|";

}  // namespace

// The total starts as the free places and the proposer's own, so 3 free places give 4.
// OnInitDialog works it out again once the players are known.
CLockerRoomDlg::CLockerRoomDlg(CWnd* parent, std::shared_ptr<CTSProposal> proposal, CTSDIALOG_ID listing)
    : LobbyDialog(parent, kChildStyle, kIdLockerRoom),
      proposal_(std::move(proposal)),
      listing_(listing),
      players_(proposal_->proposer),
      all_places_(proposal_->places + 1) {
  for (CTSButton* button : {&start_, &challenge_, &join_, &withdraw_, &retract_}) button->LeaveKeyboard();
}

const MessageMap& CLockerRoomDlg::Messages() {
  using Self = CLockerRoomDlg;
  // The map is built on the first call and shared by all windows of this class, so it can't depend
  // on a single room.
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  On(kQuitMessage, &Self::OnQuit),
                                  On(kUpdateAccessMessage, &Self::UpdateAccess),
                                  On(WM_TIMER, &Self::OnTimer),
                                  OnCommand(kBack, &Self::ExitLocker),
                                  OnCommand(kStart, &Self::OnClickLockerrmStart),
                                  OnCommand(kJoin, &Self::OnClickLockerrmJoingame),
                                  OnCommand(kChallenge, &Self::OnClickLockerrmChallenge),
                                  OnCommand(kRetract, &Self::OnClickLockerrmRetract),
                                  OnCommand(kWithdraw, &Self::OnClickLockerrmWithdraw),
                                  OnCommand(kGameFaq, &Self::OnClickLockerrmGameHelp),
                                  OnCommand(kShowPlayers, &Self::OnClickShow),
                                  OnCommand(kShowParameters, &Self::OnClickShow),
                                  OnCommand(kChatList, &Self::OnClickChatList),
                                  OnCommand(kParameterList, &Self::OnClickLockerrmParameterlist),
                                  OnCommand(kPlayerList, &Self::OnClickLockerrmPlayerlist),
                                  OnControl(kPlayerList, skin::kRightClicked, &Self::OnRightButtonUpLockerrmPlayerlist),
                              }};
  return map;
}

skin::Form CLockerRoomDlg::Layout() {
  using namespace skin;
  // These four columns match the cells that ListPlayers puts in a row: nickname, mark, status and
  // online picture.
  player_list_.SetColumns({0, kMarkWidth, kStatusWidth, kMarkWidth});
  parameter_list_.SetColumns({0, 0});
  entry_.SetFilter(std::string(kLettersAndDigits).append(kAccentedLetters).append(kChatSigns));
  show_players_.SetValue(true);
  // The three buttons in the stack share one spot, and UpdateButtons shows exactly one of them.
  // The two radio buttons stay hidden until RefreshParameters finds a parameter to show.
  return LobbyPanel(
      Title(text::kLockerTitle),
      {Column({Heading(text::kLockerDetails), Field(text::kLobbyGame, game_), Field(text::kLobbyClub, club_),
               Field(text::kLobbyProposer, proposer_), Field(text::kLobbyTime, time_), Field(text::kLobbySkill, skill_),
               Field(text::kLockerSlots, Put(places_, kPlaces)), Field(text::kLockerPlayers, player_count_)}),
       Put(show_players_, kShowPlayers, text::kLockerShowPlayers).Hidden(),
       Put(show_parameters_, kShowParameters, text::kLockerShowParameters).Hidden(), Space(),
       EntryHint(text::kLobbyTypeHint)},
      {Stack({Put(player_list_, kPlayerList), Put(parameter_list_, kParameterList).Hidden()}).Height(kListHeight),
       Put(chat_, kChatList), Put(entry_, kEntry).Focused()},
      {Stack({Put(start_, kStart, text::kLockerStart), Put(challenge_, kChallenge, text::kLockerChallenge),
              Put(join_, kJoin, text::kLockerJoin)}),
       IsProposer() ? Put(withdraw_, kWithdraw, text::kLobbyWithdraw) : Put(retract_, kRetract, text::kLobbyWithdraw),
       Button(kGameFaq, text::kLobbyGameFaq),
       Button(kBack, listing_ == kIdDiary ? text::kLockerMyDiary : text::kLobbyNoticeBoard)});
}

bool CLockerRoomDlg::OnInitDialog() {
  InitDialog();
  // A request left from before this room opened would otherwise be sent as a chat line by the
  // first OnTimer.
  state().pending_locker_request = 0;
  ShowHeader();
  // With players_ still empty, taken() is 1, so the places come out unchanged: of 4 in all, 3 are
  // free.
  ListPlayers();
  StartPolling(kPollTimer);
  // The parameters are read before joining because the game is launched with them. If that fails,
  // there is nothing to join with and the room is left.
  if (proposal_->IsWorldGame()) {
    PostRequest(
        "BrowseParameters",
        [this] {
          ShowWindow(SW_HIDE);
          RefreshParameters();
        },
        [this](bool is_read) { is_read ? PostPlay(Play::kJoin) : ExitLocker(); });
    return true;
  }
  PostRequest("RefreshChat", [this] {
    api()->FindObj(*proposal_);
    // This count has to be saved before Refresh, whose ListPlayers overwrites it using the old
    // total. Say 2 places are free and one player is accepted: the constructor's total was 3, so
    // Refresh writes 3 - 2 = 1. The saved 2 plus 2 taken gives the right total of 4, and the last
    // ListPlayers puts the free places back to 2.
    const int free_places = proposal_->places;
    attributes_ = ReadGameAttributes(proposal_->game);
    ShowHeader();
    Refresh();
    all_places_ = free_places + taken();
    ListPlayers();
  });
  return true;
}

// ---- What it shows

void CLockerRoomDlg::ShowHeader() {
  game_.SetCaption(proposal_->game);
  club_.SetCaption(proposal_->club.empty() ? LoadText(text::kLockerNoClub) : proposal_->club);
  proposer_.SetCaption(proposal_->proposer);
  time_.SetCaption(ShownTime(proposal_->time, app()));
  skill_.SetCaption(SkillRange(proposal_->lowest_skill, proposal_->highest_skill));
}

// The free places follow from the players' statuses, so an event that comes twice can't miscount them.
void CLockerRoomDlg::ListPlayers() {
  std::vector<std::string> rows;
  for (const CTSUser& player : players_) {
    const bool is_proposer = player.nickname == proposal_->proposer;
    // An entry without an id doesn't wipe out one that was learnt earlier.
    if (is_proposer && player.id) proposer_id_ = player.id;
    rows.push_back(skin::Cells(
        {skin::Escape(player.nickname), PlayerMark(player, is_proposer, player.presence == presence::kLockerRoom),
         player.GetStatus(state().language_library), player.GetOnline(CTSUser::Form::kPicture)}));
  }
  player_list_.SetItems(rows);
  // The proposal is shared with whoever opened the room, so the new count is seen there too.
  proposal_->places = static_cast<std::int16_t>(all_places_ - taken());
  places_.SetCaption(std::to_string(taken()) + "/" + std::to_string(all_places_));
  player_count_.SetCaption(std::to_string(players_.size()));
  UpdateButtons();
  PutOutLights();
}

// Challenges and selections light the main window's lights until they are rejected, retracted or withdrawn.
void CLockerRoomDlg::PutOutLights() {
  const auto stands = [](const CTSUser& player) {
    return player.status == user_status::kPending || player.status == user_status::kAccepted;
  };
  // This function only puts lights out; UpdatePlayerStatus lights them. Once another proposal has
  // lit one, the room leaves it alone, since it can't tell when that offer ends.
  const bool is_challenged = IsOpen() && std::ranges::any_of(players_, stands);
  const bool is_selected = IsOpen() && players_.StatusOf(nickname()) == user_status::kAccepted;
  if (!is_challenged && !offered_elsewhere_) SendToMainWnd(kSetOfferLight, false);
  if (!is_selected && !selected_elsewhere_) SendToMainWnd(kSetSelectionLight, false);
}

void CLockerRoomDlg::OnWithdrawn() {
  // The status has to change first, because the buttons and lights that ListPlayers updates depend
  // on IsOpen().
  proposal_->status = CTSProposal::kWithdrawn;
  ListPlayers();
}

void CLockerRoomDlg::UpdateButtons() {
  constexpr char kYes = 'Y';
  const bool offers_joining = !IsOpen() && attributes_.joinWhileRunning == kYes;
  const CTSGame* game = settings().games.GetGame(proposal_->game);
  // Until the players are read, this is kUnknown, which keeps both Challenge and Retract disabled.
  const char own = players_.StatusOf(nickname());
  join_.SetVisible(offers_joining);
  start_.SetVisible(!offers_joining && IsProposer());
  challenge_.SetVisible(!offers_joining && !IsProposer());
  // Join can be visible yet disabled: a closed or withdrawn proposal isn't open, but isn't running
  // either.
  join_.SetEnabled(proposal_->status == CTSProposal::kRunning);
  // Without the first test, a minimum of 0 would enable Start at once, as taken() is at least 1.
  start_.SetEnabled(IsOpen() && attributes_.minPlayers > 0 && taken() >= attributes_.minPlayers);
  challenge_.SetEnabled(IsOpen() && game && game->selected && own == user_status::kLooking);
  withdraw_.SetEnabled(IsOpen());
  retract_.SetEnabled(IsOpen() && (own == user_status::kPending || own == user_status::kAccepted));
}

// Both radio buttons come here, and the id passed in tells which list to show.
void CLockerRoomDlg::OnClickShow(UINT radio) {
  player_list_.SetVisible(radio == kShowPlayers);
  parameter_list_.SetVisible(radio == kShowParameters);
  Focus(entry_);
}

// ---- Other windows

// Whoever has read the page goes on talking.
void CLockerRoomDlg::OnClickLockerrmGameHelp() {
  Focus(entry_);
  ShowGameHelp(proposal_->game);
}

void CLockerRoomDlg::OnClickChatList() {
  chat_.SetListIndex(CTSListBox::kNone);
  Focus(entry_);
}

void CLockerRoomDlg::OnClickLockerrmPlayerlist() {
  // The row is read before the next line clears the selection.
  const int row = player_list_.GetListIndex();
  player_list_.SetListIndex(CTSListBox::kNone);
  if (chained_child_ || row == CTSListBox::kNone) return Focus(entry_);
  const CTSUser& player = players_[row];
  const bool is_accepted = player.status == user_status::kAccepted, is_pending = player.status == user_status::kPending;
  // For an open proposal with a free place, the proposer gets reject, accept and ignore for a
  // pending player. With no place left, a rejected player leaves neither decision, so close stands
  // in for them, beside ignore.
  unsigned actions = 0;
  if (IsProposer() && IsOpen()) {
    if (is_accepted || is_pending) actions |= kRejectPlayer;
    if ((is_pending || player.status == user_status::kRejected) && proposal_->places > 0) actions |= kAcceptPlayer;
  }
  if (!actions) actions = kClosePlayerDetails;
  if (player.nickname != proposal_->proposer && player.nickname != nickname()) actions |= kIgnorePlayer;
  // The nickname is copied because players_ may be rebuilt while the details are open; OnQuit then
  // decides by name, not by row.
  examined_ = player.nickname;
  OpenPlayerDetails(kIdLockerPlayerDetails, examined_, actions, &players_);
}

void CLockerRoomDlg::OnRightButtonUpLockerrmPlayerlist() {
  const int row = player_list_.GetListIndex();
  player_list_.SetListIndex(CTSListBox::kNone);
  if (row == CTSListBox::kNone || !IsProposer() || !IsOpen()) return Focus(entry_);
  const CTSUser& player = players_[row];
  // A right click switches the decision: an accepted player is rejected, while a pending or
  // rejected one is accepted if a place is free. Other rows, the proposer's own among them, do
  // nothing.
  if (player.status == user_status::kAccepted) return Decide(player.nickname, false);
  const bool is_waiting = player.status == user_status::kPending || player.status == user_status::kRejected;
  if (!is_waiting || proposal_->places == 0) return Focus(entry_);  // The player goes on typing.
  Decide(player.nickname, true);
}

void CLockerRoomDlg::OnClickLockerrmParameterlist() {
  const int row = parameter_list_.GetListIndex();
  parameter_list_.SetListIndex(CTSListBox::kNone);
  if (chained_child_ || row == CTSListBox::kNone) return Focus(entry_);
  // The dialog takes its own copy of the proposal, so its right to change the value is settled
  // when it opens.
  OpenChild(new CEditParamDlg(this, *proposal_, parameters_[row].first, parameters_[row].second));
}

// What the code means depends on the child: a flag for the parameter dialog and the game session,
// an action for the player details.
LRESULT CLockerRoomDlg::OnQuit(WPARAM child_id, LPARAM code) {
  switch (child_id) {
    case kIdEditParam:
      DestroyChild(chained_child_);
      Focus(entry_);
      if (code) PostRequest("RefreshParameters", [this] { RefreshParameters(); });
      return 0;
    case kIdLockerPlayerDetails:
      ClosePlayerDetails();
      // The details worked on players_ itself, so the rows are built again in case an entry has
      // changed.
      ListPlayers();
      Focus(entry_);
      if (code == kAcceptPlayer || code == kRejectPlayer) Decide(examined_, code == kAcceptPlayer);
      return 0;
    case kIdNews:
    case kIdMail:
      return 0;
    case kIdGameSession:
      // A session that reports 0 has lost the connection, which ends the room with kLost.
      if (!code) {
        OnConnectionLost();
      } else if (proposal_->IsWorldGame()) {
        ExitLocker();
      } else {
        // The status is set before Refresh so that the buttons it updates no longer treat the game
        // as running. Polling has to start again because PostPlay stopped it.
        proposal_->status = CTSProposal::kClosed;
        StartPolling(kPollTimer);
        PostRequest(
            "RefreshChat", [this] { Refresh(); }, [this](bool) { Focus(entry_); });
      }
      return 0;
    default:
      ReportToParent(code);
      return 0;
  }
}

}  // namespace games
