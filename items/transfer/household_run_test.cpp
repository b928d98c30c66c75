// Three users live with one installation for a while. Mail reaches them on every road; they import, open, move, tag and
// delete it; another mail program collects it; they change their names, join and leave a workgroup and move out, while
// rules, boxes and tags still name them; and the files are rebuilt. After each step everybody has what is theirs, and
// nothing else.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>
#include <set>

#include "core/base/text.h"
#include "items/offline_mail_base.h"
#include "items/transfer/mail_import.h"
#include "items/transfer/testing/transfer_fixture.h"
#include "store/delivery/mail_intake.h"
#include "store/mail/seat_mail.h"
#include "store/news/news_base.h"
#include "store/setup/mail_salvage.h"
#include "store/setup/news_salvage.h"

namespace items {
namespace {

using namespace std::string_literals;
using Users = std::set<std::uint16_t>;

// One item of a letter: who has it, and who had it before one of them opened it.
struct Copy {
  Users holders, sharers;
  // `is_open` is set only for a copy that several had when one of them opened it. Closing it then
  // gives it back to the sharers.
  bool is_wasted = false, is_open = false;
  // Sharers and `is_open` are left out because CopyOf can't fill them in from a stored record.
  // Expected and stored copies must compare equal without them.
  auto operator<=>(const Copy& other) const {
    return std::tie(holders, is_wasted) <=> std::tie(other.holders, other.is_wasted);
  }
  // Needed besides the ordering: a <=> that isn't defaulted brings no == with it.
  bool operator==(const Copy& other) const { return holders == other.holders && is_wasted == other.is_wasted; }
};

// A letter stays in the map when its last copy is gone, so that a further arrival or import of the
// same id can be tried. `is_article` tells whether the list's group is expected to know it.
struct Letter {
  std::vector<Copy> copies;
  bool is_article = false;
};

void PrintTo(const Copy& copy, std::ostream* out) {
  *out << (copy.is_wasted ? "waste" : "has");
  for (std::uint16_t user : copy.holders) *out << " " << user;
}

// Keeps a simple model of the household next to the real files: names, members and, for each
// letter, the copies that should exist. Each action picks its user and letter at random, does the
// thing through the real classes and makes the same change in the model. ExpectAllIsRight then
// compares the two. An action that changes one side only shows up as a failure in that step.
class HouseholdRun : public TransferFixture, public testing::WithParamInterface<unsigned> {
 protected:
  static constexpr std::uint16_t kAnn = 1;
  static constexpr char kList[] = "cooks@lists.example";
  static constexpr std::uint16_t kParents = kFirstWorkgroup;

  void SetUp() override {
    TransferFixture::SetUp();
    ASSERT_NO_FATAL_FAILURE(SetMember(kAnn, true));
    for (const char* name : {"ben", "cleo"}) AddUser(name);
    // The suffix s keeps the zero bytes in the rule. As a plain literal it would end at the first
    // one, which is its first character.
    ASSERT_TRUE(home.admin->WriteDeadLetterRecipients({kAnn}) &&
                home.mail->ReplaceRules(RuleSink::kMailingLists, 0, {{5, 0, 0, "\0cooks\0lists.example\0\0"s}}));
    Refresh();
  }
  // Seats, site and rules are tables held in memory. Whatever writes users, names or rules must
  // call this afterwards, or the next delivery would still go by the old ones.
  void Refresh() {
    ASSERT_NE(home.admin->Refresh(*home.seats, *home.site), Refreshed::kFailed);
    ASSERT_NE(home.mail->RefreshRules(*home.rules), Refreshed::kFailed);
  }

  // ---- Users

  // A number isn't given out again.
  void AddUser(const std::string& name) {
    const std::uint16_t number = ++last_user;
    ASSERT_TRUE(home.mail->EnsureSeatBoxes(number));
    ASSERT_TRUE(home.admin->WriteUser({.number = number, .name = name, .is_email_name = true}, ""));
    names[number] = name;
    // Besides adding the new user to the family's address this refreshes the tables, so AddUser
    // needs no Refresh of its own.
    NameFamily();
  }
  void NameFamily() {
    Seats all;
    for (const auto& [user, name] : names) all.push_back(user);
    ASSERT_TRUE(home.admin->WriteEmailName("family", all));
    Refresh();
  }
  Users Family() const {
    Users all;
    for (const auto& [user, name] : names) all.insert(user);
    return all;
  }
  // There must be at least one user. Ann doesn't move out, so there is.
  std::uint16_t AnyUser() { return std::next(names.begin(), std::ptrdiff_t(random() % names.size()))->first; }

