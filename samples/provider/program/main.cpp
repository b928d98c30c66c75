// Runs the sample provider until it is ended by a signal. It prints its ports once it listens.
#include <csignal>
#include <cstdio>

#include "samples/provider/provider.h"

namespace {

constexpr char kUsage[] = R"(usage: mail_provider FOLDER [--empty] [--on COMMAND REPLY]... [--once COMMAND REPLY]...
  --empty   puts no samples into a new folder
  --on      answers each command that begins so with REPLY: a line, "drop", "cut" (drop within the text) or "hang";
            the command "." is the end of a text, and "CONNECT" the greeting
  --once    the same, for the first such command only
)";

}  // namespace

int main(int argc, char** argv) {
  using samples::Fault;
  using samples::Provider;
  // A leading '-' is never taken for a folder, so a call that forgets the folder gets the usage
  // text and status 2.
  if (argc < 2 || argv[1][0] == '-') return std::fputs(kUsage, stderr), 2;
  Provider::Contents contents = Provider::Contents::kSamples;
  std::vector<Fault> faults;
  for (int i = 2; i < argc; ++i) {
    const std::string_view option = argv[i];
    if (option == "--empty") {
      contents = Provider::Contents::kNothing;
    } else if ((option == "--on" || option == "--once") && i + 2 < argc) {
      faults.push_back({argv[i + 1], argv[i + 2], option == "--on" ? Fault::kAlways : 1});
      i += 2;
    } else {
      return std::fputs(kUsage, stderr), 2;
    }
  }

  sigset_t ending;
  sigemptyset(&ending);
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&ending, signal);
  // Threads inherit this mask from the one that starts them, so it has to be set before the
  // provider exists. A signal that isn't blocked would end the process by default and never reach
  // sigwait.
  pthread_sigmask(SIG_BLOCK, &ending, nullptr);

  const Provider provider(argv[1], contents, faults);
  if (!provider.IsListening()) return std::fputs("mail_provider: no port is free\n", stderr), 1;
  const samples::ProviderPorts ports = provider.ports();
  std::printf("POP3 %u, SMTP %u, NNTP %u\n", ports.pop3, ports.smtp, ports.nntp);
  // Output to a pipe is held back in a buffer, so its reader wouldn't see the ports while sigwait
  // blocks.
  std::fflush(stdout);
  int signal = 0;
  // sigwait returns 0 when a signal has come, and that becomes the exit status.
  return sigwait(&ending, &signal);
}
