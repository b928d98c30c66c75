// A thread of a newsgroup: a tree of articles. Collapsed, it is one row. Expanded, its rows go by date, and each branch
// has a lane of its own:
//
//   row 0   a              lane 0     b and d answer a; c answers b
//           |---+
//   row 1   b   |          lane 0
//   row 2   |   d          lane 1
//   row 3   c              lane 0
//
// Outsiders choose how deep a thread is, so nothing here is recursive.
#pragma once

#include <cstdint>
#include <vector>

#include "mailapp/windows/news/articles/item_node.h"

namespace mailapp {

class ThreadNode {
 public:
  explicit ThreadNode(ItemNode& head);  // Its tree is linked already.
  ThreadNode(const ThreadNode&) = delete;

  ItemNode& head() const { return *items_.front(); }
  const std::vector<ItemNode*>& items() const { return items_; }  // in tree order: each before its replies

  int unread() const { return unread_; }
  int unread_interesting() const { return unread_interesting_; }
  bool HasAnyBody() const;
  int Category() const;  // 3 interesting, 2 watched, 1 unclassified, 0 uninteresting

  // ---- Rows

  bool IsCollapsed() const { return collapsed_; }
  int RowCount() const { return collapsed_ ? 1 : int(items_.size()); }
  const std::vector<ItemNode*>& Rows();  // as when it is expanded; sets their rows and lanes

  // The item that the line of a lane leads to where it passes the top of a row; null where the lane has no line. It is
  // the row's own item in that one's lane.
  const ItemNode* LineTarget(int lane, int row);
  int LaneCount();

  // ---- What the user does with all of it. They return false when something couldn't be stored.

  bool MarkRead(bool read);
  bool Classify(std::uint16_t area);  // 0 or one of ItemNode::kAreaMarks
  bool CancelRequests();
  bool Kill();
  bool Unkill();      // Also requests its articles.
  bool RequestAll();  // Also requests articles that are yet to come.

  // After loading: new articles take on the class and the marks of their thread.
  bool ClassifyThread();

 private:
  friend class ItemList;
  friend class ItemNode;

  void Count(const ItemNode& item, int step);
  bool SetClassification(std::uint16_t area, bool watched);
  bool SetThreadMarks(std::uint16_t mark);
  bool ClearThreadMarks(ItemNode::Mark mark);
  bool RequestWithoutMark();
  bool ForAll(const std::function<bool(ItemNode&)>& change);
  bool StoreForAll(const std::function<bool(ItemNode&)>& change);

  std::vector<ItemNode*> items_, rows_;
  std::vector<std::vector<const ItemNode*>> lanes_;  // each from the top down
  int unread_ = 0, unread_interesting_ = 0;
  int index_ = 0;  // in its list
  bool collapsed_ = true;
};

}  // namespace mailapp
