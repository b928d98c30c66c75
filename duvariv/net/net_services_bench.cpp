// Collecting and sending against real servers. "ratio" is our time over that of a program that people use for the same
// job, in the same run.
#include <benchmark/benchmark.h>

#include "duvariv/net/news/news_task.h"
#include "duvariv/net/testing/online_site.h"
#include "duvariv/net/testing/scripted_channel.h"

namespace duvariv {
namespace {

double SecondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void Compare(benchmark::State& state, double ours, double theirs) {
  state.SetIterationTime(ours);
  state.counters["ratio"] = ours / theirs;
}

// So many messages of that size, each on disk before the next; mpop does the same into a maildir.
void BM_CollectMail(benchmark::State& state) {
  const auto fill = WithMail(static_cast<int>(state.range(0)), static_cast<std::size_t>(state.range(1)));
  for (auto _ : state) {
    OnlineSite site;
    site.settings.mail_debug = false;
    site.Restart();
    const RealServer ours("pop3", nullptr, fill), theirs("pop3", nullptr, fill);
    for (const char* inner : {"got/new", "got/cur", "got/tmp"})
      std::filesystem::create_directories(site.folder.Path(inner));
    const double yardstick = SecondsOf([&] {
      RunCommand(
          "mpop -q --file=/dev/null --tls=off --auth=user --user=ann --passwordeval='echo secret' --pipelining=off "
          "--host=127.0.0.1 --port=" +
          std::to_string(theirs.port) + " --uidls-file=" + site.folder.Path("seen") + " --delivery=maildir," +
          site.folder.Path("got"));
    });
    Compare(state, SecondsOf([&] { site.Collect(site.AccountAt(ours)); }), yardstick);
    if (std::ssize(site.InTray()) != state.range(0) || !theirs.Files({"mail/ann/new", "mail/ann/cur"}).empty())
      state.SkipWithError("mail is missing");
  }
}
BENCHMARK(BM_CollectMail)
    ->Args({5000, 2000})
    ->Args({10000, 2000})
    ->Args({1, 50'000'000})
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Against Python's smtplib on one connection.
void BM_SendMail(benchmark::State& state) {
  for (auto _ : state) {
    OnlineSite site;
    site.settings.mail_debug = false;
    const RealServer server("smtp");
    for (int i = 0; i < state.range(0); ++i)
      site.Write({"To: bob@example.net"}, TestSite::Texts(28, std::string(70, 'x')));
    site.folder.Write("send.py", R"(import smtplib, sys
with smtplib.SMTP("127.0.0.1", int(sys.argv[1])) as server:
    for i in range(int(sys.argv[2])):
        server.sendmail("ann@example.com", "bob@example.net", "To: bob@example.net\n\n" + ("x" * 70 + "\n") * 28)
)");
    const double yardstick = SecondsOf([&] {
      RunCommand("python3 " + site.folder.Path("send.py") + " " + std::to_string(server.port) + " " +
                 std::to_string(state.range(0)));
    });
    Compare(state, SecondsOf([&] { site.SendThrough(server.address()); }), yardstick);
    if (std::ssize(server.Files({"sink/new"})) != 2 * state.range(0)) state.SkipWithError("mail is missing");
  }
}
BENCHMARK(BM_SendMail)->Arg(1000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

void BM_GroupList(benchmark::State& state) {
  std::string list = "215 list follows\r\n";
  for (std::uint32_t i = 0; i < state.range(0); ++i)
    list += core::FormatStr("%1.x%2!lx!.misc 0000000900 0000000001 y\r\n", i % 3 ? "alt" : "comp", i * 2654435761u);
  for (auto _ : state) {
    TestSite site;
    RecordingHost host;
    Reporter reporter(host);
    ScriptedChannel channel("200 hello\r\n",
                            [&](const std::string& line) { return line == "LIST" ? list + ".\r\n" : "500\r\n"; });
    channel.piece = 1 << 20;
    state.SetIterationTime(SecondsOf([&] { NewsTask(site.home(), reporter, {.host = "news"}, {}, 0).Talk(channel); }));
    if (site.news().CountGroups()->groups != state.range(0)) state.SkipWithError("groups are missing");
    GetDispatcher().RunPending();
  }
}
BENCHMARK(BM_GroupList)->Arg(100000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace duvariv
