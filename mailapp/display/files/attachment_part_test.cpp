// Attachments in a message that is read.
#include "mailapp/display/files/attachment_part.h"

#include <numeric>
#include <sstream>

#include "mailapp/display/display_environment.h"
#include "mailapp/display/files/viewed_copies.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/shown_text.h"
#include "mailapp/display/testing/part_test.h"
#include "outside/pictures/testing/made_pictures.h"
#include "platform/base/user_folders.h"

namespace mailapp {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using Attachments = PartTest;

// Reads made-up messages as a user would see them, presses buttons by their captions and compares
// the shown text, the prompts and the files written to a test folder. Answers to prompts are
// queued before the press that raises them. The Viewers tests put a script in place of the
// desktop's opener to learn what was opened and from where. kBinary states its length of 8 because
// the literal starts with a zero byte, where a plain C string would end; with the zeros added it
// has 308 bytes.
const std::string kBinary = std::string("\0\1\2\r\n\xFF\0\0", 8) + std::string(300, '\0');

// The file follows a short text and is the first object in the display, hence index 0 in the
// tests. It is inline unless told otherwise, so it is opened without a press of Show where that is
// possible.
std::string Carrying(const std::string& type, const std::string& name, std::string_view bytes,
                     const std::string& disposition = "inline") {
  return Multipart("mixed", {"\nHello\n", FilePartOf(type, name, bytes, disposition)});
}

TEST(FileSize, IsShownInAFewCharacters) {
  // A single byte already counts as 1k, so that it doesn't look empty. 1,000,000 / 1024 is 976.6,
  // shown as 977k; 1,100,000 bytes are 1.05 MB, shown as 1.0M, and 20,000,000 are 19.07 MB, shown
  // as 19M.
  for (const auto& [bytes, text] :
       {std::pair{0u, "0k"}, {1u, "1k"}, {1'000'000u, "977k"}, {1'100'000u, "1.0M"}, {20'000'000u, "19M"}})
    EXPECT_EQ(FormatFileSize(bytes), text);
}

TEST(TextFile, ShowsItsCharacterSetAnywhere) {
  // With 16,383 letters in front, the first byte of the accent is the last of the first 16,384,
  // and the rest of the character starts the next piece. A lone \xC3 at the end is an unfinished
  // character and must fail.
  const std::string start(16'383, 'x');  // Data comes in pieces of 16 KB.
  for (const auto& [accent, is_utf8] :
       {std::pair{"\xE9", false}, {"\xC3\xA9", true}, {"\xE2\x82\xAC", true}, {"\xC3", false}})
    EXPECT_EQ(IsUtf8Text(*MakePartData(start + accent)), is_utf8) << accent;
}

TEST_F(Attachments, AreSavedAsTheyCameUnderASafeName) {
  // Directories in a name are dropped, a name without an extension stays so, and a nameless file
  // gets a numbered default with an extension that suits it.
  for (const auto& [type, name, bytes, saved] : {
           std::tuple{"application/octet-stream", "../../data.bin", kBinary, "data.bin"},
           std::tuple{"application/octet-stream", "README", kBinary, "README"},
           std::tuple{"application/octet-stream", "plan.odt", "PK" + kBinary, "plan.odt"},
           std::tuple{"image/gif", "", "GIF" + kBinary, "mime_001.gif"},
           std::tuple{"text/plain; charset=utf-8", "notes.txt", std::string("\xCE\xB1\nb\n"), "notes.txt"},
           std::tuple{"text/html", "", std::string("<b>a</b>"), "attach01.htm"},
       }) {
    Read(Carrying(type, name, bytes, "attachment"));
    EXPECT_EQ(Save(), saved);
    EXPECT_EQ(folder_.Read(saved), bytes) << saved;
  }
  // The bare line feeds in notes.txt must raise no question either.
  EXPECT_TRUE(prompts_.shown.empty());
}

// Programs run some hidden files when they start.
TEST_F(Attachments, AskBeforeTheyAreSavedAsAHiddenFile) {
  for (const char* type : {"text/plain", "application/octet-stream"}) {
    Read(Carrying(type, ".profile.", "id\r\n"));
    prompts_.answers = {core::kYes};
    // Even after a yes, the name that is saved must not begin with a dot.
    EXPECT_FALSE(Save().starts_with('.')) << type;
  }
}

TEST_F(Attachments, OfferToTranslateBareLineEnds) {
  Read(Carrying("application/octet-stream", "a.log", "one\ntwo\n"));
  Press("Show");
  EXPECT_THAT(Shown(), HasSubstr("a.log]one\ntwo\n[End of "));
  // The second own button stands for translation, which turns each bare line feed into CR LF.
  prompts_.answers = {core::kSecondOwn};
  EXPECT_EQ(folder_.Read(Save()), "one\r\ntwo\r\n");
}

TEST_F(Attachments, OfTextAreHiddenAndShown) {
  Read(Carrying("text/plain", "notes.txt", "one\r\n"));
  const std::string open = "Hello\n[attached text: notes.txt]one\n[end of attached text: notes.txt]";
  EXPECT_EQ(Shown(), open);
  Press("Hide");
  EXPECT_EQ(Shown(), "Hello\n[attached text: notes.txt]");
  Press("Show");
  EXPECT_EQ(Shown(), open);

  // An unknown character set gets a notice in place of the text, even though these bytes are plain
  // ASCII.
  Read(Carrying("text/plain; charset=x-foo", "notes.txt", "one\r\n"));
  EXPECT_EQ(Shown(), "Hello\n[text in unsupported character set: x-foo]");
}

TEST_F(Attachments, MayBeAMessageInBase64) {
  // Two layers must be undone: the encoding of the file as a whole, then the message's own
  // quoted-printable, which turns =E9 into the byte \xE9.
  Read(Carrying("message/rfc822", "a.eml",
                "From: a@example.com\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\nCaf=E9\r\n", "attachment"));
  Press("Show");
  EXPECT_THAT(Shown(), HasSubstr("]Caf\xE9\n["));
}

TEST_F(Attachments, ShowTheirPicturesAtOnce) {
  const std::string fax = Carrying("image/tiff", "fax.tif", outside::MakeFax());
  Read(fax);
  EXPECT_EQ(Shown(), "Hello\n[image/tiff: fax.tif][picture][picture][picture][End of image/tiff: fax.tif]");
  // Object 0 is the attachment and 1 to 3 are the pages, so this is the last page. Hiding it
  // collapses the whole section, not just that page.
  Part(3).RunCommand(part_command::kHidePicture, Context());
  EXPECT_EQ(Shown(), "Hello\n[image/tiff: fax.tif]");

  GetDisplayEnvironment().shows_pictures = false;
  Read(fax);
  // The setting is shared with the other tests, so it is put back as soon as the message has been
  // read.
  GetDisplayEnvironment().shows_pictures = true;
  EXPECT_EQ(Shown(), "Hello\n[image/tiff: fax.tif]");
}

TEST_F(Attachments, ShareOneLimitForThePicturesShownUnasked) {
  // Each picture has 6500 x 6000 = 39 million pixels. One fits within the limit, but the second
  // would bring the total to 78 million.
  const std::string huge = FilePartOf("image/png", "a.png", outside::MakePicture("-size 6500x6000 xc:black png"));
  Read(Multipart("mixed", {huge, huge}));
  EXPECT_THAT(Shown(), EndsWith("[picture][End of image/png: a.png][image/png: a.png]"));
  // A press of Show decodes without a pixel limit, so the second picture opens too.
  Press("Show");
  // Each of the two gives three objects: the attachment, its picture and the end line.
  EXPECT_EQ(text_->objects().size(), 6u);
}

TEST_F(Attachments, SayWhenTheyCannotBeShown) {
  Read(Carrying("image/gif", "a.gif", "GIF" + kBinary));
  // Parentheses mark a disabled button.
  EXPECT_EQ(Buttons(0), "Save..., (Show), Viewer, Custom viewer..., Remove attachment");

  // This one has a full PNG signature, so Show is offered and fails only when the picture is
  // decoded.
  Read(Carrying("image/png", "a.png", "\x89PNG\r\n\x1A\n" + kBinary));
  Press("Show");
  EXPECT_EQ(prompts_.shown.at(0).lines.at(0), "Sorry, this attachment cannot be shown");
  EXPECT_EQ(Shown(), "Hello\n[image/png: a.png]");
}

TEST_F(Attachments, UnpackTnefData) {
  // Builds one record: nine bytes of header, the data, then a checksum. The id goes to offsets 1
  // to 4 and the length to 5 to 8, both with the low byte first; the leading byte stays 2.
  const auto attribute = [](std::uint32_t id, const std::string& bytes) {
    std::string record(9, 2);
    core::StoreLittle(&record[1], id);
    core::StoreLittle(&record[5], std::uint32_t(bytes.size()));
    // Bytes are added as unsigned values, since a negative char such as \xFF would spoil the sum.
    // Its two low bytes follow the data, the lowest first.
    const unsigned sum =
        std::accumulate(bytes.begin(), bytes.end(), 0u, [](unsigned s, char c) { return s + BYTE(c); });
    return record + bytes + char(sum) + char(sum >> 8);
  };
  const std::string start = "\x78\x9F\x3E\x22\1\1";
  // The zero that ends the name belongs to the data, so the length of "plan.bin" is 9.
  const std::string tnef = start + attribute(0x69002, '\1' + std::string(13, 0)) +
                           attribute(0x18010, std::string("plan.bin") + '\0') + attribute(0x6800F, kBinary);
  Read(Carrying("application/ms-tnef", "winmail.dat", tnef));
  EXPECT_EQ(Buttons(0), "Hide, Remove attachment");
  EXPECT_THAT(Shown(), HasSubstr("[Microsoft proprietary data (TNEF)][MS-TNEF component: plan.bin]"));
  // The TNEF part has no Save button, so what gets saved is the component inside it.
  EXPECT_EQ(folder_.Read(Save()), kBinary);

  // When nothing can be unpacked, the attachment leaves no trace in the text, not even its
  // caption.
  Read(Carrying("application/ms-tnef", "winmail.dat", start + kBinary));
  EXPECT_EQ(Shown(), "Hello\n");
}

TEST_F(Attachments, LeaveANoteWhereTheDataOfAPieceStood) {
  using Decoder = message::AttachmentDecoder;
  using enum message::EncodedFileInfo::DataPlace;
  for (const auto& [status, place, note] : {
           std::tuple{Decoder::kPiece, kInWholeFile, "(contained part 2 of data)"},
           std::tuple{Decoder::kPiece, kInCopy, "(contained duplicate part 2 of data)"},
           std::tuple{Decoder::kLastPiece, kInWholeFile, "(contained last part of data)"},
           std::tuple{Decoder::kLastPiece, kInCopy, "(contained duplicate last part of data)"},
       }) {
    NewText(false);
    // The data is empty because the bytes of the piece are held elsewhere; what remains here is
    // the note.
    DisplayPartFactory().AddEncodedFile(
        *text_, {.file{.data = std::make_shared<message::PartData>(), .name = "a.bin", .status = status, .piece = 2},
                 .data_place = place,
                 .for_reading = true,
                 .lines{5, 9}});
    const LinePart::Label label = dynamic_cast<LinePart&>(Part(0)).GetLabel();
    EXPECT_EQ(label.lines, std::vector{"UUEncode: a.bin : " + std::string(note)});
    EXPECT_EQ(Buttons(0), "");
    // A piece whose data went elsewhere mustn't be counted as an incomplete file as well.
    EXPECT_EQ(CountDecodedFiles(*text_).incomplete, 0u);
  }
}

TEST_F(Attachments, AreRemovedWithTheirHeaderLines) {
  const std::string message = Carrying("image/gif", "a.gif", "GIF" + kBinary);
  Read(message);
  Save();
  Press("Remove attachment");
  EXPECT_EQ(Buttons(0), "Cancel remove, Remove now");
  const items::RemovedPart removal = host_.removals.at(0);
  // The removal remembers where the file was saved before.
  EXPECT_EQ(removal.saved_path, folder_.Path("a.gif"));
  std::vector<std::string> lines;
  std::istringstream all(message);
  for (std::string line; std::getline(all, line);) lines.push_back(line);
  // Taken as indexes into lines, the removed range lies between the two boundaries and takes in
  // the part's header lines, while the boundaries stay.
  EXPECT_EQ(lines.at(removal.first_line - 1), "--next");
  EXPECT_EQ(lines.at(removal.last_line + 1), "--next--");

  Press("Cancel remove");
  EXPECT_TRUE(host_.removals.empty());
  Press("Remove attachment");
  Press("Remove now");  // which this host fails to do
  // As the removal failed, the attachment must still be there, without the removal buttons
  // standing in for it.
  EXPECT_EQ(Shown(), "Hello\n[image/gif: a.gif]");
}

// With an opener of the desktop that writes down its folder and arguments, and keeps the file.
class Viewers : public PartTest {
 protected:
  Viewers() : path_(std::getenv("PATH")) {
    // The script writes the resolved working folder to one file and its arguments, one to a line,
    // to another.
    folder_.Write("xdg-open", "#!/bin/sh\npwd -P > " + folder_.Path("where") + "\nprintf '%s\\n' \"$@\" > " +
                                  folder_.Path("opened") + "\n");
    std::filesystem::permissions(folder_.Path("xdg-open"), std::filesystem::perms::owner_all);
    // The test folder goes first in the search path, so its xdg-open is found before the system's.
    setenv("PATH", (folder_.path() + ":" + path_).c_str(), true);
  }
  ~Viewers() override {
    setenv("PATH", path_.c_str(), true);
    DeleteViewedCopies();
  }

  std::filesystem::path View() {
    // An old record would look like a new launch. With it gone, an empty result means that nothing
    // was opened.
    std::filesystem::remove(folder_.Path("opened"));
    Press("Viewer");
    const std::string opened = folder_.Read("opened");
    return opened.substr(0, opened.find('\n'));
  }

  const std::string path_;
};

TEST_F(Viewers, GetAPrivateCopyThatOutlivesTheReader) {
  const std::string message = Carrying("application/pdf", "my $(report).pdf", kBinary);
  Read(message);
  const std::filesystem::path copy = View();
  EXPECT_EQ(copy.filename(), "my $(report)(temp).pdf");
  // A second press opens the same copy instead of making another.
  EXPECT_EQ(View(), copy);
  // What an editor saved there would go with the copies.
  EXPECT_EQ(std::filesystem::status(copy.parent_path()).permissions(),
            std::filesystem::perms::owner_read | std::filesystem::perms::owner_exec);
  EXPECT_EQ(std::filesystem::status(copy).permissions(), std::filesystem::perms::owner_read);

  Read(message);
  // Reading the message again makes a new part, and as the first copy still exists, the new one
  // gets a number.
  EXPECT_EQ(View().filename(), "my $(report)(temp)001.pdf");
  EXPECT_EQ(std::filesystem::file_size(copy), kBinary.size());
  DeleteViewedCopies();
  EXPECT_FALSE(std::filesystem::exists(copy.parent_path()));
}

// Many programs load what lies in the folder that they start in.
TEST_F(Viewers, StartWhereOnlyTheUserCanPutFiles) {
  Read(Carrying("application/pdf", "report.pdf", kBinary));
  View();
  // The script reports its folder with symbolic links resolved, so the home folder must be
  // resolved too before they are compared.
  EXPECT_EQ(folder_.Read("where"), std::filesystem::canonical(GetHomeFolder()).string() + "\n");
}

TEST_F(Viewers, ShowTheSavedFileUntilAnotherIsSavedOverIt) {
  Read(Multipart("mixed",
                 {FilePartOf("application/pdf", "a.pdf", kBinary), FilePartOf("application/pdf", "a.pdf", "b")}));
  Save(0);
  EXPECT_EQ(View(), folder_.Path("a.pdf"));
  // Both files are called a.pdf, so this overwrites the first one's saved file, which no longer
  // holds its data. The viewer must go back to a temporary copy.
  Save(1);
  EXPECT_EQ(View().filename(), "a(temp).pdf");
}

TEST_F(Viewers, WarnOfWhatCouldRun) {
  // A warning may come from the contents, as with a program named a.jpg or a script declared as
  // plain text, or from the extension alone in either case of letters, as with a.DESKTOP.
  for (const auto& [type, name, bytes] : {
           std::tuple{"application/octet-stream", "a.exe", "MZ" + kBinary},
           std::tuple{"image/jpeg", "a.jpg", "\177ELF" + kBinary},
           std::tuple{"application/octet-stream", "a.jar", "PK" + kBinary},
           std::tuple{"application/octet-stream", "a.DESKTOP", kBinary},
           std::tuple{"application/octet-stream", "a.msi", kBinary},
           std::tuple{"text/plain", "a.txt", std::string("#!/bin/sh\r\n")},
       }) {
    Read(Carrying(type, name, bytes));
    // The first answer declines, so nothing is opened; the second lets the second press go ahead.
    prompts_.answers = {core::kFirstOwn, core::kSecondOwn};
    EXPECT_EQ(View(), "") << name;
    EXPECT_NE(View(), "") << name;
  }
}

}  // namespace
}  // namespace mailapp
