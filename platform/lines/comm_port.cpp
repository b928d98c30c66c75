#include "platform/lines/comm_port.h"

#include <poll.h>

#include <algorithm>

#include "platform/base/handle.h"
#include "platform/base/sync.h"

namespace {

Deadline TotalTimeout(DWORD multiplier, DWORD count, DWORD constant) {
  const std::uint64_t time = std::min<std::uint64_t>(std::uint64_t{multiplier} * count + constant, MAXDWORD);
  return time == 0 ? kNoDeadline : After(std::chrono::milliseconds(time));
}

}  // namespace

CommPort::CommPort(std::shared_ptr<Terminal> terminal, DWORD negotiated_rate)
    : negotiated_rate_(negotiated_rate),
      terminal_(std::move(terminal)),
      state_(terminal_->state()),
      carrier_(terminal_->HasCarrier()),
      thread_([this] { Run(); }) {}

CommPort::~CommPort() { Shut(); }

void CommPort::Shut() {
  std::shared_ptr<Terminal> terminal;  // stays open until the thread has stopped polling it
  {
    std::lock_guard lock(mutex_);
    terminal = std::move(terminal_);
    if (!terminal) return;
    gone_ = true;
    EndAll(&reads_, ERROR_OPERATION_ABORTED);
    EndAll(&writes_, ERROR_OPERATION_ABORTED);
    EndWait(ERROR_OPERATION_ABORTED, 0);
  }
  changed_.Raise();
  thread_.join();
}

DCB CommPort::State() {
  std::lock_guard lock(mutex_);
  return state_;
}

bool CommPort::SetState(const DCB& state) {
  std::lock_guard lock(mutex_);
  if (gone_) return Fail(ERROR_DEVICE_NOT_CONNECTED);
  if (!terminal_->SetState(state)) return false;
  state_ = state;
  return true;
}

void CommPort::SetTimeouts(const COMMTIMEOUTS& timeouts) {
  std::lock_guard lock(mutex_);
  timeouts_ = timeouts;
}

void CommPort::SetInputLimit(std::size_t bytes) {
  std::lock_guard lock(mutex_);
  input_limit_ = std::max(input_limit_, bytes);
  changed_.Raise();
}

void CommPort::SetDtr(bool on) {
  std::lock_guard lock(mutex_);
  if (!gone_) terminal_->SetDtr(on);
}

bool CommPort::HasCarrier() {
  std::lock_guard lock(mutex_);
  return !gone_ && terminal_->HasCarrier();
}

void CommPort::Purge(DWORD what) {
  std::lock_guard lock(mutex_);
  if (what & PURGE_TXABORT) EndAll(&writes_, ERROR_OPERATION_ABORTED);
  if (what & PURGE_RXABORT) EndAll(&reads_, ERROR_OPERATION_ABORTED);
  if (what & PURGE_RXCLEAR) input_.clear();
  if (what & PURGE_RXCLEAR && !gone_) terminal_->DropInput();
  if (what & PURGE_TXCLEAR && !gone_) terminal_->DropOutput();
  changed_.Raise();
}

DWORD CommPort::WaitingBytes() {
  std::lock_guard lock(mutex_);
  return DWORD(input_.size());
}

void CommPort::SetMask(DWORD mask) {
  std::lock_guard lock(mutex_);
  mask_ = mask;
  events_ &= mask;
  EndWait(ERROR_SUCCESS, 0);
}

void CommPort::Read(char* buffer, DWORD count, OVERLAPPED* record) {
  std::lock_guard lock(mutex_);
  Begin(record);
  Deadline deadline;
  if (timeouts_.ReadIntervalTimeout == MAXDWORD)
    deadline = After(std::chrono::milliseconds(timeouts_.ReadTotalTimeoutConstant));
  else
    deadline = TotalTimeout(timeouts_.ReadTotalTimeoutMultiplier, count, timeouts_.ReadTotalTimeoutConstant);
  reads_.push_back({.record = record, .into = buffer, .count = count, .deadline = deadline});
  AdvanceAndWake();
}

void CommPort::Write(const char* buffer, DWORD count, OVERLAPPED* record) {
  std::lock_guard lock(mutex_);
  Begin(record);
  const Deadline deadline =
      TotalTimeout(timeouts_.WriteTotalTimeoutMultiplier, count, timeouts_.WriteTotalTimeoutConstant);
  writes_.push_back({.record = record, .from = buffer, .count = count, .deadline = deadline});
  AdvanceAndWake();
}

void CommPort::WaitForEvent(DWORD* events, OVERLAPPED* record) {
  std::lock_guard lock(mutex_);
  EndWait(ERROR_OPERATION_ABORTED, 0);
  Begin(record);
  wait_ = {record, events};
  if (gone_) events_ |= mask_ & (EV_RLSD | EV_ERR);
  Advance();
  if (gone_) EndWait(ERROR_DEVICE_NOT_CONNECTED, 0);
}

