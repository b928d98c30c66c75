// Lists, content and play mode against a service that is scripted to the byte.
#include "games/comms/testing/api_test.h"
#include "games/comms/testing/scripted_service.h"
#include "games/protocol/object_codec.h"
#include "outside/line/game_frame.h"

namespace games::testing_support {
namespace {

using namespace std::string_literals;
using enum MessageKind;
using enum ServerCode;
using outside::GameFrame;

// The helpers nest: Play wraps the test's script in the moves that start a game, and LogIn wraps
// that in the login. The script talks for the service while the test body calls the exports, so
// the two must agree on the order of messages.
class Requests : public ApiTest {
 protected:
  // The script runs once the player has logged in.
  void LogIn(std::function<void(ScriptedService&)> script) {
    // The script is captured by value, since it is still running after LogIn has returned.
    service_.emplace([script](ScriptedService& s) {
      s.LogIn();
      script(s);
      s.FallSilent();
    });
    Connect(service_->port());
    tsLogin({.nickname = "RED"});
    Expect(mtype::kLogin);
  }

  // The script runs once the line carries game frames.
  void Play(std::function<void(ScriptedService&)> script) {
    LogIn([script](ScriptedService& s) {
      s.Expect(Plockin);
      s.Send(Rlockin, [](auto& u) { u.id = 7; });
      s.Send(Lstart, [](auto& u) { u.match = {7, 99, ""}; });
      const EngineMessage play = s.Expect(Cplay);
      // The 7 and 99 come from the Lstart above and the 'W' from tsJoin below.
      EXPECT_EQ(std::tuple(play.Number(0), play.Number(1), play.Number(2), play.Number(3)), std::tuple(7, 99, 'W', 1));
      s.Send(Pnowplay);
      // Other packets may come before the handshake and are dropped. If the link ends first,
      // value() throws, so the loop can't spin.
      while (HandshakeOf(s.ReceivePacket().value()) != Handshake::kStartPlay) {
      }
      s.SendPacket(HandshakePacket(Handshake::kStartAgreed));
      script(s);
    });
    tsLockin(7);
    // Await lets the event of the lock-in pass and stops at the start, which the service sends
    // right behind it.
    Await(mtype::kStart);
    tsJoin('W');
    Expect(mtype::kPlay);
  }

  // Skips packets that don't decode as game frames, so a script can expect frames without regard
  // to what else is on the line.
  static GameFrame NextFrame(ScriptedService& s) {
    for (;;) {
      if (const std::optional<GameFrame> frame = GameFrame::Decode(s.ReceivePacket().value())) return *frame;
    }
  }

  // Sends back the handle that the request named, so the test is free to choose it.
  static void AnswerOpen(ScriptedService& s) {
    const int handle = s.Expect(Popen).u.open.fid;
    s.Send(Ropen, [&](auto& u) { u.open.fid = handle; });
  }

