/*
 * Compiles the rules that a mail base hands over into one table, and answers from it where mail
 * goes and whether it is refused. BeginRules, AddRule, AddDefaultBox and EndRules only collect
 * under loading_mutex_. The compiling follows once that is released, and Install then swaps the
 * finished table in under mutex_. Questions work on a shared pointer to a table that no longer
 * changes, so a reload in the meantime doesn't disturb them. A rule that can't be read or compiled
 * is left out, and the others still count.
 */
#include "store/rules/rule_tables.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "core/base/format.h"
#include "core/base/text.h"
#include "store/records/id_list.h"
#include "store/records/name_hash.h"
#include "store/rules/rule_kinds.h"

namespace store {

namespace {

using namespace mail_rule;

constexpr Anchors kAnywhere = {.start = false, .end = false};

const RuleKinds kMailKinds{kMailRuleLetters, 'u', {{kEmailName, 'u'}, {kSender, 'a'}, {kSubject, 's'}}, kCustom};
const RuleKinds kEnvelopeKinds{kEnvelopeRuleLetters,
                               'u',
                               {{kEmailName, 'u'}, {kRecipient, 't', kAnywhere}, {kEnvelopeSender, 'f', kAnywhere}},
                               kCustom};
// A subject's end is left open, so that "win" also matches "Win a car".
const RuleKinds kRefusalKinds{kRefusalRuleLetters,
                              's',
                              {{kSender, 'a', {}, true}, {kSubject, 's', {.end = false}}, {kBody, 'b', kAnywhere}},
                              kCustom};

// A list is named in the header, or its owner has sent the mail.
constexpr std::string_view kListRule =
    "/^(resent-)?(to|cc|bcc)\\s*:.*[,\\s<]%1@%2([>,\\s]|$)/h | /[<:](owner-%1|%1-request)@%2>$/f";

// An empty value is left out, so that the field counts as unknown rather than as known to be
// empty. Judge depends on the difference.
void AddRecipient(RuleFields& fields, std::string_view user, std::string_view to) {
  if (!user.empty()) fields.Add('u', user);
  if (!to.empty()) fields.Add('t', to);
}

// Subject, sender and envelope sender are added even when empty: here "" is a known value, which a
// rule may be tried on.
void AddFields(RuleFields& fields, const MailTraits& mail) {
  AddRecipient(fields, mail.user, mail.to);
  fields.Add('s', mail.subject);
  fields.Add('a', mail.from);
  fields.Add('n', mail.from_name);
  fields.Add('f', mail.envelope_from);
}

// With kOpen the next rule is tried. If none is left, the mail isn't refused.
enum class Verdict { kOpen, kAccepted, kRefused };

// A rule that asks for something unknown might accept the mail.
Verdict Judge(RuleFields& fields, bool accepts, bool matches) {
  // This also clears the mark, so that each rule is judged by its own questions. An accepting rule
  // on the body, tried before the body has come, ends the search with kAccepted, while a refusing
  // one leaves it open. What `matches` says is ignored in both cases.
  if (fields.TakeLackedField()) return accepts ? Verdict::kAccepted : Verdict::kOpen;
  if (!matches) return Verdict::kOpen;
  return accepts ? Verdict::kAccepted : Verdict::kRefused;
}

}  // namespace

// One complete set of rules. EndRules fills it while no other thread can see it; after Install it
// is reached only as const, so it needs no lock of its own.
struct RuleTables::Rules {
  struct SeatRule {
    bool excludes;
    Seats seats;
    CompiledRule rule;
  };
  struct BoxRule {
    bool excludes;
    std::uint32_t box;
    CompiledRule rule;
  };
  struct Boxes {  // of one seat
    // Stays 0 when the seat has rules but no default box was handed over.
    std::uint32_t default_box = 0;
    // When empty, dead letters are filed like other mail.
    std::vector<std::uint32_t> dead_letter_boxes;
    std::vector<BoxRule> rules;
  };
  struct ListRule {
    MailingList list;
    CompiledRule rule;
  };
  // Without a `rule` this is a size rule in mail_refusals, or the rule on unknown recipients in
  // envelope_refusals. `limit` counts only for the former.
  struct Refusal {
    bool accepts;
    std::uint8_t kind;
    std::uint32_t limit;
    CompiledRule rule;
  };

