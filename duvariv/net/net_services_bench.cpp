// Collecting and sending against real servers, in turn with programs that people use for the same job.
#include <benchmark/benchmark.h>

#include "duvariv/net/news/news_task.h"
#include "duvariv/net/testing/online_site.h"
#include "duvariv/net/testing/scripted_channel.h"
#include "testkit/yardstick.h"

namespace duvariv {
namespace {

using testkit::SecondsOf, testkit::SecondsOfCommand, testkit::Yardstick;

// So many messages of that size, each on disk before the next; mpop does the same into a maildir.
void BM_CollectMail(benchmark::State& state) {
  // The first argument is the number of messages and the second their size in bytes, so
  // Args({5000, 2000}) makes a mailbox of about 10 MB.
  const auto fill = WithMail(static_cast<int>(state.range(0)), static_cast<std::size_t>(state.range(1)));
  Yardstick mpop(state, "`mpop`");
  for (auto _ : state) {
    OnlineSite site;
    site.settings.mail_debug = false;
    site.Restart();
    // Each side gets a server of its own with the same fill, because a collection takes the mail
    // off the server and the second would find an empty mailbox.
    const RealServer ours("pop3", nullptr, fill), theirs("pop3", nullptr, fill);
    // A maildir consists of these three folders, and mpop delivers into one that exists instead of
    // making it.
    for (const char* inner : {"got/new", "got/cur", "got/tmp"})
      std::filesystem::create_directories(site.folder.Path(inner));
    mpop.Compare(
        SecondsOf([&] { site.Collect(site.AccountAt(ours)); }),
        SecondsOfCommand(
            "mpop -q --file=/dev/null --tls=off --auth=user --user=ann --passwordeval='echo secret' --pipelining=off "
            "--host=127.0.0.1 --port=" +
            std::to_string(theirs.port) + " --uidls-file=" + site.folder.Path("seen") + " --delivery=maildir," +
            site.folder.Path("got")));
    if (std::ssize(site.InTray()) != state.range(0)) state.SkipWithError("mail is missing");
  }
}
// Manual time counts the seconds that are handed to the benchmark, so starting the servers inside
// the loop stays out of the result.
void Once(benchmark::internal::Benchmark* run) { run->Iterations(1)->UseManualTime(); }
BENCHMARK(BM_CollectMail)->Name("collecting 5,000 messages of 2 KB by POP3")->Args({5000, 2000})->Apply(Once);
BENCHMARK(BM_CollectMail)->Name("collecting one message of 50 MB by POP3")->Args({1, 50'000'000})->Apply(Once);

// Both use one connection.
void BM_SendMail(benchmark::State& state) {
  Yardstick smtplib(state, "Python's `smtplib`, which stores nothing");
  for (auto _ : state) {
    OnlineSite site;
    site.settings.mail_debug = false;
    const RealServer server("smtp");
    // 28 lines of 70 characters and a line end are 28 * 71 = 1988 bytes, the 2 KB of the name. The
    // script below builds the same body.
    for (int i = 0; i < state.range(0); ++i)
      site.Write({"To: bob@example.net"}, TestSite::Texts(28, std::string(70, 'x')));
    site.folder.Write("send.py", R"(import smtplib, sys
with smtplib.SMTP("127.0.0.1", int(sys.argv[1])) as server:
    for i in range(int(sys.argv[2])):
        server.sendmail("ann@example.com", "bob@example.net", "To: bob@example.net\n\n" + ("x" * 70 + "\n") * 28)
)");
    smtplib.Compare(SecondsOf([&] { site.SendThrough(server.address()); }),
                    SecondsOfCommand("python3 " + site.folder.Path("send.py") + " " + std::to_string(server.port) +
                                     " " + std::to_string(state.range(0))));
    // Both senders deliver to the same server, so after Arg(1000) its sink must hold 2000 files.
    if (std::ssize(server.Files({"sink/new"})) != 2 * state.range(0)) state.SkipWithError("mail is missing");
  }
}
BENCHMARK(BM_SendMail)->Name("sending # messages of 2 KB by SMTP")->Arg(1000)->Iterations(1)->UseManualTime();

void BM_GroupList(benchmark::State& state) {
  std::string list = "215 list follows\r\n";
  // The odd factor maps different numbers to different 32-bit products, so the names are distinct
  // but come in no order: 1 gives alt.x9e3779b1.misc. A repeated name would make the count at the
  // end fall short.
  for (std::uint32_t i = 0; i < state.range(0); ++i)
    list += core::FormatStr("%1.x%2!lx!.misc 0000000900 0000000001 y\r\n", i % 3 ? "alt" : "comp", i * 2654435761u);
  for (auto _ : state) {
    TestSite site;
    RecordingHost host;
    Reporter reporter(host);
    // Everything but LIST gets 500, the reply to an unknown command, so the talk consists of
    // little but the list.
    ScriptedChannel channel("200 hello\r\n",
                            [&](const std::string& line) { return line == "LIST" ? list + ".\r\n" : "500\r\n"; });
    channel.piece = 1 << 20;
    BreakMemory memory;
    // Just the talk is timed, not the making of the site.
    state.SetIterationTime(
        SecondsOf([&] { NewsTask(site.home(), reporter, memory, {.host = "news"}, {}, 0).Talk(channel); }));
    if (site.news().CountGroups()->groups != state.range(0)) state.SkipWithError("groups are missing");
    GetDispatcher().RunPending();
  }
}
BENCHMARK(BM_GroupList)->Name("a list of # newsgroups from a server")->Arg(100000)->Iterations(1)->UseManualTime();

}  // namespace
}  // namespace duvariv
