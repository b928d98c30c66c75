// The header of a message or article that is being written: what the writer windows edit and what is sent in the end.
//
// The fields are texts as they will stand in the header, only not encoded yet. A field that is empty is not written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "message/header/message_header.h"

namespace message {

class HeaderFields {
 public:
  explicit HeaderFields(bool is_news = false) : parsed(is_news) {}

  std::string from, sender, reply_to;
  std::vector<std::string> to, cc, bcc;  // "Ann Example <ann@example.com>" each
  std::string subject, keywords, organization;
  std::vector<std::string> summary;  // a line each
  std::string newsgroups, followup_to, path, lines;
  std::vector<std::string> initial_newsgroups;
  std::string date, message_id, in_reply_to, references;
  std::string notification_to;
  std::string user_agent;                   // the whole line
  std::vector<std::string> others;          // further lines
  std::vector<std::string> forward_header;  // the header of a message that is sent on as it is
  ContentFields content;

  // The message that this one replies to or sends on; after writing, what was written.
  MessageHeader parsed;
  bool IsNews() const { return parsed.IsNews(); }
  bool HasForwardHeader() const { return !forward_header.empty(); }

  // Gives the message a new id. One that it had is kept among the references.
  void NewMessageId(int author, std::string_view domain);
  void SetDateNow();
  void SetUserAgent();

  struct WriteOptions {
    bool resend = false;  // with "Resent-" lines, when there is a forward header
    bool mime = false;
    bool mailing_lists = false;  // the newsgroups are mailing lists
  };
  std::vector<std::string> WriteHeaderLines(const WriteOptions& options) const;
  void WriteMimeLines(std::vector<std::string>& lines, bool with_version) const;
  // For a part of a message; the notification is asked for only once.
  std::vector<std::string> WritePartHeaderLines();

  // As unsent messages are stored: the key and value of each text; the key, the entries and an empty text of each list.
  std::vector<std::string> SaveFields() const;
  // Adds to lists, and keeps texts that the saved ones lack.
  void LoadFields(const std::vector<std::string>& saved);
};

}  // namespace message
