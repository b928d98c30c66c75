/*
 * Holds a POP3 conversation with one client. Talk reads a line, shows it without secrets and
 * passes it to Authorize until the mailbox is open, then to Transact. Message numbers are places
 * in the mailbox's entries, counted from 1, and TakeEntry checks them for the commands that name a
 * message. Deletions are only marked during the session; Quit alone carries them out.
 */
#include "duvariv/net/servers/pop3_server.h"

#include <algorithm>

#include "duvariv/net/mail/site.h"
#include "duvariv/net/servers/strings.h"
#include "message/body/chunk_reader.h"
#include "platform/base/resources.h"

namespace duvariv {

using namespace store;

namespace {

// In seconds. The shorter one holds until the password was accepted, so that a client who never
// signs on doesn't keep his place for long.
constexpr unsigned kIdleTimeout = 600, kLoginTimeout = 180;

// Some clients try ways to log in that this server doesn't offer, and then send passwords in other words than PASS.
std::string WithoutSecret(const std::string& line, const CommandLine& command, bool is_open) {
  if (core::StartsWithNoCase(command.word, "PASS")) return "PASS *****";  // also where the blank was forgotten
  return is_open || command.Is("USER") || command.Is("CAPA") || command.Is("QUIT") ? line : "*****";
}

}  // namespace

POP3Server::POP3Server(const Installation& home, Reporter& reporter, ServedUsers& served, std::string peer)
    : home_(home), reporter_(reporter), peer_(std::move(peer)), mailbox_(home, reporter, served) {}

void POP3Server::Talk(Channel& channel) {
  if (channel.Connect(Seconds(kIdleTimeout)).result != Channel::Result::kDone) return;
  dialogue_.emplace(channel);
  dialogue_->SetTimeout(kLoginTimeout);
  reporter_.Log(text::kServingPop3, peer_);
  Accept(LocalHostName(home_) + " Larkmoor POP3 server ready");
  // The dialogue must not echo the raw line, which may hold a password. ShowReceived shows the
  // masked one instead.
  while (std::optional<std::string> line = dialogue_->ReadLine(Dialogue::Echo::kHide)) {
    const CommandLine command(*line);
    dialogue_->ShowReceived(WithoutSecret(*line, command, mailbox_.IsOpen()));
    if (core::Trim(*line).empty()) continue;
    if (command.Is("QUIT")) {
      Quit();
      break;
    }
    if (command.Is("CAPA")) {
      Accept("Capability list follows");
      // The dot ends the list. It has to go through SendLine, as SendTextLine would double it.
      for (const char* capability : {"TOP", "USER", "UIDL", "."}) dialogue_->SendLine(capability);
    } else {
      mailbox_.IsOpen() ? Transact(command) : Authorize(command);
      // PASS may just have opened the mailbox, so the state is read again after the command, and
      // the longer timeout applies from the next line on.
      is_signed_on_ = mailbox_.IsOpen();
      if (is_signed_on_) dialogue_->SetTimeout(kIdleTimeout);
    }
  }
  // After a timeout or a dropped line this drops the deletion marks without carrying them out.
  // After a complete QUIT the mailbox is closed already and nothing happens.
  mailbox_.Close();
  if (dialogue_->TimedOut()) reporter_.Log(text::kClientTimedOut, LoadString(text::kPop3Server), peer_);
  reporter_.Log(text::kPop3Closed, peer_);
}

// A client that sends its commands ahead must have been sent its texts before they are deleted.
void POP3Server::Quit() {
  // If the texts can't be sent, nothing is deleted, and Talk closes the mailbox.
  if (!dialogue_->Drain()) return;
  const bool is_removed = mailbox_.RemoveDeleted();
  // Closed before the farewell, so that a client who comes back as soon as he has read it doesn't
  // find his mailbox in use.
  mailbox_.Close();
  const std::string farewell = LocalHostName(home_) + " Larkmoor POP3 server closing transmission channel";
  is_removed ? Accept(farewell) : Refuse("not all messages deleted, " + farewell);
  dialogue_->Drain();
}

// ---- Before the password

void POP3Server::Authorize(const CommandLine& command) {
  if (command.Is("USER")) {
    // The name is only kept here and looked up with the password. A second USER replaces it.
    user_name_ = command.argument;
    user_name_.empty() ? Refuse("mailbox required") : Accept("");
  } else if (command.Is("PASS")) {
    CheckPassword(command.argument);
  } else {
    // The answer is logged, and what isn't a command may be a password.
    constexpr std::string_view kCommands[] = {"STAT", "LIST", "RETR", "DELE", "NOOP", "RSET",
                                              "TOP",  "UIDL", "APOP", "AUTH", "STLS"};
    const bool is_command = std::ranges::any_of(kCommands, [&](std::string_view known) { return command.Is(known); });
    Refuse("command " + (is_command ? command.word : "*****") + " unknown or may not be given in authorization state");
  }
}

// Only kDone leaves the mailbox open and so leads on to Transact. After a refusal the client may
// try again on the same connection. The replies from "Access denied" to "Too many concurrent
// users" come only after name and password were found right.
void POP3Server::CheckPassword(const std::string& password) {
  switch (mailbox_.Open(user_name_, password)) {
    case Pop3Mailbox::Opened::kDone:
      return AcceptWithTotals();
    case Pop3Mailbox::Opened::kBadPassword:
      return Refuse("Bad user or password");
    case Pop3Mailbox::Opened::kDenied:
      return Refuse("Access denied");
    case Pop3Mailbox::Opened::kInUse:
      return Refuse("Mailbox is already in use");
    case Pop3Mailbox::Opened::kTooManyUsers:
      return Refuse("Too many concurrent users");
    case Pop3Mailbox::Opened::kFailed:
      return Refuse("Mailbox cannot be read");
  }
}

void POP3Server::AcceptWithTotals() {
  const Pop3Mailbox::Totals totals = mailbox_.CountUndeleted();
  Accept(user_name_ + " has " + std::to_string(totals.count) + " messages (" + std::to_string(totals.size) +
         " octets)");
}

// ---- After it

void POP3Server::Transact(const CommandLine& command) {
  // A view into the command, which TakeWord shortens from the front.
  std::string_view argument = command.argument;
  if (command.Is("STAT")) {
    const Pop3Mailbox::Totals totals = mailbox_.CountUndeleted();
    Accept(std::to_string(totals.count) + " " + std::to_string(totals.size));
  } else if (command.Is("LIST")) {
    List(argument, [](const Entry& entry) { return std::to_string(entry.size); });
  } else if (command.Is("UIDL")) {
    List(argument, &Entry::UniqueId);
  } else if (command.Is("RETR") || command.Is("TOP")) {
    Retrieve(argument, command.Is("TOP"));
  } else if (command.Is("DELE")) {
    Entry* entry = TakeEntry(argument);
    if (!entry) return;
    entry->is_deleted = true;
    Accept(FormatStr("message %1!lu! deleted", entry - mailbox_.entries().data() + 1));
  } else if (command.Is("NOOP")) {
    Accept("");
  } else if (command.Is("RSET")) {
    // Works because a deleted entry keeps its place until QUIT.
    for (Entry& entry : mailbox_.entries()) entry.is_deleted = false;
    AcceptWithTotals();
  } else {
    Refuse("command " + command.word + " unknown or may not be given in transaction state");
  }
}

// Null after it has refused the number.
POP3Server::Entry* POP3Server::TakeEntry(std::string_view& argument) {
  // What isn't a number becomes 0 and is refused like one out of range. The word is taken off the
  // argument: for "TOP 1 5" the 5 is left for Retrieve.
  const std::uint32_t number = ParseWholeNumber(TakeWord(argument)).value_or(0);
  Entry* entry = number >= 1 && number <= mailbox_.entries().size() ? &mailbox_.entries()[number - 1] : nullptr;
  if (entry && !entry->is_deleted) return entry;
  Refuse(entry ? "Message has been deleted" : "Bad message number");
  return nullptr;
}

void POP3Server::List(std::string_view argument, const std::function<std::string(const Entry&)>& describe) {
  auto line_of = [&](const Entry& entry) {
    // The number comes from the entry's address, so line_of must be given an element of entries(),
    // not a copy.
    return std::to_string(&entry - mailbox_.entries().data() + 1) + " " + describe(entry);
  };
  if (!argument.empty()) {
    if (const Entry* entry = TakeEntry(argument)) Accept(line_of(*entry));
    return;
  }
  const Pop3Mailbox::Totals totals = mailbox_.CountUndeleted();
  Accept(std::to_string(totals.count) + " messages (" + std::to_string(totals.size) + " octets)");
  // Deleted messages are left out, but the others keep their numbers: with the first of two
  // deleted, the list holds only a line for 2.
  for (const Entry& entry : mailbox_.entries())
    if (!entry.is_deleted) dialogue_->SendTextLine(line_of(entry));
  dialogue_->EndText();
}

void POP3Server::Retrieve(std::string_view argument, bool is_top) {
  Entry* entry = TakeEntry(argument);
  if (!entry) return;
  // RETR has no line count; the largest number stands for the whole text. TOP without a count
  // gives none and is refused.
  std::optional<std::uint32_t> body_lines = is_top ? ParseWholeNumber(TakeWord(argument)) : UINT32_MAX;
  if (!body_lines) return Refuse("Number of body lines missing");
  std::optional<ChunkList> text = mailbox_.ReadText(*entry);

  // It is read through first: a part of it, ended by a dot, would pass for the whole.
  std::string_view line;
  // Also the result when there is no text at all, so that both cases end in the same refusal.
  ChunkReader::Result result = ChunkReader::kCorrupt;
  if (text)
    for (ChunkReader reader(*text); (result = reader.Next(line, true)) == ChunkReader::kLine;) continue;
  if (result == ChunkReader::kCorrupt) return Refuse("Message cannot be read");

  Accept("");
  bool in_body = false;
  // in_body changes only after a line was sent, so the empty line behind the header still belongs
  // to the header and isn't counted.
  for (ChunkReader reader(*text); reader.Next(line, true) == ChunkReader::kLine; in_body = in_body || line.empty()) {
    // The count goes down in the body only. With TOP 1 1 the first body line lowers it from 1 to
    // 0, and the second ends the loop; with TOP 1 0 just the header and its empty line go out.
    if (in_body && (*body_lines)-- == 0) break;
    // If the line has gone, the message stays unread.
    if (!dialogue_->SendTextLine(line)) return;
  }
  dialogue_->EndText();
  // Marked only once the whole text was flushed to the client. TOP is a preview and leaves the
  // message unread.
  if (dialogue_->Flush() && !is_top) mailbox_.MarkRead(*entry);
}

}  // namespace duvariv
