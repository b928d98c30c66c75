/*
 * Checks which port gets a message from a queue or a timer, by letting receivers write their
 * letters into one shared log.
 */
#include <gtest/gtest.h>

#include "games/comms/stack/alarm_timer.h"
#include "games/comms/stack/message_queue.h"
#include "games/comms/stack/port.h"

namespace games {
namespace {

using namespace std::chrono_literals;

// Writes its letter down for each message that it gets.
struct Receiver : EngineProcess {
  Receiver(char letter_, std::string& log_) : letter(letter_), log(log_) {}
  void Handle(const EngineMessage&) override { log += letter; }
  char letter;
  std::string& log;
};

class Sources : public testing::Test {
 protected:
  // Empties the log as it returns it, so each check sees only its own deliveries.
  std::string Dispatched(MessageSource& source) {
    while (DispatchOne(&source)) {
    }
    return std::exchange(log, {});
  }

  std::string log;
  Receiver a{'a', log}, b{'b', log}, fallback{'f', log};
};

TEST_F(Sources, TheNewestPortGetsUndirectedMessages) {
  const EngineMessage message(MessageKind::Mproto);
  MessageQueue queue;
  queue.SetDefaultReceiver(&fallback);
  Port first(queue, a), second(queue, b);
  // This goes to b although first sends it, because second is the newest port.
  first.Send(message);
  second.SendTo(message, first.id());
  EXPECT_EQ(Dispatched(queue), "ba");
  second.Close();
  first.Send(message);
  // No open port has this id any more, so the message vanishes and only the one before it reaches
  // a.
  first.SendTo(message, second.id());
  EXPECT_EQ(Dispatched(queue), "a");
  first.Close();
  queue.Put(message);
  EXPECT_EQ(Dispatched(queue), "f");
}

TEST_F(Sources, AlarmsReturnToTheirPortsWhenDue) {
  LineClock::time_point now;
  AlarmTimer timer([&] { return now; });
  Port first(timer, a), second(timer, b);
  // The first two alarms are both due after 5 s, as -500 is 500 centiseconds. The third is due
  // after 50 ms.
  second.Send(EngineMessage(MessageKind::Malarmset, 5));
  first.Send(EngineMessage(MessageKind::Malarmset, -500));
  first.Send(EngineMessage(MessageKind::Malarmset, -5));
  EXPECT_EQ(Dispatched(timer), "");
  now += 50ms;
  EXPECT_EQ(Dispatched(timer), "a");
  now += 4950ms;
  // Alarms due at the same moment come in the order they were set, because a multimap keeps equal
  // keys that way.
  EXPECT_EQ(Dispatched(timer), "ba");
}

}  // namespace
}  // namespace games
