// Serves one client that collects a user's mail from this installation by POP3 (RFC 1939). Only QUIT deletes.
#pragma once

#include <atomic>
#include <optional>
#include <string>

#include "duvariv/net/servers/command_line.h"
#include "duvariv/net/servers/pop3_mailbox.h"
#include "duvariv/net/session/dialogue.h"

namespace duvariv {

// Answers one POP3 client, with commands split between Authorize for signing on and Transact for
// the mailbox. Accept and Refuse dereference dialogue_, which starts out empty, so a dialogue has
// to be in place before either is called.
class POP3Server : public Conversation {
 public:
  POP3Server(const store::Installation& home, Reporter& reporter, ServedUsers& served, std::string peer);

  void Talk(Channel& channel) override;
  // Another thread asks this, hence the atomic flag. A client that hasn't signed on counts as of
  // no use and may be stopped for one that waits.
  bool TakeUse() override { return is_signed_on_; }

 private:
  using Entry = Pop3Mailbox::Entry;

  void Authorize(const CommandLine& command);
  void CheckPassword(const std::string& password);
  void Transact(const CommandLine& command);
  void List(std::string_view argument, const std::function<std::string(const Entry&)>& describe);
  void Retrieve(std::string_view argument, bool is_top);
  void Quit();
  Entry* TakeEntry(std::string_view& argument);
  void Accept(const std::string& text) { dialogue_->SendLine("+OK " + text); }
  void Refuse(const std::string& text) { dialogue_->SendLine("-ERR " + text); }
  void AcceptWithTotals();

  const store::Installation& home_;
  Reporter& reporter_;
  const std::string peer_;
  Pop3Mailbox mailbox_;
  std::optional<Dialogue> dialogue_;
  std::string user_name_;
  std::atomic<bool> is_signed_on_ = false;
};

}  // namespace duvariv
