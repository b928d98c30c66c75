/*
 * Supplies what the forms for proposing and for searching share: the player, skill, game, club and
 * time controls and the handling of their changes. A derived form passes its own items to Panel,
 * which places them among the common ones. The rows of the club box and club_names_ have to stay
 * in step, because a club is found by its row.
 */
#include "games/lobby/board/proposal_form.h"

#include <algorithm>

#include "games/client/objects/club.h"
#include "games/lobby/board/proposal_filter.h"
#include "outside/languages/english/lobby.h"

namespace games {

skin::Item NumberWithLabel(TwoDigitBox& box, unsigned id, skin::Caption label) {
  return skin::Row({skin::Label(std::move(label)), skin::Put(box, id).Width(TwoDigitBox::kWidth)}).Gap(skin::kGrid);
}

skin::Items DateBoxes::Layout(unsigned first_id, bool month_first) {
  // The ids follow the order on the screen. With the month first, the month box takes first_id and
  // the day box the next one; otherwise it is the other way round.
  skin::Items boxes{NumberWithLabel(day_, first_id + month_first, text::kFormDay),
                    NumberWithLabel(month_, first_id + !month_first, text::kFormMonth)};
  // The ids are already right for either order, so only the places of the boxes change here.
  if (month_first) std::swap(boxes[0], boxes[1]);
  return boxes;
}

void DateBoxes::Set(MonthDay date) {
  day_.Set(date.day);
  month_.Set(date.month);
}

ProposalForm::ProposalForm(CWnd* parent, CTSDIALOG_ID id) : LobbyDialog(parent, kChildStyle, id) {
  skill_.SetRange(ProposalFilter::kBeginner, ProposalFilter::kExpert);
  // Row 0 stands for no club, and the clubs that RefreshClubs reads come after it.
  clubs_.AddItem(skin::Escape(LoadLangString(text::kFormNoClub)));
  clubs_.SetListIndex(0);
}

const MessageMap& ProposalForm::Messages() {
  static const MessageMap map{
      LobbyDialog::Messages(),
      {
          OnCommand(kAccept, &ProposalForm::OnAccept),
          OnCommand(kCancel, &ProposalForm::OnCancel),
          OnCommand(kAnyone, &ProposalForm::OnClickAnyone),
          OnControl(kPlayer, skin::kChanged, &ProposalForm::OnPlayerChanged),
          OnControlRange(kPlayer, kLastNumber, skin::kGotFocus, &ProposalForm::OnBoxEntered),
          OnControlRange(kFirstNumber, kLastNumber, skin::kChanged, &ProposalForm::OnNumberChanged),
          OnControlRange(kFirstNumber, kLastNumber, skin::kLostFocus, &ProposalForm::OnNumberLeft),
      }};
  return map;
}

skin::Form ProposalForm::Panel(unsigned title, unsigned player_label, skin::Items more_details, skin::Items times,
                               skin::Items more_buttons) {
  using namespace skin;
  OnPlayerChanged();
  Items details{
      Column({Label(player_label), Put(anyone_, kAnyone, text::kFormAnyone), Put(player_, kPlayer)}).Gap(kGrid),
      Column({Label(text::kLobbySkill), Put(skill_, kSkill),
              Row({Put(beginner_, 0, text::kFormBeginner), Put(expert_, 0, text::kFormExpert)})})
          .Gap(kGrid)};
  // The derived form's details follow the common ones, and its buttons likewise come after OK and
  // CANCEL.
  std::ranges::move(more_details, std::back_inserter(details));
  Items buttons{Put(accept_, kAccept, text::kOk).Default(), Button(kCancel, text::kCancel)};
  std::ranges::move(more_buttons, std::back_inserter(buttons));
  return LobbyPanel(
      Title(title), std::move(details),
      {Row({Above(text::kLobbyGame, Put(games_, kGames).Focused()), Above(text::kLobbyClub, Put(clubs_, kClubs))}),
       Above(text::kLobbyTime, Column(std::move(times)).Gap(kGrid))},
      std::move(buttons));
}

void ProposalForm::RefreshClubs() {
  Browse<CTSClub>(browser::kClub, "", nickname() + ",Member", [this](const CTSClub& club) {
    // Name and row are added together, the name as it is and the row escaped for display.
    // SelectClub and club() rely on the equal positions.
    club_names_.push_back(club.name);
    clubs_.AddItem(skin::Escape(club.name));
  });
}

void ProposalForm::SelectClub(const std::string& club) {
  const auto found = std::ranges::find(club_names_, club);
  // A club that isn't in the list, such as one the player has left, falls back to row 0. Clubs
  // have to be read before one of them can be selected.
  clubs_.SetListIndex(found == club_names_.end() ? 0 : static_cast<int>(found - club_names_.begin()));
}

// With nothing selected the index can be negative, which is then taken as row 0.
std::string ProposalForm::club() const { return club_names_[std::max(clubs_.GetListIndex(), 0)]; }

void ProposalForm::OnClickAnyone() {
  // The name is wiped as well, so that the box and the button can't contradict each other.
  player_.SetText("");
  anyone_.SetValue(true);
}

// Only typing counts; a box also changes when it is filled or padded.
void ProposalForm::OnNumberChanged(UINT id) {
  // IsChild is true only for a window inside the box, so the focus is looked for there. A number
  // typed by the player then also chooses the dated option, with no extra click.
  if (IsChild(GetDlgItem(id), GetFocus())) dated_.SetValue(true);
}

void ProposalForm::OnNumberLeft(UINT id) { ZeroPadEdit(*Find<CTSEditBox>(id), TwoDigitBox::kDigits); }

}  // namespace games
