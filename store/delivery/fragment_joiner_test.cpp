/*
 * Stores fragments in a mail base, lets the joiner work on their sets, and checks the whole
 * messages and the waste basket. Most tests go through Add, which joins after each arrival, as
 * delivery would. NeverMixesTwoLetters instead stores a whole case first and joins once. As the
 * joiner moves used fragments to the waste basket, the growth of Wasted() tells whether a join
 * took place, and LastMessage() then finds the result.
 */
#include "store/delivery/fragment_joiner.h"

#include "core/records/file_transaction.h"
#include "store/spool/testing/mail_spool_fixture.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;

class FragmentJoinerTest : public MailSpoolFixture {
 protected:
  // Stores it, and joins what it completes.
  std::uint32_t Add(const Texts& header, const Texts& body) {
    // Join is called after each message, even one that belongs to no set, and must succeed when
    // there is nothing to join. If `copies` is empty, the copies that TestMail sets up are kept.
    TestMail mail(header, body);
    if (!copies.empty()) mail.filing.copies = copies;
    std::optional<MailSpool::Added> added = spool.AddMessage(mail.filing);
    EXPECT_TRUE(added);
    EXPECT_TRUE(joiner.Join(added->set));
    ExpectSound();
    return added->message;
  }
  // Each fragment arrives later than the one before.
  Texts Fragment(const std::string& name, const std::string& subject, const Texts& more) {
    // The hour is put behind a "1", so the first fragment comes at 11:00 and the ninth at 19:00. A
    // tenth would get "110:00:00", so longer tests must set `hour` back to 0.
    std::string time = std::to_string(++hour);
    Texts lines{"Received: by mail.example.com with POP3 id <" + name + "@mail.example.com> for <ben@example.com>;",
                " Tue, 15 Dec 1998 1" + time + ":00:00 +0000", "From: ann@example.com", "Subject: " + subject,
                "Message-ID: <" + name + "@example.com>"};
    lines.insert(lines.end(), more.begin(), more.end());
    return lines;
  }
  Texts Partial(int number, int total, const std::string& id = "set") {
    return Fragment(id + std::to_string(number), "part " + std::to_string(number) + " of it",
                    {"Content-Type: message/partial; id=" + id + "; number=" + std::to_string(number) +
                     "; total=" + std::to_string(total)});
  }
  // It counts the whole basket, so a test with several cases must compare it with the count
  // before.
  std::size_t Wasted() {
    TrayKey key(Tray::kWasteBasket);
    std::size_t count = 0;
    for (Found found = key.Seek(base, TrayOrder::kArrival); found == Found::kFound;
         found = key.Next(base, TrayOrder::kArrival))
      ++count;
    return count;
  }
  // Takes the highest number, as the order of arrival goes by other keys than the number. It is 0
  // for an empty base.
  std::uint32_t LastMessage() {
    std::uint32_t last = 0;
    TrayKey key(Tray::kAll);
    for (Found found = key.Seek(base, TrayOrder::kArrival); found == Found::kFound;
         found = key.Next(base, TrayOrder::kArrival))
      last = std::max(last, key.message());
    return last;
  }

  int hour = 0;
  std::vector<MailCopy> copies;  // of each fragment
  FragmentJoiner joiner{spool, "home.local"};
};

