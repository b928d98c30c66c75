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

// Who wrote to whom, and when. A re-sent message has a second one for its "Resent-" lines.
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

// What a Received line tells of one relay.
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
  bool is_imported = false;                     // from a file, whose texts anybody may have written
  ReceivedStamp own_received;                   // by this program
  std::vector<std::string> foreign_recipients;  // from the first other relay that names any

  ContentFields content;
  std::string content_base, content_location;
  bool has_mime_version = false;
  std::string partial_id;  // of a message that was sent in parts
  std::uint16_t partial_number = 0, partial_total = 0;

  bool is_suspect = false;  // The lines don't look like a header.

  // Returns whichever came first in the header: the message's own id, its re-sent id, or the id in a Received line.
  const std::string& PrimaryId() const;
  void SetMessageId(std::string id);  // of a message that is being written
  // Returns the recipients named in a Received line, preferring our own line to those of other relays.
  const std::vector<std::string>& DeliveryRecipients() const;
  const NamedAddress& Author() const;

  bool IsReport() const;
  bool IsDeliveryReport() const;
  bool IsDispositionReport() const;
  // Whether a notification would go to the return path. If not, the request may be forged.
  bool NotifyMatchesReturnPath() const;
  // Returns the fields for the attribution line above a quotation, each as a letter and its value. Field "g" is the
  // argument.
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
