/*
 * Makes keys in the form of message IDs from a server's unique ID, the user and the host. The
 * constructor settles the mailbox part, and KeyOf puts the ID before it. A part that doesn't
 * survive being written into a Received line and parsed again gives way to its MD5 digest. For
 * messages without a unique ID, one can be computed from the header.
 */
#include "duvariv/net/mail/mailbox_names.h"

#include <algorithm>

#include "core/base/md5.h"
#include "core/base/text.h"
#include "duvariv/net/mail/received_line.h"
#include "message/body/base64_encoder.h"
#include "message/header/message_header.h"
#include "message/header/quoting.h"
#include "store/records/name_hash.h"

namespace duvariv {

namespace {

constexpr std::string_view kSpecialsOfUser = "\"()<>@,;:\\[]", kSpecialsOfId = "\"()<>@,;:\\[].";

std::string Digest(std::string_view text) { return core::Md5Hex(text); }

}  // namespace

MailboxNames::MailboxNames(std::string_view user, std::string_view server) : host_(core::Trim(server)) {
  std::erase_if(host_, [](char c) { return c == '[' || c == ']'; });
  std::ranges::replace(host_, ':', '-');
  // A digest has 32 digits whatever its input. If one fits here, KeyOf can fall back on a digest
  // without another check.
  const std::string longest_id = Digest("");
  mailbox_ = message::QuoteIfNeeded(user, kSpecialsOfUser, message::Quoting::kWord) + "@" + host_;
  if (ReadsBack(Join(longest_id))) return;
  mailbox_ = Digest(user) + "@" + host_;
  if (ReadsBack(Join(longest_id))) return;
  host_ = Digest(host_) + ".invalid";
  mailbox_ = Digest(user) + "@" + host_;
}

std::string MailboxNames::Join(std::string_view unique_id) const {
  return "<" + message::QuoteIfNeeded(unique_id, kSpecialsOfId, message::Quoting::kWord) + "." + mailbox_ + ">";
}

bool MailboxNames::ReadsBack(const std::string& key) const {
  message::MessageHeader header;
  header.ParseHeaders(ReceivedLine{host_, "example.com", "POP3", key, "<" + mailbox_ + ">"}.ToLines());
  return key.size() <= store::kLongestText && header.PrimaryId() == key;
}

std::string MailboxNames::KeyOf(std::string_view unique_id) const {
  std::string key = Join(unique_id);
  return ReadsBack(key) ? key : Join(Digest(unique_id));
}

std::string UniqueIdOfHeader(const std::vector<std::string>& lines) {
  core::Md5Digest digest;
  // Servers may change the Status line once a message has been read, which would change the ID.
  for (const std::string& line : lines)
    if (!core::StartsWithNoCase(line, "Status:")) digest.Update(line + "\r\n");
  const core::Md5Digest::Bytes bytes = digest.Final();
  return message::Base64Encoder::EncodeToString(std::string(bytes.begin(), bytes.end()));
}

bool IsKeyOfHeader(std::string_view key) {
  static const std::size_t length = UniqueIdOfHeader({}).size();
  // Sixteen bytes make 24 characters of Base64 that end in "==". With the "<" before them the
  // first dot is at 25, and "==." begins at 23. The length is checked first, so that substr stays
  // within the key.
  return key.substr(0, key.find('.')).size() == 1 + length && key.substr(length - 1).starts_with("==.");
}

}  // namespace duvariv