  void Rename() {
    const std::uint16_t user = AnyUser();
    AdminEntry entry;
    ASSERT_EQ(home.admin->ReadEntry(user, entry), Found::kFound);
    const std::string former = entry.name;
    // The serial number goes up with each use, so a new name can't clash with a former one that
    // still receives mail.
    entry.name = names[user] = "user" + std::to_string(++serial);
    ASSERT_TRUE(home.admin->WriteUser(entry) && home.admin->KeepFormerName(former, entry.name, user));
    former_names[user].push_back(former);
    Refresh();
  }
  void SetMember(std::uint16_t user, bool is_member) {
    // The casts give both branches the same type; insert and erase return different ones.
    is_member ? static_cast<void>(parents.insert(user)) : static_cast<void>(parents.erase(user));
    AdminEntry group;
    group.number = kParents;
    group.kind = AdminEntry::kWorkgroup;
    group.name = "parents";
    group.ids = {parents.begin(), parents.end()};
    ASSERT_TRUE(home.admin->WriteWorkgroup(group));
    Refresh();
  }
  // Mail in a member's box can belong to the workgroup. The box still says so when the user has left that.
  void JoinOrLeave() {
    const std::uint16_t user = AnyUser();
    // A member gives new mail to the workgroup about half of the time and leaves it otherwise.
    // Anybody else joins.
    if (parents.contains(user) && random() % 2) {
      trace = names[user] + " gives new mail to the parents";
      const std::uint32_t box = home.mail->GetSeatBoxes(user)->front().id;
      ASSERT_TRUE(
          home.mail->UpdateBox(box, {.item_owner = kParents, .item_access = MessageItem::kPrivate, .tags = {}}));
    } else {
      trace = names[user] + (parents.contains(user) ? " leaves" : " joins") + " the parents";
      SetMember(user, !parents.contains(user));
    }
  }
  // Whoever moves out deletes everything first, and needs the rights for it.
  void MoveOut() {
    const std::uint16_t user = AnyUser();
    // Ann gets the dead letters and signs on for the rebuilds, so she has to stay.
    if (user == kAnn) return;
    SetMember(user, true);
    for (auto& [id, letter] : letters)
      for (const StoredRecord& record : ItemsOf(id)) {
        const Copy copy = CopyOf(record);
        if (copy.is_wasted || !copy.holders.contains(user)) continue;
        ASSERT_NO_FATAL_FAILURE(Delete(user, letter, record));
      }
    ASSERT_NO_FATAL_FAILURE(EmptyWaste(user));
    // Set only now because EmptyWaste writes a trace of its own.
    trace = names[user] + " moves out";
    // The boxes can go only when no mail is left in them. This also proves that the deletions
    // above have caught everything.
    ASSERT_EQ(FindMailOfSeat(*home.mail, user), Found::kNone);
    ASSERT_EQ(home.mail->DeleteSeatBoxes(user), MailBase::BoxRemoval::kDeleted);
    ASSERT_TRUE(home.admin->DeleteEntry(user));
    for (const std::string& former : former_names[user]) ASSERT_TRUE(home.admin->DeleteEmailName(former));
    former_names.erase(user);
    names.erase(user);
    parents.erase(user);
    // Must follow the erasing from `names`, since the family's address is written from that map.
    NameFamily();
    // The user holds no copies any more, but may still be among the sharers of one that somebody
    // else has opened. Closing it must not be expected to give it back to a user who is gone.
    for (auto& [id, letter] : letters)
      for (Copy& copy : letter.copies) copy.sharers.erase(user);
  }

  // Letters about the fair go to some users, whoever they name. The rule stays as it is when one of them moves out.
  void RouteFair() {
    // Both picks can be the same user; the set then has one member, and the rule is written for
    // one.
    fair = {AnyUser(), AnyUser()};
    trace = "the fair is for";
    // The rule starts with the number of users and then names each, every number as a low byte and
    // a zero. For users 1 and 3 the bytes are 2 0 1 0 3 0, followed by the expression. Only the
    // low byte is written, so user numbers must stay below 256. With 300 steps they do: a user is
    // added only after another has moved out, which allows 153 at most.
    std::string rule(2, char(0));
    rule[0] = char(fair.size());
    for (std::uint16_t user : fair) {
      rule += {char(user), char(0)};
      trace += " " + names[user];
    }
    constexpr std::uint8_t kExpression = 5;
    ASSERT_TRUE(home.mail->ReplaceRules(RuleSink::kRouteing, 0, {{kExpression, 0, 0, rule + "/fair/s"}}));
    Refresh();
  }
  // The stored rule may still name somebody who has moved out. Only those who are left can be
  // reached by it, and if there are none, Arrive expects the letter to go its usual way.
  Users FairUsers() const {
    Users users;
    for (std::uint16_t user : fair)
      if (names.contains(user)) users.insert(user);
    return users;
  }

