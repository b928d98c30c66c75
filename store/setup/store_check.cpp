/*
 * Looks for contradictions within and between the files of an installation, and returns a line for
 * each, or nothing if there are none. Checker compares the records that a file lists with those
 * that its keys lead to; for a spool, the keys are those of its base. CheckReferences counts
 * afresh how often the articles use each message, and compares that with the counts in the message
 * records. CheckStore takes whichever files are there in turn, adds their own checks, and ends
 * with the alerts that were raised on the way.
 */
#include "store/setup/store_check.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/base/format.h"
#include "core/base/noted_alerts.h"
#include "core/file/path_names.h"
#include "store/addresses/address_book_file.h"
#include "store/admin/admin_file.h"
#include "store/mail/mail_base.h"
#include "store/news/group_files.h"
#include "store/news/news_index.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace store {

namespace {

using Numbers = std::set<std::uint32_t>;

class Checker {
 public:
  explicit Checker(std::vector<std::string>& faults) : faults_(faults) {}

  // The space of a file, and whether each of its records is used by a key. The keys of these indexes begin with the
  // record that they lead to.
  void CheckRecords(IndexedFile& file, std::initializer_list<unsigned> indexes) {
    // A set, since keys of several indexes may lead to the same record.
    Numbers used;
    for (unsigned index : indexes) VisitKeys(file, index, [&](std::uint32_t record) { used.insert(record); });
    CheckUse(file, used);
  }
  // The records of a spool are the blocks that its base knows.
  void CheckSpool(SpoolFile& spool) {
    Numbers used;
    // The spool must have its base attached. The caller holds a lock on the base, so the index
    // can't change between this and the listing of the blocks.
    VisitKeys(*spool.base(), kTextIndex, [&](std::uint32_t record) { used.insert(record); });
    CheckUse(spool, used);
    Add(spool, spool.Check());
  }
  void Add(IndexedFile& file, const std::vector<std::string>& faults) {
    const PathParts path = SplitPath(file.GetFilePath());
    for (const std::string& fault : faults)
      faults_.push_back(path.base + (path.extension.empty() ? "" : "." + path.extension) + ": " + fault);
  }

 private:
  template <typename Visit>
  void VisitKeys(IndexedFile& file, unsigned index, Visit visit) {
    // The key serves as buffer and as place in the index: each NextKey goes on from what the
    // previous call left in it. Its first four bytes are the record.
    std::string key(file.KeyLength(index), '\0');
    Found found = file.FirstKey(index, key);
    for (; found == Found::kFound; found = file.NextKey(index, key)) visit(LoadLittle<std::uint32_t>(key.data()));
    // Reaching the end is no fault, but a failure is. Records whose keys would have come after it
    // are then reported as unused, too.
    if (found == Found::kFailed) Add(file, {FormatStr("index %1!lu! can't be read", index)});
  }
  void CheckUse(IndexedFile& file, const Numbers& used) {
    std::vector<std::string> faults;
    std::optional<std::vector<std::uint32_t>> records = file.ListRecords(faults);
    if (!records) return Add(file, {"can't be read"});
    for (std::uint32_t record : *records)
      if (!used.contains(record)) faults.push_back(FormatStr("nothing leads to record %1!lu!", record));
    // The search needs the list in ascending order. With records 10 and 20 and keys to 10 and 30,
    // nothing leads to 20, and 30 isn't there.
    for (std::uint32_t record : used)
      if (!std::ranges::binary_search(*records, record))
        faults.push_back(FormatStr("a key leads to record %1!lu!, which isn't there", record));
    Add(file, faults);
  }

