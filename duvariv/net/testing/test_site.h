// For tests and benchmarks: a new installation of ann@example.com, and what she does with it in LARKMOOR.
#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "message/body/chunk_reader.h"
#include "store/delivery/mail_intake.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace duvariv {

// An installation in a folder of its own, with its one user signed on. The folder is declared
// before files, so it is destroyed after them.
class TestSite {
 public:
  using Texts = std::vector<std::string>;

  TestSite() {
    core::ProfileStore settings;
    Require(store::CreateInstallation({folder.Path("site"), "Ann Example", "ann", "example.com"}, settings));
    // The shared files are opened only once the sign-on has succeeded. If either step fails, the
    // constructor throws and there is no object to test with.
    Require(files.SignOnAlone(settings) && files.OpenShared());
  }

  const store::Installation& home() const { return files.installation(); }
  store::MailBase& mail() const { return *home().mail; }
  store::NewsBase& news() const { return *home().news; }

  std::vector<store::MailBase::UserMessage> InTray() const { return mail().WalkUserMessages(1).value(); }
  Texts InTrayTexts() const {
    Texts texts;
    for (const auto& item : InTray()) texts.push_back(TextOf(*home().mail_spool, item.message));
    return texts;
  }
  std::size_t CountOutTray() const { return mail().ReadOutTray().value().size(); }

  void Waste(const store::MailBase::UserMessage& item) const {
    using enum store::ItemState;
    // The item has to be in the in tray still: any result but kMoved throws, so wasting the same
    // item twice doesn't pass unnoticed.
    Require(mail().MoveItem(item.message, item.recipient, {kInTray, kWasteBasket, 1, item.box}) ==
            store::MailBase::MoveResult::kMoved);
  }

  // Puts mail, or with a Newsgroups line an article, into the out tray. Returns its number.
  std::uint32_t Write(Texts lines, const Texts& body = {"Hello"}, core::TimeValue date = core::CurrentTime()) {
    // Only the first line decides between mail and news, so Newsgroups has to come first, and
    // lines must not be empty.
    const bool is_news = lines.front().starts_with("Newsgroups");
    lines.insert(lines.end(), {"From: ann@example.com", "Date: " + date.FormatRfc822(),
                               "Message-ID: <written" + std::to_string(++written_) + "@example.com>"});
    message::MessageHeader header(is_news);
    header.ParseHeaders(lines);
    message::TextBlocks text;
    for (const std::string& line : body) text.Append(line);
    store::LocalDelivery delivery(home(), header, lines);
    // The body goes in by pointer, so the text blocks must live until Store has returned.
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &text};
    auto decide = [&] { return is_news ? delivery.PostArticle({.seat = 1}) : delivery.FileWritten({.seat = 1}); };
    const std::uint32_t message = store::MailIntake(home()).Store(delivery, decide).value().message;
    // Copies are numbered from 1, not 0. Each goes from the filed state to the out tray, and
    // without copies nothing is moved.
    for (std::size_t copy = 1; copy <= delivery.filing().copies.size(); ++copy)
      Require(mail().MoveItem(message, static_cast<std::uint16_t>(copy),
                              {store::ItemState::kFiled, store::ItemState::kOutTray, 1}) ==
              store::MailBase::MoveResult::kMoved);
    return message;
  }

  // kSubscribed is added to whatever flags the caller gives, and the same bits serve as the mask.
  // The keep period is 259200, three days in seconds.
  std::uint32_t Subscribe(std::string_view name, std::uint16_t flags = 0) const {
    flags |= store::NewsGroup::kSubscribed;
    return news().StoreGroup({.name = name, .flags = flags, .mask = flags, .keep_period = 3 * 86400}).value();
  }
  // "" when it isn't here.
  std::string Article(std::string_view message_id) const {
    return TextOf(*home().news_spool, news().FindByMessageId(message_id).value().number);
  }

  // Joins the faults of the mail base, the mail spool and the news spool, in that order. An empty
  // list means that none was found.
  Texts Check() const {
    Texts faults = mail().Check();
    for (const Texts& more : {home().mail_spool->Check(), home().news_spool->Check()})
      faults.insert(faults.end(), more.begin(), more.end());
    return faults;
  }

  // It throws because gtest's ASSERT macros can't be used in constructors or in functions that
  // return a value, and because benchmarks call it too.
  static void Require(bool done) {
    if (!done) throw std::runtime_error("the test's installation has failed");
  }

  TestFolder folder;
  store::UserFiles files;

 private:
  // Ends each line with a newline, so the lines "Hi" and "You" give "Hi\nYou\n". Reading stops at
  // the first result that isn't a line. The stored text has to outlive the reader that walks it.
  static std::string TextOf(store::SpoolFile& spool, std::uint32_t message) {
    store::StoredText stored = spool.ReadMessage(message).value();
    std::string text;
    std::string_view line;
    for (message::ChunkReader reader(stored.lines); reader.Next(line) == message::ChunkReader::kLine;)
      (text += line) += '\n';
    return text;
  }

  unsigned written_ = 0;
};

}  // namespace duvariv
