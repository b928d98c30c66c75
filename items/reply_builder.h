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
#include "items/namespace.h"
#include "items/offline_mail_base.h"
#include "message/header/header_fields.h"
#include "store/records/installation.h"

namespace items {

// The name and address that a news stand or mail tray writes under.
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
    bool ignores_resent = false;  // replies to the author, not to the person who re-sent it
    std::string list_address;     // where the mailing list that it came through is posted to
    bool to_list = false;         // replies to the list
    std::string own_list;         // the list's name when it is one of the household
  };
  // Returns false if the user cancelled a question.
  [[nodiscard]] bool BuildReply(const SenderIdentity& identity, const Texts& source, const ReplySources& from);
  void BuildFollowup(const SenderIdentity& identity, const Texts& source);
  // Returns false if the article is somebody else's and the user may not cancel other people's articles.
  [[nodiscard]] bool BuildCancel(const SenderIdentity& identity, const Texts& source);
  // Prepares to re-send the message unchanged. Returns true if it had been re-sent before.
  bool LoadForResend(const SenderIdentity& identity, const Texts& source);
  // Prepares to forward the message inside a new one. Returns true if it had been re-sent before.
  bool PrepareForward(const SenderIdentity& identity, const Texts& source);
  void SetForwardSubject(const SenderIdentity& identity, std::string_view new_subject);
  // Loads a message of the user's own for further editing.
  void LoadForEditing(const Texts& source);
  // Reads the source again, but keeps the recipients.
  void Reload(const SenderIdentity& identity, const Texts& source, bool resend);
  // Takes the recipients of a message that was posted. The user chooses between all of them and those who haven't
  // received it yet. Returns false if the user cancels.
  [[nodiscard]] bool RecipientsForRepost(OfflineMailBase::Recipients recipients);

  struct Replacements {
    Texts to;  // newsgroups for an article
    std::string subject;
    bool is_reply = false;  // "Re: " before that subject
  };
  // Starts a new message from the header of a displayed one.
  void BuildFromShown(const Texts& source, const Replacements& with);

  // ---- New messages
  void NewMessage(const SenderIdentity& identity, std::string_view to_or_newsgroups, std::string_view new_subject);
  void AddressTo(const SenderIdentity& identity, std::string_view address, std::string_view own_list);

  void SetSender(const SenderIdentity& identity);
  // Updates `parsed` after the user has edited the fields.
  void Reparse();

  // ---- Recipients as the user writes them, lists and addresses mixed
  bool SetCc(const Texts& entries) { return SetRecipients(entries, cc, list_cc); }
  bool SetBcc(const Texts& entries) { return SetRecipients(entries, bcc, list_bcc); }
  bool SetTo(const Texts& entries) { return SetRecipients(entries, to, list_to); }
  Texts GetTo() const { return Joined({&to, &list_to}); }
  Texts GetCc() const { return Joined({&cc, &list_cc}); }
  Texts GetBcc() const { return Joined({&bcc, &list_bcc}); }
  Texts GetListRecipients() const { return Joined({&list_to, &list_cc, &list_bcc}); }
  bool AllRecipientsLocal() const;  // Looks at the recipients in `parsed`.
  bool IsLocalMailingListName(std::string_view name) const;

  // ---- Before posting
  static constexpr std::size_t kMostRecipients = 500;
  struct CheckOptions {
    bool silent = false;  // only parses the fields
    bool subject_optional = false;
    bool posting_now = false;  // Otherwise the message is saved for later and may be incomplete.
  };
  // Shows what is wrong and asks about what is doubtful. Returns false if the user goes back to the header.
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
  void AddAnsweredId();
  bool SetRecipients(const Texts& entries, Texts& addresses, Texts& lists);
  static Texts Joined(std::initializer_list<const Texts*> lists);

  GroupCheck CheckGroup(const std::string& name) const;
  bool CheckNewsgroups(bool posting_now) const;
  bool CheckLocalNames(const Mailboxes& recipients, bool posting_now) const;

  const Installation* installation_;
  const UserRights* user_;
};

}  // namespace items
