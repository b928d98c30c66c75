// Turns a writer's text into stored messages, and puts these into the out tray or the waste basket.
//
//   Posting posting(mail, text, header, options);
//   if (!posting.Run()) ...   nothing is left in the store; the header has to be restored
//
// Nothing is stored before the user's last word.
#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "items/offline_mail_base.h"
#include "items/store_outgoing.h"
#include "mailapp/editor/model/text_record.h"
#include "message/posting/posting_converter.h"

namespace mailapp {

class DocumentText;

enum class PostAction { kPost, kPostUnasked, kAbandon };

// Adds everybody to a question before the posting, since a field of the header shows one recipient at a time. The
// header has been parsed.
std::string NameRecipients(const std::string& question, const items::ReplyBuilder& header);

class Posting {
 public:
  struct Options {
    PostAction action = PostAction::kPost;
    message::ReadPurpose type = message::ReadPurpose::kNew;  // Of the writer.
    items::SenderIdentity identity;
    bool checks_nothing_added = false;
    bool stays_local = false;  // No transport limits its size.
    bool proportional_font = false;

    // The user's own copy.
    std::uint32_t box = 0;
    std::vector<std::uint32_t> tags;
    std::uint16_t owner = 0;
    std::uint8_t access = 0;

    // Brings the tables of users and workgroups up to date: somebody may just have removed the owner.
    std::function<void()> refresh_seats;
    std::function<bool()> confirm_mime;  // Asked when the message needs MIME.
    // What the first part keeps so that it can be edited again; none when it can't be made.
    std::function<std::optional<message::TextBlocks>()> write_stored_copy;
    std::uint32_t saved_record = 0;  // of the unsent text, which goes with it
  };

  // The header has been checked and parsed.
  Posting(items::OfflineMailBase& mail, const DocumentText& text, items::ReplyBuilder& header, Options options);

  [[nodiscard]] bool Run();

  // The place in the text that the user wants to look at instead of posting.
  const std::optional<TextRange>& objection() const { return objection_; }
  const std::set<std::string>& changed_groups() const { return groups_; }

 private:
  bool IsAbandoning() const { return options_.action == PostAction::kAbandon; }
  bool Resends() const;
  bool MayWriteAs(const message::Mailboxes& authors, unsigned objection = 0) const;
  bool CheckAuthor() const;
  bool CheckBody();
  struct Sections {
    std::vector<message::TextBlocks> texts;
    std::optional<message::TextBlocks> stored_copy;
  };
  std::optional<Sections> BuildSections(std::size_t size);
  bool CheckSectionAuthor(message::TextBlocks& section) const;
  bool Store(Sections& sections);
  bool StoreSection(message::TextBlocks& section, std::size_t index, std::size_t count,
                    const message::ChunkList* stored_copy);
  bool MoveStored();
  bool UnfileStored();
  void UnfileReplaced();

  items::OfflineMailBase& mail_;
  const DocumentText& text_;
  items::ReplyBuilder& header_;
  const Options options_;
  const std::string subject_;
  const message::WrittenText written_;
  message::PostingConverter converter_;

  bool was_confirmed_ = false;
  std::optional<TextRange> objection_;
  std::vector<items::StoredOutgoing> stored_;
  std::set<std::string> groups_;
};

}  // namespace mailapp
