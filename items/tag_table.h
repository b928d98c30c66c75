// A cache of tags, which also tells whether the user may use them. A tag is loaded from the mail base when it is first
// needed.
//
// This class is thread-safe; no lock is held while the base is read.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "items/namespace.h"
#include "store/mail/tag.h"
#include "store/records/installation.h"

namespace core {
class UserRights;
}

namespace items {

// Entries are passed by value, so that another thread can safely replace the cached tag.
class TagEntry : public Tag {
 public:
  enum Kind : std::uint8_t { kUser = 1, kWorkgroup = 2, kPublic = 4, kNews = 8 };

  TagEntry(Tag tag, const Installation& installation, const UserRights& user)
      : Tag(std::move(tag)), installation_(&installation), user_(&user) {}

  Kind kind() const;
  bool IsUsable() const;
  bool IsRestricted() const;  // not everybody may use it
  // Returns the owner's name: "Ann", "News (R)".
  std::string OwnerLabel(bool omit_public = false) const;
  std::string GetLabel(char separator) const;  // the owner, then the tag's name

 private:
  const Installation* installation_;
  const UserRights* user_;
};

class TagTable {
 public:
  TagTable(const Installation& installation, const UserRights& user) : installation_(installation), user_(user) {}

  // Returns nothing for an unknown tag, or if the base can't be read.
  std::optional<TagEntry> FindById(std::uint32_t id);
  // Updates the cache after a tag has changed. With `notify` the windows are told.
  TagEntry Set(const Tag& tag, bool notify);
  void Forget(std::uint32_t id);
  // Once the base has changed: reads the known tags again, since other programs change them, too. The windows are told.
  void Refresh();

  // Whether at least one of the tags is usable. An empty list counts as usable.
  bool AnyUsable(const std::vector<std::uint32_t>& ids);

  void SetNotice(std::function<void(std::uint32_t id)> notice) { notice_ = std::move(notice); }

 private:
  TagEntry Entry(const Tag& tag) const { return {tag, installation_, user_}; }

  const Installation& installation_;
  const UserRights& user_;
  std::function<void(std::uint32_t)> notice_;
  std::mutex mutex_;
  std::vector<Tag> tags_;
};

}  // namespace items
