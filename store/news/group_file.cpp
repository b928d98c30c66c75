/*
 * Keeps the articles of one newsgroup in a file of its own, beside the news base that counts who
 * holds and mentions each message. Each article is a record with interned subject and sender,
 * found by message number, by subject and by at most one time key. Changes run in one transaction
 * over base, spool and this file, so that the counts and the records stay in step. Where both
 * locks are taken by hand, the base's comes before this file's.
 */
#include "store/news/group_file.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/records/file_transaction.h"
#include "store/news/strings.h"

namespace store {

namespace {

// Indexes 2 to 5 hold the article keys, and 6 to 9 belong to the two text tables below.
// kIndexCount is one past the last.
constexpr unsigned kArticles = 2, kBySubject = 3, kByArrival = 4, kByExpiry = 5, kIndexCount = 10;
constexpr RecordFile::TextTable kSenders{6, 7, 36}, kSubjects{8, 9, 40};
constexpr std::size_t kGroupNumber = 28, kArticleCount = 32;

constexpr std::uint16_t kFileKind = 2, kFileVersion = 1, kLockOrder = 16;

// Gives the one key by which FindExpired can meet the article. A kept article has none and so
// never expires. The expiry date counts only while there is a body; otherwise the article lies
// under its arrival.
RecordKeys TimeKeysOf(const ArticleRecord& article) {
  constexpr std::uint16_t kExpires = kArticleHasBody | kArticleExpires;
  if (article.flags() & kArticleKept) return {};
  if ((article.flags() & kExpires) == kExpires) return {{kByExpiry, article.expires().value().Seconds()}};
  return {{kByArrival, article.arrival().value().Seconds()}};
}

RecordKeys KeysOf(const ArticleRecord& article) {
  RecordKeys keys = TimeKeysOf(article);
  keys.push_back({kArticles, article.message().value()});
  keys.push_back({kBySubject, article.subject().value()});
  return keys;
}

bool IsVowel(char c) { return std::string_view("aeiouAEIOU").find(c) != std::string_view::npos; }
// Plain ASCII only, so that the file name doesn't depend on the locale.
bool IsNameChar(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); }

}  // namespace

// ---- Names

std::string GroupFileName(std::string_view group, std::uint32_t number) {
  constexpr std::string_view kDigits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  constexpr std::size_t kLongestStem = 8;
  // The number in base 36 with three digits: 1300 is 1 * 1296 + 0 * 36 + 4 and gives "104". It is
  // distinct for numbers below 46656 and keeps groups with the same stem apart.
  const std::string suffix{kDigits[number / 1296 % 36], kDigits[number / 36 % 36], kDigits[number % 36]};

  std::string stem;
  // Takes up to eight letters and digits from the end of the name, where related groups differ
  // most. The first pass leaves out vowels: "comp.lang.c" gives "cmplngc". Only a name that yields
  // nothing that way gets the second pass, with vowels.
  for (bool with_vowels : {false, true}) {
    for (auto c = group.rbegin(); stem.size() < kLongestStem && c != group.rend(); ++c)
      if (IsNameChar(*c) && (with_vowels || !IsVowel(*c))) stem.insert(stem.begin(), *c);
    if (!stem.empty()) break;
  }
  // A name without any ASCII letter or digit uses the suffix as its stem too.
  stem = stem.empty() ? suffix : FoldCase(stem);
  // Some systems take these for printers.
  if (stem == "prn" || (stem.size() == 4 && stem.starts_with("lpt") && stem[3] <= '9')) stem.insert(0, "Z");
  return stem + "." + suffix;
}

// ---- The file

GroupFile::GroupFile(NewsBase& base, const NewsGroup& group, const std::string& folder, RecordEngine& engine)
    : RecordFile(engine),
      base_(base),
      number_(group.number),
      name_(group.name),
      path_(AddTrailingSlash(folder) + GroupFileName(group.name, group.number)) {}

void GroupFile::DeclareIndexes() {
  for (unsigned index = kArticles; index < kIndexCount; ++index) DeclareIndexWithRecord(index, 4);
}

// kNone means only that the file doesn't exist and wasn't to be created. A file that is already
// open counts as found.
Found GroupFile::OpenOrCreate(bool create) {
  FileReadLock base_lock(base_);  // comes first, as always
  std::lock_guard guard(lock());
  if (!base_lock) return Found::kFailed;
  if (IsOpen()) return Found::kFound;
  bool not_found = false;
  if (Open(not_found)) return Found::kFound;
  // Open may fail after the file itself was opened, for instance on a wrong header, so what it
  // left is given up before going on.
  Abandon();
  // Only a missing file may be created. One that is damaged or belongs to another group must not
  // be replaced by an empty one.
  if (!not_found) return Found::kFailed;
  if (!create) return Found::kNone;
  return Create() ? Found::kFound : Found::kFailed;
}

