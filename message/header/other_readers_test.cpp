// Headers that others wrote, and ours as others read them: Python's email package is the judge.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "core/base/text.h"
#include "message/header/header_fields.h"
#include "testkit/ask_python.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

// Both line endings are stripped alike, so a sample with CRLF compares equal to Python's output
// with LF. A last line without an end still counts.
Lines SplitLines(std::istream& text) {
  Lines lines;
  for (std::string line; std::getline(text, line);) {
    if (line.ends_with('\r')) line.pop_back();
    lines.push_back(line);
  }
  return lines;
}

// Both sides list the same facts in the same order, and the whole lists are compared, so a
// missing, extra or misplaced value fails as well. The "file" line before each message shows which
// sample a difference belongs to.
TEST(OtherReaders, AgreeOnWhatOthersWrote) {
  const std::vector<std::filesystem::path> paths = SampleMessages();
  // get_content_type() falls back to a default when the field is missing or malformed, so the
  // script asks for a "/" in the written field first.
  const std::string script = R"(
import email, email.utils, sys
def show(name, value):
  sys.stdout.buffer.write((name + " " + str(value) + "\n").encode("latin-1", "replace"))
for path in sys.argv[1:]:
  m = email.message_from_binary_file(open(path, "rb"))
  show("file", path)
  for name in ("From", "To", "Cc"):
    for _, address in email.utils.getaddresses([str(v) for v in m.get_all(name, [])]):
      if "@" in address: show(name, address)
  if "/" in m.get("Content-Type", ""): show("type", m.get_content_type())
  if m.get_boundary(): show("boundary", m.get_boundary())
  if m.get("Message-ID"): show("id", m["Message-ID"].strip())
)";

  Lines ours;
  auto show = [&](const std::string& name, const std::string& value) { ours.push_back(name + " " + value); };
  for (const auto& path : paths) {
    std::ifstream file(path);
    MessageHeader header;
    header.ParseHeaders(SplitLines(file));
    show("file", path);
    // Same order as in the script. The address "?@?" is skipped here because the script skips
    // those without "@".
    for (const auto& [name, list] : {std::pair{"From", &header.from}, {"To", &header.to}, {"Cc", &header.cc}})
      for (const NamedAddress& mailbox : *list)
        if (mailbox.address != "?@?") show(name, mailbox.address);
    const ContentFields& content = header.content;
    // Python gives the type in lower case, so ours is lowered before the comparison.
    if (!content.subtype.empty()) show("type", ToLower(content.type + "/" + content.subtype));
    if (const std::string* boundary = FindParameter(content.type_parameters, "boundary")) show("boundary", *boundary);
    if (!header.message_id.empty()) show("id", header.message_id);
  }
  std::istringstream theirs(AskPython(script, paths));
  EXPECT_EQ(ours, SplitLines(theirs));
}

// The values are chosen to strain each way of writing them, and Python must decode them to exactly
// what was put in. The order of the expected lines is that of the show calls in the script.
TEST(OtherReaders, UnderstandWhatWeWrite) {
  HeaderFields fields;
  const Mailboxes people{{"Andr\xE9, Example", "a@example.com"},
                         {"Example, \"Ann\"", "ann@example.com"},
                         {"J. R.", "\"j r\"@example.com"},
                         {"", "plain@example.com"}};
  fields.from = FormatMailbox(people[0]);
  for (const NamedAddress& person : people) fields.to.push_back(FormatMailbox(person));
  // "=", "_" and "?" have a meaning inside encoded words, so they must survive as text. The loop
  // lengthens the subject to 311 characters, more than one encoded word may hold, which forces a
  // split.
  fields.subject = "Na\xEFve = _plain_ text? ";
  while (fields.subject.size() < 300) fields.subject += "and more of it \xFC ";
  // Without this the subject would end in a blank, which a reader may drop.
  fields.subject += "end";
  fields.content.type = "multipart";
  fields.content.subtype = "mixed";
  // The name goes out as an encoded word inside quotes. Python doesn't decode those by itself in
  // get_param, hence decode_header in the script.
  fields.content.type_parameters = {{"boundary", "_=a/b?c d"}, {"name", "caf\xE9 (1).txt"}};
  fields.content.disposition = "attachment";
  // The percent sign and the apostrophes are also marks of the encoded form, so they test that the
  // value's own are escaped.
  fields.content.disposition_parameters = {{"filename", "caf\xE9 50% 'x'; \"y\".txt"}, {"title", "a \"b\" \\c"}};
  fields.SetDateNow();

  // The process number keeps test runs at the same time apart.
  const std::filesystem::path path =
      std::filesystem::temp_directory_path() / ("headers" + std::to_string(getpid()) + ".txt");
  std::ofstream file(path, std::ios::binary);
  for (const std::string& line : fields.WriteHeaderLines({})) file << line << "\r\n";
  file << "\r\n";
  // Python opens the file by name, so everything buffered must be written by now.
  file.close();

  const std::string script = R"(
import email, email.policy, email.header, sys
m = email.message_from_binary_file(open(sys.argv[1], "rb"), policy=email.policy.default)
def show(value): sys.stdout.buffer.write((str(value) + "\n").encode("latin-1", "replace"))
for a in m["To"].addresses:
  show(a.display_name)
  show(a.addr_spec)
show(m["Subject"])
show(int(m["Date"].datetime.timestamp()))
show(m.get_boundary())
show(email.header.make_header(email.header.decode_header(m.get_param("name"))))
show(m.get_filename())
show(m["Content-Disposition"].params["title"])
)";
  Lines expected;
  for (const NamedAddress& person : people) expected.insert(expected.end(), {person.name, person.address});
  // The date is compared in seconds, which makes the zone it was written in irrelevant.
  expected.insert(expected.end(), {fields.subject, std::to_string(fields.parsed.date.Seconds()), "_=a/b?c d",
                                   "caf\xE9 (1).txt", "caf\xE9 50% 'x'; \"y\".txt", "a \"b\" \\c"});
  std::istringstream theirs(AskPython(script, {path}));
  EXPECT_EQ(SplitLines(theirs), expected);
  std::filesystem::remove(path);
}

}  // namespace
}  // namespace message
