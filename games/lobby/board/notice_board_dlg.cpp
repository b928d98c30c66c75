/*
 * Shows the service's proposals as rows, and turns a click on a row into entry to its locker room.
 * One window serves as notice board and as diary, told apart by the dialog id that ShowAs sets.
 * Refresh posts a request that empties and refills the list, and proposals_ has to follow it row
 * for row, because a click finds its proposal by row number. Forms for searching and proposing
 * take the panel's place, and their reports come back through OnQuit to OnFormClosed. Entering a
 * locker room stops the polling, which starts again when that room reports.
 */
#include "games/lobby/board/notice_board_dlg.h"

#include "games/client/base/product_key.h"
#include "games/lobby/base/lobby_layout.h"
#include "games/lobby/board/new_proposal_dlg.h"
#include "games/lobby/board/search_options.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr unsigned kPollTimer = 6;
constexpr int kProposerWidth = 112, kTimeWidth = 76, kSlotsWidth = 40, kSkillWidth = 48;
constexpr std::string_view kSearchValue = "NBSearch";  // "1" when the player looks for their own games

}  // namespace

CNoticeBoardDlg::CNoticeBoardDlg(CWnd* parent) : LobbyDialog(parent, kPanelStyle) {
  // Only the wish for one's own games outlasts a session. A missing value or "0" leaves the filter
  // at any game.
  if (ReadTessarilRegistry("", kSearchValue).starts_with('1')) filter_.games = ProposalFilter::Games::kMine;
}

const MessageMap& CNoticeBoardDlg::Messages() {
  using Self = CNoticeBoardDlg;
  // Both listing buttons share OnClickListing, which tells them apart by the id it receives.
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  On(kQuitMessage, &Self::OnQuit),
                                  On(kUpdateAccessMessage, &Self::UpdateAccess),
                                  OnCommand(kRefresh, &Self::Refresh),
                                  OnCommand(kDiary, &Self::OnClickListing),
                                  OnCommand(kNoticeBoard, &Self::OnClickListing),
                                  OnCommand(kCreate, &Self::OnClickNbCreateprop),
                                  OnCommand(kSearch, &Self::OnClickNbEditsearch),
                                  OnCommand(kChatArea, &Self::OnClickNbChat),
                                  OnCommand(kProposalList, &Self::OnClickNbProps),
                                  OnControl(kProposalList, skin::kRightClicked, &Self::OnRightButtonUpNbProps),
                              }};
  return map;
}

skin::Form CNoticeBoardDlg::Layout() {
  using namespace skin;
  // The order has to match the cells that AddProposal builds. The game column is the one given no
  // width.
  list_.SetHeadings({{LoadText(text::kBoardGameColumn)},
                     {LoadText(text::kBoardProposerColumn), kProposerWidth},
                     {LoadText(text::kBoardTimeColumn), kTimeWidth},
                     {LoadText(text::kBoardSlotsColumn), kSlotsWidth},
                     {LoadText(text::kBoardSkillColumn), kSkillWidth}});
  return LobbyPanel(
      TitleWithRefresh(Put(title_), connection_, refresh_, kRefresh),
      {Heading(text::kBoardProposalsHeading), Field(text::kBoardUsers, Put(users_, kUsers)),
       Field(text::kBoardPlayers, players_), Field(text::kBoardProposals, count_), Heading(text::kLobbySearch),
       Field(text::kLobbyGame, game_), Field(text::kLobbyClub, club_), Field(text::kLobbyProposer, proposer_),
       Field(text::kLobbyTime, time_), Field(text::kLobbySkill, skill_)},
      {Put(list_, kProposalList).Focused()},
      {Button(kCreate, text::kLobbyCreate), Put(search_, kSearch, text::kLobbySearch),
       Put(notice_board_, kNoticeBoard, text::kLobbyNoticeBoard), Put(diary_, kDiary, text::kBoardDiary),
       Button(kChatArea, text::kBoardChatArea)});
}

// ---- Showing

