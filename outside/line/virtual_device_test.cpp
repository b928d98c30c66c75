/*
 * Drives a whole device through the serial bridge, with no modem or network: WriteFromPort
 * supplies the far end's bytes, and ReadForPort shows what the device sent. The tests cover raw
 * and packet mode, the end of the line, and lending it to a game, both through GameLine and with
 * requests sent by hand over the local socket.
 */
#include "outside/line/virtual_device.h"

#include <gtest/gtest.h>

#include "outside/line/comm_string.h"
#include "outside/line/game_line.h"
#include "platform/base/local_socket.h"

namespace outside {
namespace {

using namespace std::chrono_literals;

// A connected device whose far end is the serial bridge's side.
class Device : public testing::Test {
 protected:
  Device() {
    device->Start();
    device->Ioctl(IoctlCode::kEnableBridge, 1);
    EXPECT_EQ(device->Connect(), 0);
  }

  // A failed read gives an empty string, as a negative count would turn into a huge size.
  std::string Read() { return {buffer, std::size_t(std::max(0, device->Read(buffer)))}; }
  std::string Sent() { return {buffer, std::size_t(device->ReadForPort(buffer))}; }
  int Owner() { return device->Ioctl(IoctlCode::kCommsOwner, 0); }

  const std::shared_ptr<VirtualDevice> device = VirtualDevice::Open();
  char buffer[4096];
};

TEST_F(Device, CarriesBytesInRawModeAndPacketsOtherwise) {
  device->Ioctl(IoctlCode::kRawMode, 1);
  device->Write("A");
  EXPECT_EQ(Sent(), "A");
  // The packet arrives while raw mode is still on, and must survive the switch.
  device->WriteFromPort("OK" + FramePacket("early"));
  EXPECT_EQ(device->Read(std::span(buffer).first(2)), 2);
  device->Ioctl(IoctlCode::kRawMode, 0);
  EXPECT_EQ(Read(), "early");
  device->Write("packet");
  EXPECT_EQ(Sent(), FramePacket("packet"));
  EXPECT_EQ(device->Write(std::string(kMostPacket + 1, 'x')), -1);
}

TEST_F(Device, EndsOnlyAfterItsLastPacketIsRead) {
  EXPECT_EQ(device->Wait(1ms), 0);
  device->WriteFromPort(FramePacket("goodbye"));
  // The line ends while the packet still waits, so Wait reports the packet first, and -1 only once
  // it is read.
  device->Ioctl(IoctlCode::kBridgeFailed, 1);
  EXPECT_GT(device->Wait(1min), 0);
  EXPECT_FALSE(device->Eof());
  EXPECT_EQ(Read(), "goodbye");
  EXPECT_EQ(device->Wait(1min), -1);
  EXPECT_TRUE(device->Eof());
}

TEST_F(Device, LendsTheLineToOneGameWhileItIsSuspended) {
  EXPECT_FALSE(GameLine::Take());
  device->SetCommString(comm_string::With("", comm_string::kSeat, "2"));
  ASSERT_EQ(device->Suspend(), 0);
  std::unique_ptr<GameLine> game = GameLine::Take();
  ASSERT_TRUE(game);
  EXPECT_EQ(Owner(), getpid());

  const SOCKET rival = ConnectLocal("TessarilLine");
  send(rival, "T", 1);
  EXPECT_EQ(std::string(buffer, std::size_t(recv(rival, buffer, sizeof buffer))), "-");
  closesocket(rival);

  const std::string largest(GameFrame::kMostPayload, '\x07');
  EXPECT_TRUE(game->Send(largest, 1));
  EXPECT_EQ(Sent(), FramePacket(GameFrame{1, 0, largest}.Encode()));
  // The first packet is no game frame, so Receive must pass over it.
  device->WriteFromPort(FramePacket("no frame") + FramePacket(GameFrame{0, 1, "hand"}.Encode()));
  EXPECT_EQ(device->Wait(20ms), 0) << "the client doesn't get the game's frames";
  GameFrame frame;
  EXPECT_EQ(game->Receive(frame, 1min), GameLine::Received::kFrame);
  EXPECT_EQ(frame, (GameFrame{0, 1, "hand"}));
  EXPECT_EQ(game->Receive(frame), GameLine::Received::kNothing);

  EXPECT_EQ(game->GetEntry(comm_string::kSeat), "2");
  for (const char* result : {"I lost", "I won"}) EXPECT_TRUE(game->SetEntry(comm_string::kResult, result));
  // With its key and end mark the entry would take 254 bytes, and the seat's entry takes 3 more:
  // 257, above the limit of 255.
  EXPECT_FALSE(game->SetEntry(comm_string::kResult, std::string(252, 'x')));
  game.reset();
  EXPECT_EQ(Owner(), 0);
  EXPECT_EQ(device->GetCommString(), "I2\x01RI won\x01");

  game = GameLine::Take();
  ASSERT_TRUE(game);
  device->Resume();
  EXPECT_EQ(Owner(), 0);
  EXPECT_EQ(game->Receive(frame), GameLine::Received::kLineLost);
}

TEST_F(Device, GetsTheLineBackFromAGameThatDies) {
  ASSERT_EQ(device->Suspend(), 0);
  // The suspended device already listens under this name.
  EXPECT_EQ(ListenLocal("TessarilLine"), INVALID_SOCKET);
  const SOCKET game = ConnectLocal("TessarilLine");
  send(game, "T", 1);
  // Waiting for the answer makes sure that the request was handled before the owner is checked.
  recv(game, buffer, sizeof buffer);
  EXPECT_NE(Owner(), 0);
  device->WriteFromPort(FramePacket("for the owner"));
  // Closing without a request to return the line stands for the game's death. The packet held back
  // until now then becomes readable for the client.
  closesocket(game);
  EXPECT_GT(device->Wait(1min), 0);
  EXPECT_EQ(Owner(), 0);
}

}  // namespace
}  // namespace outside
