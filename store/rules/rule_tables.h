// The rules of all users, compiled: whose mail it is, into which boxes it goes, which mailing lists it came through,
// and which incoming mail is refused.
//
//   routeing rules   name seats. The first that matches decides. A rule that excludes takes its seats out of all later
//                    ones instead, and these are skipped as a whole.
//   box rules        name a box of one seat. All that match count, and a rule that excludes keeps its box out. Without
//                    any, mail goes into the seat's default box.
//   list rules       tell mail from a mailing list.
//   refusals         look at the envelope, or at the mail itself. The first that matches refuses or accepts.
//
// This class is thread-safe: loaded rules are put in the place of the former ones as a whole.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/chunk_reader.h"
#include "message/header/mailbox.h"
#include "store/admin/seat_tables.h"
#include "store/records/rule_page.h"
#include "store/rules/rule_fields.h"

namespace store {

// What routeing looks at.
struct MailTraits {
  std::string_view user;  // the recipient's local part
  std::string_view subject;
  std::string_view from;           // the sender's address
  std::string_view from_name;      // and name
  std::string_view to;             // the recipient's address
  std::string_view envelope_from;  // "<ann@example.com>", or "<>"
  RuleHeader* header = nullptr;
  std::string_view mailbox = {};  // the e-mail name whose mailbox the mail was collected from
  bool is_elsewhere = false;      // the recipient has an e-mail name of another domain, which means nobody here
};

struct MailRoute {
  Seats seats;                       // in their order
  std::vector<std::uint32_t> boxes;  // each once; 0 for a seat that has none
};

struct MailingList {
  std::string name, domain;
  std::string note;  // the administrator's note
  std::uint8_t options = 0;

  std::string GroupName() const { return "!" + name; }  // its newsgroup in the news base
};

class RuleTables : public RuleSink {
 public:
  explicit RuleTables(const SeatTables& seats);
  ~RuleTables() override;

  // Routes by the rules; failing that, to the seats of the e-mail name; failing that, if allowed, to those of the
  // mailbox, or else to the dead-letter recipients.
  MailRoute Route(const MailTraits& mail, bool dead_letter_allowed) const;
  Seats RouteBySeatRules(const MailTraits& mail) const;  // as the rules name them
  std::vector<std::uint32_t> FileToBoxes(std::uint16_t seat, const MailTraits& mail, bool dead_letter) const;

  bool HasMailingLists() const;
  std::vector<std::string> MailingListGroups() const;                       // of all lists: "!name"
  std::vector<std::string> FindMailingLists(const MailTraits& mail) const;  // their group names
  std::optional<MailingList> FindMailingList(std::string_view name) const;  // ignores case
  std::optional<MailingList> FindMailingList(const RouteAddress& address) const;

  bool HasRefusals() const;  // of either kind
  bool HasSizeRule() const;
  // What was collected from a mailbox was accepted there, so no e-mail name is unknown.
  enum class Arrival { kOffered, kCollected };
  // Without a recipient, whether the mail is refused whoever it is for.
  bool RefusesRecipient(std::string_view user, std::string_view to, std::string_view envelope_from,
                        Arrival arrival = Arrival::kOffered) const;
  // Likewise without a recipient or a body.
  bool RefusesMail(const MailTraits& mail, ChunkReader* body, std::uint64_t size) const;

  void Clear();

  // MailBase::RefreshRules calls these.
  void BeginRules() override;
  void AddRule(std::uint32_t owner, std::uint16_t seat, const RuleText& rule) override;
  void AddDefaultBox(std::uint16_t seat, std::uint32_t box) override;
  void EndRules() override;

 private:
  struct Rules;
  struct Loading;

  std::shared_ptr<const Rules> rules() const;
  void Install(std::shared_ptr<const Rules> rules, std::uint64_t turn);

  const SeatTables& seats_;
  std::mutex loading_mutex_;  // held while a mail base hands over its rules
  std::unique_ptr<Loading> loading_;
  std::uint64_t turns_ = 0;
  mutable std::mutex mutex_;  // guards what follows
  std::shared_ptr<const Rules> rules_;
  std::uint64_t installed_turn_ = 0;
};

}  // namespace store