  std::vector<std::string>& faults_;
};

// Checks the counts of the message records against the articles in the groups.
std::vector<std::string> CheckReferences(NewsBase& base, GroupFiles& groups) {
  std::vector<std::string> faults;
  std::map<std::uint32_t, std::pair<std::uint32_t, std::uint32_t>> expected;  // holders and mentions
  StoredRecord record;
  IndexKey key;
  for (Found found = key.First(base, news_index::kGroups); found == Found::kFound;
       found = key.Next(base, news_index::kGroups)) {
    NewsGroup group;
    if (base.FindGroup(key.value(), group) != Found::kFound) continue;
    // The last article of a group counts as a mention of its message, even if no article refers to
    // it.
    if (group.last_article) ++expected[group.last_article].second;
    // An empty optional means failure and is reported; a null handle only means that the group has
    // no articles to read.
    std::optional<GroupFiles::Handle> file = groups.Acquire(group.number);
    if (!file) faults.push_back("the articles of " + group.name + " can't be read");
    if (!file || !*file) continue;
    IndexKey position;
    while ((*file)->NextArticle(position, record) == Found::kFound) {
      ArticleRecord article(record.bytes);
      // The article itself is a holder, while its references and its set are mentions. A message
      // that lies in two groups and is referred to by one other article should have 2 and 1.
      ++expected[article.message()].first;
      for (std::uint32_t reference : article.references()) ++expected[reference].second;
      if (article.set()) ++expected[article.set()].second;
    }
  }
  constexpr unsigned kByNumber = 4;
  for (Found found = key.First(base, kByNumber); found == Found::kFound; found = key.Next(base, kByNumber)) {
    // A record that can't be loaded stays in `expected` if anything uses it, and is reported as
    // missing below.
    if (!base.LoadRecord(key.record(), record)) continue;
    MessageRecord message(record.bytes);
    if (std::pair(message.holders().value(), message.mentions().value()) != expected[message.number()])
      faults.push_back(FormatStr("wrong references of message %1!lu!", message.number().value()));
    // What is left after the loop is used by articles or groups but has no record. A message that
    // nothing uses is compared with 0 and 0.
    expected.erase(message.number());
  }
  for (const auto& [number, counts] : expected) faults.push_back(FormatStr("message %1!lu! is missing", number));
  return faults;
}

}  // namespace

std::vector<std::string> CheckStore(const Installation& home) {
  std::vector<std::string> faults;
  Checker checker(faults);
  // The noted lines are added last, without the folder: "/a/b.dat: c/d" becomes "b.dat: c/d", as
  // only slashes before the first ": " count.
  const core::NotedAlerts alerts;  // a damaged page would be reported for each key that lies on it
  if (home.admin) checker.CheckRecords(*home.admin, {2, 3, 4});
  if (home.mail) {
    using namespace mail_index;
    // Held to the end of the block, so that the base and its spool are compared in one state.
    FileReadLock lock(*home.mail);
    checker.CheckRecords(*home.mail, {4, 6, 8, kTagIds, kItems, kBoxIds, kRules});
    checker.Add(*home.mail, home.mail->Check());
    if (home.mail_spool) checker.CheckSpool(*home.mail_spool);
  }
  // Another kind of address book, or none, gives null here and is passed over.
  if (auto* book = dynamic_cast<AddressBookFile*>(home.addresses)) checker.Add(*book, book->Check());
  if (home.news) {
    using namespace news_index;
    FileReadLock lock(*home.news);
    checker.CheckRecords(*home.news, {4, kGroups, kRequests, kKillPages, kRatings, kServers});
    if (home.news_spool) checker.CheckSpool(*home.news_spool);
    if (home.groups) {
      checker.Add(*home.news, CheckReferences(*home.news, *home.groups));
      NewsGroup group;
      while (home.news->FindNextListedGroup(group.number, group) == Found::kFound) {
        // Both a failure and a group without a file end up as null. CheckReferences has reported
        // the failure.
        GroupFiles::Handle file = home.groups->Acquire(group.number).value_or(nullptr);
        if (!file) continue;
        checker.CheckRecords(*file, {2, 7, 9});
        checker.Add(*file, file->Check());
      }
    }
  }
  // They begin with the file's path; the other lines give only its name.
  for (const std::string& line : alerts.lines()) faults.push_back(line.substr(line.rfind('/', line.find(": ")) + 1));
  return faults;
}

}  // namespace store
