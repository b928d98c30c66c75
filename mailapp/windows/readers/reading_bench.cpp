// What the user waits for in readers and writers, from the command to the painted window.
#include <benchmark/benchmark.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cmath>
#include <fstream>
#include <random>

#include "mailapp/windows/readers/testing/text_fixture.h"
#include "message/body/base64_encoder.h"
#include "outside/pictures/picture_decoder.h"
#include "outside/pictures/testing/made_pictures.h"
#include "testkit/yardstick.h"

namespace {
// Counts the calls of fdatasync in the whole program; ShowInTurn takes the difference over its
// timed loop.
int g_syncs = 0;
}

// Stands before the system's function of that name, for the whole program.
extern "C" int fdatasync(int file) {
  ++g_syncs;
  // Goes to the kernel directly, because a call by name would come back to this function.
  return int(syscall(SYS_fdatasync, file));
}

namespace mailapp {
namespace {

using testkit::SecondsOf, testkit::SecondsOfCommand, testkit::Yardstick;

constexpr std::size_t kLargeFile = 10'000'000;

std::string RandomBytes(std::size_t count) {
  // The fixed seed gives the same bytes in every run, so that results can be compared.
  std::mt19937 random(1);
  std::string bytes(count, '\0');
  for (char& byte : bytes) byte = char(random());
  return bytes;
}

// A test fixture used without the test runner: the constructor calls SetUp itself, and TestBody is
// there only so that the class can be instantiated.
class Session : public TextFixture {
 public:
  Session() { SetUp(); }

  // Shows two such messages in turn in an open reader.
  void ShowInTurn(benchmark::State& state, const Lines& more_header, const Lines& body) {
    std::vector<items::MessageItem> messages;
    for (const char* subject : {"One", "Two"}) {
      Lines header = HeaderOf(subject);
      header.insert(header.end(), more_header.begin(), more_header.end());
      messages.push_back(ReceiveMessage(header, body));
    }
    std::size_t next = 0;
    // Both messages are read once before timing starts, so the loop finds the reader open and
    // neither message new.
    for (const items::MessageItem& message : messages) Read(message);
    const int syncs = g_syncs;
    for (auto _ : state) Read(messages[++next % 2]);
    // The average for one message, rounded: 299 syncs in 100 rounds give 3.
    state.counters["syncs"] = std::round(double(g_syncs - syncs) / double(state.iterations()));
  }

  void ShowAttached(benchmark::State& state, const std::string& type, std::string_view bytes) {
    // The boundary must match the one in the header passed to ShowInTurn below. The empty line
    // after the first "--b" ends that part's header, which has no fields.
    Lines body{"--b", "", "See this.", "--b", "Content-Type: " + type, "Content-Transfer-Encoding: base64", ""};
    std::vector<message::TextBlocks> encoded;
    message::Base64Encoder encoder;
    encoder.Begin(encoded);
    encoder.Write(bytes);
    encoder.End();
    message::ChunkReader reader(encoded.front());
    for (std::string_view line; reader.Next(line) == message::ChunkReader::kLine;) body.emplace_back(line);
    body.push_back("--b--");
    ShowInTurn(state, {"MIME-Version: 1.0", "Content-Type: multipart/mixed; boundary=b"}, body);
  }

  DocWText& WriteWithLargeFile() {
    // The stream is a temporary, so the file is written and closed before the new message asks for
    // it.
    std::ofstream(folder.Path("large.bin"), std::ios::binary) << RandomBytes(kLargeFile);
    OpenNewMail(
        box(),
        {.to = {"dora@example.org"}, .subject = "Large", .body = {"See this."}, .file = folder.Path("large.bin")});
    Settle();
    return *writer();
  }

  // Writes the same file as Base64, and waits until it is on disk.
  std::optional<double> WriteAsBase64() const {
    const std::string copy = folder.Path("copy");
    // Includes the sync, so that the yardstick, too, is measured up to the point where the data is
    // on disk.
    return SecondsOfCommand("base64 " + folder.Path("large.bin") + " >" + copy + " && sync " + copy);
  }

  void PostInOneSection() {
    // The answer must be waiting before PostOrAbandon runs, since the question comes up while it
    // does.
    answers = {uikit::kAlertSecond};
    writer()->PostOrAbandon(PostAction::kPostUnasked);
    Settle();
  }