  // ---- Arrivals

  // An address of the household, and who has it.
  std::pair<std::string, Users> AnyAddress() {
    if (random() % 4 == 0) return {"family@example.com", Family()};
    const std::uint16_t user = AnyUser();
    return {AnyNameOf(user) + "@example.com", {user}};
  }
  // Not everybody knows the latest one.
  std::string AnyNameOf(std::uint16_t user) {
    const Texts& former = former_names[user];
    // With two former names, 0 and 1 choose one of them and 2 the present name. Without any, the
    // only choice is the present one.
    const std::size_t which = random() % (former.size() + 1);
    return which < former.size() ? former[which] : names[user];
  }

  // Makes up a letter, works out from the model alone whom it should reach, and only then hands it
  // to the real intake. The forecast must not ask the base, or an error there would confirm
  // itself.
  void Arrive() {
    // About one arrival in eight repeats a letter that is already known, to try further copies
    // under the same message id.
    const bool is_new = letters.empty() || random() % 8;
    const std::string id = is_new ? "<" + std::to_string(++serial) + "@example.net>" : AnyLetter()->first;
    Letter& letter = letters[id];
    std::set<Users> named;
    std::string to;
    for (unsigned i = random() % 3; i > 0; --i) {
      const auto& [address, users] = AnyAddress();
      // Each address stands for one set of users, and each set gets one copy. "family" and "ben"
      // together give two: one shared by everybody and one for Ben alone. The same set named twice
      // counts once.
      named.insert(users);
      to += (to.empty() ? "" : ",\n ") + address;
    }
    const bool is_to_list = random() % 3 == 0;
    if (is_to_list) to += (to.empty() ? "" : ",\n ") + std::string("Cooks <") + kList + ">";
    if (to.empty()) to = "friend@example.org";
    // What nobody here has goes to the one who gets dead letters, unless it was in somebody's mailbox.
    const bool is_dead = !is_to_list && random() % 8 == 0;
    const auto& [envelope, envelope_users] = is_dead ? std::pair{"gone@example.com"s, Users{kAnn}} : AnyAddress();
    // Mail comes either straight to an envelope address or out of somebody's mailbox. In the
    // second case the envelope is known only if a Received field has a "for" clause.
    const bool is_collected = random() % 2, has_clause = random() % 2;
    const std::uint16_t owner = AnyUser();

    std::set<Users> reached;
    // An unknown address in a collected letter leads to the owner of the mailbox, not to the one
    // who gets dead letters.
    if (is_collected && has_clause && is_dead) {
      reached = {{owner}};
    } else if (!is_collected || has_clause) {
      // Here the envelope decides. A letter to the list is the exception: it goes to the group,
      // and to the envelope's users only if the To field names one of them as well.
      const bool is_named = std::ranges::any_of(named, [&](const Users& users) {
        return std::ranges::any_of(users, [&](std::uint16_t user) { return envelope_users.contains(user); });
      });
      if (!is_to_list || is_named) reached = {envelope_users};
    } else if (!named.empty()) {
      // Without an envelope the To field decides. If it names nobody from here, the owner of the
      // mailbox gets the letter, unless the list has it.
      reached = named;
    } else if (!is_to_list) {
      reached = {{owner}};
    }
    const bool is_fair = !is_to_list && random() % 6 == 0;
    // The rule for the fair comes before all that was worked out so far, dead letters included.
    if (is_fair && !FairUsers().empty()) reached = {FairUsers()};
    // A further copy of what a list has already brought goes straight to the waste basket.
    const bool is_wasted = is_to_list && letter.is_article && reached.empty();
    if (is_wasted) reached = {!is_collected || has_clause ? envelope_users : Users{owner}};

    Texts lines{"From: dora@example.net", (is_fair ? "Subject: fair " : "Subject: ") + id, "Message-ID: " + id};
    // Each "\n " in the text becomes a folded line: "a,\n b" gives "To: a," and " b", and the
    // leading space marks the second as a continuation.
    for (std::string text = "To: " + to; !text.empty();) lines.push_back(core::CutToken(text, '\n'));
    if (is_collected && has_clause)
      lines.insert(lines.begin(), "Received: from a by b for <" + envelope + ">; 15 Dec 1998 10:00 GMT");
    MessageHeader header;
    header.ParseHeaders(lines);
    TextBlocks body;
    // The body is the id itself, by which IdOf later tells which letter a stored text belongs to.
    body.Append(id);
    IncomingEnvelope details{.sender = "<dora@example.net>"};
    if (is_collected)
      details.mailbox.login = AnyNameOf(owner);
    else
      details.recipients = {"<" + envelope + ">"};
    ASSERT_TRUE(MailIntake(home).Receive(header, {.header = lines, .has_empty_line = true, .body = &body}, details));
    letter.is_article = letter.is_article || is_to_list;
    for (Users users : reached) {
      // Of several users only the one with the highest number gets the wasted copy: {1, 2, 3}
      // becomes {3}.
      if (is_wasted) users = {*users.rbegin()};
      letter.copies.push_back({.holders = users, .sharers = users, .is_wasted = is_wasted});
    }
    trace = "arrives " + (is_fair ? "fair "s : ""s) + id + " to " + to +
            (is_collected ? " in the mailbox of " + names[owner] : " for " + envelope);
  }

