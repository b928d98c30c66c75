// An nginx of its own on a free loopback port. It serves the files of its folder.
#pragma once

#include <string>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/socket.h"
#include "testkit/test_folder.h"

namespace testkit {

// Finds a free port, writes a configuration into its own folder, starts nginx with it and returns
// from the constructor once connections are accepted. Tests put files into the folder, fetch them
// by Address and look into the access log for what was requested. The destructor ends the process
// before the folder, a member, is removed.
class WebServer {
 public:
  WebServer() {
    SOCKET probe = CreateSocket(SOCK_STREAM);
    SocketAddress address{kLoopback, 0};
    // Port 0 lets the system choose a free one, which getsockname then reports. The probe is
    // closed so that nginx can listen there.
    bind(probe, address);
    getsockname(probe, &address);
    closesocket(probe);
    port = address.port;
    // Without a daemon or a master process, nginx stays the very process that was started here, so
    // ending process_ ends all of it. The relative file names are resolved against the folder
    // given with -p.
    std::string settings = "daemon off; master_process off; pid nginx.pid; error_log nginx.log; events {}\nhttp {\n";
    // The built-in places for these often need more rights than a test has, so all five point into
    // the folder.
    for (const char* kind : {"client_body", "proxy", "fastcgi", "uwsgi", "scgi"})
      settings += std::string(kind) + "_temp_path " + folder.path() + "/temp;\n";
    settings +=
        "access_log access.log; server { listen 127.0.0.1:" + std::to_string(port) + "; root " + folder.path() + "; }}";
    folder.Write("nginx.conf", settings);
    process_ = CreateProcess(
        std::vector<std::string>{"/usr/sbin/nginx", "-p", folder.path(), "-c", folder.Path("nginx.conf")});
    // Tries up to 3000 times with 10 ms between, so about 30 seconds at least, and not at all if
    // the process did not start.
    for (int i = 0; process_ && i < 3000 && !Answers(); ++i) Sleep(10);
  }
  ~WebServer() {
    TerminateProcess(process_);
    CloseHandle(process_);
  }

  std::string Address(const std::string& name) const { return "http://127.0.0.1:" + std::to_string(port) + "/" + name; }
  // The target begins with a slash, unlike the name for Address. The space after it keeps "/a"
  // from matching a request for "/a.txt".
  bool WasAsked(const std::string& target) const {
    return folder.Read("access.log").find("GET " + target + " ") != std::string::npos;
  }

  TestFolder folder;
  int port;

 private:
  static constexpr std::uint32_t kLoopback = 0x7F000001;
  bool Answers() const {
    SOCKET socket = CreateSocket(SOCK_STREAM);
    const bool answers = connect(socket, {kLoopback, std::uint16_t(port)}) == 0;
    closesocket(socket);
    return answers;
  }
  HANDLE process_;
};

}  // namespace testkit
