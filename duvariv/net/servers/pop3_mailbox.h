// A user's in trays, as the local POP3 server offers them to one client.
#pragma once

#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "duvariv/net/session/reporter.h"
#include "message/body/text_blocks.h"
#include "store/mail/mail_base.h"
#include "store/records/installation.h"

namespace duvariv {

// The users whose mail is being served. All servers share it.
class ServedUsers {
 public:
  [[nodiscard]] bool Claim(std::uint16_t user);
  void Release(std::uint16_t user);

 private:
  std::mutex mutex_;
  std::set<std::uint16_t> users_;
};

class Pop3Mailbox {
 public:
  struct Entry {
    store::MailBase::UserMessage item;
    std::uint32_t size = 0;  // as it is sent, without doubled dots
    bool is_deleted = false;

    std::string UniqueId() const;
  };
  enum class Opened { kDone, kBadPassword, kDenied, kInUse, kTooManyUsers, kFailed };

  Pop3Mailbox(const store::Installation& home, Reporter& reporter, ServedUsers& served)
      : home_(home), reporter_(reporter), served_(served) {}
  ~Pop3Mailbox() { Close(); }

  // A user without a password is refused: anyone could read that mail.
  Opened Open(const std::string& name, const std::string& password);
  void Close();
  bool IsOpen() const { return user_ != 0; }

  std::vector<Entry>& entries() { return entries_; }
  struct Totals {
    std::uint64_t count = 0, size = 0;
  };
  Totals CountUndeleted() const;

  // A note takes the place of a text that has gone. None after a failure.
  std::optional<message::ChunkList> ReadText(const Entry& entry);
  void MarkRead(Entry& entry);
  [[nodiscard]] bool RemoveDeleted();

 private:
  bool Load();

  const store::Installation& home_;
  Reporter& reporter_;
  ServedUsers& served_;
  std::string name_;
  std::uint16_t user_ = 0;
  std::optional<std::uint64_t> slot_;
  std::vector<Entry> entries_;
  std::set<std::uint32_t> changed_boxes_;
};

}  // namespace duvariv
