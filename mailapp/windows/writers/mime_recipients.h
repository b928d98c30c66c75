// Whether the recipients of a message can read MIME, as far as the address book and the answered message tell.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "mailapp/admin/admin_commands.h"
#include "message/header/message_header.h"

namespace mailapp {

class MimeRecipients {
 public:
  using LookUp = std::function<MimeKnowledge(const message::NamedAddress&)>;
  using Record = std::function<bool(const message::NamedAddress&)>;

  // `known` are the addresses from which a MIME message has come.
  MimeRecipients(const message::Correspondence& header, std::span<const std::string> known,
                 const LookUp& look_up = LookUpMimeKnowledge);

  bool AllReadMime() const;  // False without any recipient.
  // Asks if there is a doubt, and returns whether to post. The address book then learns of them.
  [[nodiscard]] bool Confirm(const Record& record = RecordReadsMime) const;

 private:
  struct Recipient {
    message::NamedAddress person;
    bool is_known = false;    // From the answered message.
    bool is_learned = false;  // Posting says so much about this one that the address book notes it.
  };

  void Add(const message::Mailboxes& people, std::span<const std::string> known, const LookUp& look_up);
  bool HasDoubt() const;

  std::size_t count_ = 0;
  std::vector<Recipient> unconfirmed_;  // Those of whom the address book doesn't say that they read MIME.
};

}  // namespace mailapp
