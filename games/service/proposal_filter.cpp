/*
 * Turns the text of a filter into bounds and names once, and then tests proposals against them.
 * ReadTime reduces two dates to one field, so that the fields after the time have fixed positions.
 * The asker is held by reference and has to outlive the filter.
 */
#include "games/service/proposal_filter.h"

#include "games/service/names.h"
#include "games/service/refusal.h"

namespace games::service {
namespace {

constexpr std::string_view kAnyGame = "#", kOwnGames = "*";
enum Field { kNickname, kTime, kLowestSkill, kHighestSkill, kGame, kProposer, kClub, kFields };

bool IsWanted(std::string_view name, std::string_view wanted) {
  return wanted == kAnything || IsSameName(name, wanted);
}

}  // namespace

ProposalFilter::ProposalFilter(const Visitor& asker, std::string_view text, ProposalTime::Moment now)
    : asker_(asker), now_(now), game_(kAnyGame), proposer_(kAnything), club_(kAnything) {
  std::vector<std::string> fields = SplitAtCommas(text);
  diary_ = fields.size() > kTime && fields[kTime] == "MYDIARY";
  if (fields.empty() || diary_) return;
  // At least 6 fields, so ReadTime may look one past the time. With two dates these can end at the
  // game; proposer and club are then filled in.
  Require(fields.size() > kProposer, reason::kNotUnderstood);
  ReadTime(fields);
  // The client cuts a long filter off, and a proposer's name may be empty.
  fields.resize(kFields, std::string(kAnything));
  lowest_skill_ = IdOf(fields[kLowestSkill]);
  highest_skill_ = IdOf(fields[kHighestSkill]);
  game_ = fields[kGame];
  proposer_ = fields[kProposer];
  club_ = fields[kClub];
}

// Leaves one field for the time.
void ProposalFilter::ReadTime(std::vector<std::string>& fields) {
  if (fields[kTime] == "NOW" || fields[kTime] == "TODAY") {
    // from_ stays 0, so proposals that are already due count too.
    until_ = fields[kTime] == "NOW" ? now_ : ProposalTime::EndOfDay(now_);
    return;
  }
  const auto from = ProposalTime::ParseDate(fields[kTime], asker_.clock),
             until = ProposalTime::ParseDate(fields[kTime + 1], asker_.clock);
  Require(from && until, reason::kBadTime);
  from_ = *from;
  until_ = *until;
  fields.erase(fields.begin() + kTime);
}

bool ProposalFilter::Matches(const Proposal& proposal) const {
  const ProposalRecord& details = proposal.details();
  // Any offer of the asker counts here, a rejected one too.
  if (diary_) return proposal.StatusOf(asker_.nickname) != Proposal::kLooking || details.opponent == asker_.nickname;
  const ProposalTime::Moment due = proposal.time().Due(now_);
  const bool game_wanted = game_ == kOwnGames ? asker_.games.contains(details.game.View())
                                              : game_ == kAnyGame || IsWanted(details.game, game_);
  // The time doesn't matter for a world game. The skill ranges only need to overlap: 3 to 5 fits a
  // wanted 5 to 8.
  return game_wanted && (proposal.IsWorldGame() || (due >= from_ && due <= until_)) &&
         details.lowestSkill <= highest_skill_ && details.highestSkill >= lowest_skill_ &&
         IsWanted(details.proposer, proposer_) && IsWanted(details.club, club_);
}

}  // namespace games::service