void CNoticeBoardDlg::Show(ShowType type) {
  const Moment now = Moment::Local(ServerClock());
  // Each showing puts the range back to the present day, while the rest of the filter stays as the
  // player left it.
  filter_.dates = {now.year, now.date, now.date};
  for (CTSText* count : {&users_, &players_, &count_}) count->SetCaption("0");
  connection_.SetCaption(ConnectionName());
  // kDiaryIfAny starts out as the notice board, and CheckMydiary changes it later if it finds an
  // entry.
  ShowAs(type == ShowType::kDiary ? kIdDiary : kIdNoticeBoard);
  AwaitTyping();
  Focus(list_);
  StartPolling(kPollTimer);
  // The form opens before any list has been read. The flag makes OnFormClosed read one even after
  // CANCEL.
  is_stale_ = type == ShowType::kNewProposal;
  if (is_stale_) return OpenForm(new CNewProposalDlg(AfxGetMainWnd()));
  // Posted ahead of the listing. UpdateProposals looks at the dialog id only when its own request
  // runs, so it uses the diary key if the panel has become the diary by then.
  if (type == ShowType::kDiaryIfAny) PostRequest("CheckMydiary", [this] { CheckMydiary(); });
  Refresh();
}

void CNoticeBoardDlg::Hide() {
  // Requests go first, since theirs would be the code that fills the list again after it is
  // emptied below.
  DropRequests();
  CloseChild();
  StopTimer();
  list_.ResetContent();
  proposals_.clear();
  HideDialog();
}

// Changes the headings, the buttons and the shown filter, but not the rows. A caller that needs
// the other listing must call Refresh as well.
void CNoticeBoardDlg::ShowAs(CTSDIALOG_ID id) {
  const bool is_diary = id == kIdDiary;
  title_.SetCaption(LoadText(is_diary ? text::kBoardDiary : text::kLobbyNoticeBoard));
  diary_.SetEnabled(!is_diary);
  search_.SetEnabled(!is_diary);
  notice_board_.SetEnabled(is_diary);
  Rearrange();
  ShowDialog(id);
  // Comes after ShowDialog because it asks IsDiary, which goes by the dialog id.
  RefreshFilter();
}

// Looks for at least one diary entry and adds no rows. The request that Show posts next does the
// listing.
void CNoticeBoardDlg::CheckMydiary() {
  bool has_entries = false;
  Browse<CTSProposal>(browser::kProposal, "", DiaryKey(nickname()), [&](const CTSProposal&) { has_entries = true; });
  if (has_entries) ShowAs(kIdDiary);
}

void CNoticeBoardDlg::OnClickListing(UINT button) {
  ShowAs(button == kDiary ? kIdDiary : kIdNoticeBoard);
  Refresh();
}

// ---- The list

void CNoticeBoardDlg::Refresh() {
  is_stale_ = false;
  RefreshFilter();
  // The old rows stay until the request runs. Rows and proposals_ are then emptied in one step, so
  // that a row number never points into the wrong list.
  PostRequest("UpdateProposals", [this] {
    // AddProposal writes the count only when a proposal arrives, so an empty listing depends on
    // this "0".
    for (CTSText* count : {&users_, &players_, &count_}) count->SetCaption("0");
    list_.ResetContent();
    proposals_.clear();
    const CTSCensus census = ReadCensus();
    users_.SetCaption(std::to_string(census.first_count));
    players_.SetCaption(std::to_string(census.second_count));
    UpdateProposals();
  });
}

void CNoticeBoardDlg::UpdateProposals() {
  const bool are_mine = filter_.games == ProposalFilter::Games::kMine;
  // The diary ignores the filter, so it leaves the saved choice alone. A search for one named game
  // is saved as "0" and comes back as any game.
  if (!IsDiary()) static_cast<void>(WriteTessarilRegistry("", kSearchValue, are_mine ? "1" : "0", REG_SZ));
  // Today is worked out anew for each listing, so a board left open past midnight asks for the new
  // day.
  const Moment now = Moment::Local(ServerClock());
  const std::string key =
      IsDiary() ? DiaryKey(nickname()) : filter_.Key(nickname(), {now.year, now.date, now.date}, state().utc_dates);
  Browse<CTSProposal>(browser::kProposal, "", key, [this](const CTSProposal& proposal) { AddProposal(proposal); });
}

