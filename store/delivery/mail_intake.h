// Takes mail into the store: what a delivery decides is stored in one transaction with the message's text. When Store
// succeeds, the message is on disk with all its copies, also when it went into the groups of mailing lists; otherwise
// nothing of it is there.
//
//   auto stored = MailIntake(installation).Receive(header, {.header = lines, .has_empty_line = true, .body = &body},
//       {.sender = "<eve@example.net>", .recipients = {"<ann@example.com>"}});
#pragma once

#include <functional>
#include <optional>

#include "core/records/file_transaction.h"
#include "store/delivery/local_delivery.h"
#include "store/spool/news_spool.h"

namespace store {

// What the transport knows of a message that it brings. Addresses are in angle brackets, and empty when unknown.
struct IncomingEnvelope {
  std::string sender;
  std::vector<std::string> recipients;
  bool is_whole = true;   // false when only the beginning of the text was fetched
  ServerMailbox mailbox;  // that it was collected from
};

class MailIntake {
 public:
  explicit MailIntake(const Installation& installation) : installation_(installation) {}

  struct Stored {
    std::uint32_t message = 0;  // in the mail base; 0 when only mailing lists got it
    std::uint32_t article = 0;  // in the news base
    // The sets of fragments that it may have completed.
    std::uint32_t message_set = 0;
    NewsSpool::Filed list_article = {};
  };
  // Delivers and stores a message that came from outside. `header` is the parsed form of `text.header`. Call
  // JoinCompleted when it is on disk, so that fragments which can't be joined are not fetched for ever.
  [[nodiscard]] std::optional<Stored> Receive(MessageHeader& header, const MessageText& text,
                                              const IncomingEnvelope& envelope = {});

  // A transaction for several calls: what they store is on disk once it has committed, in the time that one takes.
  [[nodiscard]] FileTransaction Begin();

  // Joins fragments if the message was the last one missing. Should that fail, they stay as they are.
  void JoinCompleted(const Stored& stored);

  // For written and imported mail. The files are locked while `decide` calls the delivery. Afterwards fragments are
  // joined.
  [[nodiscard]] std::optional<Stored> Store(LocalDelivery& delivery, const std::function<bool()>& decide);

  // Also for MailBase::ProcessOutTray.
  [[nodiscard]] bool JoinFragments(std::uint32_t set);

 private:
  NewsSpool* SpoolOfMailingLists() const;  // null if there are none
  std::optional<Stored> StoreOnly(LocalDelivery& delivery, const std::function<bool()>& decide);

  const Installation& installation_;
};

}  // namespace store
