// What the session, the player and the room have in common: their ports, taking leave, content and forms, and the
// service's answers about objects and lists.
#pragma once

#include "games/comms/engine/engine.h"
#include "games/comms/stack/port.h"

namespace games {

class ServiceProcess : public EngineProcess {
 public:
  void Handle(const EngineMessage& message) final;

 protected:
  // `farewell` is what the parent gets when the whole session is to end.
  ServiceProcess(Engine& engine, int parent_port, EngineMessage farewell);

  // For every kind that is not handled here.
  virtual void OnMessage(const EngineMessage& message) = 0;
  virtual void OnAnswer(const ServerMessage& answer);

  void End(const EngineMessage& notice);
  void EndSession() { End(farewell_); }

  Engine& engine_;
  Port notices_, link_, requests_;

 private:
  void Leave();
  void OnContent(const EngineMessage& message);
  void OnObject(MessageKind kind, const ServerMessage& answer);

  const int parent_port_;
  const EngineMessage farewell_;
};

}  // namespace games
