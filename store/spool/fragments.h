// Puts the texts of a message together that came in fragments.
#pragma once

#include "store/spool/spool_file.h"

namespace store {

struct FragmentTexts {
  std::vector<std::uint32_t> messages;     // in their order, from the first fragment on
  std::uint16_t earliest = 0, latest = 0;  // numbers of those that arrived first and last
};

struct WholeMessage {
  std::vector<std::string> header;  // none: these messages only look like fragments of one
  ChunkList body;
};

// Stamps it as received by this domain. No answer when a text is missing or damaged.
std::optional<WholeMessage> JoinTexts(SpoolFile& spool, const FragmentTexts& fragments, const std::string& domain);

}  // namespace store
