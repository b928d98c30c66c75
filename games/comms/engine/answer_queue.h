// Queue A: what the processes have to tell the caller, and how it becomes events.
#pragma once

#include <deque>

#include "games/comms/stack/message_queue.h"
#include "games/comms/ts_event.h"

namespace games {

inline tsEvent ErrorEvent(int error) { return {.kind = mtype::kError, .error = error}; }

class AnswerQueue {
 public:
  void Put(const EngineMessage& message) { messages_.Put(message); }
  void Put(MessageKind kind, const auto&... fields) { Put(EngineMessage(kind, fields...)); }
  // For the kinds whose last field refers to a record. The record stays here until the message is taken.
  void PutWithRecord(MessageKind kind, const auto& first_field, ObjectRecord record) {
    Put(kind, first_field, kNextRecord);
    records_.push_back(std::move(record));
  }

  std::optional<EngineMessage> Take() { return messages_.Take(); }
  // Converts the message that was taken last. Some kinds give no event.
  tsEvent ToEvent(const EngineMessage& message);
  void Clear();

 private:
  // Records are taken in the order of their messages, so a reference need only say that there is one.
  static constexpr std::int32_t kNextRecord = 1;

  std::optional<ObjectRecord> TakeRecord(std::int32_t reference);

  MessageQueue messages_;
  std::deque<ObjectRecord> records_;
};

}  // namespace games
