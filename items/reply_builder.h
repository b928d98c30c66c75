// The header of a message that a writer window holds: filled from the message that is answered, sent on, followed up,
// cancelled or edited again, and checked before it is posted.
//
//   ReplyBuilder header(installation, rights, false);
//   if (!header.BuildReply(identity, lines, {})) return;   the user pressed Cancel
//
// Recipients in "to", "cc" and "bcc" are internet addresses; mailing lists of the household stand in lists of their
// own, as "!name". The sources: reply_builder_replies.cpp chooses who gets a reply, and asks about it;
// reply_builder_checks.cpp has the checks.
#pragma once

#include <string>
#include <vector>

#include "core/app/user_rights.h"
#include "items/names.h"
#include "message/header/header_fields.h"
#include "store/records/installation.h"

namespace items {

class OfflineMailBase;

// Under which name a stand or tray writes.
struct SenderIdentity {
  std::string full_name, email_name, domain;
  std::string reply_to, organization;
  std::string notification_to;  // who is told that a message was read
  bool is_news = false;         // of a news stand

  std::string FromLine() const { return FormatMailboxParts(full_name, email_name, domain); }
};

class ReplyBuilder : public HeaderFields {
 public:
  using Texts = std::vector<std::string>;

  ReplyBuilder(const Installation& installation, const UserRights& user, bool is_news)
      : HeaderFields(is_news), installation_(&installation), user_(&user) {}

  Texts list_to, list_cc, list_bcc;

  // ---- From another message, given by its header lines
  struct ReplySources {
    Mailboxes forwarders;         // through whom the message reached the user
    Mailboxes enclosed;           // people of a message that is enclosed
    bool ignores_resent = false;  // answers the author, not who sent it on
    std::string list_address;     // where the mailing list that it came through is posted to
    bool to_list = false;         // answers the list
    std::string own_list;         // the list's name when it is one of the household
  };
  // False when the user cancelled a question.
  [[nodiscard]] bool BuildReply(const SenderIdentity& identity, const Texts& source, const ReplySources& from);
  void BuildFollowup(const SenderIdentity& identity, const Texts& source);
  // False when the article isn't the user's, nor may the user cancel others'.
  [[nodiscard]] bool BuildCancel(const SenderIdentity& identity, const Texts& source);
  // The message is sent on as it is. True when it was before.
  bool LoadForResend(const SenderIdentity& identity, const Texts& source);
  // The message goes into a new one. True when it was sent on before.
  bool PrepareForward(const SenderIdentity& identity, const Texts& source);
  void SetForwardSubject(const SenderIdentity& identity, std::string_view new_subject);
  // A message that the user wrote goes on being written.
  void LoadForEditing(const Texts& source);
  // Reads it again, but keeps the recipients.
  void Reload(const SenderIdentity& identity, const Texts& source, bool resend);
  // Those of a message in the out tray, or those who haven't got it yet: the user is asked. False when cancelled.
  [[nodiscard]] bool RecipientsForRepost(OfflineMailBase& mail, std::uint32_t message);

  struct Replacements {
    Texts to;  // newsgroups for an article
    std::string subject;
    bool is_reply = false;  // "Re: " before that subject
  };
  // A new message with the header of one that is shown.
  void BuildFromShown(const Texts& source, const Replacements& with);

  // ---- New messages
  void NewMessage(const SenderIdentity& identity, std::string_view to_or_newsgroups, std::string_view new_subject);
  void AddressTo(const SenderIdentity& identity, std::string_view address, std::string_view own_list);

  void SetSender(const SenderIdentity& identity);
  // After the user has edited the fields: `parsed` follows them.
  void Reparse();

  // ---- Recipients as the user writes them, lists and addresses mixed
  bool SetCc(const Texts& entries) { return SetRecipients(entries, cc, list_cc); }
  bool SetBcc(const Texts& entries) { return SetRecipients(entries, bcc, list_bcc); }
  bool SetTo(const Texts& entries) { return SetRecipients(entries, to, list_to); }
  Texts GetTo() const { return Joined({&to, &list_to}); }
  Texts GetCc() const { return Joined({&cc, &list_cc}); }
  Texts GetBcc() const { return Joined({&bcc, &list_bcc}); }
  Texts GetListRecipients() const { return Joined({&list_to, &list_cc, &list_bcc}); }
  bool AllRecipientsLocal() const;  // of those parsed
  bool IsLocalMailingListName(std::string_view name) const;

  // ---- Before posting
  static constexpr std::size_t kMostRecipients = 500;
  struct CheckOptions {
    bool silent = false;  // only parses the fields
    bool subject_optional = false;
    bool posting_now = false;  // else the message is put aside, and may be incomplete
  };
  // Shows what is wrong and asks about what is doubtful. False when the user goes back to the header.
  [[nodiscard]] bool CheckBeforePosting(const CheckOptions& options);
  [[nodiscard]] bool CheckRecipientCount() const;

 private:
  struct Choice;
  struct GroupCheck;

  Mailboxes Merge(const Mailboxes& source, const Mailboxes& excluded, bool* found_own = nullptr) const;
  bool AskForwarders(const Mailboxes& excluded, const ReplySources& from, const Mailboxes& direct);
  bool AskGroup(const Mailboxes& excluded, const ReplySources& from, const Mailboxes& direct, const Mailboxes& copies,
                bool is_resent);
  bool AskGroupReply(const Choice& choice);
  bool IsUnknownLocalName(const std::string& address) const;

  void SetArticleSender(const SenderIdentity& identity);
  void AddDistribution();
  bool SetRecipients(const Texts& entries, Texts& addresses, Texts& lists);
  static Texts Joined(std::initializer_list<const Texts*> lists);

  GroupCheck CheckGroup(const std::string& name) const;
  bool CheckNewsgroups(bool posting_now) const;
  bool CheckLocalNames(const Mailboxes& recipients, bool posting_now) const;

  const Installation* installation_;
  const UserRights* user_;
};

}  // namespace items
