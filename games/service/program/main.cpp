// The games service, which the Tessaril client connects to:
//
//   games_service [--folder FOLDER] [--address ADDRESS] [--port PORT]
//
// The folder holds "service.ini" (see service_settings.h) and the players. The service says on its standard output
// where it listens and who comes and goes, and runs until it is interrupted.
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <span>

#include "games/service/server.h"
#include "platform/base/file.h"
#include "platform/base/whole_file.h"

namespace games::service {
namespace {

constexpr int kFailed = 1, kMisused = 2;
volatile std::sig_atomic_t interrupted = 0;

struct Options {
  std::string folder, address;
  std::optional<std::uint16_t> port;
};

std::optional<Options> ReadOptions(std::span<char*> arguments) {
  Options options;
  for (; arguments.size() >= 2; arguments = arguments.subspan(2)) {
    const std::string_view name = arguments[0], value = arguments[1];
    const std::optional<std::uint32_t> number = core::ParseWholeNumber(value);
    if (name == "--folder")
      options.folder = value;
    else if (name == "--address")
      options.address = value;
    else if (name == "--port" && number && *number <= UINT16_MAX)
      options.port = std::uint16_t(*number);
    else
      return std::nullopt;
  }
  if (!arguments.empty()) return std::nullopt;
  if (options.folder.empty()) options.folder = GetConfigFolder() + "/games_service";
  return options;
}

int Fail(const std::string& text) {
  std::fprintf(stderr, "games_service: %s\n", text.c_str());
  return kFailed;
}

// Players write parts of these lines, and mustn't steer the terminal with them.
void Log(std::string line) {
  std::ranges::replace_if(
      line, [](char c) { return c < ' ' || c > '~'; }, '?');
  std::puts(line.c_str());
  std::fflush(stdout);
}

int Serve(Lobby& lobby, const std::string& address, std::uint16_t port) {
  const std::optional<std::uint32_t> host = ParseDotted(address);
  if (!host) return Fail(address + " is no address of four numbers");
  Server server(lobby);
  const std::optional<std::uint16_t> listening = server.Listen({*host, port});
  if (!listening)
    return Fail(WSAGetLastError() == WSAEADDRINUSE ? "port " + std::to_string(port) + " is in use"
                                                   : "can't listen on " + address + ":" + std::to_string(port));
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, [](int) { interrupted = 1; });
  std::signal(SIGPIPE, SIG_IGN);
  Log("listening on " + address + ":" + std::to_string(*listening));
  while (!interrupted) server.Step(std::chrono::seconds(1));
  return 0;
}

int Run(const Options& options) {
  std::error_code error;
  std::filesystem::create_directories(options.folder, error);
  // Two services would overwrite each other's players. The handle is held until the program ends.
  if (CreateFile(options.folder + "/in-use", GENERIC_WRITE, 0, OPEN_ALWAYS) == INVALID_HANDLE_VALUE)
    return Fail(options.folder +
                (GetLastError() == ERROR_SHARING_VIOLATION ? " is in use by another service" : " can't be written"));
  const std::string settings_path = options.folder + "/service.ini", players_path = options.folder + "/players";
  const std::optional<std::string> settings = ReadFileIfThere(settings_path);
  if (!settings) return Fail(settings_path + " can't be read");
  PlayerFile players;
  if (!players.Load(players_path)) return Fail(players_path + " is damaged or can't be read");

  Lobby lobby(ServiceSettings::Parse(*settings), std::move(players));
  lobby.log = Log;
  return Serve(lobby, options.address.empty() ? lobby.settings.address : options.address,
               options.port.value_or(lobby.settings.port));
}

}  // namespace
}  // namespace games::service

int main(int argc, char** argv) {
  if (const auto options = games::service::ReadOptions(std::span(argv, std::size_t(argc)).subspan(1)))
    return games::service::Run(*options);
  std::fputs("usage: games_service [--folder FOLDER] [--address ADDRESS] [--port PORT]\n", stderr);
  return games::service::kMisused;
}
