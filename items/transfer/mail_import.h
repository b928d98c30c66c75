// Brings the messages of a file into a mail box of the signed-on user, as if they had just been received. Nobody else
// gets them, whomever they name.
//
//   mailbox file   each message begins with a line "From ", which tells the sender and when it came, and ends with an
//                  empty line
//   indexed file   begins with "JMF6". From offset 84 on, one record for each message:
//                     8  u32  distance to the next record
//                    12  u32  n
//                    16  n    the message
//
//   MailImport import(installation);
//   if (!import.Open(path)) return;
//   while ((result = import.ImportSome(box)) == MailImport::kMore) Show(import.subject());
//
// Messages are stored in batches: each is there whole or not at all.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "items/transfer/import_file.h"
#include "message/header/message_header.h"
#include "store/records/installation.h"
#include "store/records/item_record.h"
#include "store/records/record_file.h"

namespace items {

class MailImport {
 public:
  explicit MailImport(const Installation& installation) : installation_(installation) {}

  [[nodiscard]] bool Open(std::string_view path);
  void Close() { file_.Close(); }

  enum Result { kMore, kEnd, kFailed };
  // Imports one batch. Batches that were stored before a failure are kept.
  [[nodiscard]] Result ImportSome(std::uint32_t box);

  const std::string& subject() const { return subject_; }  // of the last message
  unsigned added() const { return counts_.added; }
  unsigned duplicates() const { return counts_.duplicates; }  // of messages that the user has already

 private:
  struct Message : ImportedText {
    std::string envelope_line;
    MessageHeader header;
    std::string sender;
    std::string new_id;  // for one that came without
  };
  struct Counts {
    unsigned added = 0, duplicates = 0;
  };

  Result ReadMessage(Message& message);
  bool BeginsMessage();
  Result ReadFromMailbox(Message& message);
  Result ReadRecord(Message& message);
  void Complete(Message& message);

  bool StoreTogether(std::vector<Message>& batch, std::uint32_t box);
  bool Store(Message& message, std::uint32_t box, Counts& counts);
  bool IsCopy(std::uint32_t stored, const Message& message) const;
  bool TakePlaceOf(const std::vector<std::uint32_t>& held, std::uint32_t imported);
  std::optional<std::vector<StoredRecord>> FindOwnCopies(const std::vector<std::uint32_t>& messages);
  bool KeepOwnCopy(const std::vector<StoredRecord>& own, std::uint32_t box, Counts& counts);
  bool TakeOwnCopy(const ItemRecord& shared);
  std::uint16_t seat() const { return static_cast<std::uint16_t>(installation_.seat); }

  const Installation& installation_;
  ImportFile file_;
  std::string envelope_line_;  // of the next message, once it was read
  bool is_indexed_ = false;
  std::uint64_t next_record_ = 0;
  std::string subject_;
  Counts counts_;
};

}  // namespace items
