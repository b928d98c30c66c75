// An article in the list of its newsgroup, or a placeholder for one that others refer to.
//
// What the user does with it is stored first, and shown only when that has worked. It reaches the copies of a
// cross-posted article in every open list. NewsLists::Announce then puts the marks on disk and tells the windows.
#pragma once

#include <cstdint>
#include <vector>

#include "items/stored_item.h"
#include "store/news/article.h"

namespace items {
struct RemovedPart;
}

namespace mailapp {

class ItemList;
class ThreadNode;

class ItemNode : public items::StoredItem {
 public:
  // In `flags`, as the group's file has them.
  enum ArticleFlag : std::uint16_t {
    kPresent = store::kArticleFiled,  // Without it, the node is a placeholder.
    kCrossPosted = store::kArticleCrossPosted,
    kKilled = store::kArticleWithdrawn,
    kIsReply = 0x0020,
    kOfMailingList = 0x0040,
    kKept = store::kArticleKept,
    kAuthorWantsMail = 0x0200,
    kHasSummary = 0x0400,
    kStoredFlags = 0x073F,
  };
  // In `marks`, besides kRead.
  enum Mark : std::uint16_t {
    kRequested = kNew,
    kMarked = 0x0002,
    kBroken = 0x0004,  // It begins a thread of its own.
    kUninteresting = 0x0010,
    kInteresting = 0x0020,
    kThreadRequested = 0x0040,
    kThreadKilled = 0x0080,
    kUnavailable = 0x0100,  // It was requested in vain.
    kRemoved = 0x0200,      // by this user; others still have it
    kAreaMarks = kUninteresting | kInteresting,
    kThreadMarks = kThreadRequested | kThreadKilled,
    kGroupMarks = kMarked | kBroken | kAreaMarks | kUnavailable | kRemoved,  // Each group has its own of these.
  };
  // In `state`.
  enum Trait : std::uint16_t {
    kBlocked = 0x0001,  // This one and the next come from the user's scoring rules.
    kWatched = 0x0002,
    kBySubject = 0x0008,  // Only its subject links it to its parent.
    kOwn = 0x0080,        // The user wrote it.
    kVisited = 0x0100,    // Only while the list is being built.
  };

  ItemNode(ItemList& list, std::uint32_t number) : StoredItem(false), list_(&list) { message = number; }

  bool Is(ArticleFlag flag) const { return flags & flag; }
  bool Is(Mark mark) const { return marks & mark; }
  bool Is(Trait trait) const { return state & trait; }
  bool CountsAsUnread() const;

  ItemList& list() const { return *list_; }

  std::uint32_t part_set = 0;  // the same for the parts of one posting; 0 for none
  core::TimeValue thread_time;
  std::vector<std::uint32_t> references;  // its parent first

  // ---- Its place. The list sets all of this whenever it builds its threads.

  ThreadNode* thread = nullptr;
  ItemNode* parent = nullptr;
  std::vector<ItemNode*> children;  // the oldest first
  int tree_index = 0;               // in ThreadNode::items
  int row = 0, lane = 0;            // within its thread, once that has its rows

  bool IsThreadHead() const { return !parent; }
  bool IsCollapsedHead() const;

  // ---- Texts

  std::optional<std::string> GetSubject() const override;
  std::optional<store::TextPair> GetSender() const override;
  std::optional<std::string> GetMessageId() const override;

  // ---- Changes. They return false when something couldn't be stored.

  bool SetRead(bool read, bool notify, std::uint32_t box = 0) override;
  bool MarkNew(bool notify) override;
  bool ClearNew(bool notify) override;

  bool Request();  // Requests the article's body for the next connection.
  bool CancelRequest();
  bool SetThreadMark(std::uint16_t mark);  // 0 or one of kThreadMarks
  bool SetGroupMarks(std::uint16_t mask, std::uint16_t new_marks);
  bool KeepForever(bool keep);
  // These take nothing from others. An article that is kept, or that somebody else reads here, keeps its text; when it
  // is removed, only this user no longer sees it.
  bool KillBody();
  bool Remove();
  void HideRemoved();                                  // after its flags were read
  [[nodiscard]] store::Found FindOtherReader() const;  // of one of its groups
  // Stores the text of these parts, or its own, as its body, but without those attachments. The other parts lose
  // theirs.
  [[nodiscard]] bool StoreReassembled(const std::vector<items::RemovedPart>& removed,
                                      const std::vector<std::uint32_t>& parts);
  // Looks whether another program has fetched its body or taken it away.
  [[nodiscard]] bool Refresh();

  // All parts of the posting that it is a part of, in their order; empty unless all are here. None when a text can't be
  // read.
  std::optional<std::vector<ItemNode*>> CollectParts();

 protected:
  store::SpoolFile& Spool() const override;

 private:
  // Changes this item and its copies, and keeps the counts right.
  void Change(const std::function<void(ItemNode&)>& change);
  void ChangeOwn(const std::function<void(ItemNode&)>& change);
  void ChangeFlags(std::uint16_t clear, std::uint16_t set);
  void ChangeMarks(std::uint16_t clear, std::uint16_t set);
  store::Found IsNeeded() const;
  bool MarkRemoved();

  ItemList* list_;
};

}  // namespace mailapp
