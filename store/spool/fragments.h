// Messages that came in fragments: their places, and how their texts are put together.
#pragma once

#include "message/header/message_header.h"
#include "store/records/fragment_copy.h"
#include "store/spool/spool_file.h"

namespace store {

// The place of a fragment as records keep it: its number, and whether it is the last. 0 for one that has no place.
std::uint16_t FragmentPlace(std::uint32_t number, std::uint32_t total);
// The place of a fragment of type message/partial.
inline std::uint16_t PartialPlace(const MessageHeader& header) {
  return header.partial_id.empty() ? std::uint16_t{} : FragmentPlace(header.partial_number, header.partial_total);
}

struct FragmentTexts {
  std::vector<std::uint32_t> messages;     // in their order, from the first fragment on
  std::vector<std::uint32_t> repeated;     // which came once more
  std::uint16_t earliest = 0, latest = 0;  // numbers of those that arrived first and last
};

// Finds the messages whose fragments are all there. `copies` are those of one set.
//
// Anybody can send a fragment with a set's id, and letters with the same subject count their sections alike. Of two
// different fragments with the same number, one would take the other's place, so such a set is left as it is. Only
// those that are counted by subject may be several messages: they are told apart when they were sent one after the
// other, and stay as they are once a reader has put one of them away, such as under a tag. A fragment that came twice
// does no harm.
std::vector<FragmentTexts> FindWholeMessages(SpoolFile& spool, std::vector<FragmentCopy> copies,
                                             bool is_counted_by_subject);

struct WholeMessage {
  std::vector<std::string> header;  // empty if the messages turn out not to be fragments of one message
  ChunkList body;
};

// Joins the texts and adds a Received line for `domain`. Returns nothing if a text is missing or damaged.
std::optional<WholeMessage> JoinTexts(SpoolFile& spool, const FragmentTexts& fragments, const std::string& domain);

}  // namespace store
