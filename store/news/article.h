// An article as a group lists it.
#pragma once

#include <string>
#include <vector>

#include "store/records/record_file.h"

namespace store {

// The flags of an article in its groups, the base and the spool. The remaining bits are MessageHeader::Flag.
enum ArticleFlags : std::uint16_t {
  kArticleFiled = 0x0001,  // else it was only mentioned
  kArticleHasBody = 0x0002,
  kArticleExpires = 0x0004,
  kArticleCrossPosted = 0x0008,
  kArticleWithdrawn = 0x0010,     // its body was taken away
  kArticleKept = 0x0100,          // It never expires.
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
  TimeValue expires;  // its expiry date if it has one, otherwise when it was filed
  std::vector<std::uint32_t> references;
  std::uint32_t set = 0;       // message record of the set that it is a fragment of
  std::uint16_t fragment = 0;  // its number, and whether it is the last, as in ItemRecord
};

}  // namespace store
