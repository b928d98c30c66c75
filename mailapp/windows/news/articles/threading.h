// Puts the articles of a group into threads, and the threads into their order.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "mailapp/windows/news/articles/thread_node.h"

namespace mailapp {

// Links the articles by their references. What still has no parent then, though it is a reply, goes under the oldest
// article of its subject; the parts of one posting go under the first. Returns the heads of the threads.
//
// `articles` are in the order of their numbers, and have no links yet. `find` returns the item of a number, which is a
// placeholder without links when the group doesn't have the article.
std::vector<ItemNode*> LinkArticles(const std::vector<ItemNode*>& articles,
                                    const std::function<ItemNode&(std::uint32_t)>& find);

using Threads = std::vector<std::unique_ptr<ThreadNode>>;

// What the user wants to read comes first. Threads of one subject stay together.
void SortThreads(Threads& threads);

// The others keep their order. Each new one moves up from the end for as long as it ranks higher.
void InsertThreads(Threads& threads, Threads new_threads);

}  // namespace mailapp
