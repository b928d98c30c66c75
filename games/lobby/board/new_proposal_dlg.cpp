/*
 * Lets the player propose a game for now or for a later time. The choice of a game starts a
 * request for its attributes, which fill in the number of players and later limit it. OnAccept
 * checks the entries on the spot and posts CreateProposal, and the dialog closes only when that
 * has succeeded. Requests run later from the message loop, in the order of their posting.
 */
#include "games/lobby/board/new_proposal_dlg.h"

#include "games/client/texts.h"
#include "outside/languages/english/lobby.h"
#include "platform/base/clock.h"

namespace games {

const MessageMap& CNewProposalDlg::Messages() {
  static const MessageMap map{ProposalForm::Messages(),
                              {
                                  OnControl(kGames, skin::kChanged, &CNewProposalDlg::UpdatePlayers),
                                  OnCommand(kGameFaq, &CNewProposalDlg::OnClickGameHelp),
                              }};
  return map;
}

skin::Form CNewProposalDlg::Layout() {
  using namespace skin;
  constexpr int kPlayersDigits = 3, kPlayersWidth = 40;
  most_players_.SetFilter(kDigits);
  most_players_.SetMaxLength(kPlayersDigits);
  // One reading of the clock fills all the fields, so date and time agree even at midnight.
  const Moment now = Now();
  date_.Set(now.date);
  hour_.Set(now.hour);
  minute_.Set(now.minute);
  now_.SetValue(true);
  Items at = date_.Layout(kFirstNumber, IsMonthFirst());
  at.insert(at.begin(), Put(dated_, kAt, text::kProposalAt));
  at.insert(at.end(), {NumberWithLabel(hour_, kHour, text::kProposalHour),
                       NumberWithLabel(minute_, kMinute, text::kProposalMinute)});
  return Panel(text::kProposalTitle, text::kProposalOpponent,
               {Above(text::kProposalMostPlayers, Put(most_players_, kMostPlayers).Width(kPlayersWidth))},
               {Put(now_, kNow, text::kFormNow), Row(std::move(at))}, {Button(kGameFaq, text::kLobbyGameFaq)});
}

bool CNewProposalDlg::OnInitDialog() {
  InitDialog();
  for (const CTSGame& game : settings().games) {
    // A game that is passed over goes into neither list, because game() uses the row in games_ as
    // an index into game_names_.
    if (!game.selected || !game.supported || !game.proposable) continue;
    game_names_.push_back(game.code);
    games_.AddItem(skin::Escape(game.code));
  }
  games_.SetListIndex(game_names_.empty() ? CTSListBox::kNone : 0);
  PostRequest("RefreshClubs", [this] { RefreshClubs(); });
  UpdatePlayers();
  return true;
}

std::string CNewProposalDlg::game() const {
  return games_.GetListIndex() == CTSListBox::kNone ? "" : game_names_[games_.GetListIndex()];
}

void CNewProposalDlg::UpdatePlayers() {
  // The last game's limits go at once, as the new ones come only when the request runs.
  attributes_ = {};
  most_players_.SetText("0");
  accept_.SetEnabled(!game().empty());
  if (game().empty()) return;
  PostRequest("UpdatePlayers", [this] {
    attributes_ = ReadGameAttributes(game());
    SetEditNumber(most_players_, attributes_.maxPlayers);
  });
}

void CNewProposalDlg::OnAccept() {
  const std::optional<Moment> moment = NextMoment(Now(), date_.Get(), hour_.Get(), minute_.Get());
  const bool is_for_now = now_.GetValue();
  // A bad date matters only when the proposal isn't for now.
  if (!is_for_now && !moment) {
    ShowMessageBox(text::kProposalBadDate);
  } else if (game().empty()) {
    // This check and those below show their own messages, and the first that fails keeps the rest
    // from being asked.
    ShowMessageBox(text::kProposalNoGame);
  } else if (IsGameInstalled(game(), text::kProposalGameMissing, text::kProposalLauncherMissing) && CheckPlayers()) {
    // moment has a value whenever it is used here, since the first branch has taken the other
    // case.
    const std::string time = is_for_now ? std::string(CTSProposal::kNow) : moment->Text(state().utc_dates);
    PostRequest(
        "CreateProposal", [=, this] { CreateProposal(time); },
        [this](bool created) {
          // After a failure the dialog stays open with what was entered.
          if (created) SendQuit(1);
        });
  }
}

bool CNewProposalDlg::CheckPlayers() {
  const long players = GetEditNumber(most_players_);
  if (InRange(players, attributes_.minPlayers, attributes_.maxPlayers)) return true;
  // The number is out of range here, so if it isn't above the most it is below the least: with
  // limits of 2 and 4, 5 is answered with 4, and 1 with 2.
  ShowMessageBox(players > attributes_.maxPlayers ? ClientText(text::kProposalTooMany, attributes_.maxPlayers)
                                                  : ClientText(text::kProposalTooFew, attributes_.minPlayers));
  return false;
}

void CNewProposalDlg::CreateProposal(const std::string& time) {
  constexpr DWORD kRoomOpens = 200;  // A service may need a moment before the locker room can be entered.
  CTSProposal proposal;
  proposal.proposer = nickname();
  proposal.game = game();
  proposal.club = club();
  proposal.opponent = player_.GetText();
  // The box takes three digits at most, so what is typed fits into 16 bits.
  proposal.places = static_cast<std::int16_t>(GetEditNumber(most_players_));
  proposal.lowest_skill = static_cast<std::int16_t>(skill_.GetLowerSetting());
  proposal.highest_skill = static_cast<std::int16_t>(skill_.GetUpperSetting());
  proposal.time = time;
  api()->CreateObj(proposal);
  // For a later time created_ is left as it was, and there is no wait.
  if (time != CTSProposal::kNow) return;
  created_ = std::make_shared<CTSProposal>();
  created_->Assign(api()->GetObject());
  Sleep(kRoomOpens);
}

}  // namespace games
