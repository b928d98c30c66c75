// A whole installation whose user imports messages and writes them out.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "core/base/little_endian.h"
#include "core/base/testing/scripted_prompts.h"
#include "core/records/program_kind.h"
#include "items/namespace.h"
#include "message/body/chunk_reader.h"
#include "store/setup/create_installation.h"
#include "store/setup/store_check.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace items {

// Each test gets its own installation in its own folder, with one user signed on. Tests reach the
// store through `home` and import into `box`.
class TransferFixture : public testing::Test {
 protected:
  using Texts = std::vector<std::string>;

  void SetUp() override {
    SetProgramKind(ProgramKind::kMail);
    ASSERT_TRUE(CreateInstallation({folder.Path("home"), "Ann Example", "ann", "example.com", ""}, settings));
    ASSERT_TRUE(files.SignOnAlone(settings) && files.Open());
    box = home.mail->GetSeatBoxes(1)->front().id;
  }
  void TearDown() override {
    // Runs after each test: the store check must have nothing to report, and a test that causes
    // prompts must take them out of `prompts.shown` itself.
    EXPECT_EQ(CheckStore(home), Texts());
    EXPECT_TRUE(prompts.shown.empty());
  }

  // The counter rises with each call, giving import1, import2 and so on, so a test can write
  // several files. Binary mode keeps the line ends as given.
  std::string Write(const std::string& text) {
    std::string path = folder.Path("import" + std::to_string(++written_));
    std::ofstream(path, std::ios::binary) << text;
    return path;
  }
  // Of the indexed form that can be imported.
  static std::string IndexedFile(const std::string& records) { return "JMF6" + std::string(80, '\0') + records; }
  // The distance goes into bytes 8 to 11 and the length into 12 to 15, in front of the text. Both
  // are stored as given and needn't agree with the text.
  static std::string IndexedRecord(const std::string& text, std::size_t distance, std::size_t length) {
    std::string bytes(16, '\0');
    StoreLittle(&bytes[8], static_cast<std::uint32_t>(distance));
    StoreLittle(&bytes[12], static_cast<std::uint32_t>(length));
    return bytes + text;
  }
  // A missing file gives "", just like an empty one.
  static std::string Contents(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
  }
  // "" when it isn't here.
  std::string TextOf(SpoolFile& spool, std::string_view message_id) {
    std::uint32_t message = spool.base()->FindByMessageId(message_id)->number;
    std::optional<StoredText> stored = spool.ReadMessage(message);
    std::string text;
    if (!stored) return "damaged";
    ChunkReader reader(stored->lines);
    for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) text += std::string(line) + "\n";
    return text;
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  ProfileStore settings;
  UserFiles files;
  // Bound when the fixture is constructed, so it must be declared after `files`; SetUp opens the
  // files later.
  const Installation& home = files.installation();
  std::uint32_t box = 0;

 private:
  int written_ = 0;
};

}  // namespace items
