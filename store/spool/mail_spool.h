// The texts of the mail base's messages. Mail enters the store here.
//
//  12  u32  start word of this block's cipher
//  16  u16  number of copies
//  18  43   what all copies have in common: the start of their items (ItemRecord)
//  61       the rest of each item
#pragma once

#include "store/mail/mail_base.h"
#include "store/spool/mail_filing.h"
#include "store/spool/spool_file.h"

namespace store {

class MailSpool : public SpoolFile {
 public:
  using SpoolFile::SpoolFile;

  [[nodiscard]] bool Create(std::string_view path, MailBase& base);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, MailBase& base, bool* not_found = nullptr);
  MailBase& base() const { return static_cast<MailBase&>(*SpoolFile::base()); }

  struct Added {
    std::uint32_t message = 0;  // 0: there was no copy to keep
    // The message is a fragment of this set, 0 for none. Give it to FragmentJoiner::Join when all is committed.
    std::uint32_t set = 0;
  };
  // Whether the copies are short enough to be stored: each block of the text repeats what they say.
  [[nodiscard]] static bool DoCopiesFit(const MailFiling& filing);
  // Stores the text, the items and everything that they refer to, in one transaction.
  [[nodiscard]] std::optional<Added> AddMessage(const MailFiling& filing);

  // Writes texts for a message that the base already knows. `items` are its ItemRecords.
  [[nodiscard]] bool WriteMessageTexts(const std::vector<std::string>& items, const MessageText& text);
  // Stores the whole text of a message of which only the beginning had been fetched.
  [[nodiscard]] bool CompleteMessage(std::uint32_t message, const MessageText& text);
  // Notes in the text which copies were taken back before their delivery. A rebuild without the base would otherwise
  // deliver them.
  [[nodiscard]] bool NoteWaitingCopies(std::uint32_t message);

 protected:
  std::uint16_t FormatVersion() const override { return 20; }
  std::uint32_t MessageOf(std::string_view block) const override;
  void SealBlock(std::span<char> block) const override;
  void UnsealBlock(std::span<char> block) const override;

 private:
  std::optional<std::string> IndexMail(const MailFiling& filing);
  std::optional<std::vector<std::string>> MakeItems(const std::string& common, const MailFiling& filing);
};

}  // namespace store
