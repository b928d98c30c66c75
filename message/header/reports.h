// The reports that tell a sender, and his program, what became of a message: whether it was delivered (RFC 1894), and
// whether it was read (RFC 2298).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "message/header/header_fields.h"

namespace message {

// A finished report. The reported message, or its header, goes between `lines` and `closing_lines`.
struct Report {
  HeaderFields fields;
  std::vector<std::string> lines;
  std::vector<std::string> closing_lines;
  bool attach_message = false;  // Attach the whole message, not just its header.
};

// One command and its reply in a session with a server.
struct TranscriptEntry {
  std::string server;
  std::string sent;
  std::string reply;
  TimeValue time;
};

struct ReportedRecipient {
  enum Outcome : std::uint16_t { kFailed = 1, kDelayed, kDelivered, kRelayed, kExpanded };
  enum Wish : std::uint16_t { kNever = 1, kOnSuccess = 2, kOnFailure = 4, kOnDelay = 8 };

  std::string address;   // "<ann@example.com>"
  std::string original;  // as first given; may be empty
  Outcome outcome = kFailed;
  std::uint16_t wishes = kOnFailure;
  bool is_handled = false;  // somebody else reports
  std::optional<TranscriptEntry> last_attempt;
  std::vector<TranscriptEntry> transcript;
};

struct DeliveryReportRequest {
  std::string reporter;  // local part of the report's sender
  std::string host;      // this site
  bool is_news = false;  // the message is an article
  bool receipt_allowed = false;
  const MessageHeader* reported = nullptr;
  std::string recipient;  // of the report, unless it is a return receipt
  std::string envelope_id;
  bool attach_message = false;  // if delivery failed
  std::vector<ReportedRecipient> recipients;
};

// Returns nothing if no recipient is to be reported.
std::optional<Report> BuildDeliveryReport(DeliveryReportRequest request);

// What happened to a message, and whether the user or the program did it. Combine one disposition type with any of the
// other flags.
enum Disposition : std::uint16_t {
  kManualAction = 0x0001,
  kSentManually = 0x0002,
  kDisplayed = 0x0004,
  kDispatched = 0x0008,
  kProcessed = 0x0010,
  kDeleted = 0x0020,
  kDenied = 0x0040,
  kFailedToReport = 0x0080,
  kError = 0x0100,
  kWarning = 0x0200,
  kSuperseded = 0x0400,
  kExpired = 0x0800,
  kMailboxTerminated = 0x1000,
};

struct DispositionReportRequest {
  std::string reporter;   // mailbox that the report comes from
  std::string recipient;  // address that the message went to
  int author = 0;         // seat, for the report's id
  std::string domain;     // this site
  const MessageHeader* reported = nullptr;
  std::uint16_t disposition = 0;
};

Report BuildDispositionReport(const DispositionReportRequest& request);

}  // namespace message
