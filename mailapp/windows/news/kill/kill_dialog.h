// Gets rid of articles that are here, and of those that are yet to come.
#pragma once

#include <vector>

#include "platform/base/types.h"

namespace mailapp {

class ItemList;
class ItemNode;

namespace kill_dialog {
enum Control : unsigned {
  kKillArticle = 2601,
  kRemoveArticle,
  kKillThread,
  kKillAuthor,
  kKillSubject,
  kCustomRule,
  kReviewRules,
  kAuthorText,
  kSubjectText,
};
}

// Checks the user's right, and offers what can be done with the items. New rules are made from `current`, if any.
void KillArticles(HWND owner, ItemList& list, const std::vector<ItemNode*>& items, const ItemNode* current);

}  // namespace mailapp
