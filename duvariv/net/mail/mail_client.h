// Sends all that is due for one host over one SMTP connection (RFC 821).
#pragma once

#include <optional>
#include <string>

#include "duvariv/net/mail/outgoing_queue.h"
#include "duvariv/net/session/dialogue.h"

namespace duvariv {

class MailClient : public Conversation {
 public:
  MailClient(const store::Installation& home, Reporter& reporter, OutgoingQueue& queue, DeliveryHost host,
             ClientTiming timing);

  void Talk(Channel& channel) override;
  // Whether the user stopped it, or its results couldn't be stored. The host must then not be retried at once.
  bool was_stopped() const { return was_stopped_; }

 private:
  // The first digit, or kNoReply when the conversation can't go on.
  enum Reply { kNoReply = 0, kPositive = 2, kGoOn = 3, kLater = 4, kNever = 5 };

  bool Connect();
  bool Greet();
  void SendMessages(MailTransaction first);
  bool Send(MailTransaction& transaction);
  bool NameRecipients(MailTransaction& transaction);
  Reply SendText(message::ChunkList& text);
  void Conclude(MailTransaction::Recipient& recipient, Reply reply);
  void ConcludeOpen(MailTransaction& transaction, Reply reply);

  Reply Ask(const std::string& command, unsigned timeout);
  Reply ReadReply();
  Reply Lose(std::string reason);
  Reply LoseInText();
  void ReportFailure();

  const store::Installation& home_;
  Reporter& reporter_;
  OutgoingQueue& queue_;
  const DeliveryHost host_;
  const ClientTiming timing_;
  StatusLine status_;
  std::optional<Dialogue> dialogue_;
  std::string reply_;    // The server's last reply, or what happened instead of one.
  std::string trouble_;  // the last failure of this conversation
  bool is_lost_ = false, was_stopped_ = false;
  std::uint32_t sent_ = 0;
};

}  // namespace duvariv
