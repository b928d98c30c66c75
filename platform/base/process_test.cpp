#include "platform/base/process.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <sstream>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"

namespace {

class ProcessTest : public testing::Test {
 protected:
  void SetUp() override {
    std::string name = GetTempPath() + "processXXXXXX";
    ASSERT_TRUE(mkdtemp(name.data()));
    folder_ = name;
    path_ = std::getenv("PATH");
    setenv("PATH", (folder_ + ":" + path_).c_str(), 1);
  }
  void TearDown() override {
    setenv("PATH", path_.c_str(), 1);
    std::filesystem::remove_all(folder_);
  }

  // A program for this test's PATH.
  void Script(const std::string& name, const std::string& text) {
    std::ofstream(folder_ + "/" + name) << "#!/bin/sh\n" << text << "\n";
    chmod((folder_ + "/" + name).c_str(), 0700);
  }
  std::string Result() {
    std::stringstream text;
    text << std::ifstream(folder_ + "/result").rdbuf();
    return text.str();
  }
  DWORD Run(const std::vector<std::string>& arguments, const std::string& folder = {}) {
    HANDLE process = CreateProcess(arguments, folder);
    if (!process) return DWORD(-1);
    EXPECT_EQ(WaitForSingleObject(process, 10'000), WAIT_OBJECT_0);
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeProcess(process, &code));
    CloseHandle(process);
    return code;
  }

  std::string folder_, path_;
};

TEST(CommandLine, SplitsAtBlanks) {
  using List = std::vector<std::string>;
  EXPECT_EQ(SplitCommandLine("  view  \"two words\" a\"b c\"d \"\" "), (List{"view", "two words", "ab cd", ""}));
  EXPECT_EQ(SplitCommandLine("\"open end"), List{"open end"});
  EXPECT_EQ(SplitCommandLine(" \t"), List{});
}

TEST_F(ProcessTest, ArgumentsArriveAsTheyAre) {
  Script("Game", "printf '%s|' \"$@\" \"$PWD\" > " + folder_ + "/result; exit 7");
  EXPECT_EQ(Run({"Game.exe", "a b", "$(id); rm \"x\"", "", "\xDC"}, folder_), 7u);
  EXPECT_EQ(Result(), "a b|$(id); rm \"x\"||\xC3\x9C|" + folder_ + "|");
}

TEST_F(ProcessTest, FailuresHaveTheirNumbers) {
  const std::vector<std::string> none{"no-such-program"}, script{folder_ + "/data"};
  EXPECT_EQ(CreateProcess(none), nullptr);
  EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(WinExec(none), 2u);
  EXPECT_EQ(WinExec(std::vector<std::string>{"platform_*"}), 2u);
  std::ofstream(folder_ + "/data") << "text";
  EXPECT_EQ(WinExec(script), 2u);  // no program
  chmod(script[0].c_str(), 0700);
  EXPECT_EQ(WinExec(script), 11u);
  EXPECT_EQ(CreateProcess(std::vector<std::string>{"true"}, folder_ + "/none"), nullptr);
  EXPECT_GT(WinExec(std::vector<std::string>{"true"}), 31u);
}

TEST_F(ProcessTest, WaitsAndTerminates) {
  HANDLE process = CreateProcess(std::vector<std::string>{"sleep", "100"});
  DWORD code = 0;
  EXPECT_EQ(WaitForSingleObject(process, 10), WAIT_TIMEOUT);
  EXPECT_TRUE(GetExitCodeProcess(process, &code));
  EXPECT_EQ(code, STILL_ACTIVE);
  EXPECT_TRUE(TerminateProcess(process));
  HANDLE event = CreateEvent(false, false);
  const HANDLE both[] = {event, process};
  EXPECT_EQ(WaitForMultipleObjects(both, false, INFINITE), WAIT_OBJECT_0 + 1);
  EXPECT_EQ(WaitForSingleObject(process, 0), WAIT_OBJECT_0);  // stays set
  EXPECT_TRUE(GetExitCodeProcess(process, &code));
  EXPECT_EQ(code, 128u + 9);
  EXPECT_FALSE(TerminateProcess(process));
  CloseHandle(process);
  CloseHandle(event);
}

TEST_F(ProcessTest, TerminatingAProgramEndsItsGroup) {
  Script("parent", "sleep 1000 & echo $! > " + folder_ + "/part; mv " + folder_ + "/part " + folder_ + "/result; wait");
  const HANDLE process = CreateProcess(std::vector<std::string>{"parent"});
  while (Result().empty()) Sleep(1);
  EXPECT_TRUE(TerminateProcess(process));
  const pid_t child = std::stoi(Result());
  const auto is_alive = [child] {
    std::ifstream status("/proc/" + std::to_string(child) + "/stat");
    std::string id, name, state;
    return status >> id >> name >> state && state != "Z";  // Nobody may reap it here.
  };
  while (is_alive()) Sleep(1);
  CloseHandle(process);
}

TEST_F(ProcessTest, TheDesktopOpensFilesAndAddresses) {
  Script("xdg-open", "printf '%s' \"$1\" > " + folder_ + "/result; test \"$1\" != none:x || exit 3");
  EXPECT_GT(ShellExecute("http://example.com/?a=b&c"), 32u);
  EXPECT_EQ(Result(), "http://example.com/?a=b&c");
  EXPECT_EQ(ShellExecute("none:x"), 31u);
  std::ofstream(folder_ + "/-text.txt") << "text";
  const std::string before = GetCurrentDirectory();
  SetCurrentDirectory(folder_);
  EXPECT_GT(ShellExecute("-text.txt"), 32u);  // no option of the opener's
  SetCurrentDirectory(before);
  EXPECT_EQ(Result(), folder_ + "/-text.txt");
  EXPECT_EQ(ShellExecute(folder_ + "/none"), 2u);
}

TEST_F(ProcessTest, ALateFailureToOpenIsToldLater) {
  Script("xdg-open", "read go < " + folder_ + "/gate; exit 3");
  ASSERT_EQ(mkfifo((folder_ + "/gate").c_str(), 0600), 0);
  std::promise<void> told;
  EXPECT_GT(ShellExecute("none:x", {}, [&] { told.set_value(); }), 32u);
  std::ofstream(folder_ + "/gate") << "go\n";
  told.get_future().wait();
}

TEST_F(ProcessTest, FindsTheProgramOfAFile) {
  Script("xdg-mime",
         "case $2 in filetype) echo text/plain;; default) test \"$3\" = text/plain && echo view.desktop;; esac");
  Script("viewer", "");
  std::filesystem::create_directories(folder_ + "/applications");
  std::ofstream(folder_ + "/applications/view.desktop") << "[Desktop Entry]\nName=Viewer\nExec=viewer --new %U\n";
  setenv("XDG_DATA_HOME", folder_.c_str(), 1);
  EXPECT_EQ(FindExecutable(folder_ + "/viewer"), folder_ + "/viewer");
  EXPECT_EQ(FindExecutable(folder_ + "/none"), "");
  unsetenv("XDG_DATA_HOME");
}

}  // namespace
