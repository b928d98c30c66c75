#include "duvariv/tools/terminal/telnet_protocol.h"

#include <gtest/gtest.h>

namespace duvariv {
namespace {

using namespace telnet;
using Question = TelnetProtocol::Question;

std::string Bytes(std::initializer_list<int> codes) { return {codes.begin(), codes.end()}; }

struct Session {
  explicit Session(const TelnetOptions& options = {}) : protocol(options, lines) {
    protocol.Start();
    opening = protocol.TakeOutput();
  }
  // Both return what goes to the host.
  std::string Receive(std::string_view bytes) {
    EXPECT_EQ(protocol.Receive(bytes), Question::kNone);
    return protocol.TakeOutput();
  }
  std::string Type(std::string_view keys) {
    for (const char key : keys) EXPECT_TRUE(protocol.SendKey(key));
    return protocol.TakeOutput();
  }
  std::string Shown() const {
    std::string shown;
    for (std::int64_t line = 0; line <= lines.extent().last; ++line) shown += (line ? "/" : "") + lines.GetLine(line);
    return shown;
  }

  LineStore lines;
  TelnetProtocol protocol;
  std::string opening;
};

TEST(TelnetProtocol, NegotiatesWithoutLoops) {
  Session session;
  EXPECT_EQ(session.opening, Bytes({kIac, kDo, 3, kIac, kDo, 1, kIac, kWill, 24, kIac, kWill, 31}));
  const std::pair<std::string, std::string> exchanges[] = {
      {Bytes({kIac, kWill, kEcho, kIac, kWill, kEcho, kIac, kDo, kTerminalType}), ""},
      {Bytes({kIac, kWill, kStatus}), Bytes({kIac, kDo, kStatus})},
      {Bytes({kIac, kWill, 38, kIac, kWont, 38, kIac, kDont, 38}), Bytes({kIac, kDont, 38})},
      {Bytes({kIac, kDo, kLineMode, kIac, kDo, 6, kIac, kDo, 6}),
       Bytes({kIac, kWont, 34, kIac, kWont, 6, kIac, kWill, 6})},
      {Bytes({kIac, kSb, kStatus, kSend, kIac, kSe}), Bytes({kIac, kSb, 5, kIs, kDo, 1, kDo, 5, kWill, 24, kIac, kSe})},
      {Bytes({kIac, kWont, kEcho, kIac, kWont, kEcho}), Bytes({kIac, kDont, kEcho})},
  };
  for (const auto& [received, answer] : exchanges) EXPECT_EQ(session.Receive(received), answer);
}

TEST(TelnetProtocol, GoesRoundItsTerminalTypesAndBecomesTheLastOneNamed) {
  const std::string ask = Bytes({kIac, kSb, kTerminalType, kSend, kIac, kSe});
  Session fixed({.emulation = EmulationSetting::kVt100});
  for (const char* name : {"VT100", "DEC-VT100", "DEC-VT102", "DEC-VT102", "VT100"})
    EXPECT_EQ(fixed.Receive(ask), Bytes({kIac, kSb, kTerminalType, kIs}) + name + Bytes({kIac, kSe}));

  Session automatic;
  automatic.Receive(ask + ask + ask + ask + "x");
  EXPECT_EQ(automatic.protocol.emulation(), Emulation::kAnsi);
}

TEST(TelnetProtocol, SendsEachNewWindowSizeOnceAndDoublesA255) {
  const auto size = [](std::initializer_list<int> data) {
    return Bytes({kIac, kSb, 31}) + Bytes(data) + Bytes({kIac, kSe});
  };
  Session session;
  EXPECT_EQ(session.Receive(Bytes({kIac, kDo, kWindowSize})), size({0, 80, 0, 24}));
  for (int twice = 0; twice < 2; ++twice) session.protocol.SetViewSize(61, 255);
  EXPECT_EQ(session.protocol.TakeOutput(), size({0, 60, 0, 255, 255}));
  session.protocol.SetOptions({.emulation = EmulationSetting::kVt100});
  EXPECT_EQ(session.Receive("\x1b[?3h"), size({0, 80, 0, 24}) + size({0, 132, 0, 24}));
}

TEST(TelnetProtocol, PrintsPlainOutput) {
  struct Case {
    std::string received, shown, saved;
  };
  const Case cases[] = {
      {"a\r\nb\n\rc", "a/b/c", "a\r\nb\r\nc"},
      {"abc" + Bytes({'\r', 0}) + "X\r\n", "Xbc/", "abc\rX\r\n"},
      {"a" + Bytes({kIac, kIac}), "a\xff", "a\xff"},
      {"ab" + Bytes({kIac, kEraseCharacter}) + "c\a\td\r\n", "ac      d/", "ab<EC>c<BEL>\r\n\td\r\n"},
      {"0123456789abc", "0123456789/abc", "0123456789\r\nabc"},
  };
  for (const Case& c : cases) {
    Session session({.wrap = 10});
    for (const char byte : c.received) session.Receive({&byte, 1});
    EXPECT_EQ(session.Shown(), c.shown);
    EXPECT_EQ(session.lines.GetText(), c.saved);
  }
}

TEST(TelnetProtocol, SkipsOutputUpToTheDataMark) {
  Session session;
  session.protocol.DiscardUntilDataMark();
  session.Receive("stale" + Bytes({kIac, kDataMark}) + "fresh");
  EXPECT_EQ(session.Shown(), "fresh");
}

TEST(TelnetProtocol, AsksOnceAboutWhatItsEmulationDoesNotExpect) {
  Session plain({.emulation = EmulationSetting::kNvt});
  std::string_view bytes = "a\x1b[2Cb";
  EXPECT_EQ(plain.protocol.Receive(bytes), Question::kUnexpectedEscape);
  plain.protocol.SetOptions({.emulation = EmulationSetting::kVt100});
  plain.Receive(bytes);
  EXPECT_EQ(plain.protocol.screen()->Line(1).Text(), "  b");

  Session ascii({.emulation = EmulationSetting::kAscii});
  bytes = "\x1b\xff\xfd\x18\xff";
  EXPECT_EQ(ascii.protocol.Receive(bytes), Question::kUnexpectedCommand);
  EXPECT_EQ(ascii.opening + ascii.Receive(bytes), "");
  EXPECT_EQ(ascii.Shown(), "\x1b\xff\xfd\x18\xff");
}

TEST(TelnetProtocol, TypesKeysAndWholeLines) {
  Session direct;
  EXPECT_EQ(direct.Type("a\b\xe9\r"), "a" + Bytes({kIac, kEraseCharacter}) + "i\r\n");
  direct.Receive(Bytes({kIac, kWill, kEcho, kIac, kDo, kBinary}));
  EXPECT_EQ(direct.Type("\xff\r"), "\xff\xff\r");
  EXPECT_EQ(direct.Shown(), "i/");

  Session buffered({.buffering = true});
  EXPECT_EQ(buffered.Type("helx\blo"), "");
  EXPECT_EQ(buffered.Type("\r"), "hello\r\n");
}

TEST(TelnetProtocol, KeepsReceivingButRefusesKeysInReview) {
  Session session({.emulation = EmulationSetting::kVt100});
  session.Receive("one\r\ntw");
  session.protocol.SetReview(true);
  EXPECT_FALSE(session.protocol.SendKey('x'));
  EXPECT_EQ(session.Receive("o\x1b[5n"), "\x1b[0n");
  session.protocol.End();
  EXPECT_EQ(session.lines.GetText(), "one\r\ntwo\r\nEnd Of Telnet Session\r\n");
}

}  // namespace
}  // namespace duvariv
