// Reads header lines into a MessageHeader: a table names the headers, each with the operation that reads its value.
#pragma once

#include "message/header/address_parser.h"
#include "message/header/header_lines.h"
#include "message/header/message_header.h"

namespace message {

class HeaderParser : public AddressParser {
 public:
  HeaderParser(MessageHeader& header, const ParseOptions& options);
  bool ParseAll(std::span<const std::string> lines);

 private:
  struct Entry {
    std::string_view name;
    void (*read)(HeaderParser&);
  };
  static const Entry kHeaders[53];
  static const Entry* FindEntry(std::string_view name);
  friend bool IsKnownHeaderLine(std::string_view line);

  void ParseLine(std::string_view line);
  void TestRequired();

  // Every reader begins with one of these two. A repeated header is an error, and the first one counts.
  void Begin(Mode mode);
  bool CheckDuplicate(bool is_set);

  std::string TakeWord();
  void ReadText(std::string& text);
  void ReadRaw(std::string& text);
  void ReadToken(std::string& text, Mode mode);
  void ReadDate(TimeValue& time, int& zone);
  void ReadMessageId(std::string& id, Mode mode);
  void ReadMailboxes(Mailboxes& list);   // separated by commas
  void ReadRecipients(Mailboxes& list);  // Groups may stand among them.
  void ReadRepeatable(Mailboxes& list);  // which may come twice
  void ReadSingle(NamedAddress& mailbox);
  void ReadFrom();
  void ReadReplyTo();
  void ReadApproved();

  void ReadSubject();
  void ReadMailer(bool is_mail);
  void ReadIds(std::vector<std::string>& ids);
  void CheckIds();
  void ReadControl();
  void ReadInReplyTo();
  void ReadReferences();
  void SkipToId();
  std::string IdOfOther(std::size_t last_end);

  void ReadGroups(std::vector<std::string>& groups, int& local, bool is_followup);
  bool SkipSeparators();
  void ReadDistribution();
  void ReadArticleNames();
  void ReadKeywords();
  void ReadLines();

  Parameters ReadParameters();
  void ReadContentType();
  void ReadDisposition();
  void ReadMimeVersion();

  void ReadReceived();
  bool ReadStation(ReceivedStamp& stamp);

  MessageHeader& header_;
  const ParseOptions& options_;
  std::string_view value_;  // of the current line
};

}  // namespace message
