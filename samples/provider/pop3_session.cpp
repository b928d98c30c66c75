#include <algorithm>

#include "core/base/text.h"
#include "samples/provider/message_text.h"
#include "samples/provider/sample_messages.h"
#include "samples/provider/sessions.h"

namespace samples {
namespace {

struct Waiting {
  unsigned file;
  std::string text;
  bool is_deleted = false;

  std::size_t Size() const { return text.size() + std::size_t(std::ranges::count(text, '\n')); }
  std::string UniqueId() const { return std::to_string(std::hash<std::string>()(text)); }
};

bool SignOn(Connection& connection) {
  std::string user;
  while (const std::optional<Command> command = connection.ReadCommand()) {
    if (command->verb == "QUIT") {
      connection.Reply("+OK Goodbye");
      break;
    }
    if (command->verb == "USER") {
      user = command->Argument(0);
      connection.Reply("+OK");
    } else if (command->verb != "PASS") {
      connection.Reply("-ERR Sign on first");
    } else if (user == kUserName && command->Argument(0) == kPassword) {
      return true;
    } else {
      connection.Reply("-ERR Wrong name or password");
    }
  }
  return false;
}

std::string Describe(const Command& command, const Waiting& message, std::size_t number) {
  return std::to_string(number) + " " + (command.verb == "UIDL" ? message.UniqueId() : std::to_string(message.Size()));
}

void AnswerForAll(Connection& connection, const Command& command, const std::vector<Waiting>& messages) {
  std::string lines;
  std::size_t count = 0, size = 0;
  for (std::size_t i = 0; i < messages.size(); ++i) {
    if (messages[i].is_deleted) continue;
    lines += Describe(command, messages[i], i + 1) + "\n";
    ++count;
    size += messages[i].Size();
  }
  if (command.verb == "STAT")
    connection.Reply("+OK " + std::to_string(count) + " " + std::to_string(size));
  else
    connection.Reply("+OK", lines);
}

void AnswerForOne(Connection& connection, const Command& command, std::vector<Waiting>& messages) {
  const std::size_t number = core::ParseNumber(command.Argument(0));
  if (number < 1 || number > messages.size() || messages[number - 1].is_deleted)
    return connection.Reply("-ERR No such message");
  Waiting& message = messages[number - 1];
  if (command.verb == "RETR") return connection.Reply("+OK", message.text);
  if (command.verb == "TOP") {
    std::vector<std::string> lines = SplitLines(BodyOf(message.text));
    lines.resize(std::min<std::size_t>(lines.size(), core::ParseNumber(command.Argument(1))));
    std::string top = std::string(HeaderOf(message.text)) + "\n";
    for (const std::string& line : lines) top += line + "\n";
    return connection.Reply("+OK", top);
  }
  message.is_deleted = command.verb == "DELE";
  connection.Reply("+OK " + Describe(command, message, number));
}

}  // namespace

void ServePop3(Connection& connection, MessageFolder& mailbox) {
  connection.Greet("+OK The sample provider's mailbox");
  if (!SignOn(connection)) return;
  std::vector<Waiting> messages;
  for (auto& [file, text] : mailbox.Read()) messages.push_back({file, std::move(text)});
  connection.Reply("+OK Welcome");

  while (const std::optional<Command> command = connection.ReadCommand()) {
    const std::string& verb = command->verb;
    const bool lists = verb == "LIST" || verb == "UIDL";
    if (verb == "QUIT") {
      for (const Waiting& message : messages)
        if (message.is_deleted) mailbox.Remove(message.file);
      return connection.Reply("+OK Goodbye");
    }
    if (verb == "STAT" || (lists && command->arguments.empty())) {
      AnswerForAll(connection, *command, messages);
    } else if (lists || verb == "RETR" || verb == "TOP" || verb == "DELE") {
      AnswerForOne(connection, *command, messages);
    } else if (verb == "RSET") {
      for (Waiting& message : messages) message.is_deleted = false;
      connection.Reply("+OK");
    } else {
      connection.Reply(verb == "NOOP" ? "+OK" : "-ERR Unknown command");
    }
  }
}

}  // namespace samples
