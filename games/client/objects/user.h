// Players as the lists show them, and their challenges.
#pragma once

#include <vector>

#include "games/client/objects/server_object.h"
#include "outside/languages/english/client.h"
#include "platform/base/types.h"

namespace games {

// Where a player is.
namespace presence {
inline constexpr char kOffline = 'F', kUnknown = '#', kChatRoom = 'C', kInGame = 'G', kLockerRoom = 'I', kOnline = 'O',
                      kPageable = 'P';
}  // namespace presence

// How a player stands to a proposal.
namespace user_status {
inline constexpr char kRejected = 'R', kAccepted = 'A', kPending = 'P', kLooking = 'L', kSelected = 'S',
                      kProposer = '*', kUnknown = '#';
}  // namespace user_status

struct CTSOffer : ServerObjectOf<CTSOffer, OfferRecord> {
  static constexpr unsigned kName = text::kObjectChallenge;
  static constexpr char kToPlay = 'P';

  std::int32_t id = 0, proposal_id = 0;
  std::string nickname;
  char kind = 0;
  char status = 0;  // one of user_status
  char presence = 0;

  static auto Members(auto& o) { return std::tie(o.id, o.proposal_id, o.nickname, o.kind, o.status, o.presence); }
};

struct CTSUser : ServerObjectOf<CTSUser, UserRecord> {
  static constexpr unsigned kName = text::kObjectPlayer;
  enum class Form { kWord, kPicture };

  CTSUser() = default;
  explicit CTSUser(const CTSOffer& offer);

  std::string GetStatus(HANDLE language_library) const;
  std::string GetOnline(Form form) const;  // a picture is the lists' mark-up for it

  std::int32_t id = 0;
  std::int32_t proposal_id = 0;  // not in the record
  std::string nickname;
  char status = 0;
  char presence = 0;
  bool ignore = false;  // not in the record; the windows set it

  static auto Members(auto& o) { return std::tie(o.id, o.nickname, o.presence, o.status); }
};

// Nicknames are compared exactly. Pointers are valid until a user is added or removed.
class CTSUserArray : public std::vector<CTSUser> {
 public:
  int GetIndex(std::string_view nickname) const;  // -1 when there is none
  CTSUser* GetUser(std::string_view nickname);
  void RemoveUser(std::string_view nickname);
  void RemoveAll() { clear(); }
};

}  // namespace games