  // An import takes the user's own copy out of a letter if all his copies are shared. The latest one is looked at
  // first.
  std::optional<std::ptrdiff_t> FindShared(std::uint16_t user, const std::string& id) {
    if (!letters.contains(id)) return std::nullopt;
    std::vector<StoredRecord> items = ItemsOf(id);
    std::erase_if(items, [&](const StoredRecord& record) {
      const Copy copy = CopyOf(record);
      return copy.is_wasted || !copy.holders.contains(user);
    });
    const auto number = [](const StoredRecord& record) { return ItemRecord(record.bytes).message().value(); };
    const auto latest = std::ranges::max_element(items, {}, number);
    // An empty list has no latest item, so that is tested before it is looked into. All the items
    // must be shared: if one of them is the user's alone, the import has nothing to take out.
    const bool is_shared = latest != items.end() && CopyOf(*latest).holders.size() > 1 &&
                           std::ranges::all_of(items, [](const StoredRecord& record) {
                             return ItemRecord(record.bytes).Is(ItemRecord::kSeveralBoxes);
                           });
    if (!is_shared) return std::nullopt;
    std::vector<Copy>& copies = letters[id].copies;
    return Find(copies, *latest) - copies.begin();
  }

  void ImportOne() {
    const std::uint16_t user = AnyUser();
    const std::string id =
        letters.empty() || random() % 3 == 0 ? "<" + std::to_string(++serial) + "@example.net>" : AnyLetter()->first;
    const std::string path = Write("From x\nFrom: dora@example.net\nTo: family@example.com, " + std::string(kList) +
                                   "\nSubject: " + id + "\nMessage-ID: " + id + "\n\n" + id + "\n");
    // Must be asked before the import, which changes the very items it looks at.
    const std::optional<std::ptrdiff_t> shared = FindShared(user, id);
    // A copy of the installation that differs only in its seat, so the import works for this user
    // while `home` stays as it was.
    Installation own = home;
    own.seat = user;
    MailImport import(own);
    ASSERT_TRUE(import.Open(path));
    ASSERT_EQ(import.ImportSome(home.mail->GetSeatBoxes(user)->front().id), MailImport::kEnd);
    trace = names[user] + " imports " + id;
    std::vector<Copy>& copies = letters[id].copies;
    if (shared) {
      // The user leaves the shared copy and gets one alone. From {1, 2, 3}, an import by 2 makes
      // {1, 3} and {2}.
      copies[*shared].holders.erase(user);
      copies[*shared].sharers.erase(user);
      copies.push_back({.holders = {user}, .sharers = {user}});
      return;
    }
    Copy* wasted = nullptr;
    for (Copy& copy : copies) {
      if (!copy.holders.contains(user)) continue;
      // Whoever has the letter outside the waste basket gets nothing new. Otherwise a wasted copy
      // is taken back, and only without one is a copy added.
      if (!copy.is_wasted) return;
      wasted = &copy;
    }
    if (wasted)
      wasted->is_wasted = false;
    else
      copies.push_back({.holders = {user}, .sharers = {user}});
  }

  // ---- What users do

  using Letters = std::map<std::string, Letter>;
  Letters::iterator AnyLetter() { return std::next(letters.begin(), std::ptrdiff_t(random() % letters.size())); }

  // All received copies of a letter, as they are stored.
  std::vector<StoredRecord> ItemsOf(const std::string& id) {
    std::vector<StoredRecord> items;
    // The id must be known to the base, which holds for every letter once it has arrived or been
    // imported. Messages that share this number in the index are the copies of one letter.
    IndexKey key(home.mail->FindByMessageId(id)->number, 0);
    for (Found found = key.SeekEqual(*home.mail, mail_index::kRelations); found == Found::kFound;) {
      EXPECT_TRUE(home.mail->VisitItems(key.record(), [&](const StoredRecord& record) {
        items.push_back(record);
        return true;
      }));
      const std::uint32_t value = key.value();
      found = key.Next(*home.mail, mail_index::kRelations);
      // Next runs on into the entries of other letters, so the walk ends as soon as the value
      // changes.
      if (key.value() != value) break;
    }
    return items;
  }
  Copy CopyOf(const StoredRecord& record) {
    const ItemRecord item(record.bytes);
    const auto holders = home.mail->GetHolders(item).value();
    return {.holders = {holders.begin(), holders.end()}, .is_wasted = item.state() == ItemState::kWasteBasket};
  }