// Besides reading the file, this checks that it belongs here: the kind, the group's number, a
// version no newer than this code knows, and last its match with the base.
bool GroupFile::Open(bool& not_found) {
  if (!IndexedFile::Open(path_, kIndexCount, base_.flags() & kCommit, kLockOrder, &not_found)) return false;
  bool sound = EndRead();
  StoreHeader header = own_header();
  if (sound && (header.kind() != kFileKind || header.counter(kGroupNumber) != number_))
    sound = ReportError(text::kBadGroupFile);
  if (sound && header.version() > kFileVersion) sound = ReportWrongVersion();
  return sound && base_.CheckCompanion(*this, header.created(), header.base_counter());
}

bool GroupFile::Create() {
  if (!IndexedFile::Create(path_, FormatRes(text::kGroupFileTitle, name_), kIndexCount, StoreHeader::kSize,
                           base_.flags() & kCommit, kLockOrder))
    return false;
  StoreHeader header = own_header();
  header.kind() = kFileKind;
  header.version() = kFileVersion;
  // Taken from the base and not from the clock, because Open hands it to CheckCompanion to tell
  // whether the two belong together.
  header.created() = base_.GetCreationTime();
  header.counter(kGroupNumber) = number_;
  return EndWrite();
}

// Notes the base's counter in this file's header, for CheckCompanion to compare at the next
// opening. Without a counter the old value stays.
void GroupFile::CompleteHeader() {
  if (const auto counter = CounterBeside(base_)) own_header().base_counter() = *counter;
}

// ---- Articles

bool GroupFile::AddArticle(const Article& article) {
  // The base's counts of holders and mentions are not raised here, although RemoveArticle releases
  // them, so the caller must see to them.
  FileTransaction transaction({&base_, &base_.spool()->file(), this});
  if (!transaction) return false;
  std::optional<std::uint32_t> subject = InternText(kSubjects, article.subject);
  // Without an address no pair is interned, and the sender is 0.
  std::optional<std::uint32_t> sender = article.sender.second.empty() ? 0 : InternPair(kSenders, article.sender);
  if (!subject || !sender) return false;

  StoredRecord record{.bytes = std::string(ArticleRecord::kFixedLength, '\0')};
  std::vector<std::uint32_t> references = article.references;
  // The count is stored in one byte, so only the first 255 references are kept. The message
  // replied to comes first and is never cut off.
  references.resize(std::min<std::size_t>(references.size(), 255));
  AppendIds(record.bytes, references);
  // Made after the references are appended, so that it rests on the finished bytes.
  ArticleRecord view(record.bytes);
  view.message() = article.message;
  view.sender() = *sender;
  view.subject() = *subject;
  view.subject_key() = article.subject_key;
  view.date() = article.date;
  view.arrival() = article.arrival;
  view.expires() = article.expires;
  view.thread_time() = article.thread_time;
  view.flags() = article.flags;
  view.author() = article.author;
  view.set() = article.set;
  view.fragment() = article.fragment;
  view.reference_count() = static_cast<std::uint8_t>(references.size());
  // The keys are derived from the filled record, so every field they use must be set by now.
  if (!AppendRecord(record, KeysOf(view))) return false;
  ++own_header().counter(kArticleCount);
  return transaction.Commit();
}

bool GroupFile::RemoveArticle(std::uint32_t message) {
  FileTransaction transaction({&base_, &base_.spool()->file(), this});
  StoredRecord record;
  Found found = transaction ? FindArticle(message, record) : Found::kFailed;
  // An article that isn't there counts as removed, so a repeated call succeeds.
  if (found == Found::kNone) return transaction.Commit();
  if (found == Found::kFailed) return false;
  ArticleRecord article(record.bytes);
  std::vector<std::uint32_t> mentioned = article.references();
  // The set counts as a mention like the references, and is released with them.
  if (article.set() != 0) mentioned.push_back(article.set());
  for (std::uint32_t other : mentioned)
    if (!base_.ReleaseMessage(false, other)) return false;
  // The keys to delete are worked out from the record as stored, so the article must not be
  // altered before this.
  if (!ReleasePair(kSenders, article.sender()) || !ReleaseText(kSubjects, article.subject()) ||
      !DeleteRecord(record, KeysOf(article)) || !base_.ReleaseMessage(true, message))
    return false;
  --own_header().counter(kArticleCount);
  return transaction.Commit();
}

