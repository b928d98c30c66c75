// What the engine takes messages from, and the table of ports by which it finds their receivers.
#pragma once

#include <optional>
#include <vector>

#include "games/comms/stack/engine_process.h"

namespace games {

class MessageSource {
 public:
  // Who gets a message whose destination is 0.
  enum class Routing {
    kPlain,    // the default receiver
    kStacked,  // the receiver of the newest open port, else the default receiver
  };

  explicit MessageSource(Routing routing) : routing_(routing) {}
  MessageSource(const MessageSource&) = delete;
  MessageSource& operator=(const MessageSource&) = delete;
  virtual ~MessageSource() = default;

  virtual std::optional<EngineMessage> Take() = 0;
  virtual void Put(const EngineMessage& message) = 0;
  // 1 when Take has a message, 0 when it has none, -1 when the source has failed.
  virtual int Ready() = 0;

  EngineProcess* Route(const EngineMessage& message) const;
  void SetDefaultReceiver(EngineProcess* receiver) { default_receiver_ = receiver; }
  // Ids count from 1 and aren't used again.
  int OpenPort(EngineProcess& receiver);
  void ClosePort(int id);

 private:
  struct PortEntry {
    int id;
    EngineProcess* receiver;
  };

  const Routing routing_;
  EngineProcess* default_receiver_ = nullptr;
  std::vector<PortEntry> ports_;  // the newest last
  int next_id_ = 1;
};

// Hands the source's next message to its receiver, which may destroy the source. False when there was none.
bool DispatchOne(MessageSource* source);

}  // namespace games
