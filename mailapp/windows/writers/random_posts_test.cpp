// Posts random messages and has another program read them, which must find all that the writer showed.
#include <cstdlib>
#include <random>

#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/readers/testing/text_fixture.h"
#include "mailapp/windows/writers/doc_w_mail.h"
#include "mailapp/windows/writers/header/mail_header_bar.h"
#include "message/body/base64_encoder.h"
#include "platform/base/host_text.h"
#include "testkit/ask_python.h"

namespace mailapp {
namespace {

// Prints the subject, the recipients, the text and the files of a message, then of those that it encloses. Lines may
// have been broken on the way, so no blanks count.
constexpr const char* kReader = R"(
import base64, binascii, email, email.policy, re, sys
def squeeze(text): return re.sub(r"\s", "", text)
def show(message):
  text, files, enclosed = "", [], []
  for part in message.iter_parts() if message.is_multipart() else [message]:
    if part.get_content_type() == "message/rfc822": enclosed.append(part.get_payload(0)); continue
    data = part.get_payload(decode=True)
    if part.get_filename(): files.append((part.get_filename(), data)); continue
    text += data.decode(part.get_content_charset("ascii"))
  def decode(found):
    lines = found.group(2).encode("ascii").splitlines()
    files.append((found.group(1), b"".join(binascii.a2b_uu(line) for line in lines)))
    return ""
  text = re.sub(r"(?ms)^begin 644 ([^\n]*)\n(.*?)^end$", decode, text.replace("\r\n", "\n"))
  text = re.sub(r"(?m)^(\[ ?Section: |sum -r/size ).*$", "", text)  # around a file
  print(squeeze(str(message["subject"])))
  print(squeeze("".join(to.display_name + to.addr_spec + ";" for to in message["to"].addresses)))
  print(squeeze(text))
  for line in sorted(squeeze(name) + ":" + base64.b64encode(data).decode() for name, data in files): print(line)
  for inner in enclosed: show(inner)
show(email.message_from_bytes(open(sys.argv[1], "rb").read(), policy=email.policy.default)))";

// Only whether the variable exists counts, so a value of 0 also turns on the long run.
const bool kIsLong = std::getenv("LARKMOOR_LONG_TESTS") != nullptr;

class RandomPosts : public TextFixture, public testing::WithParamInterface<unsigned> {
 protected:
  using Files = std::vector<std::pair<std::string, std::string>>;

  // Returns a reference into the container, so that must outlive the use. It may not be empty, or
  // the remainder would divide by zero.
  template <class Choices>
  const auto& Any(const Choices& choices) {
    return choices[random_() % std::size(choices)];
  }

  // Removes the blank and the characters from tab to carriage return, as squeeze does in the
  // reader, while the text still has one byte per character. A no-break space would stay here but
  // be dropped by Python's \s, so the samples have none.
  static std::string Squeezed(std::string text) {
    std::erase_if(text, [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); });
    return Utf8FromWindows1252(text);
  }

  // What the window shows, as the reader prints it.
  std::string Written(const Files& files) const {
    items::ReplyBuilder header = writer()->ReadHeader();
    header.Reparse();
    std::string people, text;
    for (const message::NamedAddress& to : header.parsed.to) people += to.name + to.address + ";";
    const DocumentText& shown = writer()->text();
    // Records with an object are left out, because files are compared by their bytes further down
    // and the reader takes them out of the text too.
    for (const TextRecord& record : shown.Records())
      if (!record.object) text += shown.ExportText({record.offset, record.end()});
    std::string lines = Squeezed(header.subject) + "\n" + Squeezed(people) + "\n" + Squeezed(text) + "\n";
    std::vector<std::string> attached;
    for (const auto& [name, bytes] : files)
      attached.push_back(name + ":" + message::Base64Encoder::EncodeToString(bytes) + "\n");
    // The reader sorts its lines as well, so the order of attaching doesn't matter. UTF-8 bytes
    // sort like the code points that Python compares.
    std::ranges::sort(attached);
    for (const std::string& file : attached) lines += file;
    return lines;
  }

  // Records the file in the list only after the command ran. A name that is drawn again attaches
  // nothing, so names stay unique within a message.
  void AttachAnyFile(Files& files) {
    // Built once per process: the noise comes from the generator of the first test that gets here,
    // and later seeds attach the same bytes.
    static const Files kFiles{
        {"noise.bin",
         [this] {
           std::string bytes(3000, 0);
           // Without std::ref, generate would work on a copy of the engine, and random_ would
           // later repeat the numbers that made the noise.
           std::ranges::generate(bytes, std::ref(random_));
           return bytes;
         }()},
        {"unix.txt", "one\ntwo \n\n.\nFrom me\n"},
        {"dos.txt", "one\r\ntwo\r\n"},
        {"latin1.txt", "Gr\xFC\xDF\x65\n"},
        {"utf8.txt", "Gr\xC3\xBC\xC3\x9F\x65\n"},
        {"open.csv", "1;2\n3;4"},
        {"long.json", std::string(3000, 'x') + "\n"},
        {"caf\xC3\xA9.gif", "GIF89a" + std::string(200, '\0')},
    };
    const auto& [name, bytes] = Any(kFiles);
    if (std::ranges::count(files, name, &Files::value_type::first)) return;
    folder.Write(name, bytes);
    // Answers the file dialog that the command opens, so it must be set before RunCommand.
    dialogs.file = {[path = folder.Path(name)](FileDialogState& state) {
      state.path = path;
      return DialogEvent::kAccepted;
    }};
    RunCommand(command::kInsertFile);
    files.emplace_back(name, bytes);
  }

