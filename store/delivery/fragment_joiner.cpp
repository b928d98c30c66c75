#include "store/delivery/fragment_joiner.h"

#include "core/records/file_transaction.h"
#include "store/spool/fragments.h"

namespace store {

namespace {

constexpr int kDeepest = 16;  // sets within sets

}  // namespace

bool FragmentJoiner::Join(std::uint32_t set) {
  std::optional<std::uint32_t> next = set;
  for (int depth = 0; next && *next != 0 && depth < kDeepest; ++depth) next = JoinOne(*next);
  return next.has_value();
}

// Returns the set that the joined message is itself a fragment of.
std::optional<std::uint32_t> FragmentJoiner::JoinOne(std::uint32_t set_number) {
  using Files = std::initializer_list<IndexedFile*>;
  MailBase& mail = spool_.base();
  auto collect = [&] { return mail.CollectFragmentSet(set_number, true, false, false); };
  std::optional<MailBase::FragmentSet> set = collect();
  if (!set) return std::nullopt;
  if (set->messages.empty()) return 0;  // as after most fragments: nothing is locked for it

  std::optional<FileTransaction> transaction;
  if (news_base_)
    transaction.emplace(Files{&mail, news_base_, &spool_});
  else
    transaction.emplace(Files{&mail, &spool_});
  set = *transaction ? collect() : std::nullopt;
  if (!set) return std::nullopt;
  if (set->messages.empty()) return 0;
  std::optional<WholeMessage> whole = JoinTexts(spool_, {set->messages, set->earliest, set->latest}, domain_);
  if (!whole) return std::nullopt;
  if (whole->header.empty()) return 0;
  MessageHeader header;
  header.ParseHeaders(whole->header);
  std::optional<MailFiling> filing = deliver_(header, whole->header);
  if (!filing) return std::nullopt;
  if (filing->copies.empty()) return 0;
  filing->header = &header;
  filing->text = {.header = whole->header, .has_empty_line = true, .body = &whole->body};
  filing->counted_by_subject = MailFiling::Counting::kNever;  // it still has the subject of a fragment
  std::optional<MailSpool::Added> added = spool_.AddMessage(*filing);
  if (!added || !mail.DiscardMessages(set->messages) || !transaction->Commit()) return std::nullopt;
  return added->set;
}

}  // namespace store
