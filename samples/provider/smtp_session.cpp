/*
 * Speaks the server's side of SMTP for one client. The envelope is the state of the session: MAIL
 * opens it, RCPT adds to it, and DATA needs at least one recipient in it. Accept then stores the
 * message and puts the answer where POP3 will find it.
 */
#include "samples/provider/message_text.h"
#include "samples/provider/sample_messages.h"
#include "samples/provider/sessions.h"

namespace samples {
namespace {

struct Envelope {
  std::string sender;
  std::vector<std::string> recipients;
};

// The arguments are joined so that a blank after the colon does no harm. In "FROM:<a@b>" the
// address begins at 6 and is 3 long; "<>" gives an empty one.
std::string AddressOf(const Command& command) {
  const std::string path = command.Argument(0) + command.Argument(1);
  const std::size_t begin = path.find('<') + 1;
  return path.substr(begin, path.find('>') - begin);
}

// Needs at least one recipient, as the first one signs the answer.
bool Accept(const Envelope& envelope, const std::string& text, MessageFolder& sent, MessageFolder& mailbox) {
  std::string kept = "X-Envelope-From: " + envelope.sender + "\n";
  for (const std::string& recipient : envelope.recipients) kept += "X-Envelope-To: " + recipient + "\n";
  if (!sent.Add(kept + text)) return false;
  // Reports and receipts have no sender, so that nobody answers them.
  return envelope.sender.empty() || mailbox.Add(AnswerTo(text, envelope.sender, envelope.recipients.front()));
}

}  // namespace

void ServeSmtp(Connection& connection, MessageFolder& sent, MessageFolder& mailbox) {
  connection.Greet("220 provider.example ESMTP");
  std::optional<Envelope> envelope;
  while (const std::optional<Command> command = connection.ReadCommand()) {
    const std::string& verb = command->verb;
    if (verb == "QUIT") return connection.Reply("221 Goodbye");
    if (verb == "EHLO" || verb == "HELO" || verb == "RSET") {
      envelope.reset();
      connection.Reply(verb == "EHLO" ? "250-provider.example\r\n250 8BITMIME" : "250 OK");
    } else if (verb == "MAIL") {
      envelope = Envelope{AddressOf(*command)};
      connection.Reply("250 OK");
    } else if (verb == "RCPT" && envelope) {
      envelope->recipients.push_back(AddressOf(*command));
      connection.Reply("250 OK");
    } else if (verb == "DATA" && envelope && !envelope->recipients.empty()) {
      connection.Reply("354 Go ahead");
      if (const std::optional<std::string> text = connection.ReadText())
        connection.Reply(Accept(*envelope, *text, sent, mailbox) ? "250 Accepted" : "451 The message can't be stored");
      // The next message has to begin with MAIL again, whether this one was stored or not.
      envelope.reset();
    } else if (verb == "RCPT" || verb == "DATA") {
      connection.Reply("503 Not now");
    } else {
      connection.Reply(verb == "NOOP" ? "250 OK" : "500 Unknown command");
    }
  }
}

}  // namespace samples