// Only the time key is renewed around the change. The function passed in may alter flags, arrival
// and expiry, but not the message number or subject, whose keys would then no longer match.
bool GroupFile::ChangeArticle(std::uint32_t message, const std::function<void(ArticleRecord&)>& change) {
  FileTransaction transaction({&base_, &base_.spool()->file(), this});
  StoredRecord record;
  Found found = transaction ? FindArticle(message, record) : Found::kFailed;
  if (found == Found::kNone) return transaction.Commit();
  if (found == Found::kFailed) return false;
  ArticleRecord article(record.bytes);
  // The old key must go before the change, since afterwards it could no longer be worked out from
  // the record.
  for (const RecordKey& key : TimeKeysOf(article))
    if (!DeleteKey(key.index, key.Bytes(record.number))) return false;
  change(article);
  for (const RecordKey& key : TimeKeysOf(article))
    if (!AddKey(key.index, key.Bytes(record.number))) return false;
  return SaveRecord(record, {}) && transaction.Commit();
}

bool GroupFile::WithdrawArticle(std::uint32_t message, bool for_good) {
  return ChangeArticle(message, [&](ArticleRecord& article) {
    // Flags 0x0007 become 0x0015. With the body gone, an article that had an expiry date moves to
    // the arrival index.
    article.flags() = static_cast<std::uint16_t>((article.flags() & ~kArticleHasBody) | kArticleWithdrawn);
    if (for_good) article.fragment() |= ArticleRecord::kNotWantedAgain;
  });
}

// The reverse of a withdrawal, with a new arrival time: flags 0x0015 become 0x0007 again. The mark
// for a body not wanted again is left as it is.
bool GroupFile::MarkStored(std::uint32_t message, TimeValue time) {
  return ChangeArticle(message, [&](ArticleRecord& article) {
    article.arrival() = time;
    article.flags() = static_cast<std::uint16_t>((article.flags() & ~kArticleWithdrawn) | kArticleHasBody);
  });
}

// Keeping an article takes away its time key; ending that puts it back under its expiry or
// arrival.
bool GroupFile::KeepArticle(std::uint32_t message, bool keep) {
  return ChangeArticle(message, [&](ArticleRecord& article) {
    article.flags() = static_cast<std::uint16_t>((article.flags() & ~kArticleKept) | (keep ? kArticleKept : 0));
  });
}

Found GroupFile::FindArticle(std::uint32_t message, StoredRecord& article) {
  return FindRecord({kArticles, message}, article);
}

// A new position starts at the first article, and each call moves it on by one. A key whose record
// can't be loaded is a failure, not the end of the list.
Found GroupFile::NextArticle(IndexKey& position, StoredRecord& article) {
  FileReadLock lock(*this);
  Found found = lock ? position.Next(*this, kArticles) : Found::kFailed;
  if (found == Found::kFound && !LoadRecord(position.record(), article)) return Found::kFailed;
  return found;
}

bool GroupFile::GetSubject(std::uint32_t id, std::string& subject) { return GetText(kSubjects, id, subject); }
bool GroupFile::GetSender(std::uint32_t id, TextPair& sender) { return GetPair(kSenders, id, sender); }

std::optional<std::uint32_t> GroupFile::CountArticles() {
  FileReadLock lock(*this);
  return lock ? std::optional(own_header().counter(kArticleCount).value()) : std::nullopt;
}

// Gives one expired message at a time, 0 when there is none, and nothing when reading failed. The
// caller must remove or change the article before asking again, or the same one comes back.
std::optional<std::uint32_t> GroupFile::FindExpired(std::uint32_t keep_period) {
  const TimeValue now = CurrentTime();
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  StoredRecord record;
  // Articles under their arrival get the keeping period, while those under an expiry date are
  // measured against the present.
  for (auto [index, before] : {std::pair{kByArrival, now - keep_period}, {kByExpiry, now}}) {
    IndexKey key;
    Found found = key.First(*this, index);
    // The keys come in the order of time, so the first one that isn't old enough ends the search
    // of this index.
    for (; found == Found::kFound && TimeValue(key.value()) < before; found = key.Next(*this, index)) {
      if (!LoadRecord(key.record(), record)) return std::nullopt;
      // The clock may have been far behind when it arrived, but it can't have come before it was written.
      const TimeValue written = ArticleRecord(record.bytes).date();
      // With now at 1000 and a period of 100, the limit is 900. An article that arrived at 500 but
      // was written at 950 is passed over. One written at 850 has expired, and so has one dated
      // 1200, as a date in the future proves nothing.
      if (index == kByExpiry || written < before || written > now) return ArticleRecord(record.bytes).message();
    }
    if (found == Found::kFailed) return std::nullopt;
  }
  return 0;
}

