// Reads one of the service's lists, record by record. Failures are thrown as CTSException.
//
//   CTSProposal proposal;
//   CTSBrowser list(api, CTSProposal::kName);
//   list.Open(proposal, browser::kProposal, "", filter);
//   while (list.Next()) rows.push_back(proposal);
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "games/client/api/client_api.h"
#include "games/client/api/wait_cursor.h"

namespace games {

class CTSBrowser {
 public:
  enum class Cursor { kWait, kUnchanged };
  enum class Closing { kForce, kAtEnd };

  // The name is the text that says what is browsed, for the time-out message.
  CTSBrowser(CTSClientApi* api, unsigned name);
  ~CTSBrowser();
  CTSBrowser(const CTSBrowser&) = delete;
  CTSBrowser& operator=(const CTSBrowser&) = delete;

  void Open(CTSServerObj& target, browser kind, std::string_view filter1, std::string_view filter2,
            Cursor cursor = Cursor::kWait);
  // Fills the target. At the end of the list it closes the browser and returns false.
  [[nodiscard]] bool Next();
  void Close(Closing how = Closing::kForce);  // to stop before the end

  // The window is held while a list is read. One that the service doesn't end by then counts as timed out.
  static inline int most_records = 10'000;
  static constexpr std::chrono::minutes kLongestWait{2};

 private:
  [[noreturn]] void Fail(std::string_view text, std::string_view where);
  CTSClientApi::Outcome Await(mtype kind, unsigned call_text);
  void DropReader();

  CTSClientApi* const api_;
  const unsigned name_;
  int handle_ = 0;                  // 0 when none was free
  CTSServerObj* target_ = nullptr;  // set while it is open
  int records_ = 0;
  std::chrono::steady_clock::duration waited_{};  // for all records together
  std::optional<WaitCursor> wait_cursor_;
};

}  // namespace games
