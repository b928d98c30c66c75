// The "Received" line that is put in front of every message that arrives. The store knows the message by its id.
#pragma once

#include <string>
#include <vector>

namespace duvariv {

struct ReceivedLine {
  std::string from, by, protocol;
  std::string id, recipient;  // in angle brackets; the recipient may be empty

  // Folded, with the present time.
  std::vector<std::string> ToLines() const;
};

}  // namespace duvariv
