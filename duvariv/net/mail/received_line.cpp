/*
 * Builds the header clause by clause, folding long lines and leaving out an empty recipient.
 */
#include "duvariv/net/mail/received_line.h"

#include "core/base/time_value.h"

namespace duvariv {

std::vector<std::string> ReceivedLine::ToLines() const {
  constexpr std::size_t kShortestFolded = 15, kLastColumn = 77;
  std::vector<std::string> lines{"Received:"};
  auto add = [&](const std::string& clause) {
    // After 50 characters a clause of 26 still fits, making 77; one of 27 starts a new line, whose
    // leading space marks it as a continuation.
    if (lines.back().size() > kShortestFolded && lines.back().size() + 1 + clause.size() > kLastColumn)
      lines.emplace_back();
    lines.back() += " " + clause;
  };
  add("from " + from);
  add("by " + by);
  add("with " + protocol);
  add("id " + id);
  if (!recipient.empty()) add("for " + recipient);
  add("; " + core::CurrentTime().FormatRfc822());
  return lines;
}

}  // namespace duvariv
