// Starts modem.py and installs it as a modem. The test links the target test_modem.
//
//   testkit::TestModem modem({.port = service.port()});
//   modem.Answer("BUSY");
//   ... dial ...
//   EXPECT_TRUE(modem.AwaitLog("on hook"));
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"
#include "platform/lines/modem_list.h"
#include "testkit/test_folder.h"

namespace testkit {

// For changes in other processes, of which nothing tells this one.
inline bool Await(const std::function<bool()>& holds) {
  constexpr DWORD kLongest = 60000, kPause = 10;
  for (const DWORD start = GetTickCount(); GetTickCount() - start < kLongest; Sleep(kPause))
    if (holds()) return true;
  return false;
}

struct TestModemOptions {
  std::string name = "Test Modem";  // empty: it isn't installed
  std::string user, password;       // with a user, the far end asks "login: " and "Password: " first
  int port = 0;                     // the loopback port at the far end; 0: it sends all bytes back
  bool link = false;                // link.py is its link command; it needs the bytes back
  bool asks_protocol = false;       // after the login, the far end asks "Protocol: " and says "HELLO"
};

class TestModem {
 public:
  explicit TestModem(const TestModemOptions& options = {}) {
    std::vector<std::string> arguments{"/usr/bin/python3", TEST_MODEM_FOLDER "/modem.py", device(), "--with-parent"};
    if (!options.user.empty()) arguments.insert(arguments.end(), {"--login", options.user, options.password});
    if (options.asks_protocol) arguments.push_back("--protocol");
    if (options.port) arguments.insert(arguments.end(), {"--port", std::to_string(options.port)});
    process_ = CreateProcess(arguments);
    EXPECT_TRUE(process_ && Await([&] { return std::filesystem::exists(device()); }));
    if (options.name.empty()) return;
    EXPECT_TRUE(AddModem(options.name, device(), options.link ? link_command() : ""));
    port_ = FindModem(options.name).value_or(ModemInfo{}).port;
  }
  TestModem(const TestModem&) = delete;
  ~TestModem() {
    TerminateProcess(process_);
    WaitForSingleObject(process_, INFINITE);
    CloseHandle(process_);
  }

  std::string device() const { return folder_.Path("modem"); }
  const std::string& port() const { return port_; }  // "COM1"

  // The result of a coming dial: "BUSY", "NO ANSWER", "NO DIALTONE", "NO CARRIER", or "SILENCE" for none.
  void Answer(const std::string& result) const { Control("answer " + result); }
  void DropCarrier() const { Control("drop"); }
  void ChangeLogin(const std::string& user, const std::string& password) const {
    Control("login " + user + " " + password);
  }
  void Say(const std::string& line) const { Control("say " + line); }

  // A line for each command in capitals, and "connected", "logged in", "login refused" and "on hook".
  std::string Log() const { return folder_.Read("modem.log"); }
  bool AwaitLog(std::string_view text) const {
    return Await([&] { return Log().find(text) != std::string::npos; });
  }

  std::string link_command() const {
    return "/usr/bin/python3 \"" TEST_MODEM_FOLDER "/link.py\" " + folder_.Path("link");
  }
  std::string LinkOptions() const { return folder_.Read("link.options"); }
  bool LinkRuns() const {
    const std::string id = folder_.Read("link.pid");
    return !id.empty() && std::filesystem::exists("/proc/" + id);
  }

 private:
  void Control(const std::string& line) const { folder_.Write("modem.control", line + "\n"); }

  TestFolder folder_;
  HANDLE process_ = nullptr;
  std::string port_;
};

}  // namespace testkit
