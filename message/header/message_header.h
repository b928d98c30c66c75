// The parsed header of a mail message or news article.
//
// Reading never fails: what is broken is passed over, the rest is there. ParseHeaders says whether all was clean, and
// with a title it shows what is wrong, which is how outgoing messages are checked.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/time_value.h"
#include "message/header/mailbox.h"
#include "message/header/parameters.h"

namespace message {

// Who wrote to whom, and when. A message that somebody sent on has this twice.
struct Correspondence {
  TimeValue date;
  int date_zone = 0;
  std::string message_id;
  Mailboxes from;  // the first one is there even if its address is broken
  NamedAddress sender;
  Mailboxes reply_to, to, cc, bcc;
};

// What MIME says about a body.
struct ContentFields {
  std::string description;
  std::string disposition;
  Parameters disposition_parameters;
  std::string id;
  std::string md5;
  std::string transfer_encoding;
  std::string type, subtype;
  Parameters type_parameters;
};

// What a Received line tells of one station on the way.
struct ReceivedStamp {
  std::string id, protocol, host;
  std::vector<std::string> recipients;  // "<ann@example.com>"
};

struct ParseOptions {
  std::string title;  // of the messages about errors; none are shown without it
  bool ignore_to = false;
  bool ignore_subject = false;
};

class MessageHeader : public Correspondence {
 public:
  // Stored with messages and articles.
  enum Flag : std::uint16_t {
    kHasExpires = 0x0004,
    kIsReply = 0x0020,
    kIsMail = 0x0040,
    kFollowupToPoster = 0x0200,
    kHasSummary = 0x0400,
    kWantsNotification = 0x4000,
  };

  explicit MessageHeader(bool is_news = false);
  bool IsNews() const { return is_news_; }

  // Replaces everything. The lines end with the header or at an empty one.
  bool ParseHeaders(std::span<const std::string> lines, const ParseOptions& options = {});
  void Reset() { *this = MessageHeader(is_news_); }

  std::uint16_t flags = 0;
  Correspondence resent;  // by whom it was sent on
  bool has_resent_recipients = false;

  std::string subject;  // without "Re:"
  bool has_reply_prefix = false;
  std::string comments, summary, organization;
  std::vector<std::string> references;  // the first and the last 19
  std::string in_reply_to;
  Mailboxes apparently_to, approved;
  Mailboxes return_receipt, read_receipt, notification;
  std::string return_path;  // "<>" when empty
  TimeValue expires;
  std::uint32_t lines = 0;

  std::vector<std::string> newsgroups, followup_to, distribution;
  int local_groups = 0, local_followups = 0;  // those that begin with "!"
  bool has_mailing_lists = false;             // the newsgroups are mailing lists
  std::vector<std::string> cancelled_ids;
  bool has_control = false, has_approved = false;

  TimeValue received_time;
  int received_zone = 0;
  int received_count = 0;
  ReceivedStamp own_received;                   // by this program
  std::vector<std::string> foreign_recipients;  // of the first other station that names any

  ContentFields content;
  std::string content_base, content_location;
  bool has_mime_version = false;
  std::string partial_id;  // of a message that was sent in parts
  std::uint16_t partial_number = 0, partial_total = 0;

  bool is_suspect = false;  // hardly a header at all

  // The first one met of the message's own id, the one it was sent on with, and the one it was received with.
  const std::string& PrimaryId() const;
  void SetMessageId(std::string id);  // of a message that is being written
  // Those that a station on the way named, ours before others.
  const std::vector<std::string>& DeliveryRecipients() const;
  const NamedAddress& Author() const;

  bool IsReport() const;
  bool IsDeliveryReport() const;
  bool IsDispositionReport() const;
  // One that asks for a notification to another address than its return path may come from a stranger.
  bool NotifyMatchesReturnPath() const;
  // For the line above a quotation: a letter and its value each. "g" is the given text.
  std::vector<std::string> AttributionFields(std::string_view g) const;

 private:
  friend class HeaderParser;
  enum class IdSource { kNone, kMessage, kResent, kReceived };

  bool HasReportType(std::string_view type) const;

  bool is_news_;
  IdSource primary_id_ = IdSource::kNone;
};

// Whether a line within a text looks like one of a header.
bool IsKnownHeaderLine(std::string_view line);

// "From ann@example.com Tue Dec 15 13:45:10 1998", which begins a message in a mailbox file.
struct EnvelopeLine {
  std::string sender;  // "<ann@example.com>", or "<>"
  TimeValue time;
};
EnvelopeLine ParseEnvelopeLine(std::string_view line);

}  // namespace message
