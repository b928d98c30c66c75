// For tests: mail that arrives here.
#pragma once

#include "store/delivery/mail_intake.h"

namespace store {

// Parses the given header lines and passes them with the body to MailIntake, as one complete
// delivery from a fixed sender; the result is true if the intake returns a value, which is
// otherwise dropped.
[[nodiscard]] inline bool ReceiveTestMail(const Installation& home, const std::vector<std::string>& lines,
                                          const TextBlocks& body,
                                          const std::vector<std::string>& recipients = {"<ann@example.com>"},
                                          bool is_whole = true) {
  MessageHeader header;
  header.ParseHeaders(lines);
  return MailIntake(home)
      .Receive(header, {.header = lines, .has_empty_line = true, .body = &body},
               {.sender = "<cleo@example.org>", .recipients = recipients, .is_whole = is_whole})
      .has_value();
}

}  // namespace store
