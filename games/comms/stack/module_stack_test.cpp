// Read buffer and multiplexer on the real device, with the test as the peer.
#include "games/comms/stack/module_stack.h"

#include <gtest/gtest.h>

#include <future>

#include "games/comms/stack/device_module.h"
#include "games/comms/stack/link_channel.h"
#include "games/comms/stack/mux_module.h"
#include "games/comms/stack/read_buffer_module.h"
#include "outside/line/virtual_device.h"

namespace games {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;

// Starts each test with a connected line. The test plays the peer through the device's port side,
// while the modules work on its other side.
class Stack : public testing::Test {
 protected:
  Stack() {
    setenv(kPauseDivisorVariable, "50", 1);
    settings.aborted = [this] { return aborted.load(); };
    // Pushed from the bottom up, so the read buffer ends as the head.
    stack.Push(std::make_unique<CDeviceModule>());
    stack.Push(std::make_unique<CMuxModule>(settings));
    stack.Push(std::make_unique<CReadBufferModule>());
    head().Start();
    head().Ioctl(IoctlCode::kEnableBridge, 1);
    EXPECT_EQ(head().Connect(), 0);
  }

  CModule& head() { return stack.head(); }
  void Arrives(std::string_view packet) { device->WriteFromPort(outside::FramePacket(packet)); }
  // Passes over other packets, such as repetitions and polls.
  void AwaitSent(std::string_view packet) {
    // Each packet that doesn't match is popped and lost for later calls. There is no time limit.
    for (char buffer[4096];; sent.pop_front()) {
      while (sent.empty()) deframer.Feed({buffer, std::size_t(device->ReadForPort(buffer))}, sent);
      if (sent.front() == packet) return sent.pop_front();
    }
  }
  // The peer answers the first packet with the second.
  int Switch(IoctlCode code, std::string_view request, std::string_view answer) {
    // Ioctl blocks until the peer has answered, so it runs on another thread. This one touches
    // only the device until get returns, which keeps the stack to one thread at a time.
    auto result = std::async([&] { return head().Ioctl(code); });
    AwaitSent(request);
    Arrives(answer);
    return result.get();
  }

  // CDeviceModule::Attach calls Open too, and the tests rely on both getting the same device.
  const std::shared_ptr<outside::VirtualDevice> device = outside::VirtualDevice::Open();
  // This and the settings are declared before the stack, so they outlive the modules that look at
  // them.
  std::atomic<bool> aborted = false;
  LineSettings settings;
  ModuleStack stack;
  outside::Deframer deframer;
  std::deque<std::string> sent;
};

TEST_F(Stack, AWriteWithoutCreditWaitsForAnAcknowledgementOrAnAbort) {
  head().Ioctl(IoctlCode::kSetCredit, 0);
  // A credit of 0 still lets one packet go. After it Nwrite is 0, and the next write has to wait.
  EXPECT_EQ(head().Write("one"), 3);
  EXPECT_EQ(head().Nwrite(), 0);
  auto second = std::async([&] { return head().Write("two"); });
  // The waiting write sends this packet, and the answer below gives it the credit to finish.
  AwaitSent("\x05\x00"s);
  Arrives("\x06\x00"s);
  EXPECT_EQ(second.get(), 3);
  aborted = true;
  EXPECT_EQ(head().Write("three"), -1);

  // Drain can't wait while aborted is set, but its result is ignored and the mode changes all the
  // same. Writes in data mode need no credit, so the next one succeeds.
  head().Ioctl(IoctlCode::kSetDataMode, 1);
  EXPECT_EQ(head().Write("loose"), 5);
  AwaitSent("\x02\x80loose");
}

TEST_F(Stack, PlayModePassesWholePacketsAndItsEndRestartsTheNumbers) {
  head().Write("lobby");
  ASSERT_EQ(Switch(IoctlCode::kStartPlay, "\x07\x01", "\x07\x02"), 0);
  // Begins with the same two bytes as the request that ends play below, yet play mode must pass it
  // on as data. Its length is exactly kMostPacket.
  const std::string frame = "\x07\x03" + std::string(outside::kMostPacket - 2, 'x');
  Arrives(frame);
  Arrives("rest");
  std::string buffer(outside::kMostPacket, '\0');
  EXPECT_EQ(head().Read(buffer), int(frame.size()));
  EXPECT_EQ(buffer, frame);
  // Takes one byte of "rest" and leaves three, which must be gone once play has ended.
  EXPECT_EQ(head().Read(std::span(buffer).first(1)), 1);
  head().Write("move");
  AwaitSent("move");

  ASSERT_EQ(Switch(IoctlCode::kEndPlay, "\x07\x03", "\x07\x04"), 0);
  EXPECT_EQ(head().Nread(), 0);
  head().Write("again");
  AwaitSent("\x02\x00"s + "again");
}

TEST_F(Stack, TheChannelHandsOutItsLastMessageBeforeItReportsTheLostLine) {
  ErrorList errors;
  LinkChannel channel(stack, errors);
  EXPECT_FALSE(channel.Wait(1ms));
  const EngineMessage farewell(MessageKind::Pdisconnect, "Closing down");
  const std::string frame(LinkFramer(errors).Frame(farewell));
  // The frame is split after 5 bytes, so the channel has to join two packets before it has a
  // message.
  Arrives("\x02\x00"s + frame.substr(0, 5));
  Arrives("\x02\x01"s + frame.substr(5));
  head().Ioctl(IoctlCode::kBridgeFailed, 1);
  EXPECT_EQ(channel.Wait(1min), farewell);
  // Ready now gives -1, so this returns without waiting out the minute.
  EXPECT_FALSE(channel.Wait(1min));
  EXPECT_TRUE(channel.LineFailed());
}

}  // namespace
}  // namespace games
