// For tests and benchmarks: a server of scripts/test-servers, for as long as the object lives, and other programs.
#pragma once

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <future>
#include <stdexcept>
#include <string>

#include "core/base/format.h"
#include "duvariv/net/testing/recording_host.h"
#include "platform/base/socket.h"
#include "testkit/test_folder.h"

namespace duvariv {

inline std::uint16_t FreePort(int type = SOCK_STREAM) {
  const SOCKET socket = CreateSocket(type);
  SocketAddress address{INADDR_LOOPBACK, 0};
  const bool is_free = bind(socket, address) == 0 && getsockname(socket, &address) == 0;
  closesocket(socket);
  return is_free ? address.port : 0;
}

inline bool IsListening(std::uint16_t port) {
  const SOCKET socket = CreateSocket(SOCK_STREAM);
  const bool answers = connect(socket, {INADDR_LOOPBACK, port}) == 0;
  closesocket(socket);
  return answers;
}

// By the system's table: trying the port could take it away from the server.
inline bool IsBound(std::uint16_t udp_port) {
  std::ifstream table("/proc/net/udp");
  const std::string wanted = core::FormatStr("0100007F:%1!04X!", udp_port);
  for (std::string word; table >> word;)
    if (word == wanted) return true;
  return false;
}

// Runs a shell command while the dispatcher is served, and returns all that it printed.
inline std::string RunCommand(const std::string& command) {
  std::future<std::string> output = std::async(std::launch::async, [&] {
    std::string text;
    FILE* pipe = popen(("timeout 150 " + command + " 2>&1").c_str(), "r");
    for (int c; pipe && (c = fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    if (pipe) pclose(pipe);
    return text;
  });
  static_cast<void>(RunUntil([&] { return output.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
  return output.get();
}

class RealServer {
 public:
  // `prepare` fills the server's folder before it starts.
  explicit RealServer(const std::string& kind, const char* option = nullptr,
                      const std::function<void(const TestFolder&)>& prepare = {})
      : port(FreePort(kind == "time" ? SOCK_DGRAM : SOCK_STREAM)), signal_(kind == "news" ? SIGKILL : SIGTERM) {
    if (prepare) prepare(folder);
    const std::string port_text = std::to_string(port);
    process_ = fork();
    if (process_ == 0) {
      setpgid(0, 0);
      prctl(PR_SET_PDEATHSIG, signal_);  // also when the test crashes
      execl(TEST_SERVERS, TEST_SERVERS, kind.c_str(), folder.path().c_str(), port_text.c_str(), option, nullptr);
      _exit(1);
    }
    bool has_ended = false;
    const bool is_ready = RunUntil([&] {
      has_ended = waitpid(process_, nullptr, WNOHANG) != 0;
      return has_ended || (kind == "time" ? IsBound(port) : IsListening(port));
    });
    if (has_ended || !is_ready) throw std::runtime_error("the " + kind + " server doesn't start");
  }
  RealServer(const RealServer&) = delete;
  ~RealServer() {
    kill(-process_, signal_);
    waitpid(process_, nullptr, 0);
  }

  std::string address() const { return "127.0.0.1:" + std::to_string(port); }
  // The contents of the files in some of its folders.
  std::vector<std::string> Files(std::initializer_list<std::string> folders) const {
    std::vector<std::string> files;
    std::error_code missing;
    for (const std::string& inner : folders)
      for (const auto& entry : std::filesystem::directory_iterator(folder.Path(inner), missing))
        files.push_back(folder.Read(inner + "/" + entry.path().filename().string()));
    return files;
  }

  TestFolder folder;
  const std::uint16_t port;

 private:
  const int signal_;
  pid_t process_ = 0;
};

// Messages for the POP3 server, each about that long.
inline std::function<void(const TestFolder&)> WithMail(int count, std::size_t size) {
  return [=](const TestFolder& folder) {
    std::filesystem::create_directories(folder.Path("mail/ann/new"));
    unsigned noise = 1;
    for (int i = 1; i <= count; ++i) {
      const std::string number = std::to_string(i);
      std::string text = "From: eve@example.net\nTo: ann@example.com\nSubject: Letter " + number + "\nMessage-ID: <" +
                         number + "@example.net>\n\n.\n";
      for (int column = 1; text.size() < size; ++column)
        text += column % 77 ? static_cast<char>('0' + ((noise = noise * 1664525 + 1013904223) >> 26)) : '\n';
      folder.Write("mail/ann/new/" + std::to_string(1000000000 + i) + ".test", text + "\nThe end\n");
    }
  };
}

}  // namespace duvariv
