// The tags that the program has met, with the question whether its user may use them. They are loaded from the mail
// base when they are first asked for.
//
// Any thread may ask; no lock is held while the base is read.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "items/names.h"
#include "store/mail/tag.h"
#include "store/records/installation.h"

namespace core {
class UserRights;
}

namespace items {

// Values, so that nobody holds what another thread replaces.
class TagEntry : public Tag {
 public:
  enum Kind : std::uint8_t { kUser = 1, kWorkgroup = 2, kPublic = 4, kNews = 8 };

  TagEntry(Tag tag, const Installation& installation, const UserRights& user)
      : Tag(std::move(tag)), installation_(&installation), user_(&user) {}

  Kind kind() const;
  bool IsUsable() const;
  bool IsRestricted() const;  // not everybody may use it
  // Whose it is: "Ann", "News (R)".
  std::string OwnerLabel(bool omit_public = false) const;
  std::string GetLabel(char separator, bool omit_public = false) const;  // with its name behind

 private:
  const Installation* installation_;
  const UserRights* user_;
};

class TagTable {
 public:
  TagTable(const Installation& installation, const UserRights& user) : installation_(installation), user_(user) {}

  // None for an unknown one, and when the base can't be read.
  std::optional<TagEntry> FindById(std::uint32_t id);
  std::optional<TagEntry> FindByName(std::string_view name, std::uint16_t owner);
  // After a change. With `notify` the windows are told.
  TagEntry Set(const Tag& tag, bool notify);
  void Forget(std::uint32_t id);

  // One is enough; no tags at all count as usable.
  bool AnyUsable(const std::vector<std::uint32_t>& ids, bool* all_known = nullptr);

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
