/*
 * Carries out what the user does to a single article and finds the other parts of its posting. A
 * change goes to the shared news base or spool and to the user's own file, and only then into
 * memory. There it runs through the copies of the article in the open lists, each being taken out
 * of its thread's counts and put back in. Where several files are involved, a transaction is held
 * and committed last, so leaving early drops what was begun in the shared files.
 */
#include "mailapp/windows/news/articles/item_node.h"

#include <algorithm>
#include <set>

#include "core/base/text.h"
#include "core/records/file_transaction.h"
#include "items/transfer/rewritten_text.h"
#include "mailapp/windows/news/articles/item_list.h"
#include "mailapp/windows/news/articles/news_lists.h"
#include "store/news/group_files.h"
#include "store/news/user_news_file.h"
#include "store/spool/news_block.h"
#include "store/spool/news_spool.h"

namespace mailapp {
namespace {

using store::Found;
using store::UserNewsFile;

// What a node loses when its article is removed. The other flags, such as kIsReply, may stay on
// the placeholder.
constexpr std::uint16_t kOfAnArticle =
    ItemNode::kPresent | ItemNode::kHasText | ItemNode::kKilled | ItemNode::kKept | ItemNode::kHasSummary;

const store::Installation& FilesOf(const ItemNode& item) { return item.list().lists().installation(); }

// The groups that have the article; none after a failure.
std::optional<std::vector<std::uint32_t>> GroupsOf(const ItemNode& item) {
  // The groups are read from the article's own header, so they include those that have no open
  // list.
  std::optional<std::string> header = FilesOf(item).news_spool->ReadHeader(item.message);
  if (!header) return std::nullopt;
  return store::NewsBlock(*header).groups();
}

// What all parts of one posting have in common.
struct Posting {
  std::string subject, name, address;
  bool operator==(const Posting&) const = default;
};

struct Part {
  Posting posting;
  unsigned number = 0, total = 0;
};

// None can mean that the item is no part or that a text couldn't be read; CollectParts reads the
// texts beforehand to tell these apart. A counter without a total is no part either. Letter case
// is ignored, since parts are compared by these strings.
std::optional<Part> PartOf(const ItemNode& item) {
  const std::optional<message::PartCounter> counter = item.HasText() ? item.GetPartCounter() : std::nullopt;
  const std::optional<store::TextPair> sender = counter && counter->total ? item.GetSender() : std::nullopt;
  if (!sender) return std::nullopt;
  return Part{{core::ToLower(counter->key), core::ToLower(sender->first), core::ToLower(sender->second)},
              counter->number,
              counter->total};
}

}  // namespace

bool ItemNode::CountsAsUnread() const {
  // An article of which only the header is here counts too, until its body is requested or turns
  // out to be unavailable. Once the text has arrived, neither mark matters any more.
  return Is(kPresent) && !IsRead() && !Is(kUninteresting) && !Is(kBlocked) && !Is(kKilled) &&
         (HasText() || (!Is(kRequested) && !Is(kUnavailable)));
}

// A copy that a command holds may have no thread, so that is checked before the thread is asked.
bool ItemNode::IsCollapsedHead() const { return !parent && thread && thread->IsCollapsed(); }

// ---- Texts

store::SpoolFile& ItemNode::Spool() const { return *FilesOf(*this).news_spool; }

std::optional<std::string> ItemNode::GetSubject() const {
  return list_->texts().Subject(subject_id, [this](std::string& text) {
    const auto file = FilesOf(*this).groups->Acquire(list_->id());
    // No file for the group isn't an error: the text is left as it is and the call succeeds. Only
    // a file that can't be opened or read gives false.
    return file && (!*file || (*file)->GetSubject(subject_id, text));
  });
}

std::optional<store::TextPair> ItemNode::GetSender() const {
  return list_->texts().Sender(sender_id, [this](store::TextPair& sender) {
    const auto file = FilesOf(*this).groups->Acquire(list_->id());
    return file && (!*file || (*file)->GetSender(sender_id, sender));
  });
}

std::optional<std::string> ItemNode::GetMessageId() const {
  // The base is asked by number, so this works for placeholders too.
  const auto id = FilesOf(*this).news->GetMessageIdText(message);
  return id ? std::optional(id->text) : std::nullopt;
}

// ---- Changes in memory

void ItemNode::ChangeOwn(const std::function<void(ItemNode&)>& change) {
  // The node must be counted out in its old state and in again in its new one. If the change came
  // before the first call, a node that had just been read would be taken off as read, and the
  // unread count would stay too high.
  if (thread) thread->Count(*this, -1);
  change(*this);
  if (thread) thread->Count(*this, 1);
}

// Other groups' lists may know it, too: as a copy, or as a placeholder that their articles refer to. This one may
// itself be a copy that a command holds, outside any thread.
void ItemNode::Change(const std::function<void(ItemNode&)>& change) {
  // Copies are found by the message number. This node is left out here and changed once at the
  // end, whether or not a list contains it.
  list_->lists().ForEach([&](ItemList& list) {
    if (ItemNode* copy = list.FindItem(message); copy && copy != this) copy->ChangeOwn(change);
  });
  ChangeOwn(change);
}

void ItemNode::ChangeFlags(std::uint16_t clear, std::uint16_t set) {
  Change([=](ItemNode& item) {
    // A placeholder in another group's list must not gain flags such as kKilled, so only present
    // copies are changed. Marks have no such limit, which is how a request shows on placeholders.
    if (item.Is(kPresent)) item.flags = std::uint16_t((item.flags & ~clear) | set);
  });
}

void ItemNode::ChangeMarks(std::uint16_t clear, std::uint16_t set) {
  // Clearing comes first, so a bit in both masks ends up set. SetThreadMark relies on this when it
  // clears both thread marks and sets one.
  Change([=](ItemNode& item) { item.marks = std::uint16_t((item.marks & ~clear) | set); });
}

// ---- The user's marks

bool ItemNode::SetRead(bool read, bool notify, std::uint32_t) {
  // Having nothing to do is a success. An article whose body is still on its way can't be marked
  // as read, or the body would arrive unnoticed.
  if (!Is(kPresent) || IsRead() == read || (read && Is(kRequested) && !HasText())) return true;
  UserNewsFile& file = *FilesOf(*this).user_news;
  if (!(read ? file.SetMarked(message) : file.ClearMarked(message))) return false;
  ChangeMarks(kRead, read ? kRead : 0);
  return !notify || list_->lists().Announce();
}

bool ItemNode::MarkNew(bool notify) { return Request() && (!notify || list_->lists().Announce()); }
bool ItemNode::ClearNew(bool notify) { return CancelRequest() && (!notify || list_->lists().Announce()); }

bool ItemNode::SetGroupMarks(std::uint16_t mask, std::uint16_t new_marks) {
  // With kUnavailable and kInteresting set, 0x0120, a mask of 0x0300 and no new marks leave
  // 0x0020.
  const auto changed = std::uint16_t((marks & ~mask) | new_marks);
  if (changed == marks) return true;
  // Only kGroupMarks go into this record; the read, request and thread marks are kept elsewhere.
  // The copies in other groups aren't touched, as they have their own.
  if (!FilesOf(*this).user_news->SetState(list_->id(), message, changed & kGroupMarks)) return false;
  ChangeOwn([=](ItemNode& item) { item.marks = changed; });
  return true;
}

// The news base is committed last, since the user's own file can't take part in a transaction.
bool ItemNode::Request() {
  if (Is(kRequested) || HasText()) return true;
  const store::Installation& files = FilesOf(*this);
  const std::optional<std::string> id = GetMessageId(), subject = GetSubject();
  core::FileTransaction transaction({files.news});
  if (!id || !subject || !transaction) return false;
  // An article whose id is empty is entered in the user's file only.
  if (!id->empty() && !files.news->AddRequest(*id, store::ArticleRequest::kAll, list_->server())) return false;
  if (!files.user_news->AddRequest(message, *subject) || !transaction.Commit()) return false;
  ChangeMarks(0, kRequested);
  // A new request ends what an earlier one left behind, kUnavailable, and brings back an article
  // the user had removed. It becomes unread so that the body is noticed when it comes.
  return SetGroupMarks(kUnavailable | kRemoved, 0) && SetRead(false, false);
}

bool ItemNode::CancelRequest() {
  if (!Is(kRequested)) return true;
  const store::Installation& files = FilesOf(*this);
  const std::optional<std::string> id = GetMessageId();
  core::FileTransaction transaction({files.news});
  // The base's entry goes first but becomes final only with the commit, after the user's file has
  // worked. The article stays unread, whatever it was before the request.
  if (!id || !transaction || (!id->empty() && !files.news->RemoveRequest(*id))) return false;
  if (!files.user_news->RemoveRequest(message) || !transaction.Commit()) return false;
  ChangeMarks(kRequested, 0);
  return true;
}

bool ItemNode::SetThreadMark(std::uint16_t mark) {
  // The two thread marks exclude each other, so an old one is taken back and the new one entered
  // within the same transaction.
  if ((marks & kThreadMarks) == mark) return true;
  store::NewsBase& base = *FilesOf(*this).news;
  UserNewsFile& own = *FilesOf(*this).user_news;
  core::FileTransaction transaction({&base});
  // After the first failure `stored` stays false and the later steps are skipped. Each step
  // changes the base and the user's file as a pair.
  bool stored = bool(transaction);
  if (Is(kThreadRequested))
    stored = stored && base.RemoveThreadRequest(message) && own.RemoveThreadMark(message, UserNewsFile::kRequested);
  if (Is(kThreadKilled))
    stored =
        stored && base.RemoveThreadKill(message, list_->id()) && own.RemoveThreadMark(message, UserNewsFile::kKilled);
  if (mark == kThreadRequested)
    stored = stored && base.AddThreadRequest(message) && own.AddThreadMark(message, UserNewsFile::kRequested);
  if (mark == kThreadKilled)
    stored = stored && base.AddThreadKill(message, list_->id()) && own.AddThreadMark(message, UserNewsFile::kKilled);
  if (!stored || !transaction.Commit()) return false;
  ChangeMarks(kThreadMarks, mark);
  return true;
}

// ---- The article itself

bool ItemNode::KeepForever(bool keep) {
  if (!Is(kPresent) || Is(kKept) == keep) return true;
  // An article that isn't found is a failure here too, since there would be nothing to keep.
  if (FilesOf(*this).news_spool->KeepArticle(message, keep) != Found::kFound) return false;
  ChangeFlags(kKept, keep ? kKept : 0);
  return true;
}

Found ItemNode::FindOtherReader() const {
  const store::Installation& files = FilesOf(*this);
  const auto groups = GroupsOf(*this);
  if (!groups) return Found::kFailed;
  // One group with another reader is enough. If a file can't be read, the answer is a failure and
  // not kNone, because the callers would take away the text on kNone.
  for (const std::uint32_t group : *groups) {
    const std::optional<unsigned> readers = files.news->CountReaders(group);
    const Found is_reader = files.news->FindReader(group, files.seat);
    if (!readers || is_reader == Found::kFailed) return Found::kFailed;
    // This user is subtracted when he is among the readers: one reader who is himself gives 1 > 1,
    // so nobody else; two give 2 > 1. If he isn't among them, a single reader is already another.
    if (*readers > unsigned(is_reader == Found::kFound)) return Found::kFound;
  }
  return Found::kNone;
}

// Another user may have marked it as kept since it was listed.
Found ItemNode::IsNeeded() const {
  const auto known = FilesOf(*this).news->GetMessageIdText(message);
  if (!known) return Found::kFailed;
  // Reads the flag from the base, as this node's kKept may be out of date. Only when it isn't kept
  // are the readers of its groups looked up.
  return known->flags & store::kArticleKept ? Found::kFound : FindOtherReader();
}

bool ItemNode::KillBody() {
  if (!Is(kPresent) || Is(kKilled)) return true;
  const store::Installation& files = FilesOf(*this);
  core::FileTransaction transaction({files.news, files.news_spool});
  const Found needed = transaction ? IsNeeded() : Found::kFailed;
  if (needed == Found::kFailed) return false;
  // Somebody needs the text, so it stays and so do the node's flags. That is still a success.
  if (needed == Found::kFound) return transaction.Commit();
  // kNone is accepted: a text that is already gone needn't be withdrawn.
  if (files.news_spool->WithdrawArticle(message, false) == Found::kFailed || !transaction.Commit()) return false;
  ChangeFlags(kHasText, kKilled);
  return true;
}

// A server would offer it once more at the next collection, so it stays known there until it expires.
bool ItemNode::Remove() {
  if (!Is(kPresent)) return true;
  const store::Installation& files = FilesOf(*this);
  core::FileTransaction transaction({files.news, files.news_spool});
  const Found needed = transaction ? IsNeeded() : Found::kFailed;
  // There are three ways. If others need it, only this user's mark is set; in a local group it is
  // unfiled altogether; otherwise it is withdrawn but stays known.
  const bool is_removed = needed == Found::kFound ? MarkRemoved()
                          : list_->IsLocal()      ? files.news_spool->UnfileArticle(message).has_value()
                                                  : files.news_spool->WithdrawArticle(message, true) != Found::kFailed;
  if (needed == Found::kFailed || !is_removed || !transaction.Commit()) return false;
  // Without kPresent the node is now a placeholder, in the other lists as well. It stays in its
  // thread until the list is built again.
  ChangeFlags(kOfAnArticle, 0);
  return true;
}

bool ItemNode::MarkRemoved() {
  const auto groups = GroupsOf(*this);
  const auto mark = [this](std::uint32_t group) {
    UserNewsFile& own = *FilesOf(*this).user_news;
    // The state of each group is read from the file and only added to, because this node knows
    // just the marks of its own group.
    const std::optional<std::uint16_t> state = own.GetState(group, message);
    return state && own.SetState(group, message, *state | kRemoved);
  };
  if (!groups || !std::ranges::all_of(*groups, mark)) return false;
  ChangeMarks(0, kRemoved);
  return true;
}

void ItemNode::HideRemoved() {
  // The shared files still call the article present for the sake of others, so its flags must be
  // cleared again each time they have been read.
  if (Is(kRemoved)) flags &= ~kOfAnArticle;
}

bool ItemNode::StoreReassembled(const std::vector<items::RemovedPart>& removed,
                                const std::vector<std::uint32_t>& parts) {
  const store::Installation& files = FilesOf(*this);
  // No parts means that the article is rewritten from its own text.
  const std::vector<std::uint32_t> messages = parts.empty() ? std::vector{message} : parts;
  {
    core::FileTransaction transaction({files.news, files.news_spool});
    // The new text must be complete before the first part is withdrawn, since it is read from
    // those very parts.
    const auto text = transaction ? items::RewriteText(*files.news_spool, messages, removed, false) : std::nullopt;
    const auto withdraw = [&](std::uint32_t part) {
      // Unlike KillBody, this wants each part to have been found; otherwise everything is given up
      // before the commit.
      return files.news_spool->WithdrawArticle(part, false) == Found::kFound;
    };
    if (!text || !std::ranges::all_of(messages, withdraw)) return false;
    const auto filed = files.news_spool->CompleteArticle(message, {.body = &text->body});
    if (!filed || !filed->message || !transaction.Commit()) return false;
  }
  // The block above has closed the transaction, so memory follows only what is stored. This
  // article has a text again and keeps its flags; the other parts lose theirs.
  for (const std::uint32_t part : messages)
    if (ItemNode* other = part != message ? list_->FindItem(part) : nullptr) other->ChangeFlags(kHasText, kKilled);
  return true;
}

bool ItemNode::Refresh() {
  const store::Installation& files = FilesOf(*this);
  const auto known = files.news->GetMessageIdText(message);
  const store::Found read_mark = known ? files.user_news->FindMark(message) : store::Found::kFailed;
  if (read_mark == store::Found::kFailed) return false;
  // Whether it is kept or cross-posted is the business of its group's file.
  constexpr std::uint16_t kOfTheBase = kPresent | kHasText | kKilled;
  // Only this list's node is brought up to date. A read mark is added but not taken away here.
  ChangeOwn([&](ItemNode& item) {
    item.flags = std::uint16_t((item.flags & ~kOfTheBase) | (known->flags & kOfTheBase));
    if (read_mark == store::Found::kFound) item.marks |= kRead;
    // This has to come last, because the base's flags have just set kPresent again for an article
    // that this user removed.
    item.HideRemoved();
  });
  return true;
}

// ---- Postings in several parts

// Replies may stand between the parts, so the whole thread is looked at.
std::optional<std::vector<ItemNode*>> ItemNode::CollectParts() {
  // Read first so that a failure gives none, while an article that is no part gives an empty list.
  if (!GetSubject() || !GetSender()) return std::nullopt;
  const std::optional<Part> own = thread ? PartOf(*this) : std::nullopt;
  if (!own) return std::vector<ItemNode*>();

  std::vector<std::pair<unsigned, ItemNode*>> found;
  std::set<unsigned> numbers;
  for (ItemNode* item : thread->Rows()) {
    // Comparing the sender's number first spares reading the texts of other people's replies.
    const std::optional<Part> part = item->sender_id == sender_id ? PartOf(*item) : std::nullopt;
    if (!part || part->posting != own->posting || part->total != own->total) continue;
    found.emplace_back(part->number, item);
    // The set counts a part that was posted twice only once: parts 1, 2 and 2 of 3 give two
    // numbers, so the posting isn't complete. Both copies stay in `found`.
    numbers.insert(part->number);
  }
  const auto counted =
      std::ranges::count_if(numbers, [&](unsigned number) { return number >= 1 && number <= own->total; });
  if (unsigned(counted) < own->total || numbers.size() < 2) return std::vector<ItemNode*>();

  // The sort is stable, so copies of the same part stay in the order of their rows.
  std::ranges::stable_sort(found, {}, [](const auto& part) { return part.first; });
  std::vector<ItemNode*> parts;
  for (const auto& part : found) parts.push_back(part.second);
  return parts;
}

}  // namespace mailapp
