/*
 * Plays whole SMTP and POP3 sessions to the local servers through a scripted channel and checks
 * the replies, the trays and what is logged. Each call of Smtp() or Pop3() builds a new server, so
 * sessions share only the store, the settings and the list of served users. Both helpers also
 * check that the secrets sent by the tests turn up neither in the channel's display nor in the
 * log.
 */
#include "core/kit/kit.h"
#include "core/kit/message_id.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/servers/pop3_server.h"
#include "duvariv/net/servers/smtp_server.h"
#include "duvariv/net/testing/site_fixture.h"

namespace duvariv {
namespace {

using namespace store;

// The client sends all that it has to say at once, and then the line drops.
class LocalServersTest : public SiteFixture {
 protected:
  static constexpr char kEnvelope[] = "EHLO client\r\nMAIL FROM:<eve@example.net>\r\nRCPT TO:<ann@example.com>\r\n";

  // The codes of the replies behind the greeting.
  std::string Smtp(const std::string& input) {
    ScriptedChannel channel(input + "<drop>");
    SMTPServer(home(), reporter, settings, {"10.0.0.2", "10.0.0.1"}).Talk(channel);
    EXPECT_THAT(channel.shown + Log(), Not(HasSubstr("aHVudGVy")));
    std::string codes;
    // Only the last line of a reply has a blank behind its code, so an EHLO answer of several
    // lines gives one code.
    for (const std::string& reply : channel.sent)
      if (reply.at(3) == ' ' && !reply.starts_with("220")) codes += (codes.empty() ? "" : " ") + reply.substr(0, 3);
    return codes;
  }

  Texts Pop3(const std::string& input) {
    ScriptedChannel channel(input + "<drop>");
    POP3Server(home(), reporter, served, "10.0.0.2").Talk(channel);
    for (const char* secret : {"secret", "aHVudGVy"}) EXPECT_THAT(channel.shown + Log(), Not(HasSubstr(secret)));
    // The first thing sent is the greeting. A session without it would break the iterator here.
    return {channel.sent.begin() + 1, channel.sent.end()};
  }

  // Rewrites user 1. The rights replace the former ones as a whole.
  void SetPassword(std::uint32_t rights, const std::string& name = "ann", const std::string& password = "secret") {
    AdminEntry ann;
    ASSERT_EQ(home().admin->ReadEntry(1, ann), Found::kFound);
    ann.name = name;
    ann.rights = rights;
    ASSERT_TRUE(home().admin->WriteUser(ann, password));
  }

