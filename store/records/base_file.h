// What the mail base and the news base have in common: the messages they know, and where their texts lie in the spool.
//
// A message is known by its Message-ID and gets a number. Its record lives while a copy is held here or another message
// mentions it; its texts live while a copy is held.
//
//   index 2  texts in the spool (TextKey)
//         3  message records by the hash of their Message-ID
//         4  message records by number
//
// The files that belong to a base (spool, groups, address book) remember when it was made and how far it had changed,
// and are refused beside another one or an older copy.
#pragma once

#include "store/records/message_record.h"
#include "store/records/paired_spool.h"
#include "store/records/record_file.h"
#include "store/records/text_key.h"

namespace store {

class BaseFile : public RecordFile {
 public:
  using RecordFile::RecordFile;

  TimeValue GetCreationTime() const;
  PairedSpool* spool() const { return spool_; }

  // Checks that a companion file belongs to this base, given the creation time and change counter that it recorded. A
  // mismatch is reported as the companion's error.
  [[nodiscard]] bool CheckCompanion(IndexedFile& companion, TimeValue created, std::uint32_t change_counter);

  // A count of changes to what programs derive from the base, such as their tables of rules.
  [[nodiscard]] bool BumpChangeSerial();
  [[nodiscard]] std::optional<std::uint32_t> ReadChangeSerial();

  // A Message-ID may be given with its angle brackets or without.
  struct KnownMessage {
    std::uint32_t number = 0;  // 0 for an unknown one
    std::uint16_t flags = 0;
    TimeValue time;
  };
  [[nodiscard]] std::optional<KnownMessage> FindByMessageId(std::string_view message_id);
  // An unknown message gets the next number. One from a salvaged base gets its old number, unless another has it.
  [[nodiscard]] std::optional<KnownMessage> AddMessage(std::string_view message_id, std::uint16_t flags, int holders,
                                                       TimeValue time, std::uint32_t old_number = 0);
  [[nodiscard]] std::optional<KnownMessage> AddReference(std::string_view message_id, int mentions = 1,
                                                         std::uint32_t old_number = 0);
  // New messages get numbers above this one, since users' files may still name what had them.
  [[nodiscard]] bool SkipNumbers(std::uint32_t last);
  [[nodiscard]] Found FindMessageNumber(std::uint32_t number, StoredRecord& record);
  struct MessageIdText {
    std::string text;  // with its angle brackets; "" for an unknown number
    std::uint16_t flags = 0;
  };
  [[nodiscard]] std::optional<MessageIdText> GetMessageIdText(std::uint32_t number);
  // Releases one holder (with `with_text`) or one mention. The texts are deleted with the last holder.
  [[nodiscard]] bool ReleaseMessage(bool with_text, std::uint32_t number);

  [[nodiscard]] bool AddTextEntry(const TextKey& key) { return key.Add(*this, kTextIndex); }
  // FindMessageText finds the first block of a message's text, and NextMessageText the following ones. The writer's
  // stored copy is found only with `prefer_stored`.
  [[nodiscard]] Found FindMessageText(std::uint32_t number, bool prefer_stored, TextKey& key);
  [[nodiscard]] Found NextMessageText(TextKey& key);
  [[nodiscard]] bool DeleteMessageTexts(std::uint32_t number);

 protected:
  [[nodiscard]] bool CreateBase(std::string_view path, std::string_view title, unsigned index_count,
                                std::uint16_t flags, std::uint16_t lock_order, PairedSpool& spool);
  [[nodiscard]] bool OpenBase(std::string_view path, unsigned index_count, std::uint16_t flags,
                              std::uint16_t lock_order, PairedSpool& spool, bool* not_found = nullptr);

  virtual std::uint16_t FileVersion() const = 0;
  virtual std::size_t ChangeSerialOffset() const = 0;                        // in the header
  virtual bool OnTextsReleased(std::uint32_t /*number*/) { return true; }    // the last text of a message is gone
  virtual bool OnMessageReleased(std::uint32_t /*number*/) { return true; }  // the message's record is gone too

 private:
  std::uint32_t NumberFor(std::uint32_t old_number);
  std::optional<KnownMessage> StoreMessageRecord(std::string_view message_id, std::uint32_t old_number,
                                                 const std::function<void(MessageRecord&)>& change);
  Found FindMessageId(std::string_view bare_id, StoredRecord& record);

  PairedSpool* spool_ = nullptr;
  TimeValue created_;
};

}  // namespace store
