// Collects the mail of one POP3 mailbox (RFC 1939).
//
// A message is deleted there only after it is on disk here. The mail base knows it by its unique id, so after a
// dropped line or a crash it is neither fetched nor filed a second time.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "duvariv/net/mail/mailbox_names.h"
#include "duvariv/net/mail/message_task.h"
#include "duvariv/net/session/break_memory.h"
#include "duvariv/net/session/dialogue.h"
#include "duvariv/net/session/net_settings.h"

namespace duvariv {

class POPClient : public Conversation {
 public:
  // `signed_on` is called on the conversation's thread once the server has accepted the login.
  POPClient(const store::Installation& home, Reporter& reporter, BreakMemory& memory, MailboxAccount account,
            std::function<void()> signed_on = {});

  void Talk(Channel& channel) override;

 private:
  // What is to be done about a message on the server:
  //
  //   unknown id            -> kHeaderFirst, if rules or the mailbox want that -> kFetch -> filed -> kLeave or kDelete
  //   a stored message's id -> kCompare -> the same header -> `once_recognised`
  //                                     -> another header  -> as with an unknown id
  //
  // Once ids are trusted, a message that was there before needs no comparing.
  enum class Disposition { kLeave, kDelete, kCompare, kFetch, kHeaderFirst };
  struct Message {
    Disposition disposition = Disposition::kFetch;
    std::string key;                   // empty until its unique id is known
    std::string older_key;             // of a stored message whose id it was given
    std::uint64_t announced_size = 0;  // 0 if no sizes were listed
    std::uint32_t known_as = 0;        // the stored message with its id
    Disposition once_recognised = Disposition::kDelete;
    bool is_mirrored = false;         // The stored message counts as being on the server.
    bool is_known_by_header = false;  // not by its id: it is deleted only if its text is the same, too
  };
  struct Arrival {
    std::uint32_t number;
    MessageTask task;
    MessageTask::Arrival details;
  };
  enum class Reply { kPositive, kNegative, kNone };

  bool Connect();
  bool SignOn();
  bool Collect();
  bool HandleAll();
  bool CountMessages();
  bool ListSizes();
  bool ListIds();
  using KeptLetters = std::multimap<std::vector<std::string>, std::string>;  // keys by what tells headers apart
  KeptLetters ReadKept(const std::map<std::uint32_t, std::string>& copies,
                       const std::unordered_set<std::string>& but_for = {}) const;
  bool BuildIds(KeptLetters kept = {});
  bool CheckNumbers();
  bool FindKept(KeptLetters kept);
  bool ReadListing(const std::function<void(std::uint32_t number, std::string_view value)>& take);
  bool RegisterId(Message& message, std::string_view unique_id);
  bool RegisterKey(Message& message, const std::string& key);
  enum class Part { kHeader, kWhole };
  bool RegisterHeader(Message& message, MessageTask& task, Part part);
  void Recognise(Message& message);
  Message& MessageOf(std::uint32_t number);

  bool Handle(std::uint32_t number);
  bool Compare(std::uint32_t number, Message& message);
  bool CheckHeader(std::uint32_t number, Message& message);
  bool Fetch(std::uint32_t number, Message& message);
  bool Receive(Message& message, MessageTask& task, Part part);
  bool FileArrived();
  bool StoreArrived();  // Called also while a message is arriving, so that none waits for a slow one.
  FilingResult Store(const std::function<FilingResult()>& store);
  bool IsFilingDue() const;
  bool StoreAll();
  std::vector<FilingResult> StoreTogether();
  bool Delete(std::uint32_t number);
  bool Book(Message& message, const MessageTask& task, const FilingResult& result);
  bool IsStoreSound();
  void LeaveUnstorable(Message& message, const MessageTask& task);
  bool Quit();
  void LogSummary();

  Reply Ask(std::string_view command);
  Reply AskHeader(std::uint32_t number);
  Reply ReadReply();
  bool Expect(Reply reply);
  bool ReadText(MessageTask& task);
  bool CommandFailed();
  bool CanGoOnAfterRefusal();
  bool StoreFailed();
  bool keeps_mail() const { return account_.leave_mode != MailboxAccount::LeaveMode::kDelete; }
  store::ServerMailbox Mailbox() const { return {account_.user, account_.all_users}; }

  const store::Installation& home_;
  Reporter& reporter_;
  BreakMemory& memory_;
  const MailboxAccount account_;
  const std::function<void()> signed_on_;
  const MailboxNames names_;
  StatusLine status_;
  std::optional<Dialogue> dialogue_;
  std::string reply_;

  // Whether an id from before still names the same message. Under another server's name or login, one of them has to
  // show it.
  bool are_ids_trusted_;
  Disposition first_disposition_ = Disposition::kFetch;
  bool has_top_ = true;  // until the server refuses it
  std::optional<std::uint32_t> count_;
  std::unordered_map<std::uint32_t, Message> messages_;  // by number; a server's count is no reason to take memory
  std::unordered_set<std::string> filed_keys_;           // in this conversation
  std::vector<Arrival> arrived_;                         // not filed yet
  std::uint64_t arrived_size_ = 0;
  std::vector<std::uint32_t> to_delete_;  // numbers of messages that are on disk
  // Stored messages that count as being on the server again: their mailbox was empty for a while, they were in another
  // folder, or a new message has their id.
  std::vector<std::uint32_t> returned_;
  DWORD last_filing_ = 0;  // a tick count
  std::uint32_t accepted_ = 0, rejected_ = 0, deleted_ = 0, refusals_in_a_row_ = 0;
  bool has_failed_ = false, has_store_failed_ = false;
  bool is_store_damaged_ = false;  // as far as was seen when the last message was stored
};

}  // namespace duvariv