TEST_F(FragmentJoinerTest, JoinsWhateverTheOrder) {
  Add(Partial(3, 3), {"third"});
  Add(Partial(1, 3), {"Content-Type: text/plain; charset=us-ascii", "Subject: The whole", "", "first"});
  // Part 2 is still missing, so parts 3 and 1 must stay where they are.
  EXPECT_EQ(Wasted(), 0u);
  Add(Partial(2, 3), {"second"});
  EXPECT_EQ(Wasted(), 3u);

  Texts lines = Read(LastMessage());
  ASSERT_GT(lines.size(), 4u);
  // "home.local" is the domain given to the joiner, which puts a line of its own on top.
  EXPECT_TRUE(lines[0].starts_with("Received: by home.local with POP3 (MIME) id <")) << lines[0];
  auto head = std::ranges::find(lines, "From: ann@example.com");
  ASSERT_NE(head, lines.end());
  Texts rest(head, lines.end());
  std::erase_if(rest, [](const std::string& line) { return line.starts_with("Message-ID: "); });
  // The sender comes from the fragments, while type and subject come from the header enclosed in
  // part 1: "The whole" replaces "part 1 of it". The ids of the other parts are kept in lines of
  // their own. The bodies follow by number, though part 3 came first.
  EXPECT_EQ(rest, (Texts{"From: ann@example.com", "X-Message-ID-part-3: <set3@example.com>",
                         "X-Message-ID-part-2: <set2@example.com>", "Content-Type: text/plain; charset=us-ascii",
                         "Subject: The whole", "MIME-Version: 1.0", "", "first", "second", "third"}));
}

TEST_F(FragmentJoinerTest, JoinsSetsWithinSets) {
  Add(Partial(1, 2, "outer"), {"Content-Type: text/plain", "Message-ID: <whole@example.com>", "", "one"});
  Add(Partial(1, 2, "inner"), {"Content-Type: message/partial; id=outer; number=2; total=2", "", "two"});
  Add(Partial(2, 2, "inner"), {"three"});
  // The two inner parts give a message that is itself part 2 of "outer". Join goes on with that
  // set and completes it with the part stored first. In the basket lie outer 1, inner 1, inner 2
  // and the message joined from the inner ones.
  EXPECT_EQ(Wasted(), 4u);
  Texts lines = Read(LastMessage());
  EXPECT_EQ(Texts(std::ranges::find(lines, ""), lines.end()), (Texts{"", "one", "two", "three"}));
  // The whole is known by the Message-ID in the header enclosed in part 1, not by that of a
  // fragment.
  EXPECT_NE(base.FindByMessageId("<whole@example.com>")->number, 0u);
}

// Such fragments enclose no header. That of the first serves the whole, so its type and its
// subject with "[1/2]" appear once, and the empty line after "begin" must remain a part of the
// text.
TEST_F(FragmentJoinerTest, JoinsTextsCountedBySubject) {
  Texts type{"Content-Type: text/plain; charset=iso-8859-2"};
  Add(Fragment("a", "plan.zip [1/2]", type), {"begin 644 plan.zip", "", "M1"});
  Add(Fragment("b", "plan.zip [2/2]", type), {"M2", "end"});
  EXPECT_EQ(Wasted(), 2u);
  Texts lines = Read(LastMessage());
  EXPECT_EQ(Texts(std::ranges::find(lines, ""), lines.end()), (Texts{"", "begin 644 plan.zip", "", "M1", "M2", "end"}));
  EXPECT_EQ(std::ranges::count(lines, type[0]), 1);
  EXPECT_EQ(std::ranges::count(lines, "Subject: plan.zip [1/2]"), 1);
}

TEST_F(FragmentJoinerTest, JoinsTextsOnlyIfTheFirstHeaderSuitsAll) {
  const Texts latin{"Content-Type: text/plain; charset=ISO-8859-1"},
      ascii{"Content-Type: text/plain; charset=us-ascii"}, utf8{"Content-Type: text/plain; charset=utf-8"},
      unlabelled{"Content-Type: text/plain"}, one_file{"Content-Type: text/csv; name=a.csv"},
      other_file{"Content-Type: text/csv", "Content-Disposition: attachment; filename=b.csv"};
  int letter = 0;
  // The whole is labelled by the first header alone. ASCII text is also valid ISO-8859-1, so that
  // label suits both, but it would garble UTF-8. Two different file names mean two files, even if
  // the subjects count them as one.
  for (const auto& [first, next, is_joined] : {std::tuple{latin, latin, true},
                                               {latin, ascii, true},
                                               {latin, unlabelled, true},
                                               {unlabelled, ascii, true},
                                               {latin, utf8, false},
                                               {ascii, utf8, false},
                                               {one_file, one_file, true},
                                               {one_file, other_file, false}}) {
    const std::size_t wasted = Wasted();
    // Sixteen fragments follow in all, more than the hours of Fragment() allow without a new
    // start.
    hour = 0;
    // Each case gets its own letter, "Letter a", "Letter b" and so on, so that fragments left by
    // one case can't complete the next. substr(7) takes that letter for the Message-IDs.
    const std::string subject = "Letter " + std::string(1, char('a' + letter++));
    Add(Fragment(subject.substr(7) + "1", subject + " (1/2)", first), {"one"});
    Add(Fragment(subject.substr(7) + "2", subject + " (2/2)", next), {"two"});
    EXPECT_EQ(Wasted() - wasted, is_joined ? 2u : 0u) << first.back() << " and " << next.back();
  }
}

