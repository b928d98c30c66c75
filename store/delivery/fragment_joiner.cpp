#include "store/delivery/fragment_joiner.h"

#include <set>

#include "core/records/file_transaction.h"
#include "store/spool/fragments.h"
#include "store/spool/item_copy.h"

namespace store {

namespace {

constexpr int kDeepest = 16;  // sets within sets

}  // namespace

bool FragmentJoiner::Join(std::uint32_t set) {
  std::optional<std::uint32_t> next = set;
  for (int depth = 0; next && *next != 0 && depth < kDeepest; ++depth) next = JoinOne(*next);
  return next.has_value();
}

// None unless everybody who has one of the fragments has them all: nobody may see, or lose, another user's part.
std::optional<std::vector<MailCopy>> FragmentJoiner::CopiesFor(const std::vector<std::uint32_t>& fragments) {
  MailBase& mail = spool_.base();
  std::vector<MailCopy> copies;
  std::optional<std::multiset<std::vector<std::uint16_t>>> holders;
  bool are_new = false;
  for (const std::uint32_t fragment : fragments) {
    std::multiset<std::vector<std::uint16_t>> own_holders;
    std::vector<MailCopy> own_copies;
    bool is_read = true, all_new = true;
    const bool is_visited = mail.VisitItems(fragment, [&](const StoredRecord& record) {
      const ItemRecord item(record.bytes);
      if (item.Is(ItemRecord::kOutgoing) || item.Is(ItemRecord::kAwaitsDelivery) ||
          item.state() == ItemState::kWasteBasket)
        return true;
      const auto owners = item.box_count() ? mail.OwnersOf(item.boxes()) : std::vector{item.seat().value()};
      own_copies.push_back(ToMailCopy(item));
      own_copies.back().flags &= ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim;
      is_read = owners && mail.ReadNamePair(item.address(), own_copies.back().address);
      if (is_read) own_holders.insert(*owners);
      all_new = all_new && item.state() == ItemState::kInTray;
      return is_read;
    });
    if (!is_visited || !is_read) return std::nullopt;
    if (holders && own_holders != *holders) return std::vector<MailCopy>();
    holders = std::move(own_holders);
    // Some of them may have been filed meanwhile.
    if (all_new || !are_new) copies = std::move(own_copies);
    are_new = are_new || all_new;
  }
  return copies;
}

// Returns the set that the joined message is itself a fragment of.
std::optional<std::uint32_t> FragmentJoiner::JoinOne(std::uint32_t set_number) {
  MailBase& mail = spool_.base();
  auto collect = [&] { return mail.CollectFragmentSet(set_number, true, false, false); };
  std::optional<MailBase::FragmentSet> set = collect();
  if (!set) return std::nullopt;
  if (set->messages.empty()) return 0;  // as after most fragments: nothing is locked for it

  FileTransaction transaction({&mail, &spool_});
  // Fragments that stay as they are must not undo the messages that the caller stores along with them.
  const auto leave = [&] { return transaction.Commit() ? std::optional<std::uint32_t>(0) : std::nullopt; };
  set = transaction ? collect() : std::nullopt;
  if (!set) return std::nullopt;
  if (set->messages.empty()) return leave();
  std::optional<WholeMessage> whole = JoinTexts(spool_, {set->messages, set->earliest, set->latest}, domain_);
  if (!whole) return std::nullopt;
  if (whole->header.empty()) return leave();
  std::optional<std::vector<MailCopy>> copies = CopiesFor(set->messages);
  if (!copies) return std::nullopt;
  if (copies->empty()) return leave();
  MessageHeader header;
  header.ParseHeaders(whole->header);
  const MailFiling filing{.header = &header,
                          .text = {.header = whole->header, .has_empty_line = true, .body = &whole->body},
                          .copies = std::move(*copies),
                          // It still has the subject of a fragment.
                          .counted_by_subject = MailFiling::Counting::kNever};
  std::optional<MailSpool::Added> added = spool_.AddMessage(filing);
  if (!added || !mail.DiscardMessages(set->messages) || !transaction.Commit()) return std::nullopt;
  return added->set;
}

}  // namespace store
