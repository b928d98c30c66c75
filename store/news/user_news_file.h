// One user's marks on news articles. The file lies in the user's own folder and belongs to a news base, whose articles
// it names by their numbers. It has keys only, no records:
//
//   index 2  u32 article                        marked by the user
//         3  u16 state, u32 article, u32 group  read marks and the like, of an article in a group
//         4  40 bytes text, u32 article         requested; the text is what the news base knows the request by
//         5  u16 mark, u32 article              its thread is killed (0) or requested (1)
//
// One program has the file at a time. What it changes is stored by SaveChanges and Close.
#pragma once

#include "store/news/news_base.h"

namespace store {

class UserNewsFile : public IndexedFile {
 public:
  using IndexedFile::IndexedFile;

  // A file that is damaged or belongs to another news base is put aside, after a warning, and a new one begun. While
  // another program uses it, this fails.
  [[nodiscard]] bool OpenOrCreate(const std::string& path, NewsBase& base);
  // Adopts an intact file from a former base. Articles and groups must have the same numbers in the new base.
  [[nodiscard]] bool Attach(const std::string& path, NewsBase& base);
  bool Close() override;

  [[nodiscard]] Found FindMark(std::uint32_t article);
  [[nodiscard]] bool SetMarked(std::uint32_t article);
  [[nodiscard]] bool ClearMarked(std::uint32_t article);

  [[nodiscard]] std::optional<std::uint16_t> GetState(std::uint32_t group, std::uint32_t article);
  [[nodiscard]] bool SetState(std::uint32_t group, std::uint32_t article, std::uint16_t state);

  enum ThreadMark : std::uint16_t { kKilled = 0, kRequested = 1, kNoMark = 0xFFFF };
  [[nodiscard]] std::optional<ThreadMark> GetThreadMark(std::uint32_t article);
  [[nodiscard]] bool AddThreadMark(std::uint32_t article, ThreadMark mark);
  [[nodiscard]] bool RemoveThreadMark(std::uint32_t article, ThreadMark mark);

  [[nodiscard]] bool AddRequest(std::uint32_t article, std::string_view text);
  [[nodiscard]] bool RemoveRequest(std::uint32_t article);
  struct Request {
    enum State {
      kNone,     // or the article was withdrawn
      kPending,  // the news base still has it
      kFetched,
      kMissing,  // it could not be fetched
    };
    State state = kNone;
    std::string text;
  };
  // Returns the state of a request. A finished request is then forgotten, so its outcome is reported only once.
  [[nodiscard]] std::optional<Request> CheckRequest(std::uint32_t article);

  // Once the user no longer reads these groups, the threads that he has killed there count no more.
  [[nodiscard]] bool ReleaseKills(const std::vector<std::uint32_t>& groups);
  // Takes back in the news base what a removed user has killed and requested, as far as a damaged file still says it.
  // Nobody may have that user's file open.
  [[nodiscard]] bool ReleaseAll(const std::string& path, NewsBase& base);

  // Drops at most one mark of an article that is gone. Returns false if there is nothing left to look at.
  bool PurgeStep();

 protected:
  void DeclareIndexes() override;

 private:
  enum class Damaged { kRefuse, kAccept };
  bool Open(const std::string& path, bool& not_found, Damaged damaged);
  bool Create(const std::string& path);
  Found FindArticleKey(unsigned index, std::string& key, std::size_t fixed);

  NewsBase* base_ = nullptr;
  std::string purge_position_;
  unsigned purge_index_ = 0;
};

}  // namespace store
