// For tests: mail that arrives here.
#pragma once

#include "store/delivery/mail_intake.h"

namespace store {

// The header is parsed from the same lines that are filed. Text and flag must be set before Store
// runs, since it gets the delivery together with its filing. False means that Store gave no value.
[[nodiscard]] inline bool ReceiveTestMail(const Installation& home, const std::vector<std::string>& lines,
                                          const TextBlocks& body,
                                          const std::vector<std::string>& recipients = {"<ann@example.com>"},
                                          bool is_whole = true) {
  MessageHeader header;
  header.ParseHeaders(lines);
  LocalDelivery delivery(home, header, lines);
  delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
  delivery.filing().is_whole = is_whole;
  return MailIntake(home)
      .Store(delivery, [&] { return delivery.Deliver("<cleo@example.org>", recipients); })
      .has_value();
}

}  // namespace store
