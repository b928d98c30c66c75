// Files the reports that tell a sender what became of a message or an article.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "duvariv/net/session/reporter.h"
#include "message/body/text_blocks.h"
#include "message/header/reports.h"
#include "store/records/installation.h"

namespace duvariv {

// An item of the out tray, or the copy of it that is sent.
struct OutgoingItem {
  std::uint32_t message = 0;
  std::uint16_t copy = 0;
  std::uint16_t seat = 0;  // who sends it; 0 for the program itself
  std::string sender;      // "<ann@example.com>", or "<>"

  // The user's read receipts count too, though they have no sender.
  bool CountsAsSent() const { return seat != 0; }
};

// Tells the item's writer of the recipients that have failed, unless it is a report itself. `note_reported` changes the
// item in the same transaction, so that there is one report whatever happens.
[[nodiscard]] bool ReportFailures(const store::Installation& home, Reporter& reporter, const OutgoingItem& item,
                                  message::DeliveryReportRequest request, const std::function<bool()>& note_reported);

// Files a report on a message that has arrived. One for somebody elsewhere goes into the out tray. The body is used up
// if the report encloses it.
[[nodiscard]] bool FileArrivalReport(const store::Installation& home, Reporter& reporter, const message::Report& report,
                                     const std::vector<std::string>& reported_header, message::ChunkList& body);

}  // namespace duvariv
