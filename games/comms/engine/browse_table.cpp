/*
 * Runs the caller's list readers, one to a handle. Open, Next and the closing calls check the
 * handle, send a request and note in the reader's state which answer is awaited; OnAnswer brings
 * the service's reply back to that reader. The records of one Rread queue up in the reader, and
 * Next draws on them before it asks for more. Results reach the caller through queue A.
 */
#include "games/comms/engine/browse_table.h"

#include <utility>

#include "games/comms/engine/engine.h"
#include "games/protocol/object_codec.h"

namespace games {
namespace {

constexpr std::size_t kLongestPath = 39;
// Reading from a handle that isn't open has always given this number, though its name says the opposite.
constexpr int kNothingToRead = ts_error::kInUse;

}  // namespace

BrowseTable::CBrowseReader* BrowseTable::Find(int handle) {
  return IsHandle(handle) && readers_[handle] ? &*readers_[handle] : nullptr;
}

int BrowseTable::Open(browser kind, int handle, std::string_view name, std::string_view filter) {
  if (!IsHandle(handle)) return ts_error::kBadHandle;
  if (Find(handle)) return ts_error::kInUse;
  // As an unsigned number a negative kind becomes huge, so one comparison covers both ends.
  if (std::size_t(kind) >= kDirectories.size()) return ts_error::kBadBrowser;
  const Directory& directory = kDirectories[std::size_t(kind)];
  std::string path(directory.path);
  if (!name.empty()) path.append("/").append(name);
  // A path of 39 characters passes and one of 40 is refused. The test stands before the reader is
  // made, so a refusal leaves the handle free.
  if (path.size() > kLongestPath) return ts_error::kBadArgument;

  readers_[handle] = CBrowseReader{&directory, ++opened_};
  ServerMessage open(ServerCode::Popen);
  open.u.open.fid = handle;
  open.u.open.name = path;
  open.u.open.filter = filter;
  engine_.Send(open);
  return ts_error::kOk;
}

int BrowseTable::Next(int handle) {
  CBrowseReader* reader = Find(handle);
  if (!reader) return IsHandle(handle) ? kNothingToRead : ts_error::kBadHandle;
  if (reader->state != State::kIdle) return ts_error::kBusy;
  // Records left from the last read need no request; the next Deliver hands out one of them.
  if (!reader->records.empty()) {
    reader->deliver = true;
    return ts_error::kOk;
  }
  reader->state = State::kReading;
  ServerMessage read(ServerCode::Pread);
  read.u.io.fid = handle;
  read.u.io.offset = reader->offset;
  read.u.io.count = kMaxServerData;
  engine_.Send(read);
  return ts_error::kOk;
}

int BrowseTable::Close(int handle) {
  const CBrowseReader* reader = Find(handle);
  return reader && reader->state != State::kIdle ? ts_error::kBusy : ForceClose(handle);
}

int BrowseTable::ForceClose(int handle) {
  CBrowseReader* reader = Find(handle);
  if (!reader) return IsHandle(handle) ? ts_error::kNotInUse : ts_error::kBadHandle;
  // The answer to a second Pclose would hit the handle's next reader.
  if (std::exchange(reader->state, State::kClosing) == State::kClosing) return ts_error::kOk;
  ServerMessage close(ServerCode::Pclose);
  close.u.fid = handle;
  engine_.Send(close);
  return ts_error::kOk;
}

void BrowseTable::Discard(int handle) {
  // Nothing is sent to the service; the caller gets an Aclose with sequence 0.
  if (Find(handle)) End(handle, 0);
}

void BrowseTable::OnAnswer(const ServerMessage& answer) {
  if (answer.type == ServerCode::Rread) return OnRead(answer.u.io.fid, answer.u.io.data);
  const auto& open = answer.u.open;
  CBrowseReader* reader = Find(open.fid);
  if (!reader) return;
  if (answer.type == ServerCode::Ropen) {
    if (reader->state == State::kOpening) reader->state = State::kIdle;
    engine_.answers.Put(MessageKind::Aopen, open.fid, open.seq, open.size);
  } else if (reader->state != State::kOpening) {  // else it is meant for a reader that was discarded
    End(open.fid, open.seq);
  }
}

void BrowseTable::OnRead(int handle, std::string_view data) {
  CBrowseReader* reader = Find(handle);
  if (!reader || reader->state != State::kReading) return;
  while (std::optional<ObjectRecord> record = DecodeObjectRecord(reader->directory->type, data)) {
    reader->records.push_back(std::move(*record));
    // Unsigned addition wraps where signed overflow would be undefined. With a step of 1, three
    // records move the offset from 0 to 3.
    reader->offset = std::int32_t(std::uint32_t(reader->offset) + std::uint32_t(reader->directory->offset_step));
  }
  reader->state = State::kIdle;
  reader->deliver = true;
  // An answer without records counts as the end of the list: the caller gets an Anext without a
  // record, and Aclose once Rclose arrives.
  if (reader->records.empty()) ForceClose(handle);
  Deliver();
}

void BrowseTable::OnOpenRefused() {
  std::optional<CBrowseReader>* oldest = nullptr;
  for (std::optional<CBrowseReader>& reader : readers_) {
    // Numbers grow with each Open: if handle 0 has number 5 and handle 3 has number 4, handle 3 is
    // dropped.
    if (reader && reader->state == State::kOpening && (!oldest || reader->number < (*oldest)->number)) oldest = &reader;
  }
  if (oldest) oldest->reset();
}

void BrowseTable::End(int handle, std::int32_t sequence) {
  // An owed Anext must come before Aclose, and the reset below would drop it.
  Deliver();
  engine_.answers.Put(MessageKind::Aclose, handle, sequence);
  readers_[handle].reset();
}

void BrowseTable::Deliver() {
  for (int handle = 0; handle < kBrowseHandles; ++handle) {
    CBrowseReader* reader = Find(handle);
    // The exchange clears the debt, so another Deliver doesn't pay it twice.
    if (!reader || !std::exchange(reader->deliver, false)) continue;
    if (reader->records.empty()) {
      engine_.answers.Put(MessageKind::Anext, handle);
    } else {
      engine_.answers.PutWithRecord(MessageKind::Anext, handle, std::move(reader->records.front()));
      reader->records.pop_front();
    }
  }
}

}  // namespace games