  std::optional<ScriptedService> service_;
};

TEST_F(Requests, AListIsReadInStepsAndEndsWhereNoWholeRecordComes) {
  LogIn([](ScriptedService& s) {
    const ServerMessage open = s.Expect(Popen);
    EXPECT_EQ(open.u.open.name.Text() + "?" + open.u.open.filter.Text(), "room/5?all");
    s.Send(Ropen, [](auto& u) { u.open.fid = 1; });
    const std::string red = EncodeObjectRecord(UserRecord{1, "RED"}), blue = EncodeObjectRecord(UserRecord{2, "BLUE"});
    // A record takes 76 bytes. The first step holds two and 7 bytes of a third, so the next read
    // starts at 152, where the cut record begins, and gets it whole. The read at 228 brings only 7
    // bytes, which ends the list.
    for (const auto& step : {std::pair{0, red + blue + red.substr(0, 7)}, {2 * 76, red}, {3 * 76, red.substr(0, 7)}}) {
      EXPECT_EQ(s.Expect(Pread).u.io.offset, step.first);
      s.Send(Rread, [&](auto& u) { u.io = {1, 0, 0, step.second}; });
    }
    s.Expect(Pclose);
    s.Send(Rclose, [](auto& u) { u.open.fid = 1; });
  });
  std::string names;
  for (const UserRecord& user : Browse<UserRecord>(browser::kRoom, "5", "all")) names += user.nickname;
  EXPECT_EQ(names, "REDBLUERED");
  // Browse has already closed its handle.
  EXPECT_EQ(tsFileClose(1), ts_error::kNotInUse);
}

TEST_F(Requests, HandlesRefuseWhatTheirStateForbidsAndAreClosedOnce) {
  LogIn([](ScriptedService& s) {
    AnswerOpen(s);
    s.Expect(Pread);
    s.Expect(Pclose);
    // Both replies are held back until the close has come, so the read is still pending while the
    // test tries its calls on the handle.
    s.Send(Rread, [](auto& u) { u.io.fid = 3; });
    s.Send(Rclose, [](auto& u) { u.open = {3, 8, 0, "", ""}; });
    s.Expect(Popen);
    // The error names the request it refuses. That frees handle 3, and the next open of it
    // succeeds.
    s.Send(Rerror, [](auto& u) { u.error = {char(Popen), "No such room"}; });
    AnswerOpen(s);
  });
  // Valid handles run from 0 to kBrowseHandles - 1. These three calls are refused before anything
  // is sent; the script sees no Popen from them.
  EXPECT_EQ(tsFileOpen(browser::kWho, kBrowseHandles, "", ""), ts_error::kBadHandle);
  EXPECT_EQ(tsFileOpen(browser(21), 3, "", ""), ts_error::kBadBrowser);
  EXPECT_EQ(tsFileOpen(browser::kWho, 3, std::string(36, 'x'), ""), ts_error::kBadArgument);
  EXPECT_EQ(tsFileOpen(browser::kWho, 3, "", ""), ts_error::kOk);
  EXPECT_EQ(tsFileOpen(browser::kWho, 3, "", ""), ts_error::kInUse);
  EXPECT_EQ(tsFileNext(3), ts_error::kBusy);
  Expect(mtype::kOpen);
  EXPECT_EQ(tsFileNext(3), ts_error::kOk);
  EXPECT_EQ(tsFileClose(3), ts_error::kBusy);
  EXPECT_EQ(tsForceFileClose(3), ts_error::kOk);
  // The second forced close is accepted but sends nothing: the script expects a single Pclose and
  // then the next Popen.
  EXPECT_EQ(tsForceFileClose(3), ts_error::kOk);
  EXPECT_EQ(Expect(mtype::kClose).sequence, 8);

  EXPECT_EQ(tsFileOpen(browser::kRoom, 3, "9", ""), ts_error::kOk);
  EXPECT_EQ(Expect(mtype::kServerText).text, "No such room");
  EXPECT_EQ(tsFileOpen(browser::kWho, 3, "", ""), ts_error::kOk);
  Expect(mtype::kOpen);
  // The script has no reply to this close, yet the event for the handle still comes.
  tsReaderClose(3);
  EXPECT_EQ(Expect(mtype::kClose).handle, 3);
}

TEST_F(Requests, NonsenseFromTheServiceIsAProtocolErrorAndTheSessionGoesOn) {
  LogIn([](ScriptedService& s) {
    // Two handles out of range and one in range that was never opened.
    for (const int handle : {-1, kBrowseHandles, 4}) {
      s.Send(Ropen, [&](auto& u) { u.open.fid = handle; });
      s.Send(Rread, [&](auto& u) { u.io.fid = handle; });
      s.Send(Rclose, [&](auto& u) { u.open.fid = handle; });
    }
    s.Send(Rfind, [](auto& u) { u.obj = {"nothing", ""}; });
    s.Send(Rfind, [](auto& u) { u.obj = {"player", "short"}; });
    s.Send(W2A, "\x20\0\0\0\7"s, 9999);
    // The count claims 4 bytes where 3 were sent.
    s.Send(PloadChunk, 1, "abc", 4);
    s.Send(Rretract, [](auto& u) { u.id = 7; });
  });
  // Of the thirteen bad messages only the last four give an error. The nine for unused handles
  // pass without one, or an error would stand before the kRetract below.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(NextError(), ts_error::kProtocol);
  EXPECT_EQ(Expect(mtype::kRetract).id, 7);
  tsLockout();
  EXPECT_EQ(NextError(), ts_error::kProtocol);
}

TEST_F(Requests, ContentReachesTheCallbacks) {
  // Static, so that the callbacks can reach it without a capture; only a lambda without captures
  // converts to a plain function pointer.
  static std::string seen;
  seen.clear();
  const auto on_chunk = [](std::int32_t value, const char* bytes, std::int32_t count) {
    seen += std::to_string(value) + (bytes ? std::string(bytes, std::size_t(count)) : "none") + " ";
  };
  const auto on_file = [](std::int32_t, const char* name, const char* bytes, std::int32_t count) {
    seen += name + std::string(bytes, std::size_t(count));
    // Calls an export from inside a callback. The script waits for the resulting CabortForm before
    // it goes on.
    tsAbortForm(2);
  };
  const std::string longest(2020, 'x');
  LogIn([&](ScriptedService& s) {
    EXPECT_EQ(s.Expect(CrequestChunk).Text(0), "page");
    EXPECT_EQ(s.Expect(CsubmitForm).Text(2), longest);
    // Four bytes are sent with a count of 3, so the callback gets "a", a zero byte and "b". The
    // next chunk's count of -5 reaches it as a null pointer, seen as "none".
    s.Send(PloadChunk, 1, "a\0bc"s, 3);
    s.Send(PloadChunk, 1, "", -5);
    s.Send(PloadFile, 2, "file", "data", 4);
    s.Expect(CabortForm);
    // Marks the end: when this event arrives, the callbacks for everything before it have run.
    s.Send(Rretract, [](auto&) {});
  });
  tsRegisterHTML(on_chunk, on_file);
  tsRequestChunk("page", 1);
  // 2020 characters are the most a form may carry; 2021 are refused and never reach the script.
  EXPECT_EQ(tsSubmitForm(2, "form", longest + "x"), ts_error::kBadArgument);
  EXPECT_EQ(tsSubmitForm(2, "form", longest), ts_error::kOk);
  Expect(mtype::kRetract);
  EXPECT_EQ(seen, "1a\0b 1none filedata"s);
  tsRegisterHTML(nullptr, nullptr);
  EXPECT_EQ(tsLoadChunk(1, "", 0), ts_error::kProtocol);
}

TEST_F(Requests, ABrokenGameFrameDoesNotShiftTheNext) {
  const std::string longest(kMaxGameData, '\x7E');
  Play([&](ScriptedService& s) {
    EXPECT_EQ(NextFrame(s), (GameFrame{2, 0, longest}));
    EXPECT_EQ(NextFrame(s), GameFrame{});
    const std::string good = GameFrame{1, 2, "good"}.Encode();
    // The first four are the good frame cut to 3 and to 8 bytes, made one byte too long, and with
    // its first two bytes overwritten. Each is dropped whole, so the first event is the good frame
    // behind them.
    for (const std::string& packet : {good.substr(0, 3), good.substr(0, 8), good + "x", "\xFF\xFF" + good.substr(2),
                                      good, GameFrame{0, 2, longest}.Encode(), GameFrame{0, 2, ""}.Encode()})
      s.SendPacket(packet);
  });
  // A forum can't be entered while the line belongs to a game.
  EXPECT_EQ(tsForumin(1), ts_error::kFailed);
  ASSERT_EQ(tsStartplay(0, false), ts_error::kOk);
  EXPECT_EQ(tsSendData("", 0, 0), ts_error::kFailed);
  EXPECT_EQ(tsSendData((longest + "x").data(), kMaxGameData + 1, 0), ts_error::kFailed);
  EXPECT_EQ(tsSendData(longest.data(), kMaxGameData, 2), ts_error::kOk);
  EXPECT_EQ(tsClunk(), ts_error::kOk);

  const tsEvent good = Expect(mtype::kData);
  EXPECT_EQ(std::tuple(std::string(good.data.begin(), good.data.end()), good.destination, good.source),
            std::tuple("good", 1, 2));
  EXPECT_EQ(Expect(mtype::kData).data.size(), kMaxGameData);
  // The frame without a payload arrives as a clunk, just as tsClunk above sent an empty GameFrame.
  EXPECT_EQ(Expect(mtype::kClunk).source, 2);
  std::string result = "none";
  EXPECT_EQ(tsGetResult(result), ts_error::kFailed);
  // A failed call leaves the caller's string as it was.
  EXPECT_EQ(result, "none");

  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
  EXPECT_EQ(tsClunk(), ts_error::kFailed);
}

TEST_F(Requests, AnUnansweredProbeFailsTheStart) {
  Play([](ScriptedService& s) {
    EXPECT_EQ(NextFrame(s), (GameFrame{GameFrame::kService, 0, "\2\3\0\0"s}));
    s.SendPacket(GameFrame{0, 2, "\2\4\1\0"s}.Encode());  // a player can't answer for the service
    // Keeps taking packets until the link ends, so that the probe fails for want of a proper
    // answer and not because the service went away.
    while (s.ReceivePacket()) {
    }
  });
  EXPECT_EQ(tsStartplay(0, true), ts_error::kProbeUnanswered);
}

}  // namespace
}  // namespace games::testing_support
