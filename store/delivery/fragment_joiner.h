// Joins messages that came in fragments: those of the type message/partial, and those whose subjects count them.
//
// The whole message is delivered anew, by the rules, and stored like any other; the fragments go to the waste baskets.
// What can't be joined stays as it is, and is tried again when a further fragment arrives.
#pragma once

#include <functional>

#include "store/spool/mail_spool.h"

namespace store {

class FragmentJoiner {
 public:
  // Decides who gets a message that names its recipients only in its header. Returns nothing after a failure.
  using Deliver =
      std::function<std::optional<MailFiling>(const MessageHeader& header, const std::vector<std::string>& lines)>;

  // `news_base` is locked during a join, because the delivery may read it. It may be null.
  FragmentJoiner(MailSpool& spool, IndexedFile* news_base, std::string domain, Deliver deliver)
      : spool_(spool), news_base_(news_base), domain_(std::move(domain)), deliver_(std::move(deliver)) {}

  // Does nothing while fragments are missing. A joined message may itself be a fragment, and complete another set.
  [[nodiscard]] bool Join(std::uint32_t set);

 private:
  std::optional<std::uint32_t> JoinOne(std::uint32_t set);

  MailSpool& spool_;
  IndexedFile* news_base_;
  std::string domain_;  // of this household
  Deliver deliver_;
};

}  // namespace store
