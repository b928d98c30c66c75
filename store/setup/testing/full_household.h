// For tests of the rebuilds: an installation of three users that has something of everything, and what is in it as
// text.
#pragma once

#include <map>

#include "core/kit/kit.h"
#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "message/body/chunk_reader.h"
#include "store/records/packed_key.h"
#include "store/setup/create_installation.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace store {

using Texts = std::vector<std::string>;

// ---- Making it

class FullHousehold {
 public:
  // Returns the names of the steps that failed.
  static Texts Make(const std::string& folder) {
    // The order matters: the paths come from the settings that CreateInstallation fills, users
    // must exist before mail is sent to them, and groups and articles before Ben and Cleo mark
    // them. A failed step is noted and the rest still runs, so an empty list means that all went
    // well.
    SetProgramKind(ProgramKind::kMail);
    ProfileStore settings;
    FullHousehold household;
    household.Expect(CreateInstallation({folder, "Ann", "ann", "example.com", ""}, settings), "installation");
    household.paths_ = DataPaths::Read(settings);
    household.AddUsers();
    household.Open();
    household.AddMail();
    household.AddNews();
    for (const char* name : {"ben", "cleo"}) {
      household.Open(name);
      household.MarkArticles();
    }
    return household.failed_;
  }

 private:
  const Installation& home() { return files_.installation(); }
  MailBase& mail() { return *home().mail; }
  void Expect(bool done, const char* step) {
    if (!done) failed_.push_back(step);
  }
  void Open(const char* name = "ann") {
    // Also switches to another user, as files_ is used again. The folder is asked for after the
    // sign-on and created before the files are opened.
    Expect(files_.SignOn(paths_, name, "") == UserFiles::SignedOn::kDone, "sign on");
    Expect(CreateDirectoryPath(files_.folder()) && files_.Open(), "open");
  }

  void AddUsers() {
    Open();
    for (const auto& [number, name] : {std::pair{2, "ben"}, {3, "cleo"}}) {
      AdminEntry user;
      user.number = static_cast<std::uint16_t>(number);
      user.name = name;
      user.is_email_name = user.signs_on_alone = true;
      Expect(home().admin->WriteUser(user, ""), name);
    }
    Expect(home().admin->WriteEmailName("family", {1, 2, 3}) && mail().EnsureSeatBoxes(3), "family");
  }