void CNoticeBoardDlg::AddProposal(const CTSProposal& proposal) {
  using skin::Escape;
  const std::string status = proposal.IsWorldGame() ? skin::Mark(skin::ListPicture::kGlobe) : proposal.GetStatus();
  const std::string time =
      proposal.status == CTSProposal::kRunning ? LoadText(text::kBoardRunning) : ShownTime(proposal.time, app());
  // World games go to the top and others to the end. If A, W1, B and W2 arrive in that order, with
  // W1 and W2 world games, the rows read W2, W1, A, B.
  const int row = proposal.IsWorldGame() ? 0 : list_.GetCount();
  // The same row number serves both insertions, which keeps proposals_ in step with the list.
  proposals_.insert(proposals_.begin() + row, std::make_shared<CTSProposal>(proposal));
  list_.InsertItem(
      row, skin::Cells({status + " " + Escape(proposal.game), proposal.GetOnline() + " " + Escape(proposal.proposer),
                        Escape(time), std::to_string(proposal.places),
                        std::to_string(proposal.lowest_skill) + "-" + std::to_string(proposal.highest_skill)}));
  count_.SetCaption(std::to_string(proposals_.size()));
}

void CNoticeBoardDlg::RefreshFilter() {
  using Games = ProposalFilter::Games;
  using Time = ProposalFilter::Time;
  // The diary shows a filter of default values, so the player's own search doesn't appear beside a
  // listing it has no effect on.
  const ProposalFilter shown = IsDiary() ? ProposalFilter{Games::kMine} : filter_;
  const auto or_any = [this](const std::string& name, unsigned any) { return name.empty() ? LoadText(any) : name; };
  game_.SetCaption(or_any(shown.game, shown.games == Games::kMine ? text::kBoardMyGames : text::kBoardAnyGame));
  club_.SetCaption(or_any(shown.club, text::kBoardAnyClub));
  proposer_.SetCaption(or_any(shown.proposer, text::kBoardAnyone));
  // The diary is asked about first, because its default filter has the time kNow and would
  // otherwise be described as being for now.
  time_.SetCaption(IsDiary()                    ? LoadText(text::kBoardAnytime)
                   : shown.time == Time::kNow   ? LoadText(text::kBoardNow)
                   : shown.time == Time::kToday ? LoadText(text::kBoardToday)
                                                : shown.dates.Shown(settings().HasOption(kOptionMonthFirst)));
  skill_.SetCaption(SkillRange(shown.lowest_skill, shown.highest_skill));
}

// ---- Proposals

std::shared_ptr<CTSProposal> CNoticeBoardDlg::TakeSelection() {
  // The row is read before the selection is cleared. The caller gets a share in the proposal,
  // which therefore outlives a refresh that empties proposals_.
  const int row = list_.GetListIndex();
  list_.SetListIndex(CTSListBox::kNone);
  return row == CTSListBox::kNone ? nullptr : proposals_[row];
}

void CNoticeBoardDlg::OnClickNbProps() {
  const std::shared_ptr<CTSProposal> proposal = TakeSelection();
  if (!proposal) return;
  // A world game has to be installed and have a place left before entry is tried. Each refusal
  // also drops waiting input, or keys typed meanwhile could choose another row.
  if (proposal->IsWorldGame()) {
    if (!IsGameInstalled(proposal->game, text::kBoardWorldGameMissing, text::kBoardWorldLauncherMissing))
      return DropWaitingInput();
    if (proposal->places == 0) {
      ShowMessageBox(text::kBoardWorldGameFull);
      return DropWaitingInput();
    }
  }
  EnterLockerRoom(proposal);
}

