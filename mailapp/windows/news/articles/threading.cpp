/*
 * Links articles into trees in several passes and ranks the finished threads. References come
 * first and may bring in placeholders; these then take over the data of an article below them,
 * which the passes for subjects and parts need to place them. A link is made only for an item
 * without a parent and only between different trees, so no pass can close a loop. SortThreads and
 * InsertThreads share RankOf, but only the first keeps subjects together.
 */
#include "mailapp/windows/news/articles/threading.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <tuple>
#include <unordered_map>

namespace mailapp {
namespace {

// The number decides between equal dates, which the sorts here wouldn't keep in a fixed order.
auto DateOrder(const ItemNode* item) { return std::pair(item->sent, item->message); }

// Trees that grow by hanging one under an item of another. Meanwhile an item's tree_index is its number here, from 1.
class Forest {
 public:
  // Items must arrive with a tree_index of 0, which means that they aren't in the forest.
  // ThreadNode later overwrites the numbers given here.
  bool Has(const ItemNode& item) const { return item.tree_index; }
  void Add(ItemNode& item) {
    items_.push_back(&item);
    item.tree_index = int(items_.size());
    trees_.push_back(item.tree_index);
  }
  const std::vector<ItemNode*>& items() const { return items_; }

  // False when that would close a loop. The child has no parent yet.
  bool Link(ItemNode& parent, ItemNode& child) {
    // The root of a tree is its head, since the upper root stays the root. With a under b, both
    // lead to b, so an attempt to hang b under a finds equal roots and is refused.
    const int upper = TreeOf(parent), lower = TreeOf(child);
    if (upper == lower) return false;
    trees_[lower] = upper;
    child.parent = &parent;
    parent.children.push_back(&child);
    return true;
  }

 private:
  int TreeOf(const ItemNode& item) {
    // Each step also shortens the path: from 4 in the chain 4, 3, 2, 1 it sets 4 to 2, goes there,
    // sets 2 to 1 and ends at 1.
    int tree = item.tree_index;
    while (trees_[tree] != tree) tree = trees_[tree] = trees_[trees_[tree]];
    return tree;
  }

