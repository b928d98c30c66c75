// Messages that others wrote, read by us and by Python's email package.
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "core/base/text.h"
#include "message/mime/testing/recorded_display.h"
#include "testkit/ask_python.h"

namespace message {
namespace {

// Binary mode keeps the line ends as they are, which the comparison of bytes needs. A file that
// can't be opened gives an empty string.
std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Where views stand in a text, and how blanks are written, is each reader's own affair.
std::string WithoutBlanks(std::string_view text) {
  // The cast matters where char is signed: without it, characters above 127 would be negative and
  // be dropped. The limit of 32 is the one that the Python script below uses.
  std::string squeezed;
  for (char c : text)
    if (std::uint8_t(c) > 32) squeezed += c;
  return squeezed;
}

// Python prints a line for each file, and below it one for each part to compare: a checksum for
// data, the squeezed text for plain text. The loop reads the same file with ReadMessage and checks
// these lines against it. Data in other encodings than base64 gets CR LF for its line ends in the
// script, because that is how our reader delivers it.
TEST(ForeignMessages, HaveTheSameContentsForPython) {
  const auto paths = SampleMessages();
  std::istringstream output(AskPython(R"(
import email, hashlib, re, sys
def show(*words): sys.stdout.buffer.write((" ".join(words) + "\n").encode("latin-1", "replace"))
for path in sys.argv[1:]:
  show("file", path)
  message = email.message_from_binary_file(open(path, "rb"))
  elsewhere = [inner for part in message.walk() if part.get_content_type() == "message/external-body"
               for inner in part.walk()]
  for part in message.walk():
    if part.is_multipart() or part in elsewhere or part.get_content_subtype() == "pgp-signature": continue
    data = part.get_payload(decode=True)
    if part.get_content_maintype() in ("image", "audio", "application"):
      if part.get("Content-Transfer-Encoding", "") != "base64": data = re.sub(b"\r?\n", b"\r\n", data)
      show("data", part.get_content_type(), hashlib.md5(data).hexdigest())
    elif part.get_content_type() == "text/plain" and part.get_content_charset("us-ascii") in ("us-ascii", "iso-8859-1"):
      show("text", re.sub("[\x00-\x20]", "", data.decode("latin-1")))
)",
                                      paths));
  std::unique_ptr<ReadMessage> read;
  std::string path;
  std::size_t attachment = 0, compared = 0;  // Python misses some where parts share a boundary
  for (std::string line; std::getline(output, line);) {
    const std::string kind = line.substr(0, line.find(' '));
    // The script joins at least two words with a blank, so there is one behind the kind even if
    // the text is empty.
    const std::string value = line.substr(kind.size() + 1);
    if (kind == "file") {
      path = value;
      read = std::make_unique<ReadMessage>(ReadFile(value));
      EXPECT_TRUE(read->succeeded);
      // Attachments are matched by their order, so the count starts again with each file.
      attachment = 0;
    } else if (kind == "data") {
      // This has to stop the test, because the index is used right below.
      ASSERT_LT(attachment, read->parts.attachments.size()) << line << read->shown;
      const AttachmentInfo& info = read->parts.attachments[attachment++];
      EXPECT_EQ(ToLower(info.type + "/" + info.subtype) + " " + Md5Hex(ReadAll(*info.data)), value) << read->shown;
      ++compared;
    } else {
      // The value is the text of a single part, while `shown` holds that of the whole message; so
      // it is searched for, not compared.
      EXPECT_NE(WithoutBlanks(read->shown).find(value), std::string::npos) << path << "\n"
                                                                           << value << "\n\n"
                                                                           << read->shown;
      ++compared;
    }
  }
  // If the script printed nothing, the loop would pass without having checked a thing.
  EXPECT_GT(compared, 50u);
}

// Real files of all kinds, sent by Python.
TEST(ForeignMessages, BringFilesUnchanged) {
  std::vector<std::filesystem::path> files;
  // The test data of Python 3.11 itself must be installed here; the iterator throws if the folder
  // is missing.
  for (const auto& entry : std::filesystem::directory_iterator("/usr/lib/python3.11/test/test_email/data"))
    if (entry.path().extension() != ".txt") files.push_back(entry.path());
  ASSERT_GT(files.size(), 10u);
  for (const char* encoding : {"base64", "quoted-printable"}) {
    // The script attaches the files in the order of its arguments, which lets the loop below match
    // them by index.
    const ReadMessage read(AskPython(std::string("encoding = \"") + encoding + R"("
import email.message, os, sys
m = email.message.EmailMessage()
m["From"] = "ann@example.com"
m.set_content("Files")
for path in sys.argv[1:]:
  m.add_attachment(open(path, "rb").read(), "application", "octet-stream", filename=os.path.basename(path), cte=encoding)
sys.stdout.buffer.write(m.as_bytes())
)",
                                     files));
    ASSERT_EQ(read.parts.attachments.size(), files.size());
    for (std::size_t i = 0; i < files.size(); ++i) {
      EXPECT_EQ(read.parts.attachments[i].file_name, files[i].filename());
      // Comparing to a bool keeps the bytes of both files out of the output when this fails; the
      // path and the encoding are enough to find the case.
      EXPECT_EQ(ReadAll(*read.parts.attachments[i].data) == ReadFile(files[i]), true) << files[i] << " " << encoding;
    }
  }
}

}  // namespace
}  // namespace message