  LocalServerSettings settings;
  ServedUsers served;
};

TEST_F(LocalServersTest, SmtpKeepsItsOrderAndNeverRelays) {
  // In the first script the NOOP behind QUIT gets no answer, so five commands give four codes. In
  // the third, DATA without a good recipient gets 554 and also ends the transaction, hence 503 for
  // the next DATA. The last script accepts the server's own address and a subdomain, but refuses
  // example.com as the mere tail of another name, as a route and inside a quoted part.
  for (const auto& [input, codes] : {
           std::pair{"MAIL FROM:<>\r\nNOOP\r\nTURN\r\nQUIT\r\nNOOP\r\n", "503 250 502 221"},
           {"HELO x\r\nRCPT TO:<ann@example.com>\r\nDATA\r\nMAIL <>\r\nFLY\r\n", "250 503 503 501 500"},
           {"HELO x\r\nMAIL FROM:<>\r\nRCPT TO:<ann>\r\nMAIL FROM:<>\r\nDATA\r\nDATA\r\n", "250 250 501 503 554 503"},
           {"HELO x\r\nmail from: <>\r\nRCPT TO:<a@[10.0.0.1]>\r\nRCPT TO:a@sub.EXAMPLE.com\r\nRCPT "
            "TO:<a@notexample.com>\r\n"
            "RCPT TO:<@example.com:a@example.net>\r\nRCPT TO:<\"a@example.com>\"@example.net>\r\n",
            "250 250 250 250 550 550 550"},
       })
    EXPECT_EQ(Smtp(input), codes) << input;
  EXPECT_THAT(InTray(), IsEmpty());
}

// A dot ends the text only as a line of its own between two CR LF. Neither one next to a bare LF
// nor one behind 65535 characters may do so, or an RSET from the text would run and add a code.
// The doubled dot at the end is stored as a single one.
TEST_F(LocalServersTest, SmtpTextNeverRunsAsCommands) {
  const std::string text =
      "Subject: a\r\n\r\nx\n.\r\nRSET\r\n.\nRSET\r\n" + std::string(65535, 'x') + ".\r\nRSET\r\n..\r\n";
  // The last line is a command that is too long. It gets one 500, and the RSET at its end isn't
  // run as a command of its own.
  EXPECT_EQ(Smtp(kEnvelope + ("DATA\r\n" + text) + ".\r\nVRFY a\r\n" + std::string(65535, 'x') + "RSET\r\n"),
            "250 250 250 354 250 252 500");
  // Here the line drops before the closing dot, so nothing may be stored: the tray holds only the
  // first message.
  EXPECT_EQ(Smtp(kEnvelope + ("DATA\r\n" + text)), "250 250 250 354");
  EXPECT_THAT(InTrayTexts(),
              ElementsAre(AllOf(StartsWith("Return-Path: <eve@example.net>\nReceived: from client (10.0.0.2)"),
                                EndsWith("RSET\n.\n"))));
}

// The line end counts too: 99 characters and CR LF make 101, one more than allowed, while 199,998
// and CR LF make exactly 200,000 and pass. The NOOP shows that the session goes on after a
// refusal.
TEST_F(LocalServersTest, SmtpCountsTheSize) {
  settings.max_size = 100;
  EXPECT_EQ(Smtp("EHLO x\r\nMAIL FROM:<> SIZE=101\r\n"), "250 552");
  EXPECT_EQ(Smtp(kEnvelope + ("DATA\r\n" + std::string(99, 'x')) + "\r\n.\r\nNOOP\r\n"), "250 250 250 354 552 250");
  EXPECT_THAT(InTray(), IsEmpty());
  settings.max_size = 200'000;
  EXPECT_EQ(Smtp(kEnvelope + ("DATA\r\n" + std::string(199'998, 'x')) + "\r\n.\r\n"), "250 250 250 354 250");
}

TEST_F(LocalServersTest, SmtpReportsDeliveryOnlyWhenThatIsOffered) {
  auto send = [&](const std::string& sender) {
    Smtp("EHLO x\r\nMAIL FROM:<" + sender +
         "> ENVID=e7\r\nRCPT TO:<ann@example.com> NOTIFY=success\r\nDATA\r\n\r\n.\r\n");
  };
  send("eve@example.net");
  EXPECT_EQ(CountOutTray(), 0u);
  settings.offer_dsn = true;
  // An empty sender gets no report, as there is nobody to send it to.
  send("");
  send("eve@example.net");
  EXPECT_EQ(CountOutTray(), 1u);
  send("ann@example.com");
  // Four messages and one report: the last sender is ann herself, so her report comes to the in
  // tray instead of the out tray.
  EXPECT_THAT(InTrayTexts(), AllOf(SizeIs(5), Contains(HasSubstr("Original-Envelope-ID: e7"))));
}

TEST_F(LocalServersTest, SmtpRefusesOnlyThisInstallationsUnknownMessages) {
  const std::uint32_t here = KitInstallation();
  // Makes an ID as another installation would. The own number must be back before the server looks
  // at either ID.
  KitSetInstallation(here + 1);
  const std::string foreign = NewMessageId(1, "example.net");
  KitSetInstallation(here);
  for (const auto& [id, code] : {std::pair{NewMessageId(1, "example.com"), "554"}, {foreign, "250"}})
    EXPECT_THAT(Smtp(kEnvelope + ("DATA\r\nMessage-ID: " + id) + "\r\n\r\n.\r\n"), EndsWith(code));
}

TEST_F(LocalServersTest, Pop3LetsInOnlyWhoHasAPasswordAndTheRight) {
  // USER is accepted without a word on whether the name exists, and a password of blanks counts as
  // none.
  EXPECT_THAT(
      Pop3("STAT\r\nUSER ann\r\nPASS\r\nPASS  \r\n"),
      ElementsAre(StartsWith("-ERR command STAT"), "+OK ", "-ERR Bad user or password", "-ERR Bad user or password"));
  SetPassword(kAdministrator);
  // Without the blank, PASSsecret is another word and no login. The later line shows that case and
  // leading blanks don't matter, and that even an administrator needs the POP3 right.
  EXPECT_THAT(Pop3("PASSsecret\r\nUSER ann\r\n  pass secret\r\n").back(), "-ERR Access denied");
  SetPassword(kAdministrator | kLocalPop3);
  // Stands for another session that already serves user 1.
  ASSERT_TRUE(served.Claim(1));
  EXPECT_THAT(Pop3("USER ann\r\nPASS secret\r\n").back(), "-ERR Mailbox is already in use");
}

// They aren't offered, but some clients try them.
TEST_F(LocalServersTest, NoPasswordIsShownThatComesInOtherWays) {
  // The server starts no AUTH exchange, so the line behind AUTH LOGIN is read as a command and
  // gets its own 500.
  EXPECT_EQ(Smtp("EHLO x\r\nAUTH PLAIN aHVudGVy\r\nAUTH LOGIN\r\naHVudGVy\r\n"), "250 500 500 500");
  EXPECT_THAT(Pop3("AUTH PLAIN aHVudGVy\r\nAUTH LOGIN\r\naHVudGVy\r\naHVudGVy x\r\n"), Each(StartsWith("-ERR")));
}

TEST_F(LocalServersTest, Pop3KnowsAnAccentedLoginAsOldAndNewClientsSendIt) {
  SetPassword(kAdministrator | kLocalPop3, "j\xFCrg", "gr\xFCn");
  // FC is the stored form of the letter and C3 BC the UTF-8 one. C3 B6 is a different letter, so
  // its refusal shows that accents do count.
  for (const auto& [login, answer] : {std::pair{"USER j\xC3\xBCrg\r\nPASS gr\xC3\xBCn\r\n", "+OK"},
                                      {"USER j\xFCrg\r\nPASS gr\xFCn\r\n", "+OK"},
                                      {"USER j\xFCrg\r\nPASS gr\xC3\xB6n\r\n", "-ERR Bad"}})
    EXPECT_THAT(Pop3(login).back(), StartsWith(answer)) << login;
}

TEST_F(LocalServersTest, Pop3ClientsTakeNothingFromOtherUsers) {
  SetPassword(kAdministrator | kLocalPop3);
  ASSERT_TRUE(mail().EnsureSeatBoxes(2) && home().admin->WriteUser({.number = 2, .name = "ben"}, "") &&
              home().admin->WriteEmailName("family", {1, 2}) && RefreshTables(home()));
  const std::uint32_t bens = mail().GetSeatBoxes(2)->front().id;
  // One message goes to ann and ben through a shared address. Reading or deleting ann's copy must
  // leave ben's unread count at 1.
  Smtp("EHLO x\r\nMAIL FROM:<>\r\nRCPT TO:<family@example.com>\r\nDATA\r\nSubject: a\r\n\r\n.\r\n");
  const auto unread = [&] {
    MailBox box;
    EXPECT_EQ(mail().FindBox(bens, box), Found::kFound);
    return box.unread;
  };
  ASSERT_EQ(unread(), 1u);
  Pop3("USER ann\r\nPASS secret\r\nRETR 1\r\nQUIT\r\n");
  EXPECT_THAT(InTray(), SizeIs(1));
  EXPECT_EQ(unread(), 1u);
  Pop3("USER ann\r\nPASS secret\r\nDELE 1\r\nQUIT\r\n");
  EXPECT_THAT(InTray(), IsEmpty());
  EXPECT_EQ(unread(), 1u);
}

TEST_F(LocalServersTest, Pop3DeletesOnlyAtQuit) {
  SetPassword(kAdministrator | kLocalPop3);
  for (int i = 0; i < 2; ++i) Smtp(kEnvelope + std::string("DATA\r\nSubject: a\r\n\r\n..one\r\ntwo\r\n.\r\n"));
  const std::string text = InTrayTexts().at(0), login = "USER ann\r\nPASS secret\r\n";
  // Each stored LF is sent as CR LF, which adds one byte a line.
  const std::string size = std::to_string(text.size() + std::size_t(std::ranges::count(text, '\n')));
  // 4294967298 is 2 more than 32 bits can hold and must not pass for message 2. UIDL still calls
  // the second message 2 after the first was deleted. No QUIT follows, so both messages stay.
  EXPECT_THAT(Pop3(login + "LIST 1\r\nDELE 1\r\nDELE 1\r\nRETR 0\r\nRETR 4294967298\r\nTOP 2\r\nUIDL\r\n"),
              ElementsAre("+OK ", StartsWith("+OK ann has 2"), "+OK 1 " + size, "+OK message 1 deleted",
                          "-ERR Message has been deleted", "-ERR Bad message number", "-ERR Bad message number",
                          "-ERR Number of body lines missing", StartsWith("+OK 1 messages"), StartsWith("2 "), "."));
  // One body line is asked for: the stored ".one" goes out with its dot doubled, and "two" is held
  // back.
  EXPECT_THAT(Pop3(login + "TOP 1 1\r\n"), AllOf(Contains("..one"), Not(Contains("two"))));
  ASSERT_THAT(InTray(), SizeIs(2));

  // RSET takes back the first deletion, so message 2 can be fetched. QUIT then removes message 1,
  // and the one left is marked as read.
  EXPECT_THAT(Pop3(login + "DELE 2\r\nRSET\r\nRETR 2\r\nDELE 1\r\nQUIT\r\n"), Contains("two"));
  ASSERT_THAT(InTray(), SizeIs(1));
  EXPECT_TRUE(InTray()[0].is_read);
}

}  // namespace
}  // namespace duvariv
