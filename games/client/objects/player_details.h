// A player's registration. It is also what the player logs in with.
#pragma once

#include "games/client/objects/server_object.h"
#include "outside/languages/english/client.h"

namespace games {

struct CTSPlayerDetails : ServerObjectOf<CTSPlayerDetails, PlayerRecord> {
  static constexpr unsigned kName = text::kObjectPlayer;

  std::int32_t id = 0;
  std::string nickname;
  std::string password;
  std::string parental_password;
  char suspect = 0;
  char blacklisted = 0;
  std::string first_name, last_name;
  std::string address1, address2, address3, address4;
  std::string postcode;
  std::string resume;
  std::string callback_number;  // reading removes its spaces
  char send_marketing = 0;      // 'Y' or 'N'
  std::string phone;
  std::string email;
  std::int32_t client_id = 0;

  static auto Members(auto& o) {
    return std::tie(o.id, o.nickname, o.password, o.parental_password, o.suspect, o.blacklisted, o.first_name,
                    o.last_name, o.address1, o.address2, o.address3, o.address4, o.postcode, o.resume,
                    o.callback_number, o.send_marketing, o.phone, o.email, o.client_id);
  }
  void AfterReading() { std::erase(callback_number, ' '); }
};

// What the client says about itself after the login.
struct CTSClientInfo : ServerObjectOf<CTSClientInfo, RClientInfRecord> {
  static constexpr unsigned kName = text::kObjectComputer;

  std::int32_t id = 0;
  std::string nickname, chap_identity, batch_id, client_type, spare;

  static auto Members(auto& o) {
    return std::tie(o.id, o.nickname, o.chap_identity, o.batch_id, o.client_type, o.spare);
  }
};

}  // namespace games
