// A stored message or article as lists hold it, by the thousand: numbers and marks only. Its texts are read when a row
// shows them. The articles of the news lists derive from this, too.
#pragma once

#include <optional>
#include <string>

#include "core/base/prompts.h"
#include "core/base/time_value.h"
#include "items/namespace.h"
#include "message/decode/decode_job.h"
#include "message/header/part_counter.h"
#include "message/mime/mime_message.h"
#include "store/spool/spool_file.h"

namespace items {

// The options of a search in a list.
struct ItemSearch {
  enum class In { kSubject, kSender, kText };

  In in = In::kSubject;
  std::string text;
  bool match_case = false;
  bool whole_word = false;
  bool with_header = true;  // A search in the text looks at the header lines, too.

  // Returns the position of the search text in `text`, if it occurs there.
  std::optional<std::size_t> FindIn(std::string_view text) const;
};

class StoredItem {
 public:
  // These describe the stored message.
  enum Flags : std::uint16_t {
    kHasText = 0x0002,
    kHeld = 0x0008,  // a message that is being sent
  };
  // These record what the user did with it.
  enum Marks : std::uint16_t {
    kNew = 0x0001,  // an article: its body is requested
    kRead = 0x0008,
  };
  // These describe its place in the list.
  enum State : std::uint16_t {
    kIsMail = 0x2000,
  };

  explicit StoredItem(bool is_mail) : state(is_mail ? kIsMail : 0) {}
  StoredItem(const StoredItem&) = default;
  StoredItem& operator=(const StoredItem&) = default;
  virtual ~StoredItem() = default;

  TimeValue sent;
  std::uint16_t flags = 0, marks = 0, state;
  std::uint32_t message = 0;  // its number in the base, and the item's key everywhere
  std::uint32_t sender_id = 0, subject_id = 0;

  bool IsMail() const { return state & kIsMail; }
  bool IsRead() const { return marks & kRead; }
  bool HasText() const { return flags & kHasText; }

  // ---- Texts, each on one line. These return nothing if the text can't be read.
  virtual std::optional<std::string> GetSubject() const = 0;
  virtual std::optional<TextPair> GetSender() const = 0;        // name and address
  virtual std::optional<std::string> GetMessageId() const = 0;  // in angle brackets, "" for none
  std::optional<PartCounter> GetPartCounter() const;            // when the subject counts the message's parts

  // ---- Marks. The windows are told when `notify` is set. `box` is that of the list where the user did it.
  virtual bool SetRead(bool read, bool notify, std::uint32_t box = 0) = 0;
  virtual bool MarkNew(bool notify) = 0;  // also marks it as unread
  virtual bool ClearNew(bool notify) = 0;

  // ---- Text
  struct Reading {
    enum Result { kShown, kGone, kNotAllowed, kFailed };
    Result result = kFailed;
    bool is_stored_copy = false;  // as the writer window kept it, not as it was sent
    bool is_cancelled = false;
  };
  struct ReadOptions {
    bool with_progress = true;
    bool prefer_stored_copy = false;  // for editing it again
    // Limits the reading to the lines of an enclosed message.
    LineRange range;
    enum Kind { kAsStored, kMail, kArticle } kind = kAsStored;
    ShownMessage* shown = nullptr;  // is copied in place of the body, to quote a selection
  };
  // Shows the message in a window's text.
  [[nodiscard]] Reading OpenInReader(const MimeTarget& target, const ReadOptions& options);
  // Shows several messages as the single one that was sent in sections. Messages that aren't part of it are removed
  // from `messages`.
  [[nodiscard]] Reading OpenSectionsInReader(std::vector<std::uint32_t>& messages, const MimeTarget& target);
  // Passes its text and attachments to a decode job, between BeginArticle and EndArticle. An item whose text isn't
  // stored is skipped.
  [[nodiscard]] bool ExtractParts(DecodeJob& job);

  struct Match {
    bool found = false;
    bool in_header = false;  // of a search in the text
    bool is_cancelled = false;
  };
  // Returns nothing if the message can't be read.
  std::optional<Match> MatchesSearch(const ItemSearch& search);

  virtual bool IsVisibleToUser() const { return true; }
  // Asks the files, since a list may be older than a change of the access, or of whom a tag admits. Everything that
  // hands out the text does so first.
  virtual bool IsStillVisible() const { return IsVisibleToUser(); }

 protected:
  struct TextFacts {
    int signature_lines = 0;
    bool is_stored_copy = false;
  };
  virtual SpoolFile& Spool() const = 0;
  virtual TextFacts FactsOf(const StoredText&) const { return {}; }
};

}  // namespace items
