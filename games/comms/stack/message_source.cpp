/*
 * Finds the receiver of a message by its port id, and drives a source one message at a time
 * through Ready, Take and Route.
 */
#include "games/comms/stack/message_source.h"

#include <algorithm>

namespace games {

EngineProcess* MessageSource::Route(const EngineMessage& message) const {
  if (message.to == 0)
    return routing_ == Routing::kStacked && !ports_.empty() ? ports_.back().receiver : default_receiver_;
  const auto port = std::ranges::find(ports_, message.to, &PortEntry::id);
  return port == ports_.end() ? nullptr : port->receiver;
}

int MessageSource::OpenPort(EngineProcess& receiver) {
  ports_.push_back({next_id_, &receiver});
  return next_id_++;
}

void MessageSource::ClosePort(int id) {
  std::erase_if(ports_, [id](const PortEntry& port) { return port.id == id; });
}

bool DispatchOne(MessageSource* source) {
  if (!source || source->Ready() < 1) return false;
  const std::optional<EngineMessage> message = source->Take();
  if (!message) return false;
  // A message for a closed port is dropped, but still counts as dispatched. The source isn't
  // touched after Handle, as it may be gone by then.
  if (EngineProcess* receiver = source->Route(*message)) receiver->Handle(*message);
  return true;
}

}  // namespace games