TEST_F(FragmentJoinerTest, LeavesAloneWhatOnlyLooksLikeFragments) {
  Add(Fragment("a", "Invoice 1/1", {}), {"Hello"});
  Texts photos{"MIME-Version: 1.0", "Content-Type: multipart/mixed; boundary=x"};
  // The joiner's transactions run within this one. Where it finds nothing to join, it must not
  // leave one uncommitted, or this Commit would fail.
  core::FileTransaction import({&base, &spool});
  Add(Fragment("b", "Holiday 1/2", photos), {"--x", "", "a photo", "--x--"});
  Add(Fragment("c", "Holiday 2/2", photos), {"--x", "", "another", "--x--"});
  EXPECT_TRUE(import.Commit()) << "the rest of an import is stored";
  Add(Fragment("d", "Plan 1/2", {}), {"Hello"});
  Texts stranger = Fragment("e", "Plan 2/2", {});
  // Element 2 is the "From:" line, as the "Received:" field takes up two. Subject and count fit,
  // and only the sender tells the two apart.
  stranger[2] = "From: eve@example.net";
  Add(stranger, {"Hello"});
  EXPECT_EQ(Wasted(), 0u);
}

// Each section is its number, its letter and the minute in which it was sent. Those that are left are never lost.
TEST_F(FragmentJoinerTest, NeverMixesTwoLetters) {
  struct Section {
    int number;
    std::string text;
    int minute;
  };
  // `joined` has the bodies expected of whole messages, in the order of their numbers. `left`
  // counts the fragments that remain outside the waste basket.
  struct Case {
    const char* name;
    bool is_partial;
    std::vector<Section> arrivals;
    std::vector<Texts> joined;
    int left;
  };
  constexpr int kMonth = 30 * 24 * 60;
  const std::vector<Case> cases{
      {"a section came twice", true, {{1, "a", 0}, {2, "a", 0}, {2, "a", 0}, {3, "a", 0}}, {{"1a", "2a", "3a"}}, 0},
      {"a stranger's section", true, {{1, "a", 0}, {2, "a", 0}, {1, "x", 1}, {3, "a", 0}}, {}, 4},
      {"a section was posted again",
       false,
       {{1, "a", 0}, {3, "a", 0}, {1, "a", 9}, {2, "a", 9}},
       {{"1a", "2a", "3a"}},
       0},
      {"a stranger's section by subject", false, {{1, "a", 0}, {2, "a", 0}, {2, "x", 1}, {3, "a", 0}}, {}, 4},
      {"the first letter's end is late",
       false,
       {{1, "a", 0}, {2, "a", 0}, {1, "b", 5}, {2, "b", 5}, {3, "b", 5}, {3, "a", 0}},
       {{"1a", "2a", "3a"}, {"1b", "2b", "3b"}},
       0},
      {"an old section was left over",
       false,
       {{2, "a", 0}, {3, "a", 0}, {1, "b", kMonth}, {2, "b", kMonth}, {3, "b", kMonth}},
       {{"1b", "2b", "3b"}},
       2},
  };
  for (const Case& with : cases) {
    const std::string subject = with.name;
    // The cases share one base, so only messages with higher numbers belong to this case.
    const std::uint32_t before = LastMessage();
    const std::size_t wasted = Wasted();
    // All are collected before any is joined.
    std::uint32_t set = 0;
    int name = 0;
    for (const Section& section : with.arrivals) {
      const std::string number = std::to_string(section.number);
      // The counter gives a section that comes twice a new Message-ID, so it is stored as a
      // message of its own. Minutes become seconds: kMonth is 43200 minutes, or 2592000 seconds
      // later.
      Texts header{"From: ann@example.com", "Subject: " + subject + (with.is_partial ? "" : " (" + number + "/3)"),
                   "Date: " + (TimeValue(913716000) + section.minute * 60).FormatRfc822(),
                   "Message-ID: <" + std::to_string(++name) + subject + "@example.com>"};
      if (with.is_partial)
        header.push_back("Content-Type: message/partial; id=\"" + subject + "\"; total=3; number=" + number);
      Texts body{number + section.text};
      // Section 1 of a partial message must begin with the enclosed header and its empty line, or
      // "1a" would stand where that header is expected.
      if (with.is_partial && section.number == 1) body.insert(body.begin(), {"Content-Type: text/plain", ""});
      TestMail mail(header, body);
      // The sections of a case share one subject or id, so the set of the last one serves for all.
      set = spool.AddMessage(mail.filing)->set;
    }
    EXPECT_TRUE(joiner.Join(set));
    std::vector<Texts> joined;
    int left = 0;
    for (std::uint32_t message = before + 1; message <= LastMessage(); ++message) {
      StoredRecord record;
      if (base.FindItem(message, 1, record) != Found::kFound ||
          ItemRecord(record.bytes).state() == ItemState::kWasteBasket)
        continue;
      const Texts lines = Read(message);
      const Texts body(std::ranges::find(lines, "") + 1, lines.end());
      // A fragment still carries the number of its set, while a whole message has 0.
      if (ItemRecord(record.bytes).set())
        ++left;
      else
        joined.push_back(body);
    }
    EXPECT_EQ(joined, with.joined) << with.name;
    EXPECT_EQ(left, with.left) << with.name;
    // All that isn't left must be in the basket, the repeated sections too: in the first case four
    // are wasted, though the message is made of three.
    EXPECT_EQ(Wasted() - wasted, with.arrivals.size() - with.left) << with.name;
  }
  ExpectSound();
}

