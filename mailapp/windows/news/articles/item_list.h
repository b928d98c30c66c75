// The articles of one newsgroup or mailing list, in threads. All windows that show the group share its list.
//
// Loading reads the group's file, a portion at a time if need be, and changes the list only when all is read. Items and
// threads may go then, and when a thread is broken or rejoined: across those, keep an article's number, not a pointer.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "items/item_texts.h"
#include "mailapp/windows/news/articles/threading.h"
#include "store/news/news_group.h"
#include "store/records/record_file.h"

namespace mailapp {

class NewsLists;

constexpr std::size_t kItemsTogether = 1000;  // in one transaction, so that other programs needn't wait for long

class ItemList : public std::enable_shared_from_this<ItemList> {
 public:
  ItemList(NewsLists& lists, store::NewsGroup group);  // see NewsLists::OpenList
  ItemList(const ItemList&) = delete;

  // ---- The group

  NewsLists& lists() const { return lists_; }
  std::uint32_t id() const { return group_.number; }
  const std::string& name() const { return group_.name; }
  bool IsBrowsed() const { return group_.flags & store::NewsGroup::kHeadersOnly; }  // Bodies come on request.
  bool IsMailingList() const { return group_.flags & store::NewsGroup::kMailingList; }
  bool IsLocal() const { return group_.IsLocal(); }  // A mailing list is, too.
  std::uint8_t server() const;
  void ReadGroup();  // after its settings have changed
  items::ItemTexts& texts() { return texts_; }

  // ---- Loading

  bool IsLoaded() const { return loaded_; }  // Its counts are known.
  bool IsUpToDate() const { return loaded_ && !outdated_; }
  bool IsFreshlyLoaded() const;               // within the last 40 seconds
  bool HasFailed() const { return failed_; }  // The last load did. The user has been told, and may try again.
  void Invalidate();                          // The next load reads the file again.
  void PollChanges();                         // invalidates it if the file has changed

  enum class Step { kMore, kBusy, kDone, kFailed };
  // Never waits for another program.
  [[nodiscard]] Step Update(std::size_t records);
  [[nodiscard]] bool UpdateNow();

  // Changes that this program makes in the file meanwhile don't count as changes.
  void ChangeFile(const std::function<void()>& change);

  // Stores the same change of several of its articles in one transaction, and never asks the user meanwhile. After a
  // failure, none of them is changed in the files, and the list is out of date.
  bool ChangeTogether(std::span<ItemNode* const> items, const std::function<bool(ItemNode&)>& change);

  // The subjects of requested articles that loading has met since the last call.
  struct RequestResults {
    std::vector<std::string> arrived, unavailable;
  };
  RequestResults TakeRequestResults();

  // ---- Articles

  int unread() const { return unread_; }
  int unread_interesting() const { return unread_interesting_; }
  const Threads& threads() const { return threads_; }

  ItemNode* FindItem(std::uint32_t number);
  // A copy without links that keeps the list open, for a command that takes a while.
  std::shared_ptr<ItemNode> Hold(const ItemNode& item);

  // In tree order, into collapsed threads too. Null begins at that end of the list.
  ItemNode* NextItem(const ItemNode* item) const;
  ItemNode* PrevItem(const ItemNode* item) const;
  ItemNode* NextArticle(const ItemNode* item) const;  // These two pass over placeholders.
  ItemNode* PrevArticle(const ItemNode* item) const;
  ItemNode* FirstUnread(ItemNode* from) const;  // Begins with `from` itself.

  // ---- Rows

  int CountRows() { return FirstRows().back(); }
  ItemNode* ItemAtRow(int row);     // null beyond the end
  int RowOf(const ItemNode& item);  // for an item of a collapsed thread, the thread's

  void SetCollapsed(ThreadNode& thread, bool collapsed);
  void CollapseAll() { SetAllCollapsed(true); }
  void ExpandAll() { SetAllCollapsed(false); }

  // ---- Order

  void Resort();
  bool BreakThread(ItemNode& item);
  bool RejoinThread(ItemNode& item);
  void Rethread();  // Threads that stay keep their places. Call it after articles were removed.

  // Shows its progress, and can be cancelled.
  bool MarkAllRead();

 private:
  friend class ThreadNode;
  // What has been read so far.
  struct Load {
    store::IndexKey position;
    std::vector<ItemNode> records;
    bool is_outdated = false;  // The file has changed meanwhile.
  };

  Step ReadRecords(std::size_t records, bool waits);
  bool FinishLoad(Load& load);
  bool TakeRecord(ItemNode record);
  bool ReadUserState(ItemNode& item);
  bool CheckRequest(ItemNode& item);
  bool HasFileChanged(std::uint32_t& stamp) const;
  bool BuildThreads();
  const std::vector<int>& FirstRows();
  void SetAllCollapsed(bool collapsed);
  void Renumber();

  NewsLists& lists_;
  store::NewsGroup group_;
  items::ItemTexts texts_;
  std::unordered_map<std::uint32_t, ItemNode> items_;
  Threads threads_;
  std::vector<int> first_rows_;  // of each thread, then the count of all; empty while unknown
  int unread_ = 0, unread_interesting_ = 0;

  std::unique_ptr<Load> load_;
  bool loaded_ = false, outdated_ = false, failed_ = false;
  std::uint32_t file_stamp_ = 0, load_tick_ = 0;
  std::vector<std::pair<std::uint32_t, std::string>> arrived_;
  std::vector<std::string> unavailable_;
};

}  // namespace mailapp
