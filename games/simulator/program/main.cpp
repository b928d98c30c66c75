// Runs a server browser on sample servers, which end with it:
//
//   sample_servers BROWSER [ARGUMENTS...]
//
// The browser is told where the list lies by "-Path" and "-File".
#include <csignal>
#include <cstdio>
#include <string>
#include <vector>

#include "games/simulator/game_servers.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"

namespace {
// Setting this flag is all that the signal handler does, because little else is allowed there. The
// waiting loop in main acts on it.
volatile std::sig_atomic_t interrupted = 0;
}

int main(int argc, char** argv) {
  if (argc < 2) return std::fputs("usage: sample_servers BROWSER [ARGUMENTS...]\n", stderr), 2;
  GameServers servers;
  for (SimulatedServer& server : SampleServers())
    if (servers.Add(std::move(server)) == 0) return std::fputs("sample_servers: no port is free\n", stderr), 1;

  const std::string list = GetTempFileName(GetTempPath(), "qv");
  HANDLE file = CreateFile(list, GENERIC_WRITE, 0, CREATE_ALWAYS);
  DWORD done = 0;
  const std::string& text = servers.Configuration();
  if (!WriteFile(file, text.data(), DWORD(text.size()), &done))
    return std::fputs("sample_servers: the list can't be written\n", stderr), 1;
  // The file was opened without sharing, so it has to be closed before the browser reads it.
  CloseHandle(file);

  // Splits /tmp/qv1 into /tmp and qv1 for the two options.
  const std::size_t slash = list.rfind('/');
  std::vector<std::string> command(argv + 1, argv + argc);
  command.insert(command.end(), {"-Path", list.substr(0, slash), "-File", list.substr(slash + 1)});
  // With these handlers a signal no longer ends the program at once, so the list still gets
  // deleted.
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, [](int) { interrupted = 1; });
  HANDLE browser = CreateProcess(command);
  DWORD code = 1;
  if (!browser) std::fprintf(stderr, "sample_servers: %s can't be started\n", argv[1]);
  // Looks at the flag five times a second. After an interruption the loop goes on until the
  // browser has really ended.
  while (browser && WaitForSingleObject(browser, 200) == WAIT_TIMEOUT)
    if (interrupted) TerminateProcess(browser);
  if (browser) GetExitCodeProcess(browser, &code);
  DeleteFile(list);
  return int(code);
}