  // Of copies that look alike, the one that goes back to the same people when its reader closes it.
  std::vector<Copy>::iterator Find(std::vector<Copy>& copies, const StoredRecord& record) {
    // Two copies can have the same holder and yet differ: one was his from the start, the other he
    // opened while others shared it. The owners of the item's boxes tell them apart. If no copy
    // matches in that too, the first that looks alike is taken, and the end is returned if there
    // is none.
    const Copy found = CopyOf(record);
    const auto owners = home.mail->OwnersOf(ItemRecord(record.bytes).boxes()).value();
    const Users sharers = owners.empty() ? found.holders : Users(owners.begin(), owners.end());
    const auto same =
        std::ranges::find_if(copies, [&](const Copy& copy) { return copy == found && copy.sharers == sharers; });
    return same != copies.end() ? same : std::ranges::find(copies, found);
  }

  // As the mail program's windows see the item.
  OfflineMailBase::Place PlaceOf(std::uint16_t user, const ItemRecord& item) {
    const std::uint32_t box = home.mail->GetSeatBoxes(user)->front().id;
    // Only the in tray is divided into boxes here; for the other trays the box is 0.
    return {item.message(), item.recipient(), *TrayKey::OfState(std::uint8_t(item.state().value())), user,
            item.state() == ItemState::kInTray ? box : 0};
  }
  template <typename Use>
  auto As(std::uint16_t user, Use use) {
    // Each call builds a new view with the user's own seat and no additional rights. It lasts only
    // for the call, so `use` must not return anything that points into it.
    Installation own = home;
    own.seat = user;
    UserRights rights;
    rights.SetTables(home.seats);
    rights.SignOn(user, 0);
    OfflineMailBase mail(own, rights);
    return use(mail);
  }
  MailBase::MoveResult Move(std::uint16_t user, const ItemRecord& item, const OfflineMailBase::Target& target) {
    const auto moved = As(user, [&](OfflineMailBase& mail) { return mail.MoveItem(PlaceOf(user, item), target); });
    // Whoever files an item must still be able to read it afterwards, also if it was shared or
    // belongs to the workgroup.
    if (moved == MailBase::MoveResult::kMoved && target.tray == Tray::kFiled) {
      EXPECT_TRUE(MayRead(user, item)) << names[user];
    }
    return moved;
  }
  bool MayRead(std::uint16_t user, const ItemRecord& item) {
    return As(user, [&](OfflineMailBase& mail) {
      MessageItem shown(mail);
      EXPECT_EQ(mail.ReadItem(item.message(), item.recipient(), shown), Found::kFound);
      return shown.IsVisibleToUser();
    });
  }

  void Delete(std::uint16_t user, Letter& letter, const StoredRecord& record) {
    const Copy found = CopyOf(record);
    const auto copy = Find(letter.copies, record);
    ASSERT_NE(copy, letter.copies.end());
    ASSERT_EQ(Move(user, ItemRecord(record.bytes), {Tray::kWasteBasket}), MailBase::MoveResult::kMoved);
    // One user's deletion must not take the letter from the others. If 2 deletes from {1, 2, 3},
    // then {1, 3} stays and a wasted {2} is added. The user also leaves the sharers, or closing
    // would bring the letter back. push_back can invalidate `copy`, so it comes last.
    if (found.holders.size() > 1) {
      copy->holders.erase(user);
      copy->sharers.erase(user);
      letter.copies.push_back({.holders = {user}, .sharers = {user}, .is_wasted = true});
    } else {
      copy->is_wasted = true;
    }
  }