 private:
  void TestBody() override {}
};

void BM_ReadNextMessage(benchmark::State& state) {
  // 60 lines of 65 characters make 3,900, and the line ends bring it to about 4 KB.
  Session().ShowInTurn(
      state, {}, std::vector<std::string>(60, "A line of an ordinary letter, with some words in it, as most are."));
}
BENCHMARK(BM_ReadNextMessage)->Name("opening a message of 4 KB that was read before")->UseRealTime();

void BM_ReadManyLinks(benchmark::State& state) {
  std::vector<std::string> body;
  // Each round adds a line of about 70 characters with a link and two of 65 without, 200 in all;
  // 5,000 rounds make 1,000,000.
  for (int link = 0; link < 5000; ++link) {
    body.push_back("The page of the day is http://www.example.org/pages/" + std::to_string(link) + ".html for all.");
    body.insert(body.end(), 2, "A line of an ordinary letter, with some words in it, as most are.");
  }
  Session().ShowInTurn(state, {}, body);
}
BENCHMARK(BM_ReadManyLinks)->Name("opening a message of 1 MB with 5,000 links")->UseRealTime();

void BM_ReadLargeAttachment(benchmark::State& state) {
  Session().ShowAttached(state, "application/octet-stream; name=large.bin", RandomBytes(kLargeFile));
}
BENCHMARK(BM_ReadLargeAttachment)->Name("opening a message with an attachment of 10 MB")->UseRealTime();

// A small picture enlarged tenfold each way: 4000 x 3000 is 12 million pixels.
std::string MakePhoto() { return outside::MakePicture("-size 400x300 plasma: -resize 4000x3000 -quality 90 jpeg"); }

// The picture is made while the arguments are evaluated, before the timed loop begins.
void BM_ReadPhoto(benchmark::State& state) { Session().ShowAttached(state, "image/jpeg; name=photo.jpg", MakePhoto()); }
BENCHMARK(BM_ReadPhoto)->Name("opening a message with a JPEG picture of 12 megapixels")->UseRealTime();

// What the one above is measured against.
void BM_OnlyDecodePhoto(benchmark::State& state) {
  // Made outside the loop, so only the decoding is timed. DoNotOptimize keeps the compiler from
  // dropping a result that nobody uses.
  const std::string photo = MakePhoto();
  for (auto _ : state)
    benchmark::DoNotOptimize(
        outside::PictureReader(photo, outside::PictureFormat::kJpeg).Read(0, outside::PictureReader::kLargestPage));
}
BENCHMARK(BM_OnlyDecodePhoto)->Name("only decoding that picture")->UseRealTime();

constexpr char kBase64[] = "`base64` and `sync` for a file";

void BM_SaveLargeEdit(benchmark::State& state) {
  Session session;
  // One writer serves all rounds, as an edit can be saved again and again.
  DocWText& writer = session.WriteWithLargeFile();
  Yardstick base64(state, kBase64);
  for (auto _ : state) {
    bool is_saved = false;
    // Only the save is inside the measured function; the Base64 run and the check of the result
    // stay out of its time.
    const double ours = SecondsOf([&] { is_saved = writer.SaveEdit(); });
    base64.Compare(ours, session.WriteAsBase64());
    if (!is_saved) state.SkipWithError("not saved");
  }
}
BENCHMARK(BM_SaveLargeEdit)->Name("saving an edit with a file of 10 MB")->Iterations(5)->UseManualTime();

void BM_PostLargeEdit(benchmark::State& state) {
  Session session;
  Yardstick base64(state, kBase64);
  for (auto _ : state) {
    // Each round posts a message of its own, so a new one is written first, outside the measured
    // time. This also writes large.bin again, with the same bytes, for the yardstick to read.
    session.WriteWithLargeFile();
    const double ours = SecondsOf([&] { session.PostInOneSection(); });
    base64.Compare(ours, session.WriteAsBase64());
  }
}
// The time is supplied by hand, as the loop also contains the preparation and the yardstick's run.
BENCHMARK(BM_PostLargeEdit)->Name("posting a message with a file of 10 MB")->Iterations(3)->UseManualTime();

}  // namespace
}  // namespace mailapp
