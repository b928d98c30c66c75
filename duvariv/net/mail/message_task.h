// Takes in one message that arrives, by POP3 or by SMTP, decides whether it is wanted, and files it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "duvariv/net/session/reporter.h"
#include "message/body/chunk_reader.h"
#include "message/body/text_blocks.h"
#include "store/delivery/mail_intake.h"

namespace duvariv {

struct FilingResult {
  enum class Kind {
    kFiled,
    kDuplicate,   // filed, though a message with its id was there
    kFetchWhole,  // nothing in its header speaks against it
    kUnknownOwn,  // refused: it claims to have been written here, and wasn't
    kRefused,     // by a rule
    kFailed,      // nothing is stored, so the peer has to keep it
  };
  enum class Place { kMailBox, kNews, kWasteBasket };

  Kind kind = Kind::kFailed;
  Place place = Place::kMailBox;
  store::MailIntake::Stored stored = {};

  std::string PlaceText() const;
};

class MessageTask {
 public:
  MessageTask(const store::Installation& home, Reporter& reporter) : home_(home), reporter_(reporter) {}

  // With `goes_on`, the next call brings the rest of a line that was too long.
  void TakeLine(std::string_view line, bool goes_on = false);
  void PrependHeader(const std::vector<std::string>& lines);

  // Judges a collected message by its header. Returns kFetchWhole, or why the rest isn't wanted.
  FilingResult CheckHeader(const store::ServerMailbox& mailbox, std::uint64_t announced_size);

  // The header, as far as it tells messages apart, and that of a stored message that was collected.
  std::vector<std::string> Identity() const;
  std::optional<std::vector<std::string>> IdentityOf(std::uint32_t message) const;
  bool HasHeaderOf(std::uint32_t message) const { return IdentityOf(message) == Identity(); }
  bool HasBodyOf(std::uint32_t message);

  struct Arrival {
    store::IncomingEnvelope envelope;
    std::uint64_t announced_size = 0;
    std::uint16_t server_flag = 0;  // kMirrored or kLeavingServer of ItemRecord
    bool can_be_returned = false;   // the sender hears of a refusal
  };
  // A header that can't be parsed is no reason to refuse it.
  FilingResult File(const Arrival& arrival);
  // The same in two steps, for a caller with a transaction of its own: it commits in between. Announce also joins the
  // fragments that the message has completed.
  FilingResult Store(const Arrival& arrival);
  void Announce(FilingResult& result) const;
  // Replaces that stored message, of which only the beginning was fetched.
  FilingResult Complete(std::uint32_t message);

  std::uint64_t size() const { return size_; }  // as it was sent, without the lines that were put in front
  // Nobody sends so much by mail. The header takes up to three times its size in memory while it grows, and each of its
  // lines some more, however short it is.
  bool IsEndless() const {
    return size_ + lines_.size() * sizeof(std::string) > (in_body_ ? kLongest : kLongestHeader);
  }
  const std::vector<std::string>& header_lines() const { return lines_; }
  const message::MessageHeader& header() const { return header_; }  // once it was checked or filed
  message::TextBlocks& body() { return body_; }

 private:
  // By the rules. `body` is null while only the header has come.
  bool IsRefused(const store::IncomingEnvelope& envelope, std::uint64_t announced_size,
                 message::ChunkReader* body) const;
  std::vector<std::string> PossibleRecipients(const store::ServerMailbox& mailbox) const;
  bool IsInMailingLists();
  store::MessageText Text() const { return {.header = lines_, .has_empty_line = in_body_, .body = &body_}; }

  const store::Installation& home_;
  Reporter& reporter_;
  std::vector<std::string> lines_;
  message::TextBlocks body_;
  bool in_body_ = false, goes_on_ = false;
  static constexpr std::uint64_t kLongest = 512 << 20, kLongestHeader = 32 << 20;
  std::uint64_t size_ = 0;
  message::MessageHeader header_;
};

// Tells the other program which of its trays and groups have changed, and returns where the message went.
FilingResult::Place AnnounceFiled(const store::Installation& home, Reporter& reporter,
                                  const store::MailIntake::Stored& stored);

}  // namespace duvariv