  // Somebody does something with a copy of theirs.
  void UseOne() {
    if (letters.empty()) return;
    const std::uint16_t user = AnyUser();
    const auto letter = AnyLetter();
    const std::vector<StoredRecord> items = ItemsOf(letter->first);
    if (items.empty()) return;
    const StoredRecord& record = items[random() % items.size()];
    const ItemRecord item(record.bytes);
    const Copy found = CopyOf(record);
    const auto copy = Find(letter->second.copies, record);
    // Often the user drawn doesn't have the copy drawn. The step then does nothing and leaves no
    // trace.
    if (copy == letter->second.copies.end() || !found.holders.contains(user)) return;
    // What was filed for the workgroup stays there when its user leaves.
    if (item.state() == ItemState::kFiled && item.owner() == kParents && !parents.contains(user)) return;
    const std::uint32_t box = home.mail->GetSeatBoxes(user)->front().id;
    // All that is tried with a wasted copy is to take it back.
    if (found.is_wasted) {
      trace = names[user] + " takes back " + letter->first;
      ASSERT_EQ(Move(user, item, {Tray::kInTray, box}), MailBase::MoveResult::kMoved);
      copy->is_wasted = false;
      return;
    }

    // Opening or filing a shared copy makes it the user's own. The sharers stay as they are,
    // because closing it needs them.
    const auto claim = [&] {
      copy->is_open = copy->is_open || copy->holders.size() > 1;
      copy->holders = {user};
    };
    switch (random() % 4) {
      case 0:
        if (item.state() != ItemState::kInTray) return;
        trace = names[user] + " opens or closes " + letter->first;
        if (item.Is(ItemRecord::kRead)) {
          ASSERT_TRUE(home.mail->SetItemFlags(0, ItemRecord::kRead, item.message(), item.recipient(), user, box));
          // If 2 opens a copy of {1, 2, 3}, the holders become {2}; closing makes them {1, 2, 3}
          // again. A copy that 2 had alone has `is_open` unset and stays as it is.
          if (copy->is_open) copy->holders = copy->sharers;
          copy->is_open = false;
        } else {
          ASSERT_TRUE(home.mail->SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, item.message(), item.recipient(),
                                              user, box));
          claim();
        }
        return;
      case 1: {
        trace = names[user] + " files " + letter->first;
        const auto moved = Move(user, item, {Tray::kFiled});
        if (moved == MailBase::MoveResult::kMoved && found.holders.size() > 1) claim();
        // Must come after claim, which sets it. What has been filed doesn't go back to the others.
        if (moved == MailBase::MoveResult::kMoved) copy->is_open = false;
        return;
      }
      case 2: {
        trace = names[user] + " tags " + letter->first;
        const std::uint32_t tag = home.mail->WriteNamedEntry("tag" + std::to_string(random() % 5), user, {}).value().id;
        // The new tag replaces those the item had. Nothing changes in the model, as tags must not
        // affect who has a letter.
        ASSERT_EQ(home.mail->ReplaceItemTags(item.message(), item.recipient(), {tag}), Found::kFound);
        return;
      }
      default:
        trace = names[user] + " deletes " + letter->first;
        Delete(user, letter->second, record);
    }
  }

  // A tag can be removed once nothing is under it. What lies in a waste basket still has it.
  void RemoveTag() {
    std::vector<std::uint32_t> tags;
    ASSERT_TRUE(home.mail->VisitTags([&](const Tag& tag) {
      tags.push_back(tag.id);
      return true;
    }));
    if (tags.empty()) return;
    const std::uint32_t removed = tags[random() % tags.size()];
    trace = "tag removed: " + std::to_string(removed);
    for (const auto& [id, letter] : letters)
      for (const StoredRecord& record : ItemsOf(id)) {
        const ItemRecord item(record.bytes);
        std::vector<std::uint32_t> left = item.tags();
        // std::erase returns how many it took out, so items without the tag aren't written again.
        if (item.state() == ItemState::kWasteBasket || !std::erase(left, removed)) continue;
        ASSERT_EQ(home.mail->ReplaceItemTags(item.message(), item.recipient(), left), Found::kFound);
      }
    // Items in a waste basket may still carry the tag, and yet the search must not find them, or
    // the tag could never be removed while they lie there.
    ASSERT_EQ(home.mail->FindItemWithTag(removed), Found::kNone);
    ASSERT_TRUE(home.mail->DeleteTag(removed));
  }

  void EmptyWaste(std::uint16_t user) {
    trace = names[user] + " empties the waste basket";
    ASSERT_TRUE(home.mail->EmptyWasteBasket(user, {}));
    for (auto& [id, letter] : letters)
      std::erase_if(letter.copies, [&](const Copy& copy) { return copy.is_wasted && copy.holders.contains(user); });
  }

