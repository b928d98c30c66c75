// Going online and offline against services that misbehave.
#include <gmock/gmock.h>

#include <future>

#include "games/comms/testing/api_test.h"
#include "games/comms/testing/scripted_service.h"
#include "testkit/processor_time.h"

namespace games::testing_support {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using enum MessageKind;
using testing::AnyOf;
using Script = std::function<void(ScriptedService&)>;

class Connecting : public ApiTest {
 protected:
  // Run after a failure to show that it left nothing behind that spoils a new connection. It sets
  // its own timeout because the tests before it choose very short or very long ones.
  static void ExpectNextConnectToSucceed() {
    SetAnswerTimeout(30s);
    ScriptedService service([](ScriptedService& s) {
      s.LogIn();
      s.FallSilent();
    });
    Connect(service.port());
    tsLogin({.nickname = "RED"});
    Expect(mtype::kLogin);
  }
};

TEST_F(Connecting, RequestsNeedTheRightState) {
  // The library is already started at this point, and a second start is refused.
  EXPECT_EQ(tsStart(), ts_error::kFailed);
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
  // The three calls fail at different steps: the first has a valid type and record but no
  // connection to send on, the second has a record of the wrong type, and the third has a type
  // number that doesn't exist.
  EXPECT_EQ(tsFindObj(dbfile::kPlayer, PlayerRecord{}), ts_error::kFailed);
  EXPECT_EQ(tsFindObj(dbfile::kClub, PlayerRecord{}), ts_error::kFindFailed);
  EXPECT_EQ(tsFindObj(dbfile(32), PlayerRecord{}), ts_error::kBadArgument);
  EXPECT_EQ(tsMessageEx("RED", "BLUE", 'X', ""), ts_error::kBadArgument);
  EXPECT_EQ(tsRequestChunk("page", 1), ts_error::kProtocol);
  EXPECT_EQ(tsStartplay(0, false), ts_error::kFailed);
  EXPECT_EQ(tsSetCredit(5), ts_error::kFailed);
  EXPECT_EQ(tsGetCommsOwner(), 0);

  // An abort with nothing under way still succeeds, and is reported by the next event.
  EXPECT_NE(tsAbort(), 0);
  EXPECT_EQ(NextError(), ts_error::kAborted);

  EXPECT_EQ(tsStop(), ts_error::kOk);
  EXPECT_EQ(tsStop(), ts_error::kFailed);
  EXPECT_EQ(tsOffer(1), ts_error::kFailed);
  // A kind other than kNone is put in beforehand, so that the last check can tell an untouched
  // event from one that was overwritten with nothing.
  tsEvent untouched{.kind = mtype::kLogin};
  EXPECT_EQ(tsRecv(&untouched), mtype::kNone);
  EXPECT_EQ(untouched.kind, mtype::kLogin);
}

TEST_F(Connecting, ASessionFromTheFirstByteToTheFarewell) {
  ScriptedService service([](ScriptedService& s) {
    // The fields come from the tsService call below. Its "board" is not among them; it follows in
    // the Chello.
    EXPECT_EQ(s.Receive(), EngineMessage(Clogin_begin, "", "", "29", ""));
    s.Send(Plogin_ack, 0, s.kTime);
    s.Send(Phello);
    EXPECT_EQ(s.Expect(Chello).Text(0), "board");
    s.Send(Pservice, 1);
    const PlayerRecord player = s.Expect(ServerCode::Parrive).u.player;
    // The three texts are joined to compare them at once, and show that tsLogin turned them into
    // capitals.
    EXPECT_EQ(player.nickname.Text() + player.password.Text() + player.parentalPassword.Text(), "REDSECRETDAD");
    EXPECT_EQ(std::pair(player.id, player.machid), std::pair(5, 77));
    // The caller does give an email, so this proves that tsLogin leaves it out.
    EXPECT_TRUE(player.email.empty());
    s.Send(ServerCode::Rarrived, [](auto& u) { u.arrive = {5, 0, "RED"}; });
    EXPECT_EQ(s.Expect(Clogin).Text(0), "RED");
    // The forum request made just before tsDisconnect must still go out, ahead of the farewell.
    s.Expect(ServerCode::Pforumin);
    EXPECT_EQ(s.Expect(ServerCode::Pleave).u.leave.id, 5);
    s.Expect(Cdisconnect);
    s.Expect(Munknown);
  });
  tsService("", "", "29", "board", "");
  BeginToConnect(service.port());
  EXPECT_EQ(Expect(mtype::kConnected).text, "CONNECT Direct link");
  EXPECT_EQ(tsGetServerTime(), ScriptedService::kTime);
  // A working connection has to be ended before another can be started.
  EXPECT_EQ(tsDuvariv(), ts_error::kFailed);
  tsLogin({.id = 5, .nickname = "red", .password = "secret", .parentalPassword = "dad", .email = "a@b", .machid = 77});
  Expect(mtype::kLogin);
  tsForumin(1);
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
  tsService("", "", "28", "noticehost", "");
}

TEST_F(Connecting, ChapAnswersWithTheDigestOfIdSecretAndChallenge) {
  ScriptedService service([](ScriptedService& s) {
    EXPECT_EQ(s.Expect(CPFSCHAPLogin2).Text(0), "card");
    s.Send(APFSCHAPChallenge2, "a\0b"s);
    // The challenge contains a zero byte, kept by the s suffix. A digest that took it for a C
    // string would stop after the "a" and differ.
    EXPECT_EQ(s.Expect(CPFSCHAPResponse2).Text(0), "\x4f\x36\xed\xe6\x69\x9a\xd9\x7a\xe6\x0c\x62\x12\x0a\xad\x71\x96"s);
    s.Send(APFSCHAPResult, "HELLO");
    s.Greet();
    s.FallSilent();
  });
  tsSetChapParameters("card", "key");
  Connect(service.port());
}

// One row of the table below. An empty server_text means that no kServerText event is expected
// before the error.
struct Failure {
  std::string name;
  Script script;
  int error;
  std::string server_text{};
};

TEST_F(Connecting, EveryFailureGivesOneErrorAndHangsUp) {
  // Plays a successful CHAP exchange and then the given script. The script is captured by value
  // because the returned function outlives this call's parameter.
  const auto after_chap = [](Script script) {
    return [script](ScriptedService& s) {
      s.Receive();
      s.Send(APFSCHAPChallenge2, "x");
      s.Receive();
      s.Send(APFSCHAPResult, "HELLO");
      script(s);
    };
  };
  // Waits for one message, whatever it is, and answers it with a single text.
  const auto answer = [](MessageKind kind, std::string text) {
    return [=](ScriptedService& s) {
      s.Receive();
      s.Send(kind, text);
    };
  };
  // Goes one step further than after_chap: the login is acknowledged too, so the script runs where
  // the greeting is due.
  const auto acknowledged = [&](Script script) {
    return after_chap([script](ScriptedService& s) {
      s.Receive();
      s.Send(Plogin_ack);
      script(s);
    });
  };
  for (const Failure& failure : std::vector<Failure>{
           {"empty challenge", answer(APFSCHAPChallenge2, ""), ts_error::kNotAuthenticated},
           {"long challenge", answer(APFSCHAPChallenge2, std::string(300, 'x')), ts_error::kNotAuthenticated},
           {"sent away in CHAP", answer(Pdisconnect, "Closed"), ts_error::kLinkLost, "Closed"},
           {"refused", after_chap(answer(Plogin_nak, "")), ts_error::kConnectFailed},
           {"sent away", after_chap(answer(Pdisconnect, "Full")), ts_error::kLinkLost, "Full"},
           {"out of turn", after_chap(answer(Phello, "")), ts_error::kProtocol},
           {"damaged", after_chap([](auto& s) { s.SendRecord("no frame at all"); }), ts_error::kIo},
           {"no greeting", acknowledged([](auto& s) { s.Send(Pdisconnect, "Bye"); }), ts_error::kLinkLost, "Bye"},
       }) {
    SCOPED_TRACE(failure.name);
    // Declared before the service, so it is destroyed after it and the script can still set it.
    std::promise<void> hung_up;
    ScriptedService service([&](ScriptedService& s) {
      failure.script(s);
      s.FallSilent();
      hung_up.set_value();
    });
    tsSetChapParameters("card", "key");
    BeginToConnect(service.port());
    if (!failure.server_text.empty()) {
      EXPECT_EQ(Expect(mtype::kServerText).text, failure.server_text);
    }
    EXPECT_EQ(NextError(), failure.error);
    tsEvent event;
    // The error must be reported once: the next call finds nothing.
    EXPECT_EQ(tsRecv(&event), mtype::kNone);
    // Nothing has called tsDisconnect yet, so the script gets past FallSilent only if the library
    // hangs up by itself. Otherwise the test would wait here.
    hung_up.get_future().wait();
  }
  tsSetChapParameters("", "");
  ExpectNextConnectToSucceed();
}

// How far a service gets before it fails. From kGreeted on the caller is connected, and waits for its login.
enum Stage { kChap, kBegun, kAcknowledged, kHello, kGreeted, kStageCount };

// The stages add up. For kHello the service takes the first message, acknowledges it, says hello
// and takes the reply, but sends no Pservice. kChap and kBegun are the same here; only the
// parameters chosen in BeginStage tell them apart.
void Reach(ScriptedService& s, int stage) {
  s.Receive();
  if (stage >= kAcknowledged) s.Send(Plogin_ack);
  if (stage >= kHello) {
    s.Send(Phello);
    s.Receive();
  }
  if (stage >= kGreeted) {
    s.Send(Pservice, 1);
    s.Expect(ServerCode::Parrive);
  }
}

void BeginStage(int stage, int port) {
  tsSetChapParameters("card", stage == kChap ? "key" : "");
  BeginToConnect(port);
  // Reach waits for the Parrive at this stage, so the caller has to be connected and send its
  // login, or neither side would get further.
  if (stage == kGreeted) {
    Expect(mtype::kConnected);
    tsLogin({.nickname = "RED"});
  }
}

TEST_F(Connecting, AServiceThatDiesOrFallsSilentIsALostLink) {
  // Ten cases: five stages, each with a service that ends when its script returns and with one
  // that stays but says nothing.
  for (const bool silent : {false, true}) {
    for (int stage = 0; stage < kStageCount; ++stage) {
      SCOPED_TRACE(std::to_string(stage) + (silent ? " silent" : " dead"));
      {
        ScriptedService service([&](ScriptedService& s) {
          Reach(s, stage);
          if (silent) s.FallSilent();
        });
        // The short timeout must strike only at the silence under test. At kGreeted the connection
        // has to succeed first, so the timeout stays long until BeginStage has returned.
        SetAnswerTimeout(silent && stage != kGreeted ? 500ms : 30s);
        BeginStage(stage, service.port());
        if (silent && stage == kGreeted) SetAnswerTimeout(500ms);
        // A dead service may also show up as kIo. For a silent one both alternatives are
        // kLinkLost, so nothing else passes.
        EXPECT_THAT(NextError(), AnyOf(ts_error::kLinkLost, silent ? ts_error::kLinkLost : ts_error::kIo));
      }
      tsSetChapParameters("", "");
      ExpectNextConnectToSucceed();
    }
  }
}

TEST_F(Connecting, AnyWaitCanBeEnded) {
  for (int (*end)() : {tsAbort, tsDisconnect, tsStop}) {
    for (int stage = 0; stage < kStageCount; ++stage) {
      if (stage == kGreeted && end != tsAbort) continue;  // only an abort gets past a caller that holds the lock
      SCOPED_TRACE(stage);
      // Makes the other thread wait until the service has reached the stage, so that end doesn't
      // come too early.
      std::promise<void> reached;
      {
        ScriptedService service([&](ScriptedService& s) {
          Reach(s, stage);
          reached.set_value();
          s.FallSilent();
        });
        // With an hour to wait, only the call under test can end the wait in reasonable time.
        SetAnswerTimeout(1h);
        BeginStage(stage, service.port());
        if (stage != kGreeted) {
          // A second attempt is refused while the first is still connecting.
          EXPECT_EQ(tsDuvariv(), ts_error::kFailed);
        }
        // Declared after the service, so it is joined before the service is destroyed.
        const std::jthread other([&] {
          reached.get_future().wait();
          end();
        });
        // tsDisconnect and tsStop clear the abort flag themselves, so no event is demanded after
        // them.
        if (end == tsAbort) {
          EXPECT_THAT(NextError(), AnyOf(ts_error::kAborted, ts_error::kIo));
        }
      }
      // Needed after tsStop. After the other two the library is still started and the refusal is
      // ignored.
      tsStart();
      tsSetChapParameters("", "");
      ExpectNextConnectToSucceed();
    }
  }
}

TEST_F(Connecting, WaitingForTheLoginSleeps) {
  ScriptedService service([](ScriptedService& s) {
    s.Greet();
    s.FallSilent();
  });
  Connect(service.port());
  SetAnswerTimeout(500ms);
  tsLogin({.nickname = "RED"});
  // The wait lasts about 0.5 seconds, and may use less than a tenth of that as processor time. A
  // loop that polls without sleeping would use nearly all of it.
  EXPECT_LT(testkit::ProcessorSeconds([] { EXPECT_EQ(NextError(), ts_error::kLinkLost); }), 0.05);
}

TEST_F(Connecting, AFailedServiceIsReportedAfterTheConnection) {
  ScriptedService service([](ScriptedService& s) {
    s.Greet(0);
    s.FallSilent();
  });
  Connect(service.port());
  EXPECT_EQ(NextError(), ts_error::kServiceFailed);
  // The failure is a lasting state, not a single event: a tick after the report still returns it.
  EXPECT_EQ(tsTick(), ts_tick::kServiceFailed);
}

TEST_F(Connecting, ARefusedLoginIsReportedAtOnceHoweverTheServiceNamesIt) {
  ScriptedService service([](ScriptedService& s) {
    s.Greet();
    s.Expect(ServerCode::Pfind);
    s.Expect(ServerCode::Parrive);
    // Both errors name Pcreate, although the requests waiting are a find and a login. The first
    // text thus belongs to the find and the second to the login.
    for (const char* text : {"No such player", "Wrong password"})
      s.Send(ServerCode::Rerror, [&](auto& u) { u.error = {char(ServerCode::Pcreate), text}; });
    s.Expect(ServerCode::Parrive);
    s.Send(ServerCode::Rarrived, [](auto& u) { u.arrive = {5, 0, "RED"}; });
    s.FallSilent();
  });
  Connect(service.port());
  // If a refused login went on waiting for its answer, the test would hang instead of being
  // rescued by a timeout.
  SetAnswerTimeout(1h);
  tsFindObj(dbfile::kPlayer, PlayerRecord{.nickname = "BLUE"});
  tsLogin({.nickname = "RED"});
  EXPECT_EQ(Expect(mtype::kServerText).text, "No such player");
  EXPECT_EQ(Expect(mtype::kServerText).text, "Wrong password");
  // The refusal must not use up the connection: a second login on it succeeds.
  tsLogin({.nickname = "RED"});
  Expect(mtype::kLogin);
}

// Each side then sends its packets again at once, for as long as the other does.
TEST_F(Connecting, AServiceThatOnlyAsksForPacketsAgainIsALostLink) {
  ScriptedService service([](ScriptedService& s) {
    s.LogIn();
    // The length is given because the second byte is zero; without it the string would end after
    // one byte.
    const std::string resend_request("\x15\0", 2);
    while (s.ReceivePacket()) s.SendPacket(resend_request);
  });
  Connect(service.port());
  tsLogin({.nickname = "RED"});
  Expect(mtype::kLogin);
  for (int room = 1; room <= 9; ++room) tsForumin(room);
  EXPECT_EQ(NextError(), ts_error::kLinkLost);
}

// One thread keeps receiving while the other stops and starts the library. The many rounds make it
// likely that a tsStop falls between the steps by which tsRecv takes and releases the lock.
TEST_F(Connecting, StoppingNeverLeavesTheLockTaken) {
  std::atomic<bool> over = false;
  const std::jthread other([&] {
    for (tsEvent event; !over;) tsRecv(&event);
  });
  constexpr int kRounds = 3000;
  for (int round = 0; round < kRounds; ++round) {
    EXPECT_EQ(tsStop(), ts_error::kOk);
    EXPECT_EQ(tsStart(), ts_error::kOk);
  }
  // Must be set before the end of the scope, where the jthread is joined. The flag is declared
  // first, so it outlives the thread.
  over = true;
}

TEST_F(Connecting, ADamagedFrameLosesTheLinkAndTheNextConnectStartsAfresh) {
  {
    ScriptedService service([](ScriptedService& s) {
      s.LockIn();
      s.Expect(ServerCode::Popen);
      // The same bytes give kIo while connecting, but kLinkLost here, where the session is already
      // running.
      s.SendRecord("no frame at all");
      s.FallSilent();
    });
    Connect(service.port());
    tsLogin({.nickname = "RED"});
    tsLockin(ScriptedService::kProposal);
    Await(mtype::kLockin);
    // Leaves a reader open when the link breaks. The kNotInUse below shows that its handle was
    // given up with the connection.
    tsFileOpen(browser::kWho, 1, "", "");
    EXPECT_EQ(NextError(), ts_error::kLinkLost);
    tsCancel();
  }
  EXPECT_EQ(tsFileClose(1), ts_error::kNotInUse);
  ExpectNextConnectToSucceed();
}

}  // namespace
}  // namespace games::testing_support
