// Which newsgroups the household is subscribed to, and which of them the signed-on user may see.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/base/text.h"
#include "platform/base/types.h"
#include "store/news/news_group.h"

namespace mailapp {

std::optional<store::NewsGroup> FindGroup(const std::string& name);
bool IsGroupName(const std::string& name);  // It could be that of a newsgroup or a mailing list.

inline bool IsSubscribed(const store::NewsGroup& group) { return group.flags & store::NewsGroup::kSubscribed; }
bool IsSubscribed(const std::string& name);

// These return false after the news base has told of a failure. A group that it doesn't know is made.
bool Subscribe(const std::string& name);
bool Unsubscribe(const std::string& name);

// For a user who may unsubscribe: asks about each subscribed group that is in nobody's stand.
void OfferToUnsubscribe(HWND owner);

// The groups that the provider suggests for a first stand.
std::vector<std::string> ReadPresetGroups();

// A group with a list of readers is for those; any other must pass the ratings of the user, of the user's workgroups
// and of everyone. All of that is read once, so that asking takes no lock.
class GroupFilter {
 public:
  GroupFilter();
  bool Admits(const store::NewsGroup& group) const;

 private:
  std::map<std::string, bool, core::LessNoCase> restricted_;  // whether the user is among its readers
  std::vector<store::RatingList> limits_;
};

}  // namespace mailapp