// Fragments arrive close together, so the search begins with the latest articles. It ends when all copies that the
// base has counted for this set are found.
std::optional<std::vector<FragmentCopy>> GroupFile::CollectPartSet(std::uint32_t set) {
  FileReadLock base_lock(base_);
  FileReadLock lock(*this);
  StoredRecord record;
  if (!base_lock || !lock) return std::nullopt;
  Found found = base_.FindMessageNumber(set, record);
  if (found == Found::kFailed) return std::nullopt;
  // A set that the base doesn't know has no mentions, which gives an empty list and not a failure.
  std::uint32_t mentions = found == Found::kFound ? MessageRecord(record.bytes).mentions().value() : 0;

  std::vector<FragmentCopy> copies;
  IndexKey key;
  found = mentions ? key.Last(*this, kArticles) : Found::kNone;
  for (; found == Found::kFound && mentions > 0; found = key.Prev(*this, kArticles)) {
    if (!LoadRecord(key.record(), record)) return std::nullopt;
    ArticleRecord article(record.bytes);
    if (article.set() != set) continue;
    // A fragment without a body isn't collected, but its mentions are still taken off below, or
    // the search would run on to the oldest article.
    if (article.flags() & kArticleHasBody)
      copies.push_back({.message = article.message(),
                        .number = static_cast<std::uint16_t>(article.fragment() & ArticleRecord::kFragmentNumber),
                        .is_last = (article.fragment() & ArticleRecord::kLastFragment) != 0,
                        .set = set,
                        .sender = article.sender(),
                        .holders = {},
                        .sent = article.date(),
                        .arrival = article.arrival()});
    StoredRecord message;
    if (base_.FindMessageNumber(article.message(), message) != Found::kFound) return std::nullopt;
    // A message held by several groups mentions the set once for each, so all its holders are
    // taken off at once: 5 mentions and 2 holders leave 3. At least 1 is taken off each time, and
    // never more than remain, since the unsigned number would wrap round.
    mentions -= std::min(mentions, std::max(1u, MessageRecord(message.bytes).holders().value()));
  }
  return found == Found::kFailed ? std::nullopt : std::optional(std::move(copies));
}

// Checks both ways: every article must have its keys and its message in the base, and every key
// must belong to an article. It changes nothing and returns one line for each fault, or an empty
// list.
std::vector<std::string> GroupFile::Check() {
  std::vector<std::string> faults;
  auto expect = [&](bool holds, const std::string& fault) {
    if (!holds) faults.push_back(name_ + ": " + fault);
  };
  FileReadLock base_lock(base_);
  FileReadLock lock(*this);
  if (!base_lock || !lock) return {name_ + ": can't be read"};
  std::uint32_t count = 0;
  StoredRecord record, message;
  IndexKey position;
  Found found = NextArticle(position, record);
  for (; found == Found::kFound; found = NextArticle(position, record), ++count) {
    ArticleRecord article(record.bytes);
    const std::string name = "article " + std::to_string(article.message());
    expect(position.value() == article.message(), name + " is under a wrong number");
    for (const RecordKey& key : KeysOf(article)) {
      // SeekKey puts the key it finds into its argument, so a copy is passed and then compared.
      // Finding merely a neighbouring key counts as a fault.
      std::string bytes = key.Bytes(record.number), at = bytes;
      expect(SeekKey(key.index, at) == Found::kFound && at == bytes,
             name + " lacks its key in " + std::to_string(key.index));
    }
    expect(base_.FindMessageNumber(article.message(), message) == Found::kFound &&
               MessageRecord(message.bytes).holders() > 0,
           name + " is not in the base");
  }
  expect(found != Found::kFailed, "articles can't be read");
  expect(own_header().counter(kArticleCount) == count, "wrong number of articles");
  // The article index is left out, as the walk above has already compared its keys with their
  // records.
  for (unsigned index : {kBySubject, kByArrival, kByExpiry}) {
    IndexKey key;
    for (found = key.First(*this, index); found == Found::kFound; found = key.Next(*this, index))
      expect(LoadRecord(key.record(), record) &&
                 std::ranges::any_of(KeysOf(ArticleRecord(record.bytes)),
                                     [&](const RecordKey& own) {
                                       return own.index == index &&
                                              std::ranges::equal(own.Bytes(record.number), key.bytes());
                                     }),
             "stray key in " + std::to_string(index));
  }
  return faults;
}

}  // namespace store
