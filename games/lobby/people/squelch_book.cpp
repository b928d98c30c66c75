/*
 * Keeps the squelch entries in two stores of the same shape, one read from a file and one held
 * only in memory. In both, the section tells for whom an entry holds, and the key tells whose
 * pages it concerns. The owner's name is itself a section, so SetOwner must come before his
 * entries are looked up or changed. Changes stay in memory until Save.
 */
#include "games/lobby/people/squelch_book.h"

#include <algorithm>
#include <utility>

#include "core/base/text.h"
#include "games/client/base/folder.h"
#include "games/client/texts.h"
#include "outside/languages/english/lobby.h"
#include "platform/base/whole_file.h"

namespace games {
namespace {

std::string AllUsers() { return ClientText(text::kSquelchAllUsersSection); }
std::string KeyOf(const std::string& sender) {
  return sender.empty() ? ClientText(text::kSquelchEveryoneKey) : core::ToUpper(core::Trim(sender));
}

}  // namespace

SquelchBook::SquelchBook(std::string path) : path_(std::move(path)) {
  permanent_.Parse(CFolder::ReadText(path_).value_or(""));
}

bool SquelchBook::Save() const { return ReplacePrivateFile(path_, permanent_.Format()); }

void SquelchBook::SetOwner(const std::string& nickname) {
  // The same player logging in again keeps the temporary entries; a different one loses them all,
  // even those for all users.
  if (std::exchange(owner_, nickname) != nickname) temporary_ = {};
}

std::vector<SquelchEntry> SquelchBook::Entries() const {
  std::vector<SquelchEntry> entries;
  for (const CIniStore* store : {&permanent_, &temporary_})
    for (const bool for_all : {true, false})
      for (const auto& [key, answer] : store->GetKeys(for_all ? AllUsers() : owner_))
        entries.push_back({key == KeyOf("") ? "" : key, answer, store == &permanent_, for_all});
  std::ranges::stable_partition(entries, [](const SquelchEntry& entry) { return entry.sender.empty(); });
  return entries;
}

std::optional<std::string> SquelchBook::Find(const std::string& sender) const {
  // The order of the loops decides which answer wins: all users before the owner, then everyone
  // before the named sender, then temporary before permanent. An entry of all users for everyone
  // thus beats the owner's own entry for BLUE.
  for (const std::string& section : {AllUsers(), owner_})
    for (const std::string& key : {KeyOf(""), KeyOf(sender)})
      for (const CIniStore* store : {&temporary_, &permanent_})
        if (std::optional<std::string> answer = store->GetValue(section, key)) return answer;
  return std::nullopt;
}

void SquelchBook::Put(const SquelchEntry& entry) {
  Remove(entry.sender);
  (entry.is_permanent ? permanent_ : temporary_)
      .SetValue(entry.is_for_all_users ? AllUsers() : owner_, KeyOf(entry.sender), entry.answer);
}

void SquelchBook::Remove(const std::string& sender) {
  for (CIniStore* store : {&permanent_, &temporary_})
    for (const std::string& section : {AllUsers(), owner_}) store->RemoveKey(section, KeyOf(sender));
}

void SquelchBook::RemoveAll() {
  for (CIniStore* store : {&permanent_, &temporary_})
    for (const std::string& section : {AllUsers(), owner_}) store->RemoveSection(section);
}

}  // namespace games
