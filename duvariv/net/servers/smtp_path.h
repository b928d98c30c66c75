// What follows "FROM" or "TO" in an SMTP command: `:<ann@example.com> NOTIFY=FAILURE`.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "core/base/text.h"

namespace duvariv {

struct SmtpPath {
  explicit SmtpPath(std::string_view text);

  std::string ToText() const;  // in angle brackets, without a route; "<>" when it is empty
  std::string Parameter(std::string_view name) const;
  std::uint16_t NotifyWishes() const;  // of message::ReportedRecipient

  std::string local_part, domain;
  std::map<std::string, std::string, core::LessNoCase> parameters;
};

}  // namespace duvariv
