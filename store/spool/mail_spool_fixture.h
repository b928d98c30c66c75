// A mail base with its real spool for tests, and messages to put into them.
#pragma once

#include <gtest/gtest.h>

#include "core/base/scripted_prompts.h"
#include "core/kit/kit.h"
#include "message/body/chunk_reader.h"
#include "store/spool/mail_spool.h"
#include "testkit/test_folder.h"

namespace store {

class PlainCipher : public RecordCipher {
 public:
  void Encipher(std::span<char> bytes) const override { KitEncipher(bytes); }
  void Decipher(std::span<char> bytes) const override { KitDecipher(bytes); }
};

// A message as it comes from outside, filed as one copy unless a test adds more.
struct TestMail {
  // The filing refers to this object's own header, body and lines. A test may change the body in
  // place, but the lines must not be reallocated, and the object must live until the message is
  // stored.
  explicit TestMail(std::vector<std::string> header_lines, const std::vector<std::string>& body_lines = {"Hello"})
      : lines(std::move(header_lines)) {
    header.ParseHeaders(lines);
    for (const std::string& line : body_lines) body.Append(line);
    filing.header = &header;
    filing.text = {.header = lines, .has_empty_line = true, .body = &body};
    filing.copies.push_back({.address = {"Ben", "ben@example.com"}});
  }
  // The filing of a copy would still point into the first object. Deleting this constructor rules
  // out moving as well.
  TestMail(const TestMail&) = delete;

  std::vector<std::string> lines;
  MessageHeader header;
  TextBlocks body;
  MailFiling filing;
};

// Takes lines until Next answers anything but kLine. A text that breaks off shows only by the
// lines that are missing from the result.
inline std::vector<std::string> Lines(ChunkList& list) {
  std::vector<std::string> lines;
  ChunkReader reader(list);
  std::string_view line;
  while (reader.Next(line) == ChunkReader::kLine) lines.emplace_back(line);
  return lines;
}

// Base and spool need each other: the base is given the spool when it is created or opened, and
// then the spool is given the base. So the base goes first, and Close takes the opposite order.
// The cipher is declared before the base, whose constructor receives it.
struct MailStore {
  explicit MailStore(RecordEngine& engine = SharedEngine()) : spool(engine), base(cipher, engine) {}

  bool Create(const TestFolder& folder) {
    return base.Create(folder.Path("MAILBASE"), IndexedFile::kCommit, spool) &&
           spool.Create(folder.Path("MSPOOL"), base);
  }
  bool Open(const TestFolder& folder, std::uint16_t flags = IndexedFile::kCommit) {
    return base.Open(folder.Path("MAILBASE"), flags, spool) && spool.Open(folder.Path("MSPOOL"), flags, base);
  }
  bool Close() { return spool.Close() && base.Close(); }

  PlainCipher cipher;
  MailSpool spool;
  MailBase base;
};

class MailSpoolFixture : public testing::Test {
 protected:
  void SetUp() override {
    KitNewInstallation();
    ASSERT_TRUE(store.Create(folder));
  }
  // Check returns a list of complaints, so an empty one means that nothing was found.
  void ExpectSound() { EXPECT_EQ(base.Check(), std::vector<std::string>()); }
  // Copies are numbered from 1 in the order in which they were filed. The next call fills record_
  // anew.
  ItemRecord Item(std::uint32_t message, std::uint16_t recipient = 1) {
    EXPECT_EQ(base.FindItem(message, recipient, record_), Found::kFound);
    return ItemRecord(record_.bytes);
  }
  // A read that fails is reported and gives an empty list, so the test can run on.
  std::vector<std::string> Read(std::uint32_t message, bool prefer_stored_copy = false) {
    std::optional<StoredText> text = spool.ReadMessage(message, prefer_stored_copy);
    EXPECT_TRUE(text);
    return text ? Lines(text->lines) : std::vector<std::string>();
  }

  ScriptedPrompts prompts;
  // Members are destroyed in reverse order, so the store goes before its folder does.
  TestFolder folder;
  MailStore store;
  MailBase& base = store.base;
  MailSpool& spool = store.spool;

 private:
  StoredRecord record_;
};

}  // namespace store