  void Add(std::uint32_t owner, std::uint16_t seat, const RuleText& rule);
  void AddSeatRule(const RuleText& rule);
  void AddListRule(const RuleText& rule);
  void AddBoxRule(std::uint32_t box, std::uint16_t seat, const RuleText& rule);
  static void AddRefusal(std::vector<Refusal>& refusals, const RuleText& rule, const RuleKinds& kinds);

  Seats SeatsFor(RuleFields& fields) const;
  std::vector<std::uint32_t> BoxesFor(std::uint16_t seat, RuleFields& fields, bool dead_letter) const;

  std::vector<SeatRule> seat_rules;
  std::map<std::uint16_t, Boxes> boxes;
  std::vector<ListRule> list_rules;
  std::vector<Refusal> envelope_refusals, mail_refusals;
};

// What a mail base hands over. It is compiled when all is there, as the user may be shown a faulty rule meanwhile.
struct RuleTables::Loading {
  std::vector<std::tuple<std::uint32_t, std::uint16_t, RuleText>> rules;
  std::vector<std::pair<std::uint16_t, std::uint32_t>> default_boxes;
};

// ---- Compiling

void RuleTables::Rules::Add(std::uint32_t owner, std::uint16_t seat, const RuleText& rule) {
  // An owner that is none of the special values is the number of a box. The envelope pages must be
  // tested before the mail pages, since they lie above them and would pass that test too.
  if (owner == kRouteing)
    AddSeatRule(rule);
  else if (owner == kMailingLists)
    AddListRule(rule);
  else if (owner >= kFirstEnvelopePage)
    AddRefusal(envelope_refusals, rule, kEnvelopeKinds);
  else if (owner >= kFirstMailPage)
    AddRefusal(mail_refusals, rule, kRefusalKinds);
  else
    AddBoxRule(owner, seat, rule);
}

// The text begins with a count and that many seats.
void RuleTables::Rules::AddSeatRule(const RuleText& rule) {
  std::string_view text = rule.text;
  if (text.size() < 2) return;
  // Two bytes for each seat. In "\1\0\1\0sales*" the count is 1, so length is 2, the seat is 1 and
  // "sales*" is left as the pattern.
  std::size_t length = std::size_t{2} * LoadLittle<std::uint16_t>(text.data());
  text.remove_prefix(2);
  // A count that promises more seats than the text holds drops the rule, as the pattern's start
  // can't be told.
  if (length > text.size()) return;
  Seats seats = ReadIds<std::uint16_t>(text.substr(0, length));
  if (CompiledRule compiled = CompileRule(rule.kind, text.substr(length), kMailKinds))
    seat_rules.push_back({rule.flag != 0, std::move(seats), std::move(compiled)});
}

// The text is a byte of options, then name, domain and note, each with a NUL behind it, and perhaps a rule.
void RuleTables::Rules::AddListRule(const RuleText& rule) {
  // Without the byte of options, front() and substr(1) below would have nothing to read.
  if (rule.text.empty()) return;
  std::string text = rule.text.substr(1);
  MailingList list;
  list.options = static_cast<std::uint8_t>(rule.text.front());
  list.name = CutToken(text, '\0');
  list.domain = CutToken(text, '\0');
  list.note = CutToken(text, '\0');
  text = CutToken(text, '\0');
  // Name and domain are escaped because they go into a regular expression: the "++." of "c++.talk"
  // has to stand for itself. In this case the rule's kind isn't looked at.
  CompiledRule compiled =
      text.empty() ? CompileRuleText(FormatStr(kListRule, EscapeRegExp(list.name), EscapeRegExp(list.domain)),
                                     kMailKinds.letters, kMailKinds.default_letter)
                   : CompileRule(rule.kind, text, kMailKinds);
  if (compiled) list_rules.push_back({std::move(list), std::move(compiled)});
}

// The flag is the reverse of a routeing rule's: here 0 excludes, there anything but 0 does. A
// dead-letter entry has no pattern, so its text is ignored.
void RuleTables::Rules::AddBoxRule(std::uint32_t box, std::uint16_t seat, const RuleText& rule) {
  if (rule.kind == kDeadLetters)
    AddIds(boxes[seat].dead_letter_boxes, {box});
  else if (CompiledRule compiled = CompileRule(rule.kind, rule.text, kMailKinds))
    boxes[seat].rules.push_back({rule.flag == 0, box, std::move(compiled)});
}

void RuleTables::Rules::AddRefusal(std::vector<Refusal>& refusals, const RuleText& rule, const RuleKinds& kinds) {
  Refusal refusal{rule.flag != 0, rule.kind, 0, nullptr};
  // Tells the tables apart by address, so callers must pass kEnvelopeKinds itself and not a copy.
  bool is_envelope = &kinds == &kEnvelopeKinds;
  if (!is_envelope && rule.kind == kSize) {
    refusal.limit = ParseNumber(rule.text);
    // A limit of 0 would refuse all mail that isn't empty.
    if (refusal.limit == 0) return;
  } else if (!is_envelope || rule.kind != kUnknownRecipient) {
    refusal.rule = CompileRule(rule.kind, rule.text, kinds);
    // A faulty rule must not be kept with a null `rule`, or it would later pass for a size rule of
    // limit 0 or for one on unknown recipients.
    if (!refusal.rule) return;
  }
  refusals.push_back(std::move(refusal));
}

// ---- Loading

RuleTables::RuleTables(const SeatTables& seats) : seats_(seats), rules_(std::make_shared<Rules>()) {}
// Stands here because the unique_ptr can delete a Loading only where that type is complete.
RuleTables::~RuleTables() = default;

// The lock covers just the copying of the pointer. The copy keeps its table alive after Install
// has replaced it, so a caller with several questions should hold on to one copy.
std::shared_ptr<const RuleTables::Rules> RuleTables::rules() const {
  std::lock_guard guard(mutex_);
  return rules_;
}

// Returns with loading_mutex_ locked. The same thread must call EndRules, even if it adds nothing,
// or the next BeginRules or Clear waits forever. AddRule and AddDefaultBox rely on this lock and
// are valid only in between.
void RuleTables::BeginRules() {
  loading_mutex_.lock();
  loading_ = std::make_unique<Loading>();
}

void RuleTables::AddRule(std::uint32_t owner, std::uint16_t seat, const RuleText& rule) {
  loading_->rules.emplace_back(owner, seat, rule);
}

void RuleTables::AddDefaultBox(std::uint16_t seat, std::uint32_t box) {
  loading_->default_boxes.emplace_back(seat, box);
}

void RuleTables::EndRules() {
  // The rules and the turn are taken before the unlocking, since another thread may then begin to
  // load and replace loading_. The slow compiling, which may show the user a message, happens
  // without a lock.
  std::unique_ptr<Loading> loaded = std::move(loading_);
  std::uint64_t turn = ++turns_;
  loading_mutex_.unlock();
  auto compiled = std::make_shared<Rules>();
  for (const auto& [owner, seat, rule] : loaded->rules) compiled->Add(owner, seat, rule);
  // Of several default boxes for a seat the last one counts.
  for (auto [seat, box] : loaded->default_boxes) compiled->boxes[seat].default_box = box;
  Install(std::move(compiled), turn);
}

void RuleTables::Clear() {
  std::uint64_t turn;
  {
    std::lock_guard guard(loading_mutex_);
    // Clearing takes a turn like a load does, so that an earlier load that is still compiling
    // can't bring its rules back afterwards.
    turn = ++turns_;
  }
  Install(std::make_shared<Rules>(), turn);
}

// Of two threads that load at once, the one that began later has the newer rules.
void RuleTables::Install(std::shared_ptr<const Rules> rules, std::uint64_t turn) {
  std::lock_guard guard(mutex_);
  // If turn 2 is installed while turn 1 still compiles, turn 1 arrives here with 1 < 2 and is
  // dropped.
  if (turn < installed_turn_) return;
  installed_turn_ = turn;
  // The former table ends up in the parameter, which outlives the guard, so if nobody else holds
  // it, it is freed after the unlocking.
  rules_.swap(rules);
}

// ---- Routeing

Seats RuleTables::Rules::SeatsFor(RuleFields& fields) const {
  Seats handled;
  for (const SeatRule& rule : seat_rules) {
    // One seat in common with `handled` is enough to skip the rule: once 3 is excluded, a rule for
    // 3 and 4 no longer brings the mail to 4 either. Ids are compared as the rules name them, so a
    // workgroup isn't recognized by its members.
    if (std::ranges::find_first_of(rule.seats, handled) != rule.seats.end() || !rule.rule->Matches(fields)) continue;
    if (!rule.excludes) return rule.seats;
    AddIds(handled, rule.seats);
  }
  return {};
}

std::vector<std::uint32_t> RuleTables::Rules::BoxesFor(std::uint16_t seat, RuleFields& fields, bool dead_letter) const {
  auto found = boxes.find(seat);
  // A seat with neither rules nor a default box files into box 0.
  if (found == boxes.end()) return {0};
  const Boxes& own = found->second;
  std::vector<std::uint32_t> chosen, excluded;
  for (const BoxRule& rule : own.rules)
    if (!ContainsId(excluded, rule.box) && rule.rule->Matches(fields))
      AddIds(rule.excludes ? excluded : chosen, {rule.box});
  // Rules still choose among the dead-letter boxes. With 6 and 8 for dead letters, a choice of 5,
  // 6 and 7 shrinks to 6, and mail that no rule files there goes into both 6 and 8.
  if (dead_letter && !own.dead_letter_boxes.empty()) {
    std::erase_if(chosen, [&](std::uint32_t box) { return !ContainsId(own.dead_letter_boxes, box); });
    if (chosen.empty()) chosen = own.dead_letter_boxes;
  }
  if (chosen.empty()) chosen = {own.default_box};
  return chosen;
}

MailRoute RuleTables::Route(const MailTraits& mail, bool dead_letter_allowed) const {
  // One table serves the whole route, so that seats and boxes come from the same set of rules.
  std::shared_ptr<const Rules> tables = rules();
  RuleFields fields(mail.header);
  AddFields(fields, mail);
  MailRoute route;
  bool dead_letter = false;
  // Expanding may leave nothing, for instance if the rule names only users that are gone. The
  // steps below therefore test the expanded seats.
  route.seats = seats_.Expand(tables->SeatsFor(fields));
  // Does nothing once seats are found, so the order of the calls below is the order of precedence.
  const auto try_name = [&](std::string_view user) {
    if (!route.seats.empty() || user.empty()) return;
    if (std::optional<EmailName> name = seats_.FindEmailName(user)) route.seats = seats_.Expand(name->seats);
  };
  if (!mail.is_elsewhere) try_name(mail.user);
  if (dead_letter_allowed) try_name(mail.mailbox);
  if (route.seats.empty() && dead_letter_allowed) {
    dead_letter = true;
    // This may be empty too, and then the route has neither seats nor boxes.
    route.seats = seats_.Expand(seats_.lists()->dead_letter_recipients);
  }
  for (std::uint16_t seat : route.seats) AddIds(route.boxes, tables->BoxesFor(seat, fields, dead_letter));
  return route;
}

Seats RuleTables::RouteBySeatRules(const MailTraits& mail) const {
  RuleFields fields(mail.header);
  AddFields(fields, mail);
  return rules()->SeatsFor(fields);
}

std::vector<std::uint32_t> RuleTables::FileToBoxes(std::uint16_t seat, const MailTraits& mail, bool dead_letter) const {
  RuleFields fields(mail.header);
  AddFields(fields, mail);
  return rules()->BoxesFor(seat, fields, dead_letter);
}

bool RuleTables::HasMailingLists() const { return !rules()->list_rules.empty(); }

std::vector<std::string> RuleTables::FindMailingLists(const MailTraits& mail) const {
  RuleFields fields(mail.header);
  AddFields(fields, mail);
  std::shared_ptr<const Rules> tables = rules();
  std::vector<std::string> names;
  for (const Rules::ListRule& rule : tables->list_rules) {
    std::string name = rule.list.GroupName();
    // Lists whose names differ only in case share one group, which is returned once.
    auto is_same = [&](const std::string& other) { return SameName(other, name); };
    if (rule.rule->Matches(fields) && std::ranges::none_of(names, is_same)) names.push_back(std::move(name));
  }
  return names;
}

std::vector<std::string> RuleTables::MailingListGroups() const {
  std::shared_ptr<const Rules> tables = rules();
  std::vector<std::string> groups;
  for (const Rules::ListRule& rule : tables->list_rules)
    if (std::ranges::count(groups, rule.list.GroupName()) == 0) groups.push_back(rule.list.GroupName());
  return groups;
}

std::optional<MailingList> RuleTables::FindMailingList(std::string_view name) const {
  std::shared_ptr<const Rules> tables = rules();
  for (const Rules::ListRule& rule : tables->list_rules)
    if (SameName(rule.list.name, name)) return rule.list;
  return std::nullopt;
}

std::optional<MailingList> RuleTables::FindMailingList(const RouteAddress& address) const {
  std::optional<MailingList> list = FindMailingList(address.local_part);
  return list && EqualsNoCase(list->domain, address.domain) ? std::move(list) : std::nullopt;
}

// ---- Refusing

bool RuleTables::HasRefusals() const {
  std::shared_ptr<const Rules> tables = rules();
  return !tables->envelope_refusals.empty() || !tables->mail_refusals.empty();
}

bool RuleTables::HasSizeRule() const {
  std::shared_ptr<const Rules> tables = rules();
  // AddRefusal lets only size rules into mail_refusals without a compiled rule.
  return std::ranges::any_of(tables->mail_refusals, [](const Rules::Refusal& refusal) { return !refusal.rule; });
}

bool RuleTables::RefusesRecipient(std::string_view user, std::string_view to, std::string_view envelope_from,
                                  Arrival arrival) const {
  // Comes before the rules, so that no rule can shut out the postmaster.
  if (SameName(user, "postmaster")) return false;
  RuleFields fields;
  AddRecipient(fields, user, to);
  fields.Add('f', envelope_from);
  std::shared_ptr<const Rules> tables = rules();
  for (const Rules::Refusal& refusal : tables->envelope_refusals) {
    if (!refusal.rule && arrival == Arrival::kCollected) continue;
    // Matches has to run before Judge, which asks what this very rule found lacking.
    const bool matches = refusal.rule ? refusal.rule->Matches(fields) : !seats_.FindEmailName(user);
    if (const Verdict verdict = Judge(fields, refusal.accepts, matches); verdict != Verdict::kOpen)
      return verdict == Verdict::kRefused;
  }
  return false;
}

bool RuleTables::RefusesMail(const MailTraits& mail, ChunkReader* body, std::uint64_t size) const {
  RuleFields fields(mail.header, body);
  AddFields(fields, mail);
  std::shared_ptr<const Rules> tables = rules();
  for (const Rules::Refusal& refusal : tables->mail_refusals) {
    // Mail of exactly the limit passes: with 5000, a size of 5001 is the first to match.
    const bool matches = refusal.rule ? refusal.rule->Matches(fields) : size > refusal.limit;
    if (const Verdict verdict = Judge(fields, refusal.accepts, matches); verdict != Verdict::kOpen)
      return verdict == Verdict::kRefused;
  }
  return false;
}

}  // namespace store