void CNoticeBoardDlg::OnRightButtonUpNbProps() {
  if (const std::shared_ptr<CTSProposal> proposal = TakeSelection())
    OpenPlayerDetails(kIdBoardPlayerDetails, proposal->proposer, kClosePlayerDetails);
}

void CNoticeBoardDlg::EnterLockerRoom(const std::shared_ptr<CTSProposal>& proposal) {
  const CTSGame* game = settings().games.GetGame(proposal->game);
  // The rating matters only once a parental password is set, and only for a game found in the
  // settings.
  if (game && !settings().parental.password.empty() && !settings().GameRatingOk(*game)) {
    ShowMessageBox(text::kBoardRatingRefused);
    return DropWaitingInput();
  }
  CloseChild();
  PostRequest(
      "EnterLockerRoom", [=, this] { api()->EnterLock(proposal->id); },
      [=, this](bool entered) {
        if (!entered) return DropWaitingInput();
        SendToMainWnd(kSetSelectionLight, false);
        SendToMainWnd(kSetOfferLight, false);
        // Polling rests while the player is in the locker room. OnQuit starts it again on
        // kIdLockerRoom.
        StopTimer();
        // The address is that of this handler's own copy. A receiver that wants to keep the
        // proposal must copy the shared pointer before the message returns.
        AfxGetMainWnd()->SendMessage(kShowDialogMessage, kIdLockerRoom, LPARAM(&proposal));
      });
}

// ---- Other windows

void CNoticeBoardDlg::OnClickNbCreateprop() {
  if (HasTimeToPlay(text::kBoardNoTimeLeft)) OpenForm(new CNewProposalDlg(AfxGetMainWnd()));
}

void CNoticeBoardDlg::OnClickNbEditsearch() { OpenForm(new CSearchOptions(AfxGetMainWnd(), filter_)); }

void CNoticeBoardDlg::OpenForm(CTSDialog* form) {
  // Closing an earlier form first also releases its hold, so there is at most one hold at a time.
  CloseChild();
  EnableQuit(QuitCount::kHold);
  has_form_ = true;
  OpenChild(form);
  SetCurrentDialog(form);
  ShowWindow(SW_HIDE);
}

void CNoticeBoardDlg::CloseChild() {
  ClosePlayerDetails();
  DestroyChild(chained_child_);
  // The exchange releases the hold once for each form, however often CloseChild is called.
  if (std::exchange(has_form_, false)) EnableQuit(QuitCount::kRelease);
}

void CNoticeBoardDlg::OnFormClosed(bool accepted) {
  const auto* search = dynamic_cast<CSearchOptions*>(chained_child_);
  const auto* proposing = dynamic_cast<CNewProposalDlg*>(chained_child_);
  // The filter and the created proposal are taken from the form here, because CloseChild destroys
  // it below.
  if (search && accepted) filter_ = search->filter();
  const std::shared_ptr<CTSProposal> created = proposing ? proposing->created() : nullptr;
  SetCurrentDialog(this);
  ShowCurrentDialog(true);
  CloseChild();
  // A proposal for now leads straight to its locker room. One for later gives null with accepted
  // set, so the player sees it in the diary instead.
  if (created) return EnterLockerRoom(created);
  if (proposing && accepted) ShowAs(kIdDiary);
  if (accepted || is_stale_) Refresh();
}

LRESULT CNoticeBoardDlg::OnQuit(WPARAM child_id, LPARAM code) {
  switch (child_id) {
    case kIdBoardPlayerDetails:
      ClosePlayerDetails();
      return 0;
    case kIdLockerRoom:
      AwaitTyping();
      Focus(list_);
      StartPolling(kPollTimer);
      Refresh();
      return 0;
    case kIdNewProposal:
    case kIdSearchOptions:
      // A report may come after its form has been closed, and is then ignored.
      if (has_form_) OnFormClosed(code);
      return 0;
    default:
      // Other ids mean that this panel itself is to close, so its child goes before the parent
      // hears the code.
      CloseChild();
      ReportToParent(code);
      return 0;
  }
}

}  // namespace games
