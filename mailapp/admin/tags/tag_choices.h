// The tags of mail that the user may use, and the dialog in which one is made or altered.
#pragma once

#include <optional>
#include <vector>

#include "items/tag_table.h"
#include "mailapp/admin/controls/tick_list.h"

namespace mailapp {

// By name. Those of the newsgroups are left out: they belong to the groups' own dialogs.
std::vector<items::TagEntry> ReadUsableTags();

// Stores what the user entered and returns the tag's id; none after Cancel. A tag without an id is a new one.
std::optional<std::uint32_t> EditTag(HWND owner, const store::Tag& tag);

// The usable tags, to be ticked.
class TagList : public TickList {
 public:
  TagList(uikit::FieldOwner& owner, unsigned id, Values ticked);

  void AddNewTag(std::uint16_t seat);  // asks the user, and ticks it; the seat is proposed as its owner

 private:
  void Load(Values ticked);
};

}  // namespace mailapp
