// Rules, in the order in which they apply.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"
#include "store/mail/rule_record.h"

namespace store {

using namespace mail_index;

namespace {

// Bounds the range of owners that ReplaceRulePages clears, from first to first + 255. A page
// beyond it would be out of reach of the next replacement.
constexpr unsigned kMostPages = 256;  // of each kind that refuses mail

}  // namespace

// Removes the rules of both bounds and whatever lies between them. It opens no transaction of its
// own; the callers below hold one, so that a failure halfway leaves the old rules in place.
bool MailBase::DeleteRules(std::uint32_t first_owner, std::uint32_t last_owner) {
  IndexKey key(first_owner);
  Found found = key.Seek(*this, kRules);
  for (; found == Found::kFound && key.value() <= last_owner; found = key.Next(*this, kRules))
    if (!key.Delete(*this, kRules) || !DeleteRecord(key.record())) return false;
  // The walk ends well either when no key is left or at the first owner above last_owner.
  return found != Found::kFailed;
}

// Rules apply in the order of their pages, which is that of their record numbers. These are assigned arbitrarily, so
// all pages get the same length and are written into the records in sorted order.
bool MailBase::AddRulePages(std::uint32_t owner, unsigned owner_step, std::uint16_t seat,
                            const std::vector<RulePage>& pages) {
  std::size_t longest = 0;
  for (const RulePage& page : pages) longest = std::max(longest, page.entries.size());
  std::vector<StoredRecord> records(pages.size());
  for (unsigned i = 0; i < pages.size(); ++i) {
    // With entries of 100 and 300 bytes, both records get kHeadLength + 300. The rest of the
    // shorter one stays zero, and its count tells LoadRules how many rules to unpack.
    records[i].bytes.resize(RulePage::kHeadLength + longest);
    // The record is appended before it has contents, because its number has to be known before it
    // is decided which page goes into it.
    if (!AppendRecord(records[i], {{kRules, owner + i * owner_step}})) return false;
  }
  // With a step of 0 all records have the same key, so they can change places. With a step of 1
  // record i has the key owner + i and must stay with page i.
  if (owner_step == 0) std::ranges::sort(records, {}, &StoredRecord::number);
  for (unsigned i = 0; i < pages.size(); ++i) {
    RuleRecord record(records[i].bytes);
    record.owner() = owner + i * owner_step;
    record.seat() = seat;
    record.count() = pages[i].count;
    std::ranges::copy(pages[i].entries, records[i].bytes.begin() + RulePage::kHeadLength);
    if (!SaveRecord(records[i], {})) return false;
  }
  return true;
}

bool MailBase::ReplaceRules(std::uint32_t owner, std::uint16_t seat, const std::vector<RuleText>& rules) {
  FileTransaction transaction({this});
  return transaction && DeleteRules(owner, owner) && AddRulePages(owner, 0, seat, PackRules(rules)) &&
         BumpChangeSerial() && transaction.Commit();
}

bool MailBase::ReplaceRulePages(bool envelope_rules, const std::vector<RuleText>& rules) {
  std::uint32_t first = envelope_rules ? RuleSink::kFirstEnvelopePage : RuleSink::kFirstMailPage;
  std::vector<RulePage> pages = PackRules(rules);
  if (pages.size() > kMostPages) return false;
  // Too many pages are refused before anything is deleted, so the old rules stay.
  FileTransaction transaction({this});
  return transaction && DeleteRules(first, first + kMostPages - 1) && AddRulePages(first, 1, 0, pages) &&
         BumpChangeSerial() && transaction.Commit();
}

bool MailBase::LoadRules(RuleSink& rules) {
  struct Page {
    std::uint32_t owner;
    std::uint16_t seat;
    std::vector<RuleText> rules;
  };
  std::vector<Page> pages;
  std::map<std::uint16_t, std::uint32_t> default_boxes;
  {
    FileReadLock lock(*this);
    if (!lock) return false;
    StoredRecord record;
    IndexKey key;
    Found found = key.First(*this, kRules);
    for (; found == Found::kFound; found = key.Next(*this, kRules)) {
      // Everything is collected before the sink hears of it. If reading fails, not even BeginRules
      // is called, and the sink keeps what it had.
      if (!LoadRecord(key.record(), record)) return false;
      RuleRecord page(record.bytes);
      pages.push_back({page.owner(), page.seat(), UnpackRules(page.count(), page.entries())});
    }
    ShortIndexKey owner;
    // A failure in the first walk skips the second one and is reported by the check after it.
    if (found != Found::kFailed) found = owner.First(*this, kBoxOwners);
    for (; found == Found::kFound; found = owner.Next(*this, kBoxOwners)) {
      if (!LoadRecord(owner.record(), record)) return false;
      MailBoxRecord box(record.bytes);
      // If an owner had two default boxes, emplace would keep the one that the walk finds first.
      if (box.flags() & MailBoxRecord::kDefault) default_boxes.emplace(box.owner().value(), box.id().value());
    }
    if (found == Found::kFailed) return false;
  }
  // The lock is not held here, because a faulty rule is shown to the user.
  rules.BeginRules();
  for (const Page& page : pages)
    for (const RuleText& rule : page.rules) rules.AddRule(page.owner, page.seat, rule);
  for (auto [seat, box] : default_boxes) rules.AddDefaultBox(seat, box);
  rules.EndRules();
  return true;
}

Refreshed MailBase::RefreshRules(RuleSink& rules) {
  std::optional<std::uint32_t> serial = ReadChangeSerial();
  if (!serial) return Refreshed::kFailed;
  {
    // Held just for the comparison, and not while LoadRules calls the sink.
    std::lock_guard guard(lock());
    if (serial == seen_rules_) return Refreshed::kUnchanged;
  }
  if (!LoadRules(rules)) return Refreshed::kFailed;
  std::lock_guard guard(lock());
  seen_rules_ = serial;  // What has changed since that was read is loaded next time.
  return Refreshed::kReloaded;
}

}  // namespace store
