// For tests: two programs work on the same files, and one of them is killed at any moment.
#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "platform/base/clock.h"

namespace store {

class WorkingProgram {
 public:
  virtual ~WorkingProgram() = default;
  virtual bool is_open() const = 0;
  virtual bool Close() = 0;
  // Returns the Message-ID of what must not be lost any more; "" when something else was done; none on failure.
  virtual std::optional<std::string> DoSomething() = 0;
};

// Starts program 0, which works until it is killed, and program 1, which does so many steps. The Message-IDs that
// either has reported are added to `acknowledged`. The test itself has no file open: their helper threads don't outlive
// a fork.
inline void KillOneOfTwo(const std::function<std::unique_ptr<WorkingProgram>(unsigned)>& start, int steps,
                         DWORD milliseconds, std::set<std::string>& acknowledged) {
  int pipes[2];
  ASSERT_EQ(pipe(pipes), 0);
  pid_t children[2];
  for (unsigned i = 0; i < 2; ++i) {
    children[i] = fork();
    if (children[i]) continue;
    const std::unique_ptr<WorkingProgram> program = start(i);
    if (!program->is_open()) _exit(1);
    for (int step = 0; i == 0 || step < steps; ++step) {
      const std::optional<std::string> id = program->DoSomething();
      if (!id) _exit(2);
      if (!id->empty() && write(pipes[1], (*id + "\n").data(), id->size() + 1) < 0) _exit(3);
    }
    _exit(program->Close() ? 0 : 4);
  }
  close(pipes[1]);
  Sleep(milliseconds);
  kill(children[0], SIGKILL);
  std::string ids;
  char buffer[4096];
  for (ssize_t count; (count = read(pipes[0], buffer, sizeof buffer)) > 0;) ids.append(buffer, std::size_t(count));
  close(pipes[0]);
  int status = 0;
  waitpid(children[0], &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status)) << "ended by itself: " << WEXITSTATUS(status);
  waitpid(children[1], &status, 0);
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << "status " << status;
  for (std::size_t end; (end = ids.find('\n')) != ids.npos; ids.erase(0, end + 1))
    acknowledged.insert(ids.substr(0, end));
}

}  // namespace store
