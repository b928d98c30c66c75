// The names by which the mail base knows a POP3 mailbox and its messages: `ann@pop.example.com-1110`, and
// `<17.ann@pop.example.com-1110>` for the message with the unique id 17.
//
// They stand in the "Received" line of each message. What the header parser would not read back the same is replaced by
// its digest, since a message that isn't found again would be fetched for ever.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace duvariv {

class MailboxNames {
 public:
  MailboxNames(std::string_view user, std::string_view server);

  const std::string& host() const { return host_; }  // "host-port" where a port is named
  const std::string& mailbox() const { return mailbox_; }
  std::string KeyOf(std::string_view unique_id) const;

 private:
  std::string Join(std::string_view unique_id) const;
  bool ReadsBack(const std::string& key) const;

  std::string host_, mailbox_;
};

// For a server that has no unique ids: a digest of the header, without the line that a reader's visit changes.
std::string UniqueIdOfHeader(const std::vector<std::string>& lines);
bool IsKeyOfHeader(std::string_view key);  // whether the message is known by that digest

}  // namespace duvariv