  std::uint32_t Receive(const std::string& name, const Texts& to, Texts more = {}, bool is_whole = true) {
    Texts lines{"From: Dora <dora@example.org>", "Message-ID: <" + name + "@example.org>", "Subject: " + name,
                "To: " + to.front(), "Date: Tue, 15 Dec 1998 10:00:00 +0100"};
    lines.insert(lines.end(), more.begin(), more.end());
    TextBlocks body;
    // The numbers run 0, 7919, 5831 and so on; all 40 differ, and they are the same in each run.
    for (int line = 0; line < 40; ++line) body.Append(name + std::to_string(line * 7919 % 10007));
    Texts recipients;
    for (const std::string& address : to) recipients.push_back("<" + address + ">");
    Expect(ReceiveTestMail(home(), lines, body, recipients, is_whole), name.c_str());
    return mail().FindByMessageId("<" + name + "@example.org>")->number;
  }
  // Acts on recipient 1, the first item of a letter, whoever it is addressed to. The seat tells
  // who reads it, and the box is the first of that seat.
  void Read(std::uint32_t message, std::uint16_t seat) {
    const std::uint32_t box = mail().GetSeatBoxes(seat)->front().id;
    Expect(mail().SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, message, 1, seat, box).has_value(), "read");
  }
  // State, seat and box are taken from the stored item, so the caller names only the target. As in
  // Read, the item is that of recipient 1.
  void Move(std::uint32_t message, ItemState to, std::uint32_t box = 0) {
    StoredRecord record;
    Expect(mail().FindItem(message, 1, record) == Found::kFound, "find");
    const ItemRecord item(record.bytes);
    const MailBase::Move move{item.state(), to, item.seat(), item.box(), box};
    Expect(mail().MoveItem(message, 1, move) == MailBase::MoveResult::kMoved, "move");
  }

  void AddMail() {
    Receive("first family", {"family@example.com"});  // The first to name the boxes of Ben and Cleo.
    const std::uint32_t secret = mail().WriteNamedEntry("secret", 1, {1})->id;
    const std::uint32_t plans = mail().WriteNamedEntry("plans", 2, {1, 2})->id;
    const std::uint32_t travel = mail().CreateBox("Travel", 1)->id, short_lived = mail().CreateBox("Short", 2)->id;
    const MailBox ann = mail().GetSeatBoxes(1)->front(), ben = mail().GetSeatBoxes(2)->front();
    Expect(mail().UpdateBox(ann.id, {.item_owner = 1, .item_access = 2, .tags = {secret}}) &&
               mail().UpdateBox(travel, {.ignore_addresses = true, .item_owner = 1, .tags = {plans}}) &&
               mail().ReplaceRules(travel, 1, {{.kind = 1, .text = "s=travel"}}) &&
               mail().ReplaceRulePages(true, {{.kind = 2, .text = "spam@example.net"}}),
           "settings");

    // One item in two boxes of seat 2. Ben reads it, then the second box is deleted, so the item
    // can go on naming a box that no longer exists.
    Expect(home().mail_spool->AddMessage(Filing("short-lived", {ben.id, short_lived})).has_value(), "several");
    Read(mail().FindByMessageId("<short-lived@example.org>")->number, 2);
    Expect(mail().DeleteBox(short_lived), "delete box");

    for (const char* user : {"ann", "ben", "cleo"}) Receive(user, {std::string(user) + "@example.com"});
    for (const char* gone : {"gone1", "gone2", "gone3"})
      Move(Receive(gone, {"ann@example.com"}), ItemState::kWasteBasket);
    Expect(mail().EmptyWasteBasket(1, {}).has_value(), "empty");
    Read(Receive("claimed", {"family@example.com"}), 3);
    // Answers a letter deleted just above, so its reference leads to an id without a letter.
    Receive("answer", {"ben@example.com"}, {"In-Reply-To: <gone2@example.org>"});
    // The next three leave one item each in the pending, filed and waste basket states. Cleo's
    // stays in the basket, because only seat 1 is emptied below.
    Move(Receive("pending", {"ann@example.com"}), ItemState::kPending, travel);
    Move(Receive("filed", {"ben@example.com"}), ItemState::kFiled);
    Move(Receive("waste", {"cleo@example.com"}), ItemState::kWasteBasket);
    Expect(mail().ReplaceItemTags(Receive("tagged", {"ben@example.com"}), 1, {plans}) == Found::kFound, "tag");
    // The id in this Received line differs from the letter's own Message-ID, and it is the one
    // looked up for SetMirrored. The letter has to come in first for that to be found.
    const std::string fetched =
        "Received: from pop.example.org by home with POP3 id <17.ann@pop.example.org>; " + CurrentTime().FormatRfc822();
    Receive("beginning", {"ann@example.com"}, {fetched}, false);
    Expect(mail().SetMirrored({mail().FindByMessageId("<17.ann@pop.example.org>")->number}, true), "mirrored");

    SendMail("waiting", 1);
    AddKeptText(2, "unsent edit");
    // Nothing may be received after this, or the highest number would belong to a letter again.
    Move(Receive("last", {"ann@example.com"}), ItemState::kWasteBasket);  // The highest number is gone.
    Expect(mail().EmptyWasteBasket(1, {}).has_value(), "empty");
  }

  // A letter in several boxes of one seat.
  MailFiling Filing(const std::string& name, const std::vector<std::uint32_t>& boxes) {
    // The filing points to header_, so header and lines are members that outlive this call. The
    // next call overwrites them; a filing has to be used up before that.
    lines_ = {"From: dora@example.org", "Message-ID: <" + name + "@example.org>", "Subject: " + name};
    header_ = MessageHeader();
    header_.ParseHeaders(lines_);
    MailFiling filing;
    filing.header = &header_;
    filing.text = {.header = lines_, .has_empty_line = true};
    filing.copies = {{.flags = ItemRecord::kSeveralBoxes, .seat = 2, .state = ItemState::kInTray, .boxes = boxes}};
    return filing;
  }

  // To somebody outside and to Ben, whose copy waits in the out tray, too.
  void SendMail(const std::string& name, std::uint16_t seat) {
    // Unlike Receive, this files through FileWritten, for the seat of the writer. The body and the
    // stored copy have different texts, so mixing them up would show in DescribeMail.
    const Texts lines{"From: ann@example.com", "To: dora@example.org, ben@home.local", "Subject: " + name,
                      "Message-ID: <" + name + "@example.com>"};
    MessageHeader header;
    header.ParseHeaders(lines);
    TextBlocks body, draft;
    body.Append("text");
    draft.Append("what the writer keeps");
    LocalDelivery delivery(home(), header, lines);
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body, .stored_copy = &draft};
    const auto stored = MailIntake(home()).Store(delivery, [&] { return delivery.FileWritten({.seat = seat}); });
    Expect(stored.has_value(), "written");
    // The recipient numbers are collected first and the items moved afterwards, so none changes
    // while the visit runs. If nothing was stored, the list stays empty and the loop never touches
    // `stored`.
    std::vector<std::uint16_t> copies;
    Expect(stored && mail().VisitItems(stored->message,
                                       [&](StoredRecord& record) {
                                         copies.push_back(ItemRecord(record.bytes).recipient());
                                         return true;
                                       }),
           "copies");
    for (std::uint16_t copy : copies)
      Expect(mail().MoveItem(stored->message, copy, {ItemState::kFiled, ItemState::kOutTray, seat}) ==
                 MailBase::MoveResult::kMoved,
             "out tray");
  }

  void AddKeptText(std::uint16_t seat, const std::string& text) {
    constexpr std::size_t kLastMessage = 24;
    // The key goes to the mail base and the text to the spool, so one transaction covers both.
    // Commit comes last in the chain below and isn't reached when a write fails.
    FileTransaction change({&mail(), home().mail_spool});
    std::string bytes(ItemRecord::kFixedLength, '\0');
    ItemRecord item(bytes);
    item.message() = mail().NextSerial(kLastMessage);
    item.seat() = seat;
    // Four bytes of message number and two of the seat, filled up with zeros to the key length of
    // the index. DescribeMail takes the key apart at the same places.
    std::string key = PackKey(item.message().value(), seat);
    key.resize(mail().KeyLength(mail_index::kKeptTexts));
    TextBlocks lines;
    lines.Append(text);
    Expect(mail().AddKey(mail_index::kKeptTexts, key) &&
               home().mail_spool->WriteMessageTexts({bytes}, {.body = &lines}) && change.Commit(),
           "kept text");
  }

  void AddNews() {
    NewsBase& news = *home().news;
    // Replacing a rating is expected to give a new number, one higher, instead of keeping the old
    // one. If both calls fail, both numbers are 0 and the check fails, since 0 isn't 0 + 1.
    const std::uint32_t service = news.ReplaceRating(0, kRatingService).value_or(0);
    const std::uint32_t second = news.ReplaceRating(service, kRatingService).value_or(0);
    Expect(second == service + 1 && news.SetCollectionTime(TimeValue(913'000'000)), "rating service");
    // Made from single characters, because a literal would end at its first zero byte. The number
    // of the newer service goes into it.
    const std::string ratings{'\0', '\1', char(second), '\0', '\0', '\1', '2'};
    Expect(news.StoreGroup({.name = "alt.strong", .ratings = ratings, .servers = 1}).has_value(), "rated group");
    // The readers are 1 and 3; Ben is left out, though he marks articles later. No article is
    // filed in news.empty.
    for (const char* name : {"news.test", "news.empty", "!cooks", "news.left"}) {
      const auto group = news.StoreGroup({.name = name, .keep_period = 30 * 86400, .servers = 3});
      Expect(group && news.Subscribe(*group) && news.AddReader(*group, 1) && news.AddReader(*group, 3), name);
      if (group) groups_[name] = *group;
    }
    Expect(news.SetGroupInfo(groups_["news.test"], {.flags = NewsGroup::kModerated, .keep_period = 40 * 86400}),
           "info");
    // Articles 0, 3, 6 and so on go to !cooks, the other 20 to both news.test and news.left.
    for (int i = 0; i < 30; ++i) FileArticle(i);
    // The last articles are noted before 29 is unfiled, so news.test names one that is gone, and
    // news.empty one that was never filed here.
    Expect(news.SetLastArticle(groups_["news.test"], 4711, "<29@example.org>") &&
               news.SetLastArticle(groups_["news.empty"], 99, "<elsewhere@example.org>"),
           "last article");
    for (int gone : {3, 29}) Expect(home().news_spool->UnfileArticle(Number(gone)).has_value(), "unfile");
    // Article 3 is gone by now, but 6 and 7 refer to it, and its id still has to lead to a number
    // for the thread kill.
    Expect(home().news_spool->WithdrawArticle(Number(4), false) == Found::kFound &&
               home().news_spool->KeepArticle(Number(5), true) == Found::kFound && news.AddThreadRequest(Number(6)) &&
               news.AddThreadKill(Number(7), groups_["news.test"]) &&
               news.AddThreadKill(Number(3), groups_["!cooks"]) &&
               news.AddRequest("<wanted@example.org>", ArticleRequest::kAll, 1) &&
               news.StoreServer({.number = 1, .host = "news.example.org", .last_group_list = TimeValue(913'000'000)}),
           "marks");
    // One rule is for a group that is left afterwards.
    KillRules::List rules;
    for (const char* name : {"news.test", "news.left"})
      rules.push_back(KillRule::Make(groups_[name], KillRule::kSubject, 0, "make money").value());
    Expect(news.SaveKillRules(rules) && news.Unsubscribe(groups_["news.left"]), "kill rules");
  }
  void FileArticle(int i) {
    // Each article refers to a lost id and to article i / 2, so 7 hangs below 3, 3 below 1 and 1
    // below 0; article 0 names itself.
    const Texts lines{"From: dora@example.org", "Subject: plan " + std::to_string(i), "Message-ID: " + Id(i),
                      "References: <lost@example.org> " + Id(i / 2),
                      i % 3 ? "Newsgroups: news.test,news.left" : "X-Mailing-Lists: !cooks"};
    MessageHeader header(true);
    header.ParseHeaders(lines);
    // Arrival runs against the numbers: article 0 came 3600 seconds ago, article 29 came 3600 + 60
    // * 29 = 5340 seconds ago. Order by time thus can't be mistaken for order by number.
    header.received_time = CurrentTime() - (3600 + 60 * i);
    TextBlocks body;
    body.Append("Hello " + std::to_string(i));
    Expect(
        home().news_spool->FileArticle({&header, {.header = lines, .has_empty_line = true, .body = &body}}).has_value(),
        "article");
  }
  static std::string Id(int i) { return "<" + std::to_string(i) + "@example.org>"; }
  std::uint32_t Number(int i) { return home().news->FindByMessageId(Id(i))->number; }

  // Needs the group numbers from AddNews and writes to the file of whoever is signed on. Articles
  // 7, 8 and 10 aren't among those unfiled or withdrawn.
  void MarkArticles() {
    UserNewsFile& marks = *home().user_news;
    Expect(marks.SetMarked(Number(8)) && marks.SetState(groups_["news.test"], Number(10), 1) &&
               marks.AddThreadMark(Number(7), UserNewsFile::kKilled),
           "marks of a user");
  }

  static constexpr char kRatingService[] =
      "((PICS-version 1.1)(rating-system \"http://example.org/\")(rating-service \"http://example.org/r\")(name "
      "\"Example\")(category(transmit-as \"l\")(name \"Language\")(label(name \"Mild\")(value 1))(label(name "
      "\"Strong\")(value 2))))";

  DataPaths paths_;
  UserFiles files_;
  std::map<std::string, std::uint32_t> groups_;
  Texts lines_, failed_;
  MessageHeader header_;
};