DWORD CommPort::Result(const OVERLAPPED& record, DWORD* done, bool wait) {
  std::unique_lock lock(mutex_);
  if (wait) ended_.wait(lock, [&] { return record.Internal != ERROR_IO_PENDING; });
  if (done) *done = record.InternalHigh;
  return record.Internal;
}

void CommPort::Run() {
  std::unique_lock lock(mutex_);
  while (terminal_) {
    const auto wanted = short((input_.size() < input_limit_ ? POLLIN : 0) | (writes_.empty() ? 0 : POLLOUT));
    // A closed other end is always reported, so the device is left out while nothing is wanted of it.
    pollfd watched[] = {{changed_.fd(), POLLIN, 0}, {gone_ || !wanted ? -1 : terminal_->fd(), wanted, 0}};
    const Deadline deadline = NextDeadline();
    lock.unlock();
    PollUntil(watched, deadline);
    changed_.Lower();
    lock.lock();
    Advance();
  }
}

void CommPort::Begin(OVERLAPPED* record) {
  record->Internal = ERROR_IO_PENDING;
  record->InternalHigh = 0;
  if (record->hEvent) ResetEvent(record->hEvent);
}

void CommPort::End(OVERLAPPED* record, DWORD error, DWORD done) {
  const HANDLE event = record->hEvent;
  record->InternalHigh = done;
  record->Internal = error;
  if (event) SetEvent(event);
  ended_.notify_all();
}

void CommPort::EndAll(std::deque<Transfer>* transfers, DWORD error) {
  for (const Transfer& transfer : std::exchange(*transfers, {})) End(transfer.record, error, transfer.done);
}

void CommPort::EndWait(DWORD error, DWORD events) {
  if (!wait_.record) return;
  *wait_.events = events;
  End(std::exchange(wait_, {}).record, error, 0);
}

void CommPort::Advance() {
  TakeInput();
  ServeReads();
  ServeWrites();
  const bool carrier = !gone_ && (terminal_->has_modem_lines() ? terminal_->HasCarrier() : carrier_);
  if (std::exchange(carrier_, carrier) != carrier) events_ |= mask_ & EV_RLSD;
  if (wait_.record && events_) EndWait(ERROR_SUCCESS, std::exchange(events_, 0));
}

// The thread has to know of what is left pending, and of room in a queue that was full.
void CommPort::AdvanceAndWake() {
  const bool was_full = input_.size() >= input_limit_;
  Advance();
  if (was_full || !reads_.empty() || !writes_.empty()) changed_.Raise();
}

void CommPort::TakeInput() {
  if (gone_ || input_.size() >= input_limit_) return;
  const std::size_t had = input_.size();
  input_.resize(input_limit_);
  const std::optional<std::size_t> got = terminal_->Read(input_.data() + had, input_limit_ - had);
  input_.resize(had + got.value_or(0));
  gone_ = !got;
  if (input_.size() > had) events_ |= mask_ & EV_RXCHAR;
  if (input_.find(state_.EvtChar, had) != std::string::npos) events_ |= mask_ & EV_RXFLAG;
}

void CommPort::ServeReads() {
  for (; !reads_.empty(); reads_.pop_front()) {
    Transfer& read = reads_.front();
    const std::size_t taken = input_.copy(read.into + read.done, read.count - read.done);
    input_.erase(0, taken);
    read.done += DWORD(taken);
    const bool enough = read.done == read.count || (read.done > 0 && timeouts_.ReadIntervalTimeout == MAXDWORD);
    if (!enough && !gone_ && !HasPassed(read.deadline)) return;
    End(read.record, gone_ && read.done == 0 ? DWORD{ERROR_DEVICE_NOT_CONNECTED} : ERROR_SUCCESS, read.done);
  }
}

void CommPort::ServeWrites() {
  for (; !writes_.empty(); writes_.pop_front()) {
    Transfer& write = writes_.front();
    const std::optional<std::size_t> sent =
        gone_ ? std::nullopt : terminal_->Write({write.from + write.done, write.count - write.done});
    write.done += DWORD(sent.value_or(0));
    if (sent && write.done < write.count && !HasPassed(write.deadline)) return;
    End(write.record, sent ? DWORD{ERROR_SUCCESS} : ERROR_DEVICE_NOT_CONNECTED, write.done);
  }
}

Deadline CommPort::NextDeadline() const {
  Deadline next = !gone_ && terminal_->has_modem_lines() ? After(Terminal::kCarrierInterval) : kNoDeadline;
  if (!reads_.empty()) next = std::min(next, reads_.front().deadline);
  if (!writes_.empty()) next = std::min(next, writes_.front().deadline);
  return next;
}
