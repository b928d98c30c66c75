// The lists of the service that the caller has open. Records are fetched a message at a time and handed out singly.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "games/comms/tscapi.h"
#include "games/protocol/directories.h"
#include "games/protocol/server_message.h"

namespace games {

class Engine;

class BrowseTable {
 public:
  explicit BrowseTable(Engine& engine) : engine_(engine) {}

  // These return what their exports return.
  int Open(browser kind, int handle, std::string_view name, std::string_view filter);
  int Next(int handle);
  int Close(int handle);
  int ForceClose(int handle);
  void Discard(int handle);

  // For Ropen, Rread and Rclose.
  void OnAnswer(const ServerMessage& answer);
  // The service has refused a Popen. Its refusal names no handle, but it answers in the order asked.
  void OnOpenRefused();
  // Puts an Anext into queue A for each reader that owes one.
  void Deliver();
  void Clear() { readers_ = {}; }

 private:
  struct CBrowseReader {
    enum class State { kOpening, kIdle, kReading, kClosing };  // in all but kIdle an answer is awaited

    const Directory* directory;
    std::uint64_t number;  // in the order opened
    State state = State::kOpening;
    bool deliver = false;
    std::int32_t offset = 0;
    std::deque<ObjectRecord> records{};
  };
  using State = CBrowseReader::State;

  static bool IsHandle(int handle) { return handle >= 0 && handle < kBrowseHandles; }
  CBrowseReader* Find(int handle);
  void OnRead(int handle, std::string_view data);
  void End(int handle, std::int32_t sequence);

  Engine& engine_;
  std::array<std::optional<CBrowseReader>, kBrowseHandles> readers_;
  std::uint64_t opened_ = 0;
};

}  // namespace games
