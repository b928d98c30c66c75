// One article in its group's list, as a news reader knows it. The news stand makes one for each article that it opens.
//
// The list may be rebuilt while the reader is open, so a source keeps the article's number and finds the item anew.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "items/transfer/rewritten_text.h"
#include "mailapp/windows/writers/open_writer.h"

namespace mailapp {

class ArticleSource {
 public:
  virtual ~ArticleSource() = default;

  // ---- What it is

  virtual items::StoredItem* item() = 0;  // Null once the list no longer has it.

  struct Group {
    std::string name;
    bool is_local = false;
    std::optional<MailingListTarget> mailing_list;  // Set for a group that holds a mailing list.
  };
  virtual Group group() const = 0;

  struct State {
    bool is_present = false;  // It is more than a place in its thread.
    bool refers_to_earlier = false;
    bool author_wants_mail = false;
    bool starts_thread = false;
    bool is_kept = false;
    bool is_requested = false;                             // By itself or with its thread.
    bool can_request = false, can_request_thread = false;  // Its body, or those of all its thread.
  };
  virtual State state() const = 0;
  // Whether its body is here by now. Another program may have fetched it.
  [[nodiscard]] virtual bool LookForBody() = 0;

  // The numbers of all parts of the posting that it is a part of, in their order; empty for an article that stands
  // alone. None when the list can't be read.
  virtual std::optional<std::vector<std::uint32_t>> CollectParts() = 0;

  // ---- What the reader's commands do. `parts` are those that the reader shows as one; empty for a single article.

  using Parts = std::vector<std::uint32_t>;
  virtual bool IsRead(std::uint32_t article) const = 0;  // This one, or one of its parts.
  virtual void SetRead(std::uint32_t article, bool read) = 0;
  enum class Focus { kStays, kToList };
  virtual void GoToArticle(Focus focus) = 0;  // The stand opens the group and selects the article.

  // These three open another article in the reader, which destroys this source, or close the reader.
  virtual void OpenPrevious(const Parts& parts) = 0;
  virtual void OpenNext(const Parts& parts) = 0;
  virtual void OpenNextUnread() = 0;
  virtual void SearchAgain() = 0;  // So may this.

  enum class Interest { kUnclassified, kInteresting, kUninteresting };
  virtual void ClassifyThread(Interest interest) = 0;
  virtual void BreakThread() = 0;
  virtual void Keep(bool keep) = 0;  // The reader has checked the user's right.
  virtual void Kill() = 0;
  enum class Request { kAsk, kArticle, kThread };
  virtual void RequestBody(Request what) = 0;
  virtual void CancelRequest() = 0;
  virtual void Decode(const Parts& parts) = 0;
  virtual void Export(const Parts& parts) = 0;
  virtual bool IsReadByOthers() const = 0;  // True also when that can't be found out.
  // Stores the article again without these attachments.
  [[nodiscard]] virtual bool RemoveAttachments(const std::vector<items::RemovedPart>& removed, const Parts& parts) = 0;

  // The user has begun an answer that the group or the list will get. The stand marks the thread as interesting.
  virtual void NoteAnswered(ReplyKind kind) = 0;
  virtual void ReportExpired() = 0;  // Its text is gone: the stand tells the user and reads the group again.
  virtual void ReaderClosed() = 0;   // The reader is gone by now.
};

}  // namespace mailapp
