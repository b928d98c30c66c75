/*
 * Turns a proposal's letters into the lists' picture mark-up, and rewrites its time once Assign
 * has filled the members. The presence picture comes from a temporary CTSUser, so proposals and
 * users show the same one.
 */
#include "games/client/objects/proposal.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "games/client/objects/user.h"

namespace games {

std::string CTSProposal::GetStatus() const {
  if (status == kClosed || status == kEnded || status == kWithdrawn) return "{I0}";
  if (status == kRunning) return "{I7}";
  return server_text.empty() ? "{I1}" : "{I2}";
}

std::string CTSProposal::GetOnline() const {
  CTSUser user;
  user.presence = presence;
  return user.GetOnline(CTSUser::Form::kPicture);
}

void CTSProposal::AfterReading() {
  constexpr std::string_view kForm = "07:30pm";
  if (time.size() < kForm.size()) return;
  const std::string half = time.substr(5, 2);
  if (half != "am" && half != "pm") return;
  // The remainder makes 12 count as 0: "12:15am" gives 0, and "12:15pm" gives 0 + 12.
  const unsigned hour = core::ParseNumber(time.substr(0, 2)) % 12 + (half == "pm" ? 12 : 0);
  time = core::FormatStr("%1!02u!:%2%3", hour, time.substr(3, 2), time.substr(kForm.size()));
}

}  // namespace games
