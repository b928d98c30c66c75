// Who is logged in.
#pragma once

#include <map>

#include "games/service/visitor.h"

namespace games::service {

// Holds pointers only, so a visitor has to be removed before it is destroyed.
class Roster {
 public:
  void Add(Visitor& visitor) { visitors_[visitor.nickname.Text()] = &visitor; }
  // Goes by nickname and not by pointer, so an earlier visitor of the same name must be removed
  // before the later one is added, or the later one would vanish.
  void Remove(const Visitor& visitor) { visitors_.erase(visitor.nickname.Text()); }

  Visitor* Find(std::string_view nickname) const {
    const auto found = visitors_.find(nickname);
    return found == visitors_.end() ? nullptr : found->second;
  }
  char PresenceOf(std::string_view nickname) const {
    const Visitor* visitor = Find(nickname);
    return visitor ? visitor->Presence() : presence::kOffline;
  }
  // By nickname.
  std::vector<Visitor*> All() const {
    std::vector<Visitor*> all;
    for (const auto& [nickname, visitor] : visitors_) all.push_back(visitor);
    return all;
  }

 private:
  std::map<std::string, Visitor*, core::LessNoCase> visitors_;
};

}  // namespace games::service
