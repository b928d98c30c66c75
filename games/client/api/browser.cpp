/*
 * Reads a list of the service one record at a time into an object that the caller owns. The
 * constructor reserves a handle, Open asks for the list, Next fills the target until an event
 * without a record arrives, and the destructor frees the handle. Answers are matched by kind and
 * handle, so several lists can be open at once.
 */
#include "games/client/api/browser.h"

#include "games/client/texts.h"
#include "outside/languages/english/client.h"

namespace games {

// Slot 0 is never given out, since a handle of 0 means none. Running out is just logged here; Open
// and Next then throw.
CTSBrowser::CTSBrowser(CTSClientApi* api, unsigned name) : api_(api), name_(name) {
  if (!api_) return;
  for (int slot = 1; slot < kBrowseHandles && !handle_; slot++)
    if (!api_->browse_slots_[std::size_t(slot)]) handle_ = slot;
  if (handle_)
    api_->browse_slots_.set(std::size_t(handle_));
  else
    api_->LogError("Out of browser handles", "CTSBrowser::CTSBrowser");
}

CTSBrowser::~CTSBrowser() {
  if (!handle_) return;
  constexpr std::string_view kWhere = "CTSBrowser::~CTSBrowser";
  // The leftovers are dropped before the slot is freed, without waiting for the service or
  // throwing from a destructor.
  if (target_) {
    api_->LogError("Browser still open", kWhere);
    DropReader();
  }
  if (!api_->browse_slots_[std::size_t(handle_)]) api_->LogError("Handle not set", kWhere);
  api_->browse_slots_.reset(std::size_t(handle_));
}

void CTSBrowser::Open(CTSServerObj& target, browser kind, std::string_view filter1, std::string_view filter2,
                      Cursor cursor) {
  constexpr std::string_view kWhere = "CTSBrowser::Open";
  if (cursor == Cursor::kWait && !wait_cursor_) wait_cursor_.emplace();
  if (!handle_) Fail("No browser handle allocated", kWhere);
  if (target_) Fail("Browser already open", kWhere);
  if (tsFileOpen(kind, handle_, filter1, filter2) != ts_error::kOk) Fail("Failed to open browser", kWhere);
  // Set before the wait, so that the destructor cleans up if the answer fails to come.
  target_ = &target;
  records_ = 0;
  waited_ = {};
  api_->ThrowUnlessArrived(Await(mtype::kOpen, text::kCallOpenBrowser));
}

bool CTSBrowser::Next() {
  constexpr std::string_view kWhere = "CTSBrowser::Next";
  if (!handle_) Fail("No browser handle allocated", kWhere);
  if (!target_) Fail("Browser not opened yet", kWhere);
  if (tsFileNext(handle_) != ts_error::kOk) {
    api_->LogError("NextBrowser: Failed to browse next record", kWhere);
    Close(Closing::kForce);
    ThrowFailException();
  }
  const auto asked = std::chrono::steady_clock::now();
  api_->ThrowUnlessArrived(Await(mtype::kNext, text::kCallBrowse));
  // Counts the waiting alone, not the time the caller spends on a record.
  waited_ += std::chrono::steady_clock::now() - asked;
  if (!api_->event().record) {
    Close(Closing::kAtEnd);
    return false;
  }
  // With the usual limit, record 10,001 counts as a time-out. The browser stays open until Close
  // or the destructor.
  if (++records_ > most_records || waited_ > kLongestWait) api_->ThrowUnlessArrived(CTSClientApi::Outcome::kTimedOut);
  if (!target_->Assign(*api_->event().record)) Fail("The list has records of another type", kWhere);
  return true;
}

void CTSBrowser::Close(Closing how) {
  constexpr std::string_view kWhere = "CTSBrowser::Close";
  if (!target_) return;
  if (how == Closing::kForce && tsForceFileClose(handle_) != ts_error::kOk) {
    DropReader();
    api_->LogError("Failed to close browser", kWhere);
    return;
  }
  // At the end of the list no close request is sent, but its kClose event is still awaited. The
  // reader is dropped before any error is thrown, so a second Close does nothing.
  const CTSClientApi::Outcome outcome = Await(mtype::kClose, text::kCallCloseBrowser);
  DropReader();
  if (outcome == CTSClientApi::Outcome::kTimedOut) {
    api_->LogError("Timed out while trying to close browser.", kWhere);
    ThrowTimeException();
  }
  api_->ThrowUnlessArrived(outcome);
}

void CTSBrowser::Fail(std::string_view text, std::string_view where) {
  if (api_) api_->LogError(text, where);
  ThrowFailException();
}

CTSClientApi::Outcome CTSBrowser::Await(mtype kind, unsigned call_text) {
  // Set before waiting, because the time-out message names this call.
  api_->call_text_ = ClientText(call_text, ClientText(name_));
  return api_->Await([&](const tsEvent& event) { return event.kind == kind && event.handle == handle_; },
                     api_->answer_timeout_);
}

// Leaves nothing behind that the next browser with this handle could take for its own.
void CTSBrowser::DropReader() {
  target_ = nullptr;
  tsReaderClose(handle_);
  api_->store_.Drop([&](const tsEvent& event) {
    // Relies on the order of mtype: whatever lies from kOpen to kClose is dropped for this handle.
    return event.kind >= mtype::kOpen && event.kind <= mtype::kClose && event.handle == handle_;
  });
}

}  // namespace games
