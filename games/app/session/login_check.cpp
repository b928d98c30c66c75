/*
 * Looks the player up, compares the password, and then logs in with the record that was found.
 * CheckLogin wraps these steps, so that an exception from the API becomes a result without a
 * message.
 */
#include "games/app/session/login_check.h"

#include "games/client/api/client_api.h"
#include "games/client/texts.h"
#include "outside/languages/english/app.h"

namespace games {
namespace {

constexpr std::int32_t kNoClientId = -1;

// The flag follows from the code, so a refused password can be told apart from an unknown
// nickname.
LoginResult Refusal(unsigned hint, int code) {
  return {.message = ClientText(hint, CTSClientApi::GetApiErrorString(code)),
          .wrong_password = code == ts_error::kBadPassword};
}

// An empty optional means that the user's settings withhold this information, and the login goes
// ahead without it.
std::optional<CTSClientInfo> ClientInfo(const CTSRegistry& settings, const CTSProtocol& connection,
                                        std::string_view nickname) {
  if (settings.HasOption(kOptionNoClientInfo)) return {};
  CTSClientInfo info;
  info.nickname = nickname;
  info.chap_identity = settings.GetChapID(connection.dialer);
  info.batch_id = settings.batch_id;
  info.client_type = settings.GetClientType();
  return info;
}

LoginResult LogIn(CTSApp& app, std::string_view nickname, std::string_view password) {
  CTSRegistry& settings = app.settings;
  // A service may keep the private fields to itself unless the request has the right password.
  CTSPlayerDetails found;
  // The same object is the request and the answer: FindObj overwrites these fields with what the
  // service returns.
  found.nickname = nickname;
  found.password = password;
  found.parental_password = settings.parental.password;
  // A stored id of 0 means none yet, and is sent as -1 in the lookup.
  found.client_id = settings.client_id ? std::int32_t(settings.client_id) : kNoClientId;
  if (!app.api->FindObj(found, kQuiet) || found.id < 0) return Refusal(text::kNicknameHint, ts_error::kNotRegistered);
  if (found.password != password) return Refusal(text::kPasswordHint, ts_error::kBadPassword);
  app.player = found;

  const CTSProtocol* connection = settings.GetConnection(app.selected_protocol);
  if (!connection) return {.message = ClientText(text::kNoConnectionInformation)};
  CTSPlayerDetails login = found;
  login.parental_password = settings.parental.password;
  // The login carries the id that the settings had before; the one from the lookup replaces it
  // after success.
  login.client_id = std::int32_t(settings.client_id);
  if (!app.api->Login(login, ClientInfo(settings, *connection, nickname)))
    return {.message = ClientText(text::kLoginNotMade)};
  settings.client_id = DWORD(found.client_id);
  return {.logged_in = true};
}

}  // namespace

LoginResult CheckLogin(CTSApp& app, std::string_view nickname, std::string_view password) {
  try {
    return LogIn(app, nickname, password);
  } catch (const CTSException&) {
    return {};
  }
}

}  // namespace games
