// An article as a group lists it.
#pragma once

#include <string>
#include <vector>

#include "store/records/record_file.h"

namespace store {

// Of articles in their groups, in the base and in the spool; the others are those of the header.
enum ArticleFlags : std::uint16_t {
  kArticleFiled = 0x0001,  // else it was only mentioned
  kArticleHasBody = 0x0002,
  kArticleExpires = 0x0004,
  kArticleCrossPosted = 0x0008,
  kArticleWithdrawn = 0x0010,     // its body was taken away
  kArticleKept = 0x0100,          // whatever its age
  kArticleFromOverview = 0x1000,  // its header has only the lines that a server's overview gives
};

struct Article {
  std::uint32_t message = 0;
  std::uint16_t flags = 0;
  std::uint16_t author = 0;  // the seat that wrote it here, else 0
  std::string subject;
  TextPair sender;                // name and address
  std::uint32_t subject_key = 0;  // PartSubjectHash
  TimeValue date, arrival, thread_time;
  TimeValue expires;  // when it was filed, unless it says when it expires
  std::vector<std::uint32_t> references;
  std::uint32_t set = 0;       // message record of the set that it is a fragment of
  std::uint16_t fragment = 0;  // its number, and whether it is the last, as in ItemRecord
};

}  // namespace store
