// The real games_service for a test, on a free port and with a folder of its own. The test's folder names
// "games_service" under NEEDS.
//
// It shortens the link's pauses for this process and for all that it starts later.
#pragma once

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <stdexcept>
#include <thread>

#include "games/protocol/line_clock.h"
#include "testkit/test_folder.h"

namespace games {

class TestService {
 public:
  static constexpr const char* kHost = "127.0.0.1";
  // A CHAP account that it knows. Callers may also come without CHAP.
  static constexpr const char *kChapName = "tester", *kChapSecret = "sesame";
  // What it has from the start.
  static constexpr int kOfficialChatRoom = 1;
  static constexpr const char* kClub = "TESSARIL PLAYERS";

  // The settings go on in the section [SERVICE]: "WorldGame=WORLD\n". See service_settings.h.
  explicit TestService(const std::string& settings = "") {
    const bool says_chap = settings.find("ChapRequired") != std::string::npos;
    folder_.Write("service.ini", std::string("[CHAP ") + kChapName + "]\nSecret=" + kChapSecret + "\n[SERVICE]\n" +
                                     (says_chap ? "" : "ChapRequired=NO\n") + settings + "\n");
    Start();
  }
  ~TestService() { Kill(); }

  std::uint16_t port() const { return port_; }
  std::string port_text() const { return std::to_string(port_); }
  const TestFolder& folder() const { return folder_; }
  pid_t process() const { return process_; }
  // What it has printed since its last start.
  std::string Log() const { return folder_.Read("log"); }

  void Kill() {
    if (process_ <= 0) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
    process_ = 0;
  }
  // With the same players, on the same port.
  void Restart() {
    Kill();
    Start();
  }
  // The connections stay up, and nothing is answered until Wake.
  void Silence() {
    kill(process_, SIGSTOP);
    waitpid(process_, nullptr, WUNTRACED);
  }
  void Wake() { kill(process_, SIGCONT); }

 private:
  // Before other threads read the environment, which a new variable moves.
  static inline const bool kHasShortPauses = setenv(kPauseDivisorVariable, "20", 0) == 0;

  void Start() {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("games_service");
    const std::string port = port_text();
    const int log = open(folder_.Path("log").c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    process_ = fork();
    if (process_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      dup2(log, STDOUT_FILENO);
      execl(program.c_str(), program.c_str(), "--folder", folder_.path().c_str(), "--port", port.c_str(), nullptr);
      _exit(1);
    }
    close(log);
    while (Log().find('\n') == std::string::npos) {
      if (waitpid(process_, nullptr, WNOHANG) != 0) throw std::runtime_error(program + " didn't start");
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    const std::string text = Log();
    port_ = std::uint16_t(std::stoi(text.substr(text.find(':') + 1)));
  }

  TestFolder folder_;
  pid_t process_ = 0;
  std::uint16_t port_ = 0;
};

}  // namespace games