  // Another mail program fetches everything, and may delete it afterwards.
  void CollectFromHere() {
    const std::uint16_t user = AnyUser();
    trace = names[user] + "'s other mail program deletes some";
    // The whole list is fetched first, as a mail program would do, and the deletions follow, so
    // they can't disturb the walk.
    const std::vector<MailBase::UserMessage> messages = home.mail->WalkUserMessages(user).value();
    for (const MailBase::UserMessage& message : messages) {
      if (random() % 3) continue;
      StoredRecord record;
      ASSERT_EQ(home.mail->FindItem(message.message, message.recipient, record), Found::kFound);
      const Copy found = CopyOf(record);
      // Has to be read before the removal, after which the text may be gone.
      const std::string id = IdOf(message.message);
      trace += " " + id;
      ASSERT_TRUE(home.mail->RemoveUserCopy(message, user));
      std::vector<Copy>& copies = letters.at(id).copies;
      const auto copy = Find(copies, record);
      ASSERT_NE(copy, copies.end());
      copy->holders.erase(user);
      copy->sharers.erase(user);
      // A copy taken away like this doesn't pass through the waste basket. Without its last holder
      // it no longer exists.
      if (copy->holders.empty()) copies.erase(copy);
    }
  }
  // By its body: the base may know further copies by other ids.
  std::string IdOf(std::uint32_t message) {
    std::optional<StoredText> text = home.mail_spool->ReadMessage(message);
    std::string last;
    if (!text || !text->found) return last;
    ChunkReader reader(text->lines);
    // Arrive and ImportOne both end the body with the id, so the last line read is the answer.
    for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) last = line;
    return last;
  }

  // ---- The list's group

  void LoseArticle() {
    if (letters.empty()) return;
    const auto letter = AnyLetter();
    const auto known = home.news->FindByMessageId(letter->first);
    if (!letter->second.is_article || !known) return;
    trace = "article expires: " + letter->first;
    ASSERT_TRUE(home.news_spool->UnfileArticle(known->number));
    // The next copy from the list counts as new again, so Arrive won't expect it in the waste
    // basket.
    letter->second.is_article = false;
  }
  void KillArticle() {
    if (letters.empty()) return;
    const auto letter = AnyLetter();
    if (!letter->second.is_article) return;
    trace = "article killed: " + letter->first;
    // Unlike in LoseArticle, `is_article` stays set: a further copy from the list is still
    // expected to be recognized as a repeat.
    ASSERT_NE(home.news_spool->WithdrawArticle(home.news->FindByMessageId(letter->first)->number, false),
              Found::kFailed);
  }

  // ---- The files

  void Rebuild() {
    const bool is_mail = random() % 2;
    trace = is_mail ? "mail is rebuilt" : "news are rebuilt";
    const DataPaths paths = DataPaths::Read(settings);
    files.Close();
    ASSERT_EQ(files.SignOn(paths, names[kAnn], ""), UserFiles::SignedOn::kDone);
    ASSERT_TRUE(is_mail ? SalvageMail(paths).has_value() : SalvageNews(paths).has_value());
    ASSERT_TRUE(files.Open());
    Refresh();
  }

  // What lay in a waste basket, was filed or opened comes back to the in trays of all who once had it. A user whose
  // mail always went to others as well can't be told from them.
  void RebuildWithoutIndex() {
    // `had` is what each user has outside the waste basket before the rebuild, `has` what is found
    // afterwards. `known` are the users with a copy that was theirs alone, by which the salvage
    // can tell them from others.
    std::map<std::uint16_t, std::set<std::string>> had, has;
    Users known;
    for (const auto& [id, letter] : letters)
      for (const Copy& copy : letter.copies) {
        if (copy.sharers.size() == 1) known.insert(*copy.sharers.begin());
        for (std::uint16_t user : copy.holders)
          if (!copy.is_wasted) had[user].insert(id);
      }
    const DataPaths paths = DataPaths::Read(settings);
    files.Close();
    ASSERT_TRUE(DeleteFile(paths.MailBase()));
    ASSERT_EQ(files.SignOnUnchecked(paths, {.name = names[kAnn]}), UserFiles::SignedOn::kDone);
    ASSERT_TRUE(SalvageMail(paths) && files.Open());
    for (const auto& [user, name] : names) {
      const std::vector<MailBase::UserMessage> messages = home.mail->WalkUserMessages(user).value();
      for (const MailBase::UserMessage& message : messages) has[user].insert(IdOf(message.message));
      // An earlier rebuild has noted what was filed then.
      for (const std::string& id : had[user])
        for (const StoredRecord& record : ItemsOf(id))
          if (ItemRecord(record.bytes).state() == ItemState::kFiled && CopyOf(record).holders.contains(user))
            has[user].insert(id);
      // Losses are checked only for users who can be told apart, gains for everybody. Gains are
      // measured against `received`, not `had`, because deleted letters may come back, but only to
      // somebody who once had them.
      if (known.contains(user)) {
        for (const std::string& id : had[user])
          EXPECT_TRUE(has[user].contains(id)) << name << " " << id << " " << testing::PrintToString(letters[id].copies);
      }
      for (const std::string& id : has[user]) EXPECT_TRUE(received[user].contains(id)) << name << " " << id;
    }
  }

