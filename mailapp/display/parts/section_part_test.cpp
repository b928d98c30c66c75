/*
 * Reads small messages into a text, presses the buttons of their sections and compares what is
 * shown, saved, mailed or quoted. The first tests cover external bodies, text hidden behind form
 * feeds, and quoting from a selection. The PGP tests let the real gpg check what was saved and
 * copied, so they fail when signed text doesn't come out as it was signed.
 */
#include "mailapp/display/shown_text.h"
#include "mailapp/display/testing/part_test.h"
#include "mailapp/editor/model/text_clipboard.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Sections = PartTest;

// The first blank line ends the part's own header; Content-ID and what follows belong to the
// enclosed message.
std::string ExternalBody(const std::string& parameters, const std::string& body = "") {
  return Multipart("mixed",
                   {"Content-Type: message/external-body; " + parameters + "\n\nContent-ID: <1@a>\n\n" + body});
}

TEST_F(Sections, SayWhereAnExternalBodyLies) {
  // The URLs are compared from the slashes on, which leaves the scheme open. In the last case, the
  // line break and the spaces inside the quoted URL have to vanish.
  for (const auto& [parameters, url] : {
           std::pair{"access-type=anon-ftp; site=s.example; directory=pub; name=f.zip", "//s.example/pub/f.zip\n"},
           std::pair{"access-type=ftp; site=s.example; name=f.zip", "//s.example/f.zip\n"},
           std::pair{"access-type=url; url=\"http://a.example/\n  long/ name\"", "//a.example/long/name\n"},
       }) {
    Read(ExternalBody(parameters));
    EXPECT_EQ(Buttons(0), "Extract URL..., Details");
    Press("Details");
    EXPECT_THAT(Shown(), HasSubstr(url));
  }
  // Without a file name, there is no URL to extract.
  Read(ExternalBody("access-type=ftp; site=s.example"));
  EXPECT_EQ(Buttons(0), "Details");
}

TEST_F(Sections, AnExternalBodyIsCopiedIntoAWriterAsText) {
  Read(ExternalBody("access-type=ftp; site=s.example; name=f.zip"));
  TextModel clipboard;
  clipboard.settings().is_clipboard = true;
  clipboard.CopyFrom(*text_);
  NewText(true);
  PasteFrom(*text_, clipboard);
  EXPECT_THAT(Shown(), HasSubstr("was included here ]\n"));
}

TEST_F(Sections, FetchAnExternalBodyByMail) {
  Read(ExternalBody("access-type=mail-server; server=\"files@a.example\"; subject=please", "get a\nget b"));
  Press("Fetch...");
  EXPECT_THAT(host_.mails,
              ElementsAre(NewMail{.to = "files@a.example", .subject = "please", .body = {"get a", "get b"}}));
}

TEST_F(Sections, RevealFormFeedsOneByOneOrAll) {
  host_.is_article = true;
  Read("Subject: Riddle\n\na\n\fb\n\fc\n\fd\n");
  EXPECT_EQ(Buttons(0), "Reveal, Reveal All");
  EXPECT_EQ(Buttons(2), "Reveal");
  // Three objects hide b, c and d, and revealing one leaves two.
  Press("Reveal");
  EXPECT_EQ(text_->objects().size(), 2u);
  Press("Reveal All");
  EXPECT_EQ(Shown(), "a\n\fb\n\fc\n\fd\n");
}

TEST_F(Sections, AreQuotedFromASelection) {
  Read(Multipart("mixed", {"\nsee http://a.example/b\n", FilePartOf("image/gif", "a.gif", "GIF"), "\nnot this\n"}));
  const std::unique_ptr<DocumentText> read = std::move(text_);
  // The selection stops before the last 9 characters. The message that is read below has the text
  // "other", so what is expected can come from the selection alone.
  ShownText shown(*read, {0, read->size() - std::string_view("not this\n").size()});
  NewText(true);
  host_.purpose = message::ReadPurpose::kQuoting;
  message::TextBlocks lines = StoredLines("Subject: Parts\n\nother\n");
  message::ChunkReader reader(lines);
  ASSERT_TRUE(message::MimeMessage({.lines = reader, .shown = &shown}, {text_.get(), nullptr, &host_}).Read());
  EXPECT_EQ(Shown(), "see http://a.example/b\n[ A MIME image / gif part was included here. ]\n");
  for (const TextRecord& record : text_->Records()) EXPECT_EQ(record.kind(), BlockKind::kQuotedInReply) << record.text;
}