  // All choices come from this one sequence, so an additional draw anywhere changes every later
  // choice of that seed.
  std::mt19937 random_{GetParam()};
};

// Each round writes or forwards a message, posts it and compares what Python reads with what the
// window showed. Some are then taken back from the out tray and posted once more.
TEST_P(RandomPosts, ArriveAsTheWriterShowedThem) {
  // Samples in Windows-1252 that transport could damage: a leading "From", a lone dot, text that
  // looks encoded, blanks at the end, and lines above the 998 characters that mail allows. An e
  // behind a hex escape is written \x65, since a plain one would be read as a further hex digit.
  const std::string kLines[] = {"Hello",
                                "",
                                "Gr\xFC\xDF\x65 aus K\xF6ln",
                                "5 \x80 for \x93\x65verybody\x94",
                                "From here on",
                                ".",
                                "a=3D =?utf-8?q?b?=",
                                "blanks  ",
                                std::string(1200, 'x'),
                                std::string(1100, '\xE9') + "\x80"};
  const std::string kSubjects[] = {
      "Plans", "Gr\xFC\xDF\x65 f\xFCr 5 \x80", "Re: caf\xE9",
      "A long way to say very little about a caf\xE9 that nobody has heard of, once again"};
  // Makes 61 recipients, far more than fit on one header line.
  std::string many = "first@example.org";
  for (int i = 0; i < 60; ++i) many += ", person" + std::to_string(i) + "@example.org";
  const std::string kPeople[] = {"dora@example.org", "Zo\xEB <zoe@example.org>", "\"Dora, home\" <dora@example.org>",
                                 many};

  std::string earlier, earlier_source;
  const int rounds = kIsLong ? 50 : 12;
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    Files files;
    std::string enclosed;
    // The first round has nothing to forward and always writes a new message. Later about one in
    // four forwards the message posted last.
    const bool forwards = !earlier.empty() && random_() % 4 == 0;
    if (forwards) {
      Lines header, body;
      bool in_header = true;
      // The first empty line ends the header and is dropped; later ones belong to the body. The
      // source must end with a line feed: npos + 1 is 0, which would take nothing off.
      for (std::string_view left = earlier_source; !left.empty(); left.remove_prefix(left.find('\n') + 1)) {
        const std::string line(left.substr(0, left.find('\n')));
        if (in_header && line.empty())
          in_header = false;
        else
          (in_header ? header : body).push_back(line);
      }
      ASSERT_TRUE(Forward(box(), ReceiveMessage(header, body), Forwarding::kQuoted));
      SetWindowText(Control(MailHeaderBar::kTo), "dora@example.org");
      // This already includes whatever the earlier message enclosed, so forwards of forwards match
      // the recursion in the reader.
      enclosed = earlier;
    } else {
      Lines body;
      // Between none and five lines, and the same one may come twice.
      for (unsigned i = random_() % 6; i > 0; --i) body.push_back(Any(kLines));
      ASSERT_TRUE(OpenNewMail(box(), {.to = {Any(kPeople)}, .subject = Any(kSubjects), .body = body}));
    }
    Settle();
    for (unsigned i = random_() % 3; i > 0; --i) AttachAnyFile(files);
    // Without MIME, a forwarded message would stand in the text.
    if (forwards || random_() % 4 == 0) static_cast<DocWMail*>(writer())->ChooseMime(forwards);

    for (const bool edits_again : {false, true}) {
      // Only about one message in three is edited again.
      if (edits_again && random_() % 3) break;
      if (edits_again) {
        ASSERT_TRUE(OutTrayDoc());
        // The last item of the tray has to be the message just posted. The list of files carries
        // over, so those attached before must survive the second posting too.
        OutTrayDoc()->ReEdit(ItemsIn(store::Tray::kOutTray).back());
        Settle();
        ASSERT_TRUE(writer());
        AttachAnyFile(files);
      }
      // Has to be read before posting, which closes the writer.
      const std::string written = Written(files) + enclosed;
      // Replaces whatever answers were left over from the posting before.
      answers.assign(6, IDYES);
      writer()->PostOrAbandon(PostAction::kPostUnasked);
      Settle();
      ASSERT_FALSE(writer()) << testing::PrintToString(alerts);
      earlier_source = LastPosted();
      std::string sent;
      // Python gets the message with CR LF line ends, while earlier_source keeps bare line feeds
      // for the splitting above.
      for (const char c : earlier_source) sent += c == '\n' ? "\r\n" : std::string(1, c);
      folder.Write("posted", sent);
      ASSERT_EQ(AskPython(kReader, {folder.Path("posted")}), written) << earlier_source.substr(0, 6000);
      earlier = written;
    }
  }
}

// Range leaves out its end: normally only seed 7 runs, in a long run 7 to 14.
constexpr unsigned kFirstSeed = 7, kSeeds = 8;
INSTANTIATE_TEST_SUITE_P(Seeds, RandomPosts, testing::Range(kFirstSeed, kFirstSeed + (kIsLong ? kSeeds : 1)));

}  // namespace
}  // namespace mailapp
