// A process's hold on a message source. It has to be closed or destroyed before the source is.
#pragma once

#include <utility>

#include "games/comms/stack/message_source.h"

namespace games {

class Port {
 public:
  Port(MessageSource& source, EngineProcess& receiver) : source_(&source), id_(source.OpenPort(receiver)) {}
  Port(const Port&) = delete;
  Port& operator=(const Port&) = delete;
  ~Port() { Close(); }

  int id() const { return id_; }
  void Close() {
    if (source_) std::exchange(source_, nullptr)->ClosePort(id_);
  }

  // A closed port sends nothing.
  void Send(EngineMessage message) {
    message.from = id_;
    if (source_) source_->Put(message);
  }
  void SendTo(EngineMessage message, int destination) {
    message.to = destination;
    Send(std::move(message));
  }

 private:
  MessageSource* source_;
  const int id_;
};

}  // namespace games
