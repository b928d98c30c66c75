// The texts of articles. They enter the store here, whole or header first; a body can be taken away again while its
// header stays.
//
//  12  u32  message number
//  16  u8   kind of text; the header of a body that came later ends at 25, with zeros behind its kind
//  17  u16  author: the seat that wrote the article here, else 0
//  19  u32  message record of the set that it is a fragment of, 0 for none
//  23  u16  number of the fragment, and whether it is the last; 4000: its body is not wanted again
//  25  u32  hash of a subject that counts its parts
//  29  u32  date; when the body came, if that was later
//  33  u32  latest date among the article and those it refers to
//  37  u16  ArticleFlags
//  39  u8   r: number of references
//  40  u8   g: number of groups
//  41  4 r  messages that it refers to, the one that it replies to first
//      4 g  groups, 0 for one that isn't wanted here
#pragma once

#include "message/header/message_header.h"
#include "store/news/newsgroups.h"
#include "store/spool/news_block.h"

namespace store {

struct ArticleFiling {
  const MessageHeader* header = nullptr;
  MessageText text;
  bool has_body = true;  // one without can be completed later

  // The numbers that an article from a salvaged base had: its own, and those of what it refers to, in their order.
  struct OldNumbers {
    std::uint32_t message = 0, set = 0;
    std::vector<std::uint32_t> references;
  };
  OldNumbers old_numbers;
};

// Whether it came by mail, through a mailing list. A stranger's article can only name a list beside newsgroups.
bool IsOfMailingList(const MessageHeader& header);
// The id by which the news base knows an article, and a letter that goes to mailing lists. A letter that somebody here
// has sent on keeps its author's Message-ID, under which it may be in a list already, so it counts by its new one.
const std::string& ArticleId(const MessageHeader& header);
const std::string& LetterId(const MessageHeader& header);

class NewsSpool : public SpoolFile {
 public:
  explicit NewsSpool(Newsgroups& groups, RecordEngine& engine = SharedEngine()) : SpoolFile(engine), groups_(groups) {}

  [[nodiscard]] bool Create(std::string_view path, BaseFile& news_base);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, BaseFile& news_base, bool* not_found = nullptr);

  struct Filed {
    std::uint32_t message = 0;  // 0: no group wants it, or it is only a control message
    bool was_known = false;     // nothing was done
    // The article is a fragment of this set, 0 for none. Give all this to JoinFragments when it is committed.
    std::uint32_t set = 0;
    std::uint32_t group = 0;  // one that it is in
  };
  [[nodiscard]] std::optional<Filed> FileArticle(const ArticleFiling& filing);
  // Files a mail message into the groups of its mailing lists.
  [[nodiscard]] std::optional<Filed> FileToMailingLists(const std::vector<std::string>& lists,
                                                        const ArticleFiling& filing);
  // When no fragment is missing, files the whole article and keeps only the fragments' headers.
  [[nodiscard]] bool JoinFragments(Filed last, const std::string& domain);

  // Adds the body to an article that was filed without. The result's message is 0 when there is no such article.
  [[nodiscard]] std::optional<Filed> CompleteArticle(std::uint32_t message, const MessageText& body);
  // Takes away the body. Returns kNone if there is no such article.
  [[nodiscard]] Found WithdrawArticle(std::uint32_t message, bool for_good);
  std::optional<MessageHeader> ParseStoredHeader(std::uint32_t message);  // none if its text isn't there
  // Sets whether the article is exempt from expiry.
  [[nodiscard]] Found KeepArticle(std::uint32_t message, bool keep);
  // Removes the article from its groups, and so from the store. Returns the groups that it was in.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> UnfileArticle(std::uint32_t message);

 protected:
  std::uint16_t FormatVersion() const override { return 12; }
  std::uint32_t MessageOf(std::string_view block) const override { return NewsBlock(block).message(); }

 private:
  struct Place;  // where an article belongs
  std::optional<Place> FindGroups(const MessageHeader& header);
  bool StoreArticle(const ArticleFiling& filing, const Place& place, Filed& filed);
  bool RemoveReplaced(const MessageHeader& header);
  std::optional<Filed> JoinSet(const Filed& last, const std::string& domain);
  bool SetFlags(std::uint32_t message, std::uint16_t clear, std::uint16_t set);

  Newsgroups& groups_;
};

}  // namespace store
