// Takes mail into the store: what a delivery decides is stored in one transaction with the message's text. Once Store
// has answered, the message is on disk with all its copies, also when it went into the groups of mailing lists;
// otherwise nothing of it is there.
//
//   LocalDelivery delivery(installation, header, lines);
//   delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
//   auto stored = MailIntake(installation).Store(delivery, [&] { return delivery.Deliver(sender, recipients); });
#pragma once

#include <functional>
#include <optional>

#include "store/delivery/local_delivery.h"

namespace store {

class MailIntake {
 public:
  explicit MailIntake(const Installation& installation) : installation_(installation) {}

  struct Stored {
    std::uint32_t message = 0;  // in the mail base; 0 when only mailing lists got it
    std::uint32_t article = 0;  // in the news base
  };
  // The files are locked while `decide` calls the delivery. Afterwards fragments are joined, if the message was the
  // last one missing; should that fail, they stay as they are.
  [[nodiscard]] std::optional<Stored> Store(LocalDelivery& delivery, const std::function<bool()>& decide);

  // Also for MailBase::ProcessOutTray.
  [[nodiscard]] bool JoinFragments(std::uint32_t set);

 private:
  const Installation& installation_;
};

}  // namespace store
