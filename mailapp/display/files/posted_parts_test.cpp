// Attachments in a message that is written.
#include <random>

#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/testing/part_test.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/model/text_clipboard.h"
#include "platform/controls/controls.h"
#include "testkit/ask_python.h"
#include "testkit/windows.h"

namespace mailapp {
namespace {

using testing::HasSubstr;

// The fixed seed gives the same bytes on each run, so a failure can be repeated.
std::string Noise(std::size_t size) {
  std::string bytes(size, 0);
  std::ranges::generate(bytes, std::mt19937(7));
  return bytes;
}

// Each test starts with a message being written whose text is "Hello", so in a MIME message the
// scripts find the files from payload 1 on.
class Writing : public PartTest {
 protected:
  Writing() {
    NewText(true);
    text_->InsertLine("Hello");
  }
};

TEST_F(Writing, PostsFilesThatOtherProgramsGetBack) {
  // Contents that mail on its way tends to change: random bytes, a line that starts with "From ",
  // a blank at a line end, a single dot, no last line end, and text beyond ASCII.
  const std::map<std::string, std::string> files{
      {"noise.bin", Noise(5000)},
      {"unix.log", "From me \nno line end at the end\n."},
      {"caf\xE9.txt", "caf\xE9\r\nand more text than odd characters\r\n"},
  };
  text_->SetMime(true);
  std::string expected;
  for (const auto& [name, bytes] : files) {
    folder_.Write("source", bytes);
    // The accented letter is the one byte E9 in the name that the program is given, but C3 A9 in
    // the UTF-8 name on the disk.
    std::filesystem::rename(folder_.Path("source"), folder_.Path(name == "caf\xE9.txt" ? "caf\xC3\xA9.txt" : name));
    ASSERT_TRUE(text_->InsertFileObject(folder_.Path(name)));
    expected += message::Base64Encoder::EncodeToString(bytes) + " True\n";
  }
  std::string posted;
  const std::string lines = Post().at(0);
  for (const char c : lines) posted += c == '\n' ? "\r\n" : std::string(1, c);
  folder_.Write("posted", posted);
  EXPECT_EQ(AskPython("import base64, email, hashlib, sys\n"
                      "for m in email.message_from_bytes(open(sys.argv[1], \"rb\").read()).get_payload()[1:]:\n"
                      "  data = m.get_payload(decode=True)\n"
                      "  print(base64.b64encode(data).decode(),\n"
                      "        base64.b64decode(m[\"Content-MD5\"]) == hashlib.md5(data).digest())",
                      {folder_.Path("posted")}),
            expected);

  folder_.Write("posted", Post().at(0));
  ASSERT_TRUE(RunInFolder("mkdir out && munpack -q -C out ../posted"));
  EXPECT_TRUE(folder_.Read("out/noise.bin") == files.at("noise.bin"));

  Read(posted);
  EXPECT_THAT(Shown(), HasSubstr("caf\xE9.txt]"));
  EXPECT_TRUE(prompts_.shown.empty());
}

TEST_F(Writing, KeepsNamesThatTheScreenLacks) {
  const std::string names =
      "cafe\xCC\x81.txt\n\xC5\x81\xC3\xB3\x64\xC5\xBA.pdf\n"
      "\xD0\xBF\xD1\x80\xD0\xB8\xD0\xB2\xD0\xB5\xD1\x82.bin\n";
  text_->SetMime(true);
  // The last name needs its line end too. Without it find gives npos, npos + 1 is 0, and the loop
  // would go on forever.
  for (std::string_view left = names; !left.empty(); left.remove_prefix(left.find('\n') + 1))
    Attach(std::string(left.substr(0, left.find('\n'))), "one\n");
  folder_.Write("posted", Post().at(0));
  EXPECT_EQ(AskPython("import email, email.policy, sys\n"
                      "m = email.message_from_binary_file(open(sys.argv[1], \"rb\"), policy=email.policy.default)\n"
                      "for part in m.iter_attachments(): print(part.get_filename())",
                      {folder_.Path("posted")}),
            names);
  text_->SetMime(false);
  // Without MIME the name stands in the begin line as plain text, so the six Cyrillic letters come
  // out as six question marks.
  EXPECT_THAT(Post().at(0), HasSubstr("begin 644 ??????.bin"));
}

// They came as plain lines, which some of these files would not survive a second time.
TEST_F(Writing, SendsOnWhatCameInPlainLines) {
  // Plain lines could add a line end to the first and might have to break the second, which is
  // 2000 characters long.
  for (const std::string& bytes :
       {std::string("no line end"), std::string(2000, 'x') + "\n", std::string("one\ntwo\n")})
    for (const std::string encoding : {"7bit", "8bit"}) {
      Read(Multipart("mixed", {"\nHello\n", "Content-Type: text/csv\nContent-Transfer-Encoding: " + encoding +
                                                "\nContent-Disposition: attachment; filename=a.csv\n\n" + bytes}),
           message::ReadPurpose::kEditing);
      text_->SetMime(true);
      folder_.Write("posted", Post().at(0));
      EXPECT_EQ(
          AskPython("import base64, email, sys\n"
                    "part = email.message_from_binary_file(open(sys.argv[1], \"rb\")).get_payload()[1]\n"
                    "print(base64.b64encode(part.get_payload(decode=True).replace(b\"\\r\\n\", b\"\\n\")).decode())",
                    {folder_.Path("posted")}),
          message::Base64Encoder::EncodeToString(bytes) + "\n")
          << encoding << bytes.substr(0, 20);
    }
}

TEST_F(Writing, UuencodesWithoutMime) {
  const std::string bytes = Noise(200'000);
  Attach("noise.bin", bytes);
  EXPECT_EQ(Shown(), "Hello\n[UUEncode: noise.bin]");
  folder_.Write("whole", Post().at(0));
  ASSERT_TRUE(RunInFolder("uudecode -o decoded whole"));
  EXPECT_TRUE(folder_.Read("decoded") == bytes);

  const std::vector<std::string> sections = Post(true);
  // At the usual 45 bytes a line, 200,000 bytes make 4,445 lines of 62 characters with their line
  // end, about 275,000 in all, here split into five messages. uudeview has to put them together
  // again.
  ASSERT_EQ(sections.size(), 5u);
  for (std::size_t i = 0; i < sections.size(); ++i) folder_.Write("section" + std::to_string(i), sections[i]);
  ASSERT_TRUE(RunInFolder("mkdir out && uudeview -i -q -p out section*"));
  EXPECT_TRUE(folder_.Read("out/noise.bin") == bytes);

  Read(folder_.Read("whole"));
  // With the file gone, what Save writes can come from the message alone.
  std::filesystem::remove(folder_.Path("noise.bin"));
  EXPECT_THAT(Shown(), HasSubstr("[UUEncode: noise.bin]"));
  EXPECT_TRUE(folder_.Read(Save()) == bytes);
}

// A name beyond ASCII makes the message one of 8 bits, and is written as the text around it.
TEST_F(Writing, UuencodesUnderANameThatOthersCanRead) {
  // 80 is the euro sign in windows-1252 and E2 82 AC in UTF-8. The text and the file are ASCII, so
  // the name alone calls for the charset.
  Attach("5 \x80.txt", "one");
  const std::string posted = Post().at(0);
  EXPECT_THAT(posted, HasSubstr("charset=utf-8"));
  EXPECT_THAT(posted, HasSubstr("begin 644 5 \xE2\x82\xAC.txt"));
  Read(posted);
  EXPECT_THAT(Shown(), HasSubstr("[UUEncode: 5 \x80.txt]"));
}

TEST_F(Writing, ShowsAnInlineTextButPostsItOnce) {
  text_->SetMime(true);
  Attach("a.txt", "one\r\n");
  EXPECT_EQ(Buttons(0), "Properties..., Change to \"Inline\", Show, Merge into text");
  Press("Change to \"Inline\"");
  EXPECT_EQ(Shown(), "Hello\n[text/plain: a.txt]one\n[End of text/plain: a.txt]");
  const std::string posted = Post().at(0);
  EXPECT_THAT(posted, HasSubstr("Content-Disposition: inline"));
  EXPECT_EQ(posted.find("\none\n"), posted.rfind("\none\n"));

  undo_->Undo();
  EXPECT_EQ(Shown(), "Hello\n[text/plain: a.txt]");
  EXPECT_THAT(Post().at(0), HasSubstr("Content-Disposition: attachment"));
}

TEST_F(Writing, SendsTheTextFilesOfThisSystemAsText) {
  text_->SetMime(true);
  Attach("a.txt", "one\ntwo \n");
  for (const char* disposition : {"attachment", "inline"}) {
    folder_.Write("posted", Post().at(0));
    EXPECT_EQ(AskPython("import email, sys\n"
                        "part = email.message_from_binary_file(open(sys.argv[1], \"rb\")).get_payload()[1]\n"
                        "print(part.get_content_type(), part.get_content_disposition(), part.get_payload(decode=True))",
                        {folder_.Path("posted")}),
              std::string("text/plain ") + disposition + " b'one\\ntwo \\n'\n");
    // Pressed after the first round, so that the second posts the same file as inline. After that
    // there is nothing left to change.
    if (*disposition == 'a') Press("Change to \"Inline\"");
  }
}

TEST_F(Writing, SaysInWhatATextIsWritten) {
  text_->SetMime(true);
  // The first byte of the third text, 84, can't begin a character in UTF-8, so the guess falls on
  // windows-1252. Some literals are split before an e, which would otherwise be read as another
  // digit of the hex escape.
  for (const auto& [text, type] : {std::pair{"caf\xC3\xA9\r\n", "text/plain; charset=utf-8"},
                                   {"\xE2\x80\x9EGr\xC3\xB6\xC3\x9F"
                                    "e\xE2\x80\x9C \xE2\x80\x93 \xC3\x84\n",
                                    "text/plain; charset=utf-8"},
                                   {"\x84Gr\xF6\xDF"
                                    "e\x93 \x96 5 \x80\n",
                                    "text/plain; charset=windows-1252"}}) {
    NewText(true);
    text_->SetMime(true);
    Attach("a.txt", text);
    EXPECT_THAT(Post().at(0), HasSubstr(type)) << text;
  }

  // The sender had called it 7-bit text.
  Read(Multipart("mixed", {"\nHello\n",
                           "Content-Type: text/x-diff; name=a.diff\nContent-Disposition: attachment\n\n"
                           "-caf\xC3\xA9\n"}),
       message::ReadPurpose::kEditing);
  const std::string posted = Post().at(0);
  // The part names neither charset nor encoding, yet holds C3 A9. Finding no C3 shows that it was
  // encoded on the way out.
  EXPECT_EQ(posted.find('\xC3'), posted.npos) << posted;
}

TEST_F(Writing, MergesATextFileOfThisSystem) {
  Attach("a.txt", "caf\xC3\xA9 at one\nor two");
  Press("Merge into text");
  // Merging turns the two UTF-8 bytes of the accented letter into one and ends the last line,
  // which has no line end in the file.
  EXPECT_EQ(Shown(), "Hello\ncaf\xE9 at one\nor two\n");
  undo_->Undo();
  EXPECT_EQ(Shown(), "Hello\n[UUEncode: a.txt]");
}

TEST_F(Writing, TakesMessagesFromAList) {
  const std::string letter = "From: a@b\r\n\r\nHi\r\n";
  text_->SetMime(true);
  // The numbers count messages and articles: 1 and 3 become one text file for the whole list, 1
  // and 0 a forwarded message.
  text_->InsertObject(GetObjectFactory().MakeItems(*text_, {letter, 1, 3}, true));
  text_->InsertObject(GetObjectFactory().MakeItems(*text_, {"From a@b Tue Dec 15\r\n" + letter, 1, 0}, false));
  EXPECT_EQ(Shown(), "Hello\n[text/plain: Contains 3 articles and 1 message][Message from a@b]");
}

TEST_F(Writing, TakesAttachmentsThatWereCopiedInAReader) {
  Read(Multipart("mixed", {FilePartOf("image/gif", "a.gif", "GIF"), FilePartOf("text/plain", "b.txt", "b\r\n"),
                           FilePartOf("text/plain; charset=utf-8", "c.txt", "c\r\n", "attachment")}));
  TextModel clipboard;
  // Set before the copying, since TextPart::Clone asks the target for it.
  clipboard.settings().is_clipboard = true;
  clipboard.CopyFrom(*text_);
  NewText(true);
  text_->SetMime(true);
  PasteFrom(*text_, clipboard);
  // b.txt is expanded, so TextPart::Clone returns null and its text alone arrives. c.txt is
  // collapsed and becomes an attachment that keeps its charset.
  EXPECT_EQ(Shown(), "[image/gif: a.gif]b\n[text/plain: c.txt]");
  EXPECT_THAT(Post().at(0), HasSubstr("text/plain; charset=utf-8"));
}

class Properties : public Writing {
 protected:
  // GetDlgItem finds the controls by these numbers, so they have to agree with the dialog.
  // kOtherType to kOtherSubtype are 2292 to 2294.
  enum : unsigned { kType = 2291, kOtherType, kSubtype, kOtherSubtype, kFileName = 2298, kInline = 2300 };

  void Edit(const std::function<void()>& user) {
    text_->SetMime(true);
    Attach("a.txt", "one\r\n");
    // Queued before the button is pressed, as Press doesn't return until the dialog is closed. The
    // user's steps run while it is open and have to end with a Confirm that is accepted.
    testkit::WhenIdle([&] {
      dialog_ = GetActiveWindow();
      user();
    });
    Press("Properties...");
  }
  void Choose(unsigned list, const std::string& name) const {
    const HWND control = GetDlgItem(dialog_, list);
    ASSERT_GE(SendMessage(control, CB_SELECTSTRING, WPARAM(-1), LPARAM(name.c_str())), 0) << name;
    // Windows sends no CBN_SELCHANGE for a choice made by message, so the dialog has to be told,
    // or its other fields would stay as they were.
    SendMessage(dialog_, WM_COMMAND, WPARAM(MAKELPARAM(list, CBN_SELCHANGE)), LPARAM(control));
  }
  void Type(unsigned field, const std::string& text) const { SetWindowText(GetDlgItem(dialog_, field), text); }
  void Confirm() const { SendMessage(dialog_, WM_COMMAND, IDOK); }

  HWND dialog_ = 0;
};

TEST_F(Properties, RememberTheSubtypeOfEachType) {
  Edit([&] {
    Choose(kSubtype, "html");
    Choose(kType, "application");
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog_, kInline)));
    Choose(kType, "text");
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog_, kInline)));
    Confirm();
  });
  EXPECT_EQ(Shown(), "Hello\n[text/html: a.txt]");
}

TEST_F(Properties, RefuseWhatCannotBeSent) {
  Edit([&] {
    Choose(kType, "other...");
    Type(kOtherSubtype, "x-b");
    // Each of these is refused and leaves the dialog open. Together with the bad file name that
    // makes the 4 prompts.
    for (const char* type : {"multipart", "two words", ""}) {
      Type(kOtherType, type);
      Confirm();
    }
    Type(kOtherType, "x-a");
    Type(kFileName, "../a.txt");
    Confirm();
    EXPECT_EQ(prompts_.shown.size(), 4u);
    Type(kFileName, "b.txt");
    Confirm();
  });
  EXPECT_THAT(Post().at(0), testing::AllOf(HasSubstr("Content-Type: x-a/x-b"), HasSubstr("b.txt")));
}

}  // namespace
}  // namespace mailapp
