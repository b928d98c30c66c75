/*
 * Tests the answer to a script's question by the question's type, and leaves the form of names,
 * domains, addresses and servers to helpers.
 */
#include "duvariv/script/script_user.h"

#include "duvariv/script/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "message/header/address_checker.h"
#include "platform/base/socket.h"

namespace duvariv {

unsigned ScriptQuestion::Check(const std::string& answer) const {
  // An allowed blank must pass before the type is looked at, because kText and kPassword refuse
  // every empty answer below.
  if (answer.empty() && may_be_empty) return 0;
  switch (type) {
    case Type::kNone:
    case Type::kYesNo:
    case Type::kNoYes:
      return 0;
    case Type::kText:
    case Type::kPassword:
      return answer.empty() ? text::kResponseBlank : 0;
    case Type::kLocal:
      return message::AddressChecker().CheckIdentity(answer) ? 0 : text::kResponseNoName;
    case Type::kDomain:
      return message::AddressChecker().CheckDomain(answer) ? 0 : text::kResponseNoDomain;
    case Type::kAddress:
      return ParseDotted(answer) ? 0 : text::kResponseNoAddress;
    case Type::kServer:
      return IsServerName(answer) ? 0 : text::kResponseNoServer;
  }
  return 0;
}

}  // namespace duvariv