  void ExpectAllIsRight() {
    using Items = std::set<std::pair<std::uint32_t, std::uint16_t>>;
    std::map<std::uint16_t, Items> trays;
    for (const auto& [id, letter] : letters) {
      // Must run after every step: sharers disappear from the model when copies are deleted, and
      // `received` has to remember them for the last rebuild.
      for (const Copy& copy : letter.copies)
        for (std::uint16_t user : copy.sharers) received[user].insert(id);
      // A multiset, because a user can have several copies that look alike and their number
      // counts, while their order doesn't.
      std::multiset<Copy> stored;
      for (const StoredRecord& record : ItemsOf(id)) {
        const ItemRecord item(record.bytes);
        const Copy copy = CopyOf(record);
        stored.insert(copy);
        EXPECT_EQ(IdOf(item.message()), id);
        if (item.state() != ItemState::kInTray) continue;
        for (const auto& [user, name] : names) {
          const bool has_it = copy.holders.contains(user);
          if (has_it) trays[user].emplace(item.message(), item.recipient());
          // Members may also read what belongs to the workgroup, but only once it has been read.
          // Until then it is for its holders alone.
          const bool is_shared = item.owner() == kParents && parents.contains(user) && item.Is(ItemRecord::kRead);
          // Compared for equality, so it fails both when a holder can't read an item and when
          // anybody else can.
          EXPECT_EQ(MayRead(user, item), has_it || is_shared) << name << " " << id;
        }
      }
      EXPECT_EQ(stored, std::multiset<Copy>(letter.copies.begin(), letter.copies.end())) << id;
    }
    for (const auto& [user, name] : names) {
      Items shown;
      const std::vector<MailBase::UserMessage> messages = home.mail->WalkUserMessages(user).value();
      for (const MailBase::UserMessage& message : messages) shown.emplace(message.message, message.recipient);
      // What another mail program would be offered must be exactly the user's in tray items, with
      // nothing filed or wasted among them.
      EXPECT_EQ(shown, trays[user]) << name;
    }
  }

  // Seeded with the test's parameter, so a failing run can be repeated by running the same seed.
  // An additional draw anywhere changes the rest of the story.
  std::mt19937 random{GetParam()};
  std::map<std::uint16_t, std::string> names{{kAnn, "ann"}};
  std::uint16_t last_user = kAnn;
  std::map<std::uint16_t, std::set<std::string>> received;  // by each user, ever
  std::map<std::uint16_t, Texts> former_names;
  Users parents, fair;
  Letters letters;
  unsigned serial = 0;
  std::string trace;
};

TEST_P(HouseholdRun, NobodyLosesOrGainsALetter) {
  constexpr int kSteps = 300;
  std::string story;
  // Stops at the first failure, since the model and the files no longer agree after it and later
  // steps would only fail in turn.
  for (int step = 0; step < kSteps && !HasFailure(); ++step) {
    trace.clear();
    // The number of cases sets how often something happens: of 36, UseOne has 15 (17 to 31),
    // Arrive 6 and ImportOne 3. A case taken for something new comes out of the share of UseOne.
    switch (random() % 36) {
      case 0:
        Rename();
        break;
      case 1:
        MoveOut();
        break;
      case 2:
        // Keeps the household at three users at most, so a new one comes only after somebody has
        // moved out.
        if (names.size() < 3) AddUser("new" + std::to_string(++serial));
        break;
      case 3:
        EmptyWaste(AnyUser());
        break;
      case 4:
        CollectFromHere();
        break;
      case 5:
        LoseArticle();
        break;
      case 6:
        KillArticle();
        break;
      case 7:
        if (random() % 2) Rebuild();
        break;
      case 32:
      case 33:
        JoinOrLeave();
        break;
      case 34:
        RouteFair();
        break;
      case 35:
        RemoveTag();
        break;
      case 8:
      case 9:
      case 10:
        ImportOne();
        break;
      case 11:
      case 12:
      case 13:
      case 14:
      case 15:
      case 16:
        Arrive();
        break;
      default:
        UseOne();
    }
    if (!trace.empty()) story += std::to_string(step) + " " + trace + "\n";
    ExpectAllIsRight();
  }
  // Only at the end, because deleted and opened letters come back with it and the model no longer
  // fits.
  if (!HasFailure()) RebuildWithoutIndex();
  if (HasFailure()) std::fprintf(stderr, "%s", story.c_str());
}
// The end of the range is excluded: seeds 1 and 2 run normally, and 1 to 199 if the variable is
// set, whatever its value.
INSTANTIATE_TEST_SUITE_P(Seeds, HouseholdRun, testing::Range(1u, std::getenv("LARKMOOR_LONG_TESTS") ? 200u : 3u));

}  // namespace
}  // namespace items
