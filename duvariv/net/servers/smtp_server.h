// Takes mail for this installation's domains from one client by ESMTP. It never relays, and says "250" to a text only
// when the message is on disk. Commands that were sent ahead are answered in their order.
#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <vector>

#include "duvariv/net/mail/message_task.h"
#include "duvariv/net/servers/command_line.h"
#include "duvariv/net/servers/smtp_path.h"
#include "duvariv/net/session/dialogue.h"
#include "duvariv/net/session/net_settings.h"

namespace duvariv {

class SMTPServer : public Conversation {
 public:
  struct Ends {
    std::string peer, self;  // dotted addresses
  };
  SMTPServer(const store::Installation& home, Reporter& reporter, LocalServerSettings settings, Ends ends);

  void Talk(Channel& channel) override;
  bool TakeUse() override { return had_text_.exchange(false) || is_in_text_; }

 private:
  struct Transaction {
    std::optional<SmtpPath> sender;
    std::vector<SmtpPath> recipients;  // those that were accepted
    bool has_rcpt = false, has_refused = false, uses_esmtp = false;
  };

  void Handle(const CommandLine& command);
  bool AnswerAtAnyTime(const CommandLine& command);
  void Greet(const CommandLine& command);
  void TakeSender(std::string_view argument);
  void TakeRecipient(std::string_view argument);
  bool IsLocal(const std::string& domain) const;
  void TakeData();
  std::vector<std::string> TraceLines(const std::string& id) const;
  void File(MessageTask& task, const std::string& id);
  void AfterFile(MessageTask& task);
  void EndTransaction();
  void CountRefused();
  void SendReply(const std::string& text);

  const store::Installation& home_;
  Reporter& reporter_;
  const LocalServerSettings settings_;
  const Ends ends_;
  StatusLine status_;
  std::optional<Dialogue> dialogue_;
  std::string host_, client_name_, last_command_;
  bool is_greeted_ = false, is_over_ = false;
  std::atomic<bool> is_in_text_ = false, had_text_ = false;  // from DATA to its reply
  Transaction transaction_;
  std::uint32_t accepted_ = 0, refused_ = 0;
};

}  // namespace duvariv
