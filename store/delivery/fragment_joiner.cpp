/*
 * Replaces complete sets of fragments by the messages that they make up. Join keeps a stack of set
 * numbers and calls JoinOne for the topmost, which joins at most one message in a transaction of
 * its own. CopiesFor finds out who receives it. The new message may belong to a further set, which
 * then goes on the stack.
 */
#include "store/delivery/fragment_joiner.h"

#include "core/records/file_transaction.h"
#include "store/spool/fragments.h"
#include "store/spool/item_copy.h"

namespace store {

namespace {

constexpr int kMostJoined = 64;  // at once; sets may be within sets

}  // namespace

bool FragmentJoiner::Join(std::uint32_t set) {
  std::vector<std::uint32_t> sets{set};
  // A set stays on the stack while it yields messages, as it may hold several. If set 5 yields a
  // fragment of set 7, then 7 is worked off first and 5 is asked again. The limit counts fruitless
  // passes too, and reaching it is no failure.
  for (int joined = 0; !sets.empty() && joined < kMostJoined; ++joined) {
    // Set 0 means that the message is no fragment. It yields an empty result and is popped.
    const std::optional<Joined> result = sets.back() ? JoinOne(sets.back()) : Joined();
    if (!result) return false;
    if (!result->message) sets.pop_back();
    if (result->set) sets.push_back(result->set);
  }
  return true;
}

// All fragments are with the same people.
std::optional<std::vector<MailCopy>> FragmentJoiner::CopiesFor(const std::vector<std::uint32_t>& fragments) {
  MailBase& mail = spool_.base();
  std::vector<MailCopy> copies;
  // One fragment's copies stand for all. Those of a fragment that is new in every in-tray are
  // preferred: if the first is filed, the second new and the third filed, the second's are taken.
  bool are_new = false;
  for (const std::uint32_t fragment : fragments) {
    std::vector<MailCopy> own_copies;
    bool is_read = true, all_new = true;
    const bool is_visited = mail.VisitItems(fragment, [&](const StoredRecord& record) {
      const ItemRecord item(record.bytes);
      if (item.Is(ItemRecord::kOutgoing) || item.Is(ItemRecord::kAwaitsDelivery) ||
          item.state() == ItemState::kWasteBasket)
        return true;
      own_copies.push_back(ToMailCopy(item));
      own_copies.back().flags &= ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim;
      is_read = mail.ReadNamePair(item.address(), own_copies.back().address);
      all_new = all_new && item.state() == ItemState::kInTray;
      return is_read;
    });
    if (!is_visited || !is_read) return std::nullopt;
    // Some of them may have been filed meanwhile.
    if (all_new || !are_new) copies = std::move(own_copies);
    are_new = are_new || all_new;
  }
  return copies;
}

std::optional<FragmentJoiner::Joined> FragmentJoiner::JoinOne(std::uint32_t set_number) {
  MailBase& mail = spool_.base();
  const auto find = [&]() -> std::optional<std::vector<FragmentTexts>> {
    std::optional<MailBase::FragmentSet> set = mail.CollectFragmentSet(set_number);
    if (!set) return std::nullopt;
    return FindWholeMessages(spool_, std::move(set->copies), set->is_counted_by_subject);
  };
  std::optional<std::vector<FragmentTexts>> found = find();
  if (!found) return std::nullopt;
  if (found->empty()) return Joined();  // as after most fragments: nothing is locked for it

  FileTransaction transaction({&mail, &spool_});
  // The first search ran without the lock, so the fragments may have been joined or moved since.
  // Only this second result is used.
  found = transaction ? find() : std::nullopt;
  if (!found) return std::nullopt;
  for (const FragmentTexts& fragments : *found) {
    std::optional<WholeMessage> whole = JoinTexts(spool_, fragments, domain_);
    if (!whole || whole->header.empty()) continue;
    std::optional<std::vector<MailCopy>> copies = CopiesFor(fragments.messages);
    if (!copies) return std::nullopt;
    if (copies->empty()) continue;
    MessageHeader header;
    header.ParseHeaders(whole->header);
    // `filing` points into `header` and `whole`, which must outlive the call of AddMessage.
    const MailFiling filing{.header = &header,
                            .text = {.header = whole->header, .has_empty_line = true, .body = &whole->body},
                            .copies = std::move(*copies),
                            // It still has the subject of a fragment.
                            .counted_by_subject = MailFiling::Counting::kNever};
    // The message is added first because DiscardFragments needs its number. Repeated fragments are
    // discarded as well. If a step fails, nothing is committed, so the fragments aren't lost
    // without their whole.
    std::optional<MailSpool::Added> added = spool_.AddMessage(filing);
    if (!added || !mail.DiscardFragments(fragments.messages, added->message) ||
        !mail.DiscardFragments(fragments.repeated, added->message) || !transaction.Commit())
      return std::nullopt;
    return Joined{added->message, added->set};
  }
  // Fragments that stay as they are must not undo the messages that the caller stores along with them.
  return transaction.Commit() ? std::optional(Joined()) : std::nullopt;
}

}  // namespace store