  std::vector<ItemNode*> items_;
  // The extra 0 in front lets the numbers from 1 serve as indexes.
  std::vector<int> trees_{0};
};

void LinkByReferences(Forest& forest, ItemNode& article, const std::function<ItemNode&(std::uint32_t)>& find) {
  ItemNode* child = &article;
  // Goes from the nearest reference upwards. If 7 is a new placeholder and 5 an article,
  // references 7, 5 put the article under 7 and 7 under 5. It stops at 5, whose own ancestors are
  // its own matter. A reference that would close a loop is skipped.
  for (const std::uint32_t number : article.references) {
    ItemNode& parent = find(number);
    const bool is_new = !forest.Has(parent);
    if (is_new) forest.Add(parent);
    if (!forest.Link(parent, *child)) continue;
    if (!is_new || parent.Is(ItemNode::kBroken)) return;
    child = &parent;
  }
  // The references ran out, so the topmost item reached, perhaps the article itself, is left to be
  // placed by its subject.
  child->state |= ItemNode::kBySubject;
}

// A placeholder stands for the oldest article below it.
void DescribePlaceholders(const std::vector<ItemNode*>& by_date) {
  // Goes from the oldest on, so the first article to reach a placeholder describes it, and
  // kVisited keeps younger ones from replacing that.
  for (const ItemNode* article : by_date) {
    for (ItemNode* above = article->parent; above && !above->Is(ItemNode::kPresent) && !above->Is(ItemNode::kVisited);
         above = above->parent) {
      above->state |= ItemNode::kVisited;
      above->sender_id = 0;
      above->subject_id = article->subject_id;
      above->part_set = article->part_set;
      above->sent = article->sent;
      above->thread_time = article->thread_time;
    }
  }
}

void LinkBySubjects(Forest& forest, const std::vector<ItemNode*>& by_date) {
  std::unordered_map<std::uint32_t, std::vector<ItemNode*>> subjects;
  // Makes entries just for the subjects that are looked for, so the next loop collects no others.
  for (const ItemNode* item : forest.items())
    if (item->Is(ItemNode::kBySubject)) subjects[item->subject_id];
  for (ItemNode* article : by_date)
    if (const auto same = subjects.find(article->subject_id); same != subjects.end()) same->second.push_back(article);

  for (ItemNode* item : forest.items()) {
    if (!item->Is(ItemNode::kBySubject)) continue;
    // Tries the oldest first and gives up at the first that isn't older than the item. One from
    // the item's own tree is refused by Link, and the next gets its turn.
    for (ItemNode* older : subjects[item->subject_id])
      if (older->sent >= item->sent || forest.Link(*older, *item)) break;
  }
}

void LinkParts(Forest& forest) {
  std::vector<ItemNode*> heads;
  for (ItemNode* item : forest.items())
    if (!item->parent && item->part_set && !item->Is(ItemNode::kBroken)) heads.push_back(item);
  // By date, so that the earliest head of each set and sender becomes the one the others go under.
  std::ranges::sort(heads, {}, DateOrder);
  std::map<std::pair<std::uint32_t, std::uint32_t>, ItemNode*> firsts;
  for (ItemNode* head : heads) {
    const auto [first, is_first] = firsts.try_emplace({head->part_set, head->sender_id}, head);
    if (!is_first && forest.Link(*first->second, *head)) head->state |= ItemNode::kBySubject;
  }
}

// ---- Order

auto RankOf(const ThreadNode& thread) {
  const ItemNode& head = thread.head();
  // The smaller tuple comes first, and false is less than true. An unread unclassified thread thus
  // precedes an interesting one that is all read, because the category counts only after that. It
  // is negated to put 3 before 0.
  return std::tuple(head.Is(ItemNode::kUninteresting), thread.unread() == 0,
                    head.Is(ItemNode::kRequested) && !head.HasText(), -thread.Category(), !thread.HasAnyBody(),
                    head.thread_time, head.message);
}
using Rank = decltype(RankOf(std::declval<ThreadNode>()));

struct Ranked {
  Rank first_of_subject, own;
  std::unique_ptr<ThreadNode> thread;
};

// Ranks are computed once, since RankOf may go through all items of a thread to look for a body.
std::vector<Ranked> WithRanks(Threads threads) {
  std::vector<Ranked> ranked;
  ranked.reserve(threads.size());
  for (std::unique_ptr<ThreadNode>& thread : threads) {
    const Rank rank = RankOf(*thread);
    ranked.push_back({rank, rank, std::move(thread)});
  }
  return ranked;
}

}  // namespace

std::vector<ItemNode*> LinkArticles(const std::vector<ItemNode*>& articles,
                                    const std::function<ItemNode&(std::uint32_t)>& find) {
  Forest forest;
  // All articles go in before any link is made, so an item that LinkByReferences finds missing is
  // a placeholder.
  for (ItemNode* article : articles) forest.Add(*article);
  for (ItemNode* article : articles)
    if (article->Is(ItemNode::kIsReply) && !article->Is(ItemNode::kBroken)) LinkByReferences(forest, *article, find);

  std::vector<ItemNode*> by_date = articles;
  std::ranges::sort(by_date, {}, DateOrder);
  DescribePlaceholders(by_date);
  LinkBySubjects(forest, by_date);
  LinkParts(forest);

  std::vector<ItemNode*> heads;
  for (ItemNode* item : forest.items()) {
    item->state &= ~ItemNode::kVisited;
    std::ranges::sort(item->children, {}, DateOrder);
    if (!item->parent) heads.push_back(item);
  }
  return heads;
}

void SortThreads(Threads& threads) {
  std::vector<Ranked> ranked = WithRanks(std::move(threads));
  const auto subject_of = [](const Ranked& entry) {
    // The category, 0 to 3, fills the two low bits: subject 5 in category 2 gives 22. Threads of
    // one subject stay together only within a category.
    return std::uint64_t{entry.thread->head().subject_id} << 2 | unsigned(entry.thread->Category());
  };
  std::unordered_map<std::uint64_t, Rank> firsts;
  for (const Ranked& entry : ranked) {
    Rank& first = firsts.try_emplace(subject_of(entry), entry.own).first->second;
    first = std::min(first, entry.own);
  }
  for (Ranked& entry : ranked) entry.first_of_subject = firsts[subject_of(entry)];
  // A subject stands where its best thread ranks, and its threads follow each other by their own
  // rank.
  std::ranges::sort(ranked, {}, [](const Ranked& entry) { return std::tie(entry.first_of_subject, entry.own); });
  threads.clear();
  for (Ranked& entry : ranked) threads.push_back(std::move(entry.thread));
}

void InsertThreads(Threads& threads, Threads new_threads) {
  std::vector<Ranked> added = WithRanks(std::move(new_threads));
  // The lowest rank goes first, because the places are filled from the end.
  std::ranges::sort(added, std::greater(), &Ranked::own);
  std::size_t from = threads.size(), to = from + added.size();
  threads.resize(to);
  // The gap between `from` and `to` is the number of threads still to be placed. With old ranks 1,
  // 4, 6 and new 5, 2: 6 moves to the end and 5 goes before it, then 4 moves and 2 goes before it,
  // while 1 never moves.
  for (Ranked& entry : added) {
    while (from > 0 && entry.own < RankOf(*threads[from - 1])) threads[--to] = std::move(threads[--from]);
    threads[--to] = std::move(entry.thread);
  }
}

}  // namespace mailapp