TEST_F(FragmentJoinerTest, TheWholeGoesToThoseWhoGotAllParts) {
  const std::uint32_t ann = base.CreateBox("Ann's", 1)->id, ben = base.CreateBox("Ben's", 2)->id;
  const auto in_tray_of = [](std::uint16_t seat, std::uint32_t box) {
    return MailCopy{.seat = seat, .box = box, .state = ItemState::kInTray};
  };
  copies = {in_tray_of(1, ann)};
  Add(Partial(1, 2), {"Content-Type: text/plain", "", "first"});
  copies = {in_tray_of(2, ben)};
  const std::uint32_t strange = Add(Partial(2, 2), {"second"});
  // Ann has only part 1 and Ben only part 2. A whole would show each of them text that they never
  // got.
  EXPECT_EQ(Wasted(), 0u);

  // Once that part has gone, Ann's own completes the set.
  ASSERT_EQ(base.MoveItem(strange, 1, {ItemState::kInTray, ItemState::kWasteBasket, 2, ben}),
            MailBase::MoveResult::kMoved);
  copies = {in_tray_of(1, ann)};
  Add(Partial(2, 2), {"second"});
  EXPECT_EQ(Read(LastMessage()).back(), "second");
  EXPECT_EQ(Item(LastMessage()).box(), ann);
  // These are Ben's part, moved by hand above, and Ann's two, discarded by the joiner.
  EXPECT_EQ(Wasted(), 3u);
}

}  // namespace
}  // namespace store
