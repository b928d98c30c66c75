/*
 * Files news articles and letters of mailing lists: the text goes into the spool, the id into the
 * news base, and an entry into each group that wants it. FileArticle is the centre. It looks up
 * the id, lets RemoveReplaced withdraw what the article replaces, lets FindGroups choose the
 * groups and StoreArticle write; FileToMailingLists and JoinSet prepare a header and go through it
 * too. An article's flags stand in the base's record, the block header and the groups, so the
 * methods that add or take a body change them together. Such changes run in a FileTransaction over
 * base and spool, and a failure returns before the commit.
 */
#include "store/spool/news_spool.h"

#include "core/kit/message_id.h"
#include "core/records/file_transaction.h"
#include "core/text/address.h"
#include "message/body/chunk_reader.h"
#include "store/news/article_record.h"
#include "store/news/news_group.h"
#include "store/news/part_subject.h"
#include "store/records/id_list.h"
#include "store/spool/fragments.h"
#include "store/spool/news_block.h"

namespace store {

namespace {

using Numbers = std::vector<std::uint32_t>;

constexpr std::uint16_t kLockOrder = 8;
// The block header keeps its number of groups in one byte, so a 256th group would turn the count
// into 0.
constexpr std::size_t kMostGroups = 255;

// JoinSet clears the received time on purpose, so that a joined article arrives at the moment when
// it is joined.
TimeValue ArrivalOf(const MessageHeader& header) {
  return header.received_time.IsSet() ? header.received_time : CurrentTime();
}

// The ids are appended before the NewsBlock is laid over the string, since appending can move the
// bytes. References come first: with two of them the groups start at 41 + 2 * 4 = 49. The groups
// include the zeros for those that don't want the article.
std::string MakeBlockHeader(const Article& article, TextKind kind, const std::vector<std::uint32_t>& groups) {
  std::string bytes(NewsBlock::kFixedLength, '\0');
  AppendIds(bytes, article.references);
  AppendIds(bytes, groups);
  NewsBlock block(bytes);
  block.message() = article.message;
  block.kind() = kind;
  block.author() = article.author;
  block.set() = article.set;
  block.fragment() = article.fragment;
  block.subject_key() = article.subject_key;
  block.date() = article.date;
  block.thread_time() = article.thread_time;
  block.flags() = article.flags;
  block.reference_count() = static_cast<std::uint8_t>(article.references.size());
  block.group_count() = static_cast<std::uint8_t>(groups.size());
  return bytes;
}

}  // namespace

// The test for empty is needed because all_of is true for an empty list. "comp.a,!cooks" doesn't
// count as a list's letter, as one name is an ordinary newsgroup.
bool IsOfMailingList(const MessageHeader& header) {
  return !header.newsgroups.empty() && std::ranges::all_of(header.newsgroups, IsMailingListName);
}

const std::string& LetterId(const MessageHeader& header) {
  if (MatchOwnMessageId(header.resent.message_id)) return header.resent.message_id;
  return header.message_id.empty() ? header.PrimaryId() : header.message_id;
}

// For news with a Message-ID, that id decides even if the article was sent on. The other cases go
// by the rules for letters.
const std::string& ArticleId(const MessageHeader& header) {
  return IsOfMailingList(header) || header.message_id.empty() ? LetterId(header) : header.message_id;
}

// What FindGroups found out for StoreArticle. If an article names comp.a, comp.unknown and comp.b,
// and the first and last are groups 1 and 2, named is {1, 0, 2} and wanted is {1, 2}. If wanted is
// empty, nothing is stored.
struct NewsSpool::Place {
  Numbers named;   // one for each group that the article names, 0 for those that don't want it
  Numbers wanted;  // the groups that do want it
  // One wanted group that keeps its articles is enough to keep the article in all of them.
  bool is_kept = false;
};

bool NewsSpool::Create(std::string_view path, BaseFile& news_base) {
  return CreateSpool(path, "Larkmoor News Spool File", 0, kLockOrder, news_base);
}

bool NewsSpool::Open(std::string_view path, std::uint16_t flags, BaseFile& news_base, bool* not_found) {
  return OpenSpool(path, flags, kLockOrder, news_base, not_found);
}

// ---- Filing

std::optional<NewsSpool::Filed> NewsSpool::FileArticle(const ArticleFiling& filing) {
  const MessageHeader& header = *filing.header;
  // Opened before the lookup, so that the answer still holds when the article is written.
  FileTransaction transaction({base(), this});
  std::optional<BaseFile::KnownMessage> known =
      transaction ? base()->FindByMessageId(ArticleId(header)) : std::optional<BaseFile::KnownMessage>();
  if (!known) return std::nullopt;
  Filed filed;
  // An id can be in the base just because another article refers to it, so the flag decides and
  // not the number. A withdrawn article still has the flag, and so isn't filed again when a server
  // offers it.
  if (known->flags & kArticleFiled) {
    filed = {.message = known->number, .was_known = true};
  } else {
    const bool is_mail = header.has_mailing_lists;  // Only news can cancel and replace articles.
    // Comes before the groups are looked up, so an article replaces its predecessor even if no
    // group here wants it, and a cancel message works though it is never stored itself.
    if (!is_mail && !RemoveReplaced(header)) return std::nullopt;
    // A control message of news gets an empty Place, which leaves message at 0. In mail, a Control
    // line has no such meaning. No Place at all means that the lookup failed, which is different
    // from finding no group.
    std::optional<Place> place = header.has_control && !is_mail ? Place() : FindGroups(header);
    if (!place || (!place->wanted.empty() && !StoreArticle(filing, *place, filed))) return std::nullopt;
  }
  // Commits even when nothing was stored, since RemoveReplaced may have withdrawn articles.
  return transaction.Commit() ? std::optional(filed) : std::nullopt;
}

std::optional<NewsSpool::Place> NewsSpool::FindGroups(const MessageHeader& header) {
  Place place;
  for (const std::string& name : header.newsgroups) {
    // Such a name is passed over without even a 0 in named, so a newsgroup article can't get into
    // a list by naming it too.
    if (IsMailingListName(name) && !IsOfMailingList(header)) continue;
    Newsgroups::Group group;
    Found found = groups_.FindGroup(name, group);
    if (found == Found::kFailed) return std::nullopt;
    bool is_wanted = found == Found::kFound && group.is_wanted;
    // Compares numbers, since a group that is entered twice would get the article twice and be
    // counted twice among the copies.
    if (is_wanted && std::ranges::find(place.wanted, group.number) != place.wanted.end()) continue;
    if (place.named.size() == kMostGroups) break;
    place.named.push_back(is_wanted ? group.number : 0);
    if (!is_wanted) continue;
    place.wanted.push_back(group.number);
    place.is_kept = place.is_kept || group.keeps_articles;
  }
  return place;
}

// Each group will release all that the article refers to, so it is counted once for each of them.
bool NewsSpool::StoreArticle(const ArticleFiling& filing, const Place& place, Filed& filed) {
  const MessageHeader& header = *filing.header;
  const int copies = static_cast<int>(place.wanted.size());
  // Whether there is a body is decided by the filing, not by what the parsed header says, and a
  // new article is never withdrawn.
  auto flags = static_cast<std::uint16_t>((header.flags & ~(kArticleHasBody | kArticleWithdrawn)) | kArticleFiled);
  if (filing.has_body) flags |= kArticleHasBody;
  // Counts just the groups that want it: an article to comp.a and comp.unknown is not cross-posted
  // here.
  if (copies > 1) flags |= kArticleCrossPosted;
  if (place.is_kept) flags |= kArticleKept;
  // A list's letter is on no server, and stays for as long as the list's readers want, not its author.
  if (IsOfMailingList(header)) flags &= ~kArticleExpires;

  Article article{.flags = flags, .subject = header.subject, .subject_key = PartSubjectHash(header.subject)};
  article.author = static_cast<std::uint16_t>(MatchOwnMessageId(header.message_id).value_or(0));
  article.sender = {header.Author().name, header.Author().address};
  article.arrival = ArrivalOf(header);
  article.date = header.date.IsSet() ? header.date : article.arrival;
  // Tests the settled flags and not the header, so a list's letter with an Expires line is treated
  // like an article without one.
  article.expires = flags & kArticleExpires ? header.expires : CurrentTime();
  article.thread_time = article.date;

  // An article without an id gets a new one, so that the base has a name for it.
  const std::string id = ArticleId(header).empty() ? NewMessageId(0, "message.id.missing") : ArticleId(header);
  const ArticleFiling::OldNumbers& old = filing.old_numbers;
  // Has to come first, because the block and the group entries are made with the number that it
  // returns.
  std::optional<BaseFile::KnownMessage> message = base()->AddMessage(id, flags, copies, article.date, old.message);
  if (!message) return false;
  article.message = message->number;

  // A References line names the oldest article first, so it is reversed: "<r1> <r2>" becomes r2,
  // r1, with the direct parent in front. In-Reply-To serves only when there are no references.
  std::vector<std::string> references(header.references.rbegin(), header.references.rend());
  if (references.empty() && !header.in_reply_to.empty()) references = {header.in_reply_to};
  for (const std::string& reference : references) {
    // Hides the parameter of the same name inside this loop. It is the position in the reversed
    // order, in which the old numbers must therefore be given as well.
    const std::size_t place = article.references.size();
    const std::uint32_t old_number = place < old.references.size() ? old.references[place] : 0;
    std::optional<BaseFile::KnownMessage> known = base()->AddReference(reference, copies, old_number);
    if (!known) return false;
    article.references.push_back(known->number);
    // An answer can carry an earlier date than the article that it answers, through a wrong clock
    // for instance. The thread then goes by the later of the two.
    if (known->time.IsSet()) article.thread_time = std::max(article.thread_time, known->time);
  }
  article.fragment = PartialPlace(header);
  // The set is counted like a reference, under the id that its fragments share, so they all get
  // the same set number and JoinSet can collect them by it.
  if (article.fragment != 0) {
    std::optional<BaseFile::KnownMessage> set = base()->AddReference(header.partial_id, copies, old.set);
    if (!set) return false;
    article.set = set->number;
  }

  const TextKind kind = filing.has_body ? TextKind::kWhole : TextKind::kHeader;
  if (!CountMessage() || !WriteText(article.message, kind, MakeBlockHeader(article, kind, place.named), filing.text))
    return false;
  for (std::uint32_t group : place.wanted)
    if (!groups_.AddArticle(group, article)) return false;
  // The caller makes sure that wanted isn't empty. One group is enough for JoinFragments, which
  // looks for the other fragments there.
  filed = {.message = article.message, .set = article.set, .group = place.wanted.back()};
  return true;
}

std::optional<NewsSpool::Filed> NewsSpool::FileToMailingLists(const std::vector<std::string>& lists,
                                                              const ArticleFiling& filing) {
  if (lists.empty()) return Filed();
  // Encloses the transaction of FileArticle, so that new lists and the letter are committed
  // together.
  FileTransaction transaction({base(), this});
  if (!transaction) return std::nullopt;
  std::string line = "X-Mailing-Lists: ";
  for (const std::string& list : lists) {
    if (!groups_.AddMailingList(list)) return std::nullopt;
    // Compares addresses and not names, so only the first element goes without a comma, even if
    // its name occurs again.
    line += (&list == &lists.front() ? "" : ",") + list;
  }
  // Works on a copy, so the caller's header keeps its own newsgroups. The copy must live until
  // FileArticle returns, as the filing points to it.
  MessageHeader header = *filing.header;
  header.newsgroups = lists;
  header.has_mailing_lists = true;
  ArticleFiling article = filing;
  article.header = &header;
  article.text.first_line = line;
  std::optional<Filed> filed = FileArticle(article);
  // A letter that ended up in no list counts as a failure here, although FileArticle reports
  // message 0 as a success.
  return filed && filed->message && transaction.Commit() ? filed : std::nullopt;
}

// ---- Bodies that come and go

bool NewsSpool::SetFlags(std::uint32_t message, std::uint16_t clear, std::uint16_t set) {
  // Changes the record in the base only; the block header has flags of its own, which callers
  // change through ChangeHeader. A bit that is in both clear and set ends up set, which
  // KeepArticle relies on.
  StoredRecord record;
  if (base()->FindMessageNumber(message, record) != Found::kFound) return false;
  MessageRecord known(record.bytes);
  known.flags() = static_cast<std::uint16_t>((known.flags() & ~clear) | set);
  return base()->SaveRecord(record, {});
}

std::optional<NewsSpool::Filed> NewsSpool::CompleteArticle(std::uint32_t message, const MessageText& body) {
  FileTransaction transaction({base(), this});
  if (!transaction) return std::nullopt;
  std::optional<BaseFile::MessageIdText> known = base()->GetMessageIdText(message);
  std::optional<std::string> header = known ? ReadHeader(message) : std::nullopt;
  // A failed read ends here. An empty header means that there is no such article, and leads to a
  // result with message 0.
  if (!header) return std::nullopt;
  Filed filed;
  if (known->flags & kArticleHasBody) {
    filed = {.message = message, .was_known = true};
  } else if (!header->empty()) {
    const TimeValue now = CurrentTime();
    // The body becomes a short block of its own, and the header's block stays where it is. That
    // one was counted when it was filed, so CountMessage isn't called again.
    std::string bytes(NewsBlock::kBodyLength, '\0');
    NewsBlock(bytes).message() = message;
    NewsBlock(bytes).kind() = TextKind::kBody;
    bool done = WriteText(message, TextKind::kBody, bytes, body) &&
                SetFlags(message, kArticleWithdrawn, kArticleHasBody) &&
                ChangeHeader(message, [&](std::span<char> bytes) {
                  NewsBlock block(bytes);
                  block.date() = now;
                  block.flags() = static_cast<std::uint16_t>((block.flags() & ~kArticleWithdrawn) | kArticleHasBody);
                });
    if (!done) return std::nullopt;
    // This header was read before the change above, but the set and the groups are not affected by
    // it.
    NewsBlock block(*header);
    filed = {.message = message, .set = block.set()};
    for (std::uint32_t group : block.groups()) {
      if (!groups_.MarkStored(group, message, now)) return std::nullopt;
      // The body may be the last one that its set was waiting for, so the result names a group for
      // JoinFragments.
      filed.group = group;
    }
  }
  return transaction.Commit() ? std::optional(filed) : std::nullopt;
}

// Replaces the stored text by its header lines alone. An article without a body goes the same way,
// so withdrawing twice does no harm, and a second call can still add the mark for good.
Found NewsSpool::WithdrawArticle(std::uint32_t message, bool for_good) {
  FileTransaction transaction({base(), this});
  std::optional<StoredText> text = transaction ? ReadMessage(message) : std::nullopt;
  std::vector<std::string> lines;
  if (!text) return Found::kFailed;
  if (!text->found) return transaction.Commit() ? Found::kNone : Found::kFailed;
  if (!ChunkReader(text->lines).ReadHeaderLines(lines, true)) return Found::kFailed;

  NewsBlock block(text->header);
  for (std::uint32_t group : block.groups())
    if (!groups_.WithdrawArticle(group, message, for_good)) return Found::kFailed;
  block.kind() = TextKind::kHeader;
  block.flags() = static_cast<std::uint16_t>((block.flags() & ~kArticleHasBody) | kArticleWithdrawn);
  // The mark shares a field with the fragment's number, so it is added with an or that leaves the
  // number as it is. A later call without for_good doesn't take it away.
  if (for_good) block.fragment() |= ArticleRecord::kNotWantedAgain;
  // The old texts must go before the new one is written, since deletion goes by the message number
  // and would take both. CountMessage makes up for the text that was deleted.
  bool done = SetFlags(message, kArticleHasBody, kArticleWithdrawn) && base()->DeleteMessageTexts(message) &&
              CountMessage() && WriteText(message, TextKind::kHeader, text->header, {.header = lines});
  return done && transaction.Commit() ? Found::kFound : Found::kFailed;
}

Found NewsSpool::KeepArticle(std::uint32_t message, bool keep) {
  FileTransaction transaction({base(), this});
  std::optional<std::string> header = transaction ? ReadHeader(message) : std::nullopt;
  if (!header) return Found::kFailed;
  if (header->empty()) return transaction.Commit() ? Found::kNone : Found::kFailed;
  // The flag is cleared in both cases and set again if the article is to be kept, so repeating a
  // call changes nothing.
  const std::uint16_t clear = kArticleKept, set = keep ? kArticleKept : 0;
  for (std::uint32_t group : NewsBlock(*header).groups())
    if (!groups_.KeepArticle(group, message, keep)) return Found::kFailed;
  bool done = SetFlags(message, clear, set) && ChangeHeader(message, [&](std::span<char> bytes) {
                NewsBlock block(bytes);
                block.flags() = static_cast<std::uint16_t>((block.flags() & ~clear) | set);
              });
  return done && transaction.Commit() ? Found::kFound : Found::kFailed;
}

// ---- Articles that go

std::optional<Numbers> NewsSpool::UnfileArticle(std::uint32_t message) {
  FileTransaction transaction({base(), this});
  std::optional<std::string> header = transaction ? ReadHeader(message) : std::nullopt;
  if (!header) return std::nullopt;
  // The list leaves out the zeros of groups that didn't want the article. It is copied before the
  // removals, because the result needs it afterwards.
  Numbers groups = NewsBlock(*header).groups();
  for (std::uint32_t group : groups)
    if (!groups_.RemoveArticle(group, message)) return std::nullopt;
  return transaction.Commit() ? std::optional(groups) : std::nullopt;
}

// Removes the articles that this one cancels or supersedes, if they are by the same author. They stay known until they
// expire, since a server may go on offering them. A letter of a mailing list is on no server, and whoever posts news
// can claim to be its author, so only one that was written here can go.
bool NewsSpool::RemoveReplaced(const MessageHeader& header) {
  // False means that the store failed. An order that isn't obeyed is just passed over, and the
  // article that gave it is still filed.
  for (const std::string& id : header.cancelled_ids) {
    std::optional<BaseFile::KnownMessage> known = base()->FindByMessageId(id);
    if (!known) return false;
    // An id that is only referred to has no text to remove, and an article that is kept here
    // outlasts its author's wish.
    if (!(known->flags & kArticleFiled) || known->flags & kArticleKept) continue;
    const std::optional<MessageHeader> replaced = ParseStoredHeader(known->number);
    // Both halves are needed: the new article goes to lists alone, and the id of the old letter
    // was made here.
    const bool is_order_from_here = IsOfMailingList(header) && MatchOwnMessageId(id);
    if (!replaced || (IsOfMailingList(*replaced) && !is_order_from_here)) continue;
    const std::string& author = header.Author().address;
    // Without the test for empty, two articles that both lack an address could pass as work of the
    // same author.
    if (!author.empty() && SameAddress(author, replaced->Author().address) &&
        WithdrawArticle(known->number, true) == Found::kFailed)
      return false;
  }
  return true;
}

std::optional<MessageHeader> NewsSpool::ParseStoredHeader(std::uint32_t message) {
  const std::optional<std::vector<std::string>> lines = ReadHeaderLines(message);
  if (!lines) return std::nullopt;
  std::optional<MessageHeader> header(std::in_place, true);
  header->ParseHeaders(*lines);
  return header;
}

// ---- Fragments

bool NewsSpool::JoinFragments(Filed last, const std::string& domain) {
  // A joined article can itself be a fragment of a larger set, so the result of one round is the
  // start of the next. An empty result has set 0 and ends the loop. Each round has its own
  // transaction, so a failure leaves earlier rounds in place.
  constexpr int kDeepest = 16;  // sets within sets
  for (int depth = 0; last.set != 0 && last.group != 0 && depth < kDeepest; ++depth) {
    std::optional<Filed> joined = JoinSet(last, domain);
    if (!joined) return false;
    last = *joined;
  }
  return true;
}

// Returns the joined article, or an empty result if there is none.
std::optional<NewsSpool::Filed> NewsSpool::JoinSet(const Filed& last, const std::string& domain) {
  FileTransaction transaction({base(), this});
  std::optional<std::vector<FragmentCopy>> copies =
      transaction ? groups_.CollectPartSet(last.group, last.set) : std::nullopt;
  if (!copies) return std::nullopt;
  Filed joined;
  // One set can yield more than one whole message, as different senders may use the same id. The
  // result names the last one that was filed.
  for (const FragmentTexts& fragments : FindWholeMessages(*this, std::move(*copies), false)) {
    std::optional<WholeMessage> whole = JoinTexts(*this, fragments, domain);
    if (!whole || whole->header.empty()) continue;
    MessageHeader header(true);
    header.ParseHeaders(whole->header);
    header.received_time = {};
    std::optional<Filed> filed =
        FileArticle({&header, {.header = whole->header, .has_empty_line = true, .body = &whole->body}});
    if (!filed) return std::nullopt;
    // Some senders give the whole the id of its first fragment, which is there already.
    if (filed->message == 0 || filed->was_known) continue;
    // Repeated copies lose their bodies too. This happens in the same transaction as the filing of
    // the whole, so the text is never missing from both.
    for (const auto* const articles : {&fragments.messages, &fragments.repeated})
      for (const std::uint32_t fragment : *articles)
        if (WithdrawArticle(fragment, true) == Found::kFailed) return std::nullopt;
    joined = *filed;
  }
  return transaction.Commit() ? std::optional(joined) : std::nullopt;
}

}  // namespace store
