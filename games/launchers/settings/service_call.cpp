/*
 * Gathers what is needed to dial the service from the registry. The billing kind decides both
 * which connection key supplies the number and whether a stored user name and password are sent.
 */
#include "games/launchers/settings/service_call.h"

#include "games/client/base/product_key.h"
#include "games/client/base/reg_key.h"
#include "outside/line/dial_up.h"

namespace games {
namespace {

constexpr std::string_view kCardUser = "6", kCardPassword = "5";

// A value that cannot be read comes back as empty text, the same as an empty one, so callers
// cannot tell the two apart.
std::string ReadScrambled(std::string_view name) {
  CIFRegKeySvrFactory factory;
  std::string bytes;
  const bool read = factory.CreateObject(HKEY_LOCAL_MACHINE).OpenKey(kStubKey).GetScrambled256(name, bytes);
  return read ? UpToZero(bytes) : "";
}

}  // namespace

bool UsesCardBilling() { return ReadTessarilRegistry("", "Billing") == "CC"; }

RASDIALPARAMS ServiceCall() {
  const bool card = UsesCardBilling();
  const std::string entry = ReadTessarilRegistry("", "Dialer");
  const std::string number =
      ReadTessarilRegistry("\\" + std::string(kConnectionsKey) + (card ? "\\PPPCC" : "\\PPP"), "Dialer");
  // The prefix is combined with the number here, and only card billing fills in the name and
  // password.
  return {.szEntryName = entry,
          .szPhoneNumber = outside::NumberBehindPrefix(ReadTessarilRegistry("\\Modem", "DialPrefix"), number, entry),
          .szUserName = card ? ReadScrambled(kCardUser) : "",
          .szPassword = card ? ReadScrambled(kCardPassword) : "",
          .ends_with_program = true};
}

}  // namespace games