TEST_F(Sections, QuoteWhoeverWasQuotedInASelection) {
  Read("Content-Type: text/html\nMIME-Version: 1.0\n\nNo.<blockquote>Sell the house<ul><li>now</ul></blockquote>");
  const std::unique_ptr<DocumentText> read = std::move(text_);
  // The selection starts within the quoted sentence: "Sell" is left out, but the rest must still
  // be marked as a quotation.
  ShownText shown(*read, {read->ExportText().find("the"), read->size()});
  NewText(true);
  host_.purpose = message::ReadPurpose::kQuoting;
  message::TextBlocks lines = StoredLines("Subject: House\n\nother\n");
  message::ChunkReader reader(lines);
  ASSERT_TRUE(message::MimeMessage({.lines = reader, .shown = &shown}, {text_.get(), nullptr, &host_}).Read());
  EXPECT_EQ(Shown(), ">  the house\n>   * now\n");
}

class PgpBlocks : public PartTest {
 protected:
  // Some lines of the letter begin with a dash, which gpg escapes in a clear-signed text. The key
  // ring lies in the test's folder, apart from the user's own, and gpg expects such a folder to be
  // closed to others.
  PgpBlocks() {
    folder_.Write("letter", "Dear Bob,\n- a dash\n-----\nAnn\n");
    EXPECT_TRUE(RunInFolder("mkdir -m 700 keys"));
    EXPECT_TRUE(Gpg("--passphrase '' --quick-generate-key ann@example.com ed25519 sign"));
  }
  // gpg starts an agent for this key ring, which would outlive the test.
  ~PgpBlocks() override { RunInFolder("gpgconf --homedir keys --kill all"); }
  bool Gpg(const std::string& arguments) const { return RunInFolder("gpg --homedir keys --batch " + arguments); }
};

TEST_F(PgpBlocks, StayValidWhenSavedOrCopied) {
  ASSERT_TRUE(Gpg("--clearsign letter") && Gpg("--armor --output key --export"));
  Read("Subject: Signed\n\n" + folder_.Read("letter.asc") + "My key:\n" + folder_.Read("key"));
  EXPECT_THAT(Shown(), HasSubstr("Dear Bob,\n- a dash\n-----\nAnn\n[PGP signature][]My key:\n[PGP public key block]"));
  EXPECT_EQ(Buttons(0), "Save...");

  // The letter is shown without the escapes, but the saved file needs them, and the signature too,
  // to pass as a clear-signed message.
  EXPECT_TRUE(Gpg("--verify " + Save(0))) << folder_.Read("log");
  EXPECT_TRUE(Gpg("--import " + Save(3))) << folder_.Read("log");
  EXPECT_EQ(Save(1), "pgp_0001.sig");

  TextClipboard clipboard;
  // Up to and including part 2, the "[]" behind the signature.
  clipboard.Store(*text_, {0, Part(2).offset() + 1});
  folder_.Write("copied", clipboard.Render());
  EXPECT_TRUE(Gpg("--verify copied")) << folder_.Read("copied");

  EXPECT_THAT(Shown(), Not(HasSubstr("BEGIN PGP")));
  Press("Show", 3);
  EXPECT_THAT(Shown(), HasSubstr("[PGP public key block]-----BEGIN PGP PUBLIC KEY BLOCK-----\n"));
}

TEST_F(PgpBlocks, SaveWhatADetachedSignatureSigned) {
  // The signature covers the part's header and its CRLF line ends, so the saved file must have
  // both, byte for byte.
  folder_.Write("part", "Content-Type: text/plain\r\n\r\nDear Bob\r\n");
  ASSERT_TRUE(Gpg("--armor --detach-sign part"));
  Read(Multipart("signed; protocol=\"application/pgp-signature\"",
                 {folder_.Read("part"), "Content-Type: application/pgp-signature\n\n" + folder_.Read("part.asc")}));
  const std::string message = Save(0), signature = Save(1);
  EXPECT_TRUE(Gpg("--verify " + signature + " " + message)) << folder_.Read("log") << Shown();
}

}  // namespace
}  // namespace mailapp
