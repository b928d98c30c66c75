// For tests: a mail base with its real spool, and messages to put into them.
#pragma once

#include "core/kit/kit.h"
#include "message/body/chunk_reader.h"
#include "store/spool/mail_spool.h"
#include "testkit/test_folder.h"

namespace store {

// Ciphers with the kit's own functions, which take no key here.
class PlainCipher : public RecordCipher {
 public:
  void Encipher(std::span<char> bytes) const override { KitEncipher(bytes); }
  void Decipher(std::span<char> bytes) const override { KitDecipher(bytes); }
};

// A message as it comes from outside, filed as one copy unless a test adds more.
struct TestMail {
  explicit TestMail(std::vector<std::string> header_lines, const std::vector<std::string>& body_lines = {"Hello"})
      : lines(std::move(header_lines)) {
    header.ParseHeaders(lines);
    for (const std::string& line : body_lines) body.Append(line);
    // `filing` points to this object's own header and body. A copy would point into the original,
    // so copying is ruled out below.
    filing.header = &header;
    filing.text = {.header = lines, .has_empty_line = true, .body = &body};
    filing.copies.push_back({.address = {"Ben", "ben@example.com"}});
  }
  TestMail(const TestMail&) = delete;

  std::vector<std::string> lines;
  MessageHeader header;
  TextBlocks body;
  MailFiling filing;
};

// Stops at the first result that isn't a line, whatever it is, and returns the lines up to there.
inline std::vector<std::string> Lines(ChunkList& list) {
  std::vector<std::string> lines;
  ChunkReader reader(list);
  std::string_view line;
  while (reader.Next(line) == ChunkReader::kLine) lines.emplace_back(line);
  return lines;
}

struct MailStore {
  // Members are built in the order of their declaration, so cipher and spool exist before the
  // base, which is given the cipher.
  explicit MailStore(RecordEngine& engine = SharedEngine()) : spool(engine), base(cipher, engine) {}

  // The base comes first, since the spool takes its time of creation from it. If the base fails,
  // the spool isn't tried.
  bool Create(const TestFolder& folder) {
    return base.Create(folder.Path("MAILBASE"), IndexedFile::kCommit, spool) &&
           spool.Create(folder.Path("MSPOOL"), base);
  }
  bool Open(const TestFolder& folder, std::uint16_t flags = IndexedFile::kCommit) {
    return base.Open(folder.Path("MAILBASE"), flags, spool) && spool.Open(folder.Path("MSPOOL"), flags, base);
  }
  // The other way round from Create and Open: the base is closed only after the spool has closed
  // successfully.
  bool Close() { return spool.Close() && base.Close(); }

  PlainCipher cipher;
  MailSpool spool;
  MailBase base;
};

}  // namespace store
