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
  bool SomeLackMime() const { return !lacking_.empty(); }
  // Asks about those who lack it, and returns whether to post. The address book then learns who has sent MIME.
  [[nodiscard]] bool Confirm(const Record& record = RecordReadsMime) const;

 private:
  std::size_t count_ = 0, undecided_ = 0;
  message::Mailboxes lacking_;  // Their entries say so.
  message::Mailboxes learned_;  // Only the answered message tells.
};

}  // namespace mailapp
