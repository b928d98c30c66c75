#include "platform/base/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <thread>

#include "platform/base/file.h"
#include "platform/base/host_text.h"
#include "platform/base/letters.h"
#include "platform/base/program_search.h"
#include "platform/base/spawn_attributes.h"
#include "platform/base/waitable.h"

namespace {

class Process : public CountedWaitable {
 public:
  explicit Process(pid_t id) : id_(id) {}

  void GiveBack() override {}
  bool ChangesUnseen() const override { return false; }

  // Runs on its own thread and also reaps the ended process.
  void AwaitEnd() {
    siginfo_t info{};
    while (waitid(P_PID, id_t(id_), &info, WEXITED | WNOWAIT) != 0 && errno == EINTR) {
    }
    {
      std::lock_guard lock(mutex_);
      int status = 0;
      waitpid(id_, &status, 0);
      code_ = WIFEXITED(status) ? DWORD(WEXITSTATUS(status)) : 128 + DWORD(WTERMSIG(status));
      ended_ = 1;
    }
    Wake(INT_MAX);
  }

  // Until AwaitEnd has taken note of the end, no other program can have the number.
  bool Terminate() {
    std::lock_guard lock(mutex_);
    return !ended_ ? kill(-id_, SIGKILL) == 0 || kill(id_, SIGKILL) == 0 || FailWithErrno() : Fail(ERROR_ACCESS_DENIED);
  }
  DWORD ExitCode() {
    std::lock_guard lock(mutex_);
    return ended_ ? code_ : STILL_ACTIVE;
  }

 protected:
  Word& count() override { return ended_; }
  bool stays_set() const override { return true; }

 private:
  const pid_t id_;
  std::mutex mutex_;
  Word ended_{0};
  DWORD code_ = 0;
};

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

bool IsProgram(const std::string& path) {
  return access(ToHostPath(path).c_str(), X_OK) == 0 && !(GetFileAttributes(path) & FILE_ATTRIBUTE_DIRECTORY);
}

// The new program's number, or 0 with the last error set. `output` takes what it writes, unless it is -1.
pid_t Start(std::span<const std::string> arguments, std::string_view folder, int output,
            ProcessGroup group = ProcessGroup::kOwn) {
  const std::string program = arguments.empty() ? "" : FindProgram(arguments[0]);
  if (program.empty()) return Fail(ERROR_FILE_NOT_FOUND), 0;
  if (!folder.empty() && !(GetFileAttributes(folder) & FILE_ATTRIBUTE_DIRECTORY)) return Fail(ERROR_DIRECTORY), 0;
  std::vector<std::string> texts;
  for (const std::string& argument : arguments) texts.push_back(ToHostPath(argument));
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, ToHostPath(folder).c_str());
  posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  if (output >= 0) posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
  posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
  const SpawnAttributes attributes(group == ProcessGroup::kOwn ? POSIX_SPAWN_SETSID : 0);

  pid_t id = 0;
  int error = posix_spawn(&id, ToHostPath(program).c_str(), &actions, attributes.get(), pointers.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  if (error == 0) return id;
  return Fail(error == ENOEXEC ? DWORD(ERROR_BAD_FORMAT) : ErrorOfErrno(error)), 0;
}

std::shared_ptr<Process> Watch(pid_t id) {
  auto process = std::make_shared<Process>(id);
  std::thread([process] { process->AwaitEnd(); }).detach();
  return process;
}

// The first line that a program writes.
std::string AnswerOf(const std::vector<std::string>& arguments) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return {};
  pid_t id = Start(arguments, {}, ends[1]);
  close(ends[1]);
  std::string answer;
  char block[1024];
  for (ssize_t got; id != 0 && (got = read(ends[0], block, sizeof block)) != 0;) {
    if (got < 0 && errno != EINTR) break;
    if (got > 0) answer.append(block, std::size_t(got));
  }
  close(ends[0]);
  if (id != 0) waitpid(id, nullptr, 0);
  return answer.substr(0, answer.find('\n'));
}

// The command of a desktop entry, such as "org.example.Viewer.desktop".
std::string CommandOfEntry(const std::string& entry) {
  const char* home = std::getenv("XDG_DATA_HOME");
  const char* shared = std::getenv("XDG_DATA_DIRS");
  std::string folders =
      home && *home ? home : std::string(std::getenv("HOME") ? std::getenv("HOME") : "") + "/.local/share";
  folders += std::string(":") + (shared && *shared ? shared : "/usr/local/share:/usr/share");
  for (std::size_t start = 0, end; start < folders.size(); start = end + 1) {
    end = std::min(folders.find(':', start), folders.size());
    HANDLE file = CreateFile(folders.substr(start, end - start) + "/applications/" + entry, GENERIC_READ,
                             FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    if (file == INVALID_HANDLE_VALUE) continue;
    std::string text(std::size_t(std::clamp<std::int64_t>(GetFileSize(file), 0, 1 << 20)), '\0');
    DWORD done = 0;
    ReadFile(file, text.data(), DWORD(text.size()), &done);
    CloseHandle(file);
    const auto found = text.find("\nExec=");
    if (found == std::string::npos) return {};
    return text.substr(found + 6, text.find_first_of("\r\n", found + 6) - found - 6);
  }
  return {};
}

bool IsAddress(std::string_view target) {
  const auto colon = target.find(':');
  return colon != std::string_view::npos && colon > 1 && IsLetter(target[0]) &&
         std::ranges::all_of(target.substr(0, colon), [](char c) {
           return IsDigit(c) || (ToLower(c) >= 'a' && ToLower(c) <= 'z') || c == '+' || c == '-' || c == '.';
         });
}

}  // namespace

