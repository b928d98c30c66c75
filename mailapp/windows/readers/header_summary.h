// What the bars of a reader say about a message: one short line for each field.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "message/header/message_header.h"

namespace mailapp {

struct HeaderSummary {
  std::string subject, date, from, organization;
  std::string to, cc, bcc;  // All are empty when the user is the only recipient.
  std::string reply_to;     // Only when it differs from the sender.
  std::string newsgroups;   // Only when there are several.
  std::string followup_to;  // Only when it differs from the newsgroups.

  // Whom to tell that the message was displayed, if its sender waits for that.
  std::string ack_to;
  bool ack_expected = false;  // The receipt would go to the address that the message came from.
};

using IsUsersAddress = std::function<bool(const std::string& address)>;
HeaderSummary SummarizeHeader(const message::MessageHeader& header, const IsUsersAddress& is_users);

// "Ann Example <ann@example.com>, ben@example.com", as far as a summary has room.
void AppendAddressList(std::string& target, const message::Mailboxes& people);
std::string FormatNameAddress(const message::NamedAddress& person);
std::string CleanHeaderText(std::string text);  // Control characters become blanks.
void ClipSummary(std::string& text);

// The title of a message that was put together from sections: "[Reassembled] " and the subject without its counter.
std::string ReassembledTitle(std::string_view subject);

}  // namespace mailapp
