// What the list of a group and the news reader both do with articles.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "mailapp/windows/news/articles/item_list.h"
#include "mailapp/windows/writers/open_writer.h"

namespace mailapp {

class NewsStand;

// Runs the action on each item, with a progress box that can cancel it, and tells the windows. It ends at the first
// action that returns false.
void ApplyToArticles(unsigned title, const std::vector<ItemNode*>& items, const std::function<bool(ItemNode&)>& action);

// The first item of each thread that one of them is in.
std::vector<ItemNode*> HeadsOf(const std::vector<ItemNode*>& items);

// For changes that need no question: many share a transaction.
void ChangeArticles(ItemList& list, unsigned title, const std::vector<ItemNode*>& items,
                    const std::function<bool(ItemNode&)>& change);

void KeepArticles(ItemList& list, const std::vector<ItemNode*>& items, bool keep);

// An article of a requested thread takes the requests of the whole thread along.
bool CancelRequestOf(ItemNode& item);

// Opens the article before or behind this one, passing over `skipped`, or says that there is none.
enum class Direction { kPrevious, kNext };
void OpenNeighbour(NewsStand& stand, const ItemNode& from, Direction direction,
                   const std::vector<std::uint32_t>& skipped = {});

// A thread in which the user has written becomes interesting.
void NoteAnswer(ItemNode& item, ReplyKind kind);

// Returns nothing for a newsgroup.
std::optional<MailingListTarget> MailingListOf(const ItemList& list);

}  // namespace mailapp
