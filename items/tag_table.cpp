/*
 * Decides whether the user may use a tag and keeps the tags that were looked up in memory. A
 * lookup tries the cache under the lock, reads the mail base without it, and stores the result
 * through Set, which also serves changes and Refresh.
 */
#include "items/tag_table.h"

#include <algorithm>

#include "core/app/user_rights.h"
#include "items/strings.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"
#include "store/mail/mail_base.h"

namespace items {

TagEntry::Kind TagEntry::kind() const {
  if (owner == kEveryone) return kPublic;
  if (owner == kNewsOwner) return kNews;
  return IsWorkgroup(owner) ? kWorkgroup : kUser;
}

bool TagEntry::IsUsable() const {
  const SeatTables& seats = *installation_->seats;
  switch (kind()) {
    case kPublic:
      return true;
    case kNews:
      // A news tag without an access list is open to everyone; otherwise the user must be admitted
      // or administer the newsgroups.
      return access.empty() || seats.Admits(access, *user_) || user_->Has(kAdministrateNewsgroups);
    default:
      return seats.IsSeatVisible(owner, *user_) || seats.Admits(access, *user_);
  }
}

bool TagEntry::IsRestricted() const { return kind() == kNews ? !access.empty() : kind() != kPublic; }

std::string TagEntry::OwnerLabel(bool omit_public) const {
  switch (kind()) {
    case kPublic:
      return omit_public ? "" : LoadString(text::kPublicTag);
    case kNews:
      return LoadString(access.empty() ? text::kNewsTag : text::kRestrictedNewsTag);
    default:
      return installation_->seats->DescribeSeat(owner);
  }
}

std::string TagEntry::GetLabel(char separator) const { return OwnerLabel() + separator + name; }

// Two threads may load the same tag at once, as the lock is released before the base is read. Set
// searches again and replaces, so no duplicate arises.
std::optional<TagEntry> TagTable::FindById(std::uint32_t id) {
  if (id == 0) return std::nullopt;
  {
    std::lock_guard lock(mutex_);
    if (auto known = std::ranges::find(tags_, id, &Tag::id); known != tags_.end()) return Entry(*known);
  }
  Tag tag;
  if (installation_.mail->FindTagById(id, tag) != Found::kFound || tag.name.empty()) return std::nullopt;
  return Set(tag, false);
}

TagEntry TagTable::Set(const Tag& tag, bool notify) {
  {
    std::lock_guard lock(mutex_);
    if (auto known = std::ranges::find(tags_, tag.id, &Tag::id); known != tags_.end())
      *known = tag;
    else
      tags_.push_back(tag);
  }
  // Called after the lock is released, because the mutex isn't recursive and a listener may well
  // look up the tag.
  if (notify && notice_) notice_(tag.id);
  return Entry(tag);
}

void TagTable::Forget(std::uint32_t id) {
  std::lock_guard lock(mutex_);
  std::erase_if(tags_, [&](const Tag& tag) { return tag.id == id; });
}

void TagTable::Refresh() {
  std::vector<Tag> known;
  {
    std::lock_guard lock(mutex_);
    // Works on a copy, since Set and Forget take the lock themselves and change the vector.
    known = tags_;
  }
  for (const Tag& tag : known) {
    Tag stored;
    if (installation_.mail->FindTagById(tag.id, stored) != Found::kFound)
      Forget(tag.id);
    else if (stored != tag)
      Set(stored, true);
  }
}

bool TagTable::AnyUsable(const std::vector<std::uint32_t>& ids) {
  return ids.empty() || std::ranges::any_of(ids, [this](std::uint32_t id) {
           // A tag that is unknown or can't be read counts as not usable.
           const std::optional<TagEntry> tag = FindById(id);
           return tag && tag->IsUsable();
         });
}

}  // namespace items
