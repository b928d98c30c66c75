// A connection description: one way of reaching the service, for one billing method.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "games/client/base/reg_key.h"

namespace games {

inline constexpr std::string_view kSerialProtocol = "PFS";  // the network's own, over a modem
inline constexpr std::string_view kInternetProtocol = "PPP";

inline constexpr std::string_view kBillingCard = "CC";
inline constexpr std::string_view kBillingPayAsYouGo = "PR";
inline constexpr std::string_view kBillingProvider = "ISP";

struct CTSProtocol {
  // From and to the sub-key of its name. Both return whether they succeeded. A failed load leaves the error flag of
  // `connections` alone.
  [[nodiscard]] bool Load(CIFRegKey& connections, std::string_view key_name);
  [[nodiscard]] bool Save(CIFRegKey& connections) const;

  bool IsSerial() const { return protocol.starts_with(kSerialProtocol); }

  std::string name;
  std::string billing;
  std::string protocol;
  std::string host;
  std::string port;
  std::string proxy_version;
  std::string noticeboard;
  std::string dialer;  // the number to dial
  // The login script of a serial connection: wait for a prompt, then send the command of the same index.
  std::array<std::string, 4> prompts;
  std::array<std::string, 3> commands;
};

}  // namespace games
