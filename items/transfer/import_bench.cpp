// Importing a generated mailbox file and searching its texts, in turn with programs that people use for the same: inc,
// which makes a file of each message, pick, which searches such files, and notmuch, which indexes them (packages nmh
// and notmuch).
#include <benchmark/benchmark.h>

#include <fstream>

#include "core/records/program_kind.h"
#include "items/offline_mail_base.h"
#include "items/transfer/mail_import.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"
#include "testkit/yardstick.h"

namespace items {
namespace {

using testkit::SecondsOf, testkit::SecondsOfCommand, testkit::Yardstick;

// The texts depend only on the message's number, so two files of the same size are equal. A number
// also goes into each Message-ID, because messages that shared one would be counted as duplicates
// and `added` would fall short of `messages`.
void WriteMailbox(const std::string& path, int messages) {
  std::ofstream file(path, std::ios::binary);
  for (int i = 0; i < messages; ++i) {
    file << "From cleo@example.org Tue Dec 15 13:45:10 1998\n"
         << "Received: from mail.example.org by mail.example.com; Tue, 15 Dec 1998 13:45:10 +0000\n"
         << "From: Cleo Example <cleo" << i % 100 << "@example.org>\nTo: ann@example.com\n"
         << "Date: Tue, 15 Dec 1998 13:45:10 +0000\nSubject: Plan " << i % 500 << "\n"
         << "Message-ID: <" << i << "@example.org>\n\n";
    for (int line = 0; line < 60; ++line)
      file << "Line " << line << " of message " << i << " says " << (i + 1) * (line + 7) * 7919 % 1000003
           << ", and some more words.\n";
    // This empty line separates the message from the next "From " line; the importer doesn't count
    // it as text.
    file << "\n";
  }
}

// A mailbox file, and whoever takes it in: a new installation, or a folder of nmh.
class Taker {
 public:
  // Writes what the other programs need before one of them can run: the mailbox, a profile, a
  // notmuch configuration and the folder that "+inbox" names. It aborts if our side can't be set
  // up, since no time would mean anything then.
  explicit Taker(int messages) : messages_(messages) {
    SetProgramKind(ProgramKind::kMail);
    WriteMailbox(folder_.Path("mailbox"), messages);
    folder_.Write("profile", "Path: " + folder_.Path("mail") + "\n");
    folder_.Write("notmuch", "[database]\npath=" + folder_.Path("mail") +
                                 "\n[user]\nname=Ann\nprimary_email=ann@example.com\n[new]\ntags=inbox\n");
    std::filesystem::create_directories(folder_.Path("mail/inbox"));
    if (!CreateInstallation({folder_.Path("home"), "Ann", "ann", "example.com", ""}, settings_) ||
        !files_.SignOnAlone(settings_) || !files_.Open())
      std::abort();
  }

  // Can be called once for each Taker: a second import would find duplicates and add nothing.
  void Import() {
    const std::uint32_t box = files_.installation().mail->GetSeatBoxes(1)->front().id;
    MailImport import(files_.installation());
    if (!import.Open(folder_.Path("mailbox"))) std::abort();
    while (import.ImportSome(box) == MailImport::kMore) continue;
    // The loop also ends on kFailed, so the count is what tells a complete import from a broken
    // one.
    if (int(import.added()) != messages_) std::abort();
  }
  // Reads the messages of the in tray one by one, without an index of words. The wanted words are
  // in 60 lines of message 0 and in no other message ("of message 10 says" doesn't contain them),
  // so the sum must be 1.
  void Search() {
    UserRights rights;
    rights.SetTables(files_.installation().seats);
    rights.SignOn(1, 0);
    OfflineMailBase mail(files_.installation(), rights);
    int read = 0, found = 0;
    TrayKey key(Tray::kInTray, mail.base().GetSeatBoxes(1)->front().id);
    while (key.Next(mail.base(), TrayOrder::kArrival) == Found::kFound) {
      MessageItem item(mail);
      if (mail.ReadItem(key.message(), key.recipient(), item) != Found::kFound) std::abort();
      found += item.MatchesSearch({.in = ItemSearch::In::kText, .text = kWanted}).value().found;
      ++read;
    }
    if (read != messages_ || found != 1) std::abort();
  }

  std::optional<double> Inc() const {
    return Command("/usr/bin/mh/inc -file " + folder_.Path("mailbox") + " +inbox -silent -notruncate");
  }
  std::optional<double> IncAndNotmuch() const {
    // The order matters: `inc` has to fill the folder before notmuch can index it. The sum is
    // given only if both commands could be timed.
    const std::optional<double> files = Inc(), index = Command("notmuch new --no-hooks --quiet");
    return files && index ? std::optional(*files + *index) : std::nullopt;
  }
  std::optional<double> Pick() const { return Command("/usr/bin/mh/pick -search '" + kWanted + "' +inbox"); }

 private:
  // The two variables lead the programs to the files in the test folder, away from the settings of
  // whoever runs the benchmark.
  std::optional<double> Command(const std::string& command) const {
    return SecondsOfCommand("MH=" + folder_.Path("profile") + " NOTMUCH_CONFIG=" + folder_.Path("notmuch") + " " +
                            command + " >/dev/null 2>&1");
  }

  static inline const std::string kWanted = "of message 0 says";

  // Declared first, so that it is there before `files_` opens the installation inside it and is
  // destroyed after it.
  const TestFolder folder_;
  const int messages_;
  ProfileStore settings_;
  UserFiles files_;
};

void BM_Import(benchmark::State& state, const char* name, std::optional<double> (Taker::*theirs)() const) {
  Yardstick yardstick(state, name);
  for (auto _ : state) {
    // Each round needs a new installation and an empty nmh folder. Making them stays outside the
    // measured time.
    Taker taker(int(state.range(0)));
    const double ours = SecondsOf([&] { taker.Import(); });
    yardstick.Compare(ours, (taker.*theirs)());
  }
}
BENCHMARK_CAPTURE(BM_Import, inc, "`inc`, which makes files of them", &Taker::Inc)
    ->Name("importing a mailbox file of # messages")
    ->Arg(20'000)
    ->Iterations(2)
    ->UseManualTime();
BENCHMARK_CAPTURE(BM_Import, notmuch, "`inc` and `notmuch`, which indexes them", &Taker::IncAndNotmuch)
    ->Name("importing a mailbox file of # messages")
    ->Arg(5'000)
    ->Iterations(1)
    ->UseManualTime();

void BM_SearchTexts(benchmark::State& state) {
  Taker taker(int(state.range(0)));
  taker.Import();
  // Run only for the files it makes, which Pick searches. Searching changes neither side, so one
  // import serves all rounds.
  static_cast<void>(taker.Inc());
  Yardstick pick(state, "`pick`");
  for (auto _ : state) {
    const double ours = SecondsOf([&] { taker.Search(); });
    pick.Compare(ours, taker.Pick());
  }
}
BENCHMARK(BM_SearchTexts)->Name("searching the texts of # messages")->Arg(20'000)->Iterations(3)->UseManualTime();

}  // namespace
}  // namespace items