std::string FindProgram(std::string name) {
  std::vector<std::string> names{name};
  if (name.size() > 4 && CompareNoCase(name.substr(name.size() - 4), ".exe") == 0)
    names.push_back(name.substr(0, name.size() - 4));
  for (const std::string& wanted : names) {
    if (wanted.empty() || wanted.find_first_of("*?") != std::string::npos) continue;
    if (wanted.find('/') != std::string::npos) {
      if (std::string full = GetFullPathName(wanted); IsProgram(full)) return full;
      continue;
    }
    const std::string own = FolderOf(GetModuleFileName());
    for (const FoundFile& file : FindFiles(own + wanted))
      if (IsProgram(own + file.name)) return own + file.name;
    const char* variable = std::getenv("PATH");
    std::string_view folders = variable ? variable : "/usr/local/bin:/usr/bin:/bin";
    while (!folders.empty()) {
      const auto end = std::min(folders.find(':'), folders.size());
      // An empty or relative entry would run what lies in the current folder.
      std::string candidate = std::string(folders.substr(0, end)) + "/" + wanted;
      if (candidate.starts_with('/') && IsProgram(candidate)) return candidate;
      folders.remove_prefix(std::min(end + 1, folders.size()));
    }
  }
  return {};
}

std::vector<std::string> SplitCommandLine(std::string_view line) {
  std::vector<std::string> arguments;
  bool inside = false, quoted = false;
  for (char c : line) {
    const bool blank = !quoted && (c == ' ' || c == '\t');
    if (!blank && !inside) arguments.emplace_back();
    inside = !blank;
    if (c == '"')
      quoted = !quoted;
    else if (inside)
      arguments.back() += c;
  }
  return arguments;
}

HANDLE CreateProcess(std::span<const std::string> arguments, std::string_view folder, ProcessGroup group) {
  pid_t id = Start(arguments, folder, -1, group);
  return id != 0 ? AddHandle(Watch(id)) : nullptr;
}

bool TerminateProcess(HANDLE handle) {
  auto process = HandleTo<Process>(handle);
  return process && process->Terminate();
}

bool GetExitCodeProcess(HANDLE handle, DWORD* code) {
  auto process = HandleTo<Process>(handle);
  if (process) *code = process->ExitCode();
  return process != nullptr;
}

void ExitProcess(DWORD code) { _exit(int(code)); }

// WinExec and ShellExecute answer an error's number up to the first of these, or the second.
constexpr unsigned kLastFailure = 31, kStarted = 33;

unsigned WinExec(std::span<const std::string> arguments) {
  HANDLE process = CreateProcess(arguments);
  if (!process) return std::min<DWORD>(GetLastError(), kLastFailure);
  CloseHandle(process);
  return kStarted;
}

unsigned ShellExecute(std::string_view target, std::string_view folder, std::function<void()> failed_late) {
  std::string opened(target);
  if (!IsAddress(target)) {
    opened = GetFullPathName(target);
    if (GetFileAttributes(opened) == INVALID_FILE_ATTRIBUTES) return GetLastError();
  }
  HANDLE process = CreateProcess(std::vector<std::string>{"xdg-open", opened}, folder);
  if (!process) return ERROR_GEN_FAILURE;
  // The opener fails quickly when it finds nothing; some stay until the viewer is closed.
  constexpr DWORD kPatience = 2000, kMoment = 500;
  const auto fails_within = [process](DWORD time) {
    DWORD code = 0;
    if (WaitForSingleObject(process, time) == WAIT_OBJECT_0) GetExitCodeProcess(process, &code);
    return code != 0 && code != STILL_ACTIVE;
  };
  const bool failed = fails_within(failed_late ? kMoment : kPatience);
  if (failed || !failed_late) {
    CloseHandle(process);
    return failed ? unsigned(ERROR_GEN_FAILURE) : kStarted;
  }
  std::thread([=] {
    if (fails_within(kPatience - kMoment)) failed_late();
    CloseHandle(process);
  }).detach();
  return kStarted;
}

std::string FindExecutable(std::string_view file) {
  const std::string path = GetFullPathName(file);
  if (GetFileAttributes(path) == INVALID_FILE_ATTRIBUTES) return {};
  const std::string type = AnswerOf({"xdg-mime", "query", "filetype", path});
  const std::string entry = type.empty() ? "" : AnswerOf({"xdg-mime", "query", "default", type});
  if (entry.empty() || entry.find('/') != std::string::npos) return {};
  std::vector<std::string> command = SplitCommandLine(CommandOfEntry(entry));
  return command.empty() ? std::string() : FindProgram(command[0]);
}