// ---- Describing it: whatever has a number is named by it

inline std::string Join(const auto& values) {
  // Gives "{1,2,3}" for three values and "{}" for none.
  std::string text;
  for (const auto& value : values) text += (text.empty() ? "" : ",") + std::to_string(value);
  return "{" + text + "}";
}

inline std::string TextOf(SpoolFile& spool, std::uint32_t message, bool stored_copy = false) {
  // Gives length and hash: the lines "ab" and "c" are joined to "ab|c|", which has length 5, and
  // the bars keep them apart from "a" and "bc". std::hash need only agree within one run of a
  // program, so compare descriptions in the process that made them and don't store them.
  std::optional<StoredText> text = spool.ReadMessage(message, stored_copy);
  if (!text || !text->found) return "no text";
  ChunkReader reader(text->lines);
  std::string lines;
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) lines += std::string(line) + "|";
  return std::to_string(lines.size()) + ":" + std::to_string(std::hash<std::string>()(lines));
}

inline Texts DescribeMail(const Installation& home) {
  MailBase& mail = *home.mail;
  Texts texts;
  for (std::uint16_t seat = 1; seat <= 3; ++seat) {
    // Kept in a variable, as a loop over value() of a temporary would, before C++23, run over a
    // list already destroyed.
    const std::vector<MailBox> boxes = mail.GetSeatBoxes(seat).value();
    for (const MailBox& box : boxes)
      texts.push_back("box " + std::to_string(box.id) + " of " + std::to_string(seat) + " " + box.name +
                      (box.is_default ? " default" : "") + (box.settings.ignore_addresses ? " ignores" : "") + " for " +
                      std::to_string(box.settings.item_owner) + " access " + std::to_string(box.settings.item_access) +
                      " tags " + Join(box.settings.tags) + " holds " + std::to_string(box.items) + "/" +
                      std::to_string(box.unread) + "/" + std::to_string(box.pending));
  }
  static_cast<void>(mail.VisitTags([&](const Tag& tag) {
    texts.push_back("tag " + std::to_string(tag.id) + " " + tag.name + " of " + std::to_string(tag.owner) + " for " +
                    Join(tag.access));
    return true;
  }));
  // Turns each report of LoadRules into a line. The reference to the list is needed because a
  // local class can't use the variables of the function around it.
  struct Rules : RuleSink {
    explicit Rules(Texts& texts) : texts(texts) {}
    void BeginRules() override {}
    void AddRule(std::uint32_t owner, std::uint16_t seat, const RuleText& rule) override {
      texts.push_back("rule of " + std::to_string(owner) + " " + std::to_string(seat) + " " + rule.text);
    }
    void AddDefaultBox(std::uint16_t seat, std::uint32_t box) override {
      texts.push_back("default box " + std::to_string(seat) + " " + std::to_string(box));
    }
    void EndRules() override {}
    Texts& texts;
  } rules(texts);
  static_cast<void>(mail.LoadRules(rules));

  StoredRecord record;
  // The walk starts from a key of zeros. Each key found begins with the record's number in four
  // little-endian bytes. A record that can't be loaded is left out, so it shows as a missing line.
  std::string key(mail.KeyLength(mail_index::kItems), '\0');
  for (Found found = mail.FirstKey(mail_index::kItems, key); found == Found::kFound;
       found = mail.NextKey(mail_index::kItems, key)) {
    if (!mail.LoadRecord(LoadLittle<std::uint32_t>(key.data()), record)) continue;
    const ItemRecord item(record.bytes);
    std::string subject;
    TextPair sender, address;
    // The item holds only numbers for subject, sender and address. When one can't be read, the
    // chain stops and those after it stay empty.
    static_cast<void>(mail.GetSubject(item.subject(), subject) && mail.ReadNamePair(item.sender(), sender) &&
                      mail.ReadNamePair(item.address(), address));
    std::vector<std::uint32_t> boxes = item.boxes();  // An item that one user has alone may name some that are gone.
    MailBox known;
    // Of the boxes of "short-lived", Ben's own stays and the deleted one goes.
    std::erase_if(boxes, [&](std::uint32_t box) { return mail.FindBox(box, known) != Found::kFound; });
    std::string text = "mail " + std::to_string(item.message()) + "." + std::to_string(item.recipient()) + " " +
                       subject + " from " + sender.second + " to " + address.second + " flags " +
                       std::to_string(item.flags()) + "/" + std::to_string(item.second_flags()) + " seat " +
                       std::to_string(item.seat()) + " box " + std::to_string(item.box()) + Join(boxes) + " state " +
                       std::to_string(int(item.state().value())) + " access " + std::to_string(item.owner()) + "/" +
                       std::to_string(item.access()) + " tags " + Join(item.tags()) + " lists " +
                       Join(item.mail_lists()) + " known as " + mail.GetMessageIdText(item.message())->text +
                       " answers " + mail.GetMessageIdText(item.reply_reference())->text + " " +
                       TextOf(*home.mail_spool, item.message()) + " " + TextOf(*home.mail_spool, item.message(), true);
    // The temporary Envelope lives as long as the loop, because the loop is bound to a member of
    // it.
    for (const Envelope::Recipient& recipient : Envelope(item.envelope()).recipients) {
      static_cast<void>(mail.ReadNamePair(recipient.address, address));
      text += " recipient " + address.second + " " + std::to_string(recipient.status);
    }
    texts.push_back(text);
  }
  key.assign(mail.KeyLength(mail_index::kKeptTexts), '\0');
  for (Found found = mail.FirstKey(mail_index::kKeptTexts, key); found == Found::kFound;
       found = mail.NextKey(mail_index::kKeptTexts, key)) {
    const auto number = LoadLittle<std::uint32_t>(key.data());
    texts.push_back("kept text " + std::to_string(number) + " of " +
                    std::to_string(LoadLittle<std::uint16_t>(&key[4])) + " " + TextOf(*home.mail_spool, number));
  }
  return texts;
}

