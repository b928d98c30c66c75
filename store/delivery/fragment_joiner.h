// Joins messages that came in fragments: those of the type message/partial, and those whose subjects count them.
//
// The whole message goes to those who got the fragments, and these go to the waste baskets. What can't be joined stays
// as it is, and is tried again when a further fragment arrives.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/spool/mail_spool.h"

namespace store {

class FragmentJoiner {
 public:
  // `domain` is that of this household.
  FragmentJoiner(MailSpool& spool, std::string domain) : spool_(spool), domain_(std::move(domain)) {}

  // Joins all messages of the set whose fragments are there. A joined message may itself be a fragment, and complete
  // another set.
  [[nodiscard]] bool Join(std::uint32_t set);

 private:
  struct Joined {
    std::uint32_t message = 0;  // 0 when nothing could be joined
    std::uint32_t set = 0;      // that the message is itself a fragment of
  };
  std::optional<Joined> JoinOne(std::uint32_t set);
  std::optional<std::vector<MailCopy>> CopiesFor(const std::vector<std::uint32_t>& fragments);

  MailSpool& spool_;
  std::string domain_;
};

}  // namespace store
