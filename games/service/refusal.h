// A request that the service turns down. It is thrown where that is found out, and Session answers Rerror.
#pragma once

#include <string_view>

namespace games::service {

// Holds a view and not a copy, so the text must outlive the throw, as the constants below do. A
// reason built in a local string would be gone by the time the catcher reads it.
struct Refusal {
  std::string_view reason;  // the player reads it
};

// The lines after a call may rely on its condition, as StoreResult does when it follows its
// iterator. Nothing is rolled back on a throw, so checks belong ahead of the first change, as in
// Proposal::Start.
inline void Require(bool condition, std::string_view reason) {
  if (!condition) throw Refusal{reason};
}

namespace reason {

constexpr std::string_view kNotUnderstood = "The service did not understand this request.";
constexpr std::string_view kNotOffered = "This service does not offer that.";
// FindResult gives this for a nickname without a stored result, where StoreResult gives kNoSeat.
constexpr std::string_view kNotFound = "The service has no such entry.";
constexpr std::string_view kNotYours = "You can only change what is yours.";
constexpr std::string_view kFull = "The service can take no more of these. Please try again later.";
constexpr std::string_view kTooManyOfYours = "You have as many of these as one player can have.";
constexpr std::string_view kNotSaved = "The service could not save your details. Please try again later.";

constexpr std::string_view kChapFirst =
    "This service takes only those who know its name and secret (CHAP). Please ask whoever runs it.";
constexpr std::string_view kLogInFirst = "Please log in first.";
constexpr std::string_view kAlreadyLoggedIn = "You are already logged in.";
constexpr std::string_view kBadLogin = "The nickname or the password is wrong.";
// Goes to the earlier session, which then ends. The new login succeeds.
constexpr std::string_view kLoggedInElsewhere = "Your nickname has logged in from somewhere else.";
constexpr std::string_view kNoSuchPlayer = "There is no player with this nickname.";
constexpr std::string_view kNicknameTaken = "This nickname is already in use. Please choose another one.";
constexpr std::string_view kBadNickname = "A nickname is made of letters, digits and inner spaces.";
constexpr std::string_view kNoPassword = "A password is needed.";

// The filters of lists separate their fields by commas, so a name with a comma could not be told
// from two fields.
constexpr std::string_view kBadName = "A name cannot be empty, or hold commas or braces.";
constexpr std::string_view kNameTaken = "This name is already in use. Please choose another one.";
constexpr std::string_view kNoSuchClub = "There is no such club.";
constexpr std::string_view kClubNeedsPassword = "This club takes members only through its owner.";
constexpr std::string_view kNoSuchChatRoom = "This chat room does not exist anymore.";
constexpr std::string_view kChatRoomFull = "This chat room is full at the moment.";
constexpr std::string_view kNotInChatRoom = "You are not in this chat room.";
// The range is written out here, so the text has to change along with the limits that are
// enforced.
constexpr std::string_view kBadVisitorLimit = "A chat room takes 2 to 25 visitors.";

constexpr std::string_view kNoSuchGame = "This game is not supported on this server.";
constexpr std::string_view kNoSuchProposal = "This proposal does not exist anymore.";
constexpr std::string_view kBadTime = "The time of the proposal is not valid.";
constexpr std::string_view kBadPlayerCount = "The game cannot be played by that many players.";
constexpr std::string_view kNotOpen = "This proposal is not open anymore.";
constexpr std::string_view kNotForYou = "This proposal is meant for other players.";
constexpr std::string_view kOwnProposal = "You cannot challenge your own proposal.";
constexpr std::string_view kProposerOnly = "Only the proposer can do that.";
constexpr std::string_view kNoSuchOffer = "This player has not challenged the proposal.";
// Play gives this to a late joiner, and the proposer gets it when accepting one challenger too
// many.
constexpr std::string_view kNoPlaces = "All places in this game are taken.";
constexpr std::string_view kBadParameter = "The game does not have this parameter value.";
constexpr std::string_view kNotInLockerRoom = "You are not in this locker room.";
constexpr std::string_view kInLockerRoom = "You are already in a locker room.";
// Start counts the proposer too, so a game for two needs one accepted player in the room.
constexpr std::string_view kTooFewPlayers = "Too few of the accepted players are in the locker room.";
// Play gives this also to a player whose link is already in play.
constexpr std::string_view kNotRunning = "This game is not running.";
constexpr std::string_view kNoSeat = "You have no place in this game.";

}  // namespace reason
}  // namespace games::service