inline Texts DescribeNews(const Installation& home) {
  NewsBase& news = *home.news;
  Texts texts;
  // Tries numbers instead of listing the groups. The household makes five, but a group numbered 20
  // or more would go unseen.
  for (std::uint32_t number = 1; number < 20; ++number) {
    NewsGroup group;
    if (news.FindGroup(number, group) != Found::kFound) continue;
    std::string text = "group " + std::to_string(number) + " " + group.name + " flags " + std::to_string(group.flags) +
                       " kept " + std::to_string(group.keep_period) + " servers " + std::to_string(group.servers) +
                       " ratings " + std::to_string(std::hash<std::string>()(group.ratings)) + " last " +
                       std::to_string(group.last_article) + "/" + std::to_string(group.last_article_number());
    for (std::uint32_t user = 1; user <= 3; ++user)
      if (news.FindReader(number, user) == Found::kFound) text += " reader " + std::to_string(user);
    texts.push_back(text);
    const std::optional<GroupFiles::Handle> file = home.groups->Acquire(number);
    if (!file || !*file) continue;
    IndexKey position;
    StoredRecord record;
    while ((*file)->NextArticle(position, record) == Found::kFound) {
      // State and mark come from the file of whoever is signed on, so the same store can give
      // different texts for Ben and Ann. A state that can't be read looks like 0.
      const ArticleRecord article(record.bytes);
      texts.push_back("article " + std::to_string(article.message()) + " " +
                      news.GetMessageIdText(article.message())->text + " flags " + std::to_string(article.flags()) +
                      " arrived " + std::to_string(article.arrival().value().Seconds()) + " refers to " +
                      Join(article.references()) + " state " +
                      std::to_string(home.user_news->GetState(number, article.message()).value_or(0)) +
                      (home.user_news->FindMark(article.message()) == Found::kFound ? " marked " : " ") +
                      TextOf(*home.news_spool, article.message()));
    }
  }
  for (const NewsBase::ThreadMarks& marks : news.ListThreadMarks())
    texts.push_back("thread " + std::to_string(marks.article) + " in " + std::to_string(marks.group) + " by " +
                    std::to_string(marks.users));
  KillRules rules;
  static_cast<void>(news.LoadKillRules(rules));
  const std::shared_ptr<const KillRules::List> known_rules = rules.rules();
  for (const KillRule& rule : *known_rules) texts.push_back("rule " + std::to_string(rule.group) + " " + rule.text);
  const std::vector<RatingServices::Record> ratings = news.LoadRatings().value();
  for (const RatingServices::Record& rating : ratings)
    texts.push_back("rating " + std::to_string(rating.id) + " " + std::to_string(rating.text.size()));
  const std::vector<NewsServer> servers = news.LoadServers(ProfileStore()).value();
  for (const NewsServer& server : servers)
    texts.push_back("server " + server.host + " " + std::to_string(server.last_group_list.Seconds()));
  IndexKey position;
  // NextRequest moves the position on, so the loop has no step of its own. It ends at the first
  // result other than kFound, be it the end or a failure.
  for (ArticleRequest request; news.NextRequest(position, request) == Found::kFound;)
    texts.push_back("request " + request.message_id + " " + std::to_string(request.needs));
  return texts;
}

}  // namespace store
