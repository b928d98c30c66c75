// The group files in use. A few stay open, the others are opened when they are needed.
#pragma once

#include <list>
#include <memory>
#include <mutex>

#include "store/news/group_file.h"

namespace store {

class GroupFiles : public Newsgroups {
 public:
  GroupFiles(NewsBase& base, std::string folder, RecordEngine& engine = SharedEngine())
      : base_(base), folder_(std::move(folder)), engine_(engine) {}

  // A file stays open at least as long as its handle is held. Acquire returns a null handle if the group is unknown, or
  // if it has no file and `create` is false; after a failure it returns nothing.
  using Handle = std::shared_ptr<GroupFile>;
  [[nodiscard]] std::optional<Handle> Acquire(std::uint32_t group, bool create = false);
  void CloseIdle();  // Closes the files that nobody holds.
  std::size_t count() const;

  Found FindGroup(std::string_view name, Group& group) override;
  bool AddMailingList(std::string_view name) override;
  bool AddArticle(std::uint32_t group, const Article& article) override;
  bool RemoveArticle(std::uint32_t group, std::uint32_t message) override;
  bool WithdrawArticle(std::uint32_t group, std::uint32_t message, bool for_good) override;
  bool KeepArticle(std::uint32_t group, std::uint32_t message, bool keep) override;
  bool MarkStored(std::uint32_t group, std::uint32_t message, TimeValue time) override;
  std::optional<std::vector<FragmentCopy>> CollectPartSet(std::uint32_t group, std::uint32_t set) override;

 private:
  void MakeRoom(std::size_t most);
  bool Change(std::uint32_t group, const std::function<bool(GroupFile&)>& change);

  NewsBase& base_;
  const std::string folder_;
  RecordEngine& engine_;
  mutable std::mutex mutex_;  // taken after the base's lock
  std::list<Handle> files_;   // the one used last comes first
};

}  // namespace store
