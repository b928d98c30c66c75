#include "platform/base/session.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <deque>

namespace {

// Runs the current test again as another program, in the role that the variable names.
pid_t RunAgain(const std::string& role) {
  const auto* test = testing::UnitTest::GetInstance()->current_test_info();
  std::string filter = std::string("--gtest_filter=") + test->test_suite_name() + "." + test->name();
  pid_t child = fork();
  if (child == 0) {
    setenv("TEST_ROLE", role.c_str(), 1);
    execl("/proc/self/exe", "test", filter.c_str(), "--gtest_brief=1", nullptr);
    _exit(127);
  }
  return child;
}

int ExitOf(pid_t child) {
  int status = 0;
  waitpid(child, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

class Inbox {
 public:
  Inbox() {
    ReceivePosts([this](const SessionPost& post) {
      std::lock_guard lock(mutex_);
      posts_.push_back(post);
      arrived_.notify_all();
    });
  }
  ~Inbox() { ReceivePosts(nullptr); }
  SessionPost Next() {
    std::unique_lock lock(mutex_);
    if (!arrived_.wait_for(lock, std::chrono::seconds(20), [&] { return !posts_.empty(); })) return {};
    SessionPost post = posts_.front();
    posts_.pop_front();
    return post;
  }

 private:
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::deque<SessionPost> posts_;
};

TEST(Session, ProgramsPostToEachOther) {
  constexpr UINT kHello = 1, kCount = 2, kBye = 3;
  constexpr int kPosts = 3000;  // more than a socket's queue holds
  Inbox inbox;
  HWND window = NewWindowNumber();
  if (const char* role = std::getenv("TEST_ROLE")) {
    const HWND other = HWND(std::strtoul(role, nullptr, 10));
    EXPECT_TRUE(IsWindowNumber(other));
    EXPECT_FALSE(IsWindowNumber(other + 1));
    EXPECT_FALSE(IsOwnWindowNumber(other));
    EXPECT_NE(other, window);
    PostToOtherPrograms({other, kHello, window, RegisterSessionName("second NAME")});
    for (int i = 0; i < kPosts; ++i) EXPECT_TRUE(PostToProgram({other, kCount, WPARAM(i), -1}));
    EXPECT_EQ(inbox.Next().message, kBye);
    return;
  }
  RegisterSessionName("first name");
  const UINT name = RegisterSessionName("Second Name");
  EXPECT_GE(name, 0xC001u);

  pid_t child = RunAgain(std::to_string(window));
  SessionPost hello = inbox.Next();
  const HWND other = HWND(hello.wparam);
  EXPECT_EQ(hello.message, kHello);
  EXPECT_EQ(hello.window, 0u);
  EXPECT_EQ(UINT(hello.lparam), name);
  EXPECT_TRUE(IsWindowNumber(other));
  int in_order = 0;
  while (in_order < kPosts) {
    SessionPost post = inbox.Next();
    if (post.window != window || post.wparam != WPARAM(in_order) || post.lparam != -1) break;
    ++in_order;
  }
  EXPECT_EQ(in_order, kPosts);
  EXPECT_TRUE(PostToProgram({other, kBye, 0, 0}));
  EXPECT_EQ(ExitOf(child), 0);
  EXPECT_FALSE(IsWindowNumber(other));
  EXPECT_FALSE(PostToProgram({other, kBye, 0, 0}));
  EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
  FreeWindowNumber(window);
  EXPECT_FALSE(IsWindowNumber(window));
}

TEST(Session, KilledProgramTakesItsWindowsAlong) {
  Inbox inbox;
  if (std::getenv("TEST_ROLE")) {
    PostToOtherPrograms({0, 1, NewWindowNumber(), 0});
    for (;;) pause();
  }
  pid_t child = RunAgain("victim");
  const HWND window = HWND(inbox.Next().wparam);
  EXPECT_TRUE(IsWindowNumber(window));
  kill(child, SIGSTOP);  // a program that hangs holds nobody up
  for (int i = 0; i < 2000; ++i) EXPECT_TRUE(PostToProgram({window, 1, 0, 0}));
  kill(child, SIGKILL);
  EXPECT_EQ(ExitOf(child), -1);
  EXPECT_FALSE(IsWindowNumber(window));
  EXPECT_NE(NewWindowNumber(), window);
}

}  // namespace
