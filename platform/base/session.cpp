#include "platform/base/session.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <deque>
#include <map>
#include <thread>
#include <unordered_map>
#include <vector>

#include "platform/base/file_lock.h"
#include "platform/base/handle.h"
#include "platform/base/letters.h"
#include "platform/base/session_folder.h"

namespace {

// A window's number is its program's number and its own: (program << 20) | window.
constexpr int kWindowBits = 20;
constexpr std::uint32_t kWindows = 1u << kWindowBits;

int ProgramOf(HWND window) { return int(window >> kWindowBits); }

// The bits of this program's window numbers, in a file that the others read.
class WindowNumbers {
 public:
  static WindowNumbers& Get() {
    static auto* numbers = new WindowNumbers;
    return *numbers;
  }

  HWND New() {
    std::lock_guard lock(mutex_);
    do last_ = last_ % (kWindows - 1) + 1;
    while (IsSet(last_));
    Byte(last_).fetch_or(Bit(last_));
    return HWND(SessionFolder::Get().program()) << kWindowBits | last_;
  }
  void Free(HWND window) { Byte(window % kWindows).fetch_and(std::uint8_t(~Bit(window % kWindows))); }
  bool IsSet(std::uint32_t number) const { return Byte(number).load() & Bit(number); }

  static std::uint8_t Bit(std::uint32_t number) { return std::uint8_t(1u << number % 8); }

 private:
  using Bits = std::atomic<std::uint8_t>;

  WindowNumbers() {
    SessionFolder& session = SessionFolder::Get();
    constexpr std::size_t kSize = kWindows / 8;
    std::string entry = "windows." + std::to_string(session.program());
    int fd = session.joined() ? openat(session.folder(), entry.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600) : -1;
    // On a full disk, a page that has no place there would end the program.
    void* data = fd >= 0 && posix_fallocate(fd, 0, kSize) == 0
                     ? mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0)
                     : MAP_FAILED;
    if (fd >= 0) close(fd);
    if (data == MAP_FAILED) data = mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    bits_ = static_cast<Bits*>(data);
  }
  Bits& Byte(std::uint32_t number) const { return bits_[number / 8]; }

  std::mutex mutex_;
  std::uint32_t last_ = 0;
  Bits* bits_;
};

// Sends and receives posts. Posts that find a full queue wait here, in order, in one list for each program.
class Courier {
 public:
  static Courier& Get() {
    static auto* courier = new Courier;
    return *courier;
  }

  void Receive(std::function<void(const SessionPost&)> arrived) {
    std::lock_guard lock(mutex_);
    arrived_ = std::move(arrived);
    if (bound_) return;
    sockaddr_un address = AddressOf(SessionFolder::Get().program());
    bound_ = bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    Start();
  }

  bool Send(int program, const SessionPost& post) {
    std::lock_guard lock(mutex_);
    auto waiting = waiting_.find(program);
    if (waiting == waiting_.end()) {
      if (SendNow(program, post)) return true;
      if (errno != EAGAIN && errno != ENOBUFS) return Fail(ERROR_INVALID_WINDOW_HANDLE);
      waiting = waiting_.try_emplace(program).first;
    }
    constexpr std::size_t kMost = 10'000;  // for a program that has stopped serving anything
    if (waiting->second.size() >= kMost) return Fail(ERROR_NOT_ENOUGH_QUOTA);
    waiting->second.push_back(post);
    Start();
    eventfd_write(wake_, 1);
    return true;
  }

 private:
  Courier()
      : socket_(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)),
        wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

  static sockaddr_un AddressOf(int program) {
    sockaddr_un address{.sun_family = AF_UNIX};
    SessionFolder::Get().PathOf("post." + std::to_string(program)).copy(address.sun_path, sizeof address.sun_path - 1);
    return address;
  }

  bool SendNow(int program, const SessionPost& post) {
    sockaddr_un address = AddressOf(program);
    return sendto(socket_, &post, sizeof post, MSG_NOSIGNAL, reinterpret_cast<sockaddr*>(&address), sizeof address) ==
           sizeof post;
  }

  void Start() {
    if (!started_) std::thread([this] { Run(); }).detach();
    started_ = true;
  }

  void Run() {
    int pause = -1;
    for (;;) {
      pollfd sources[] = {{socket_, POLLIN, 0}, {wake_, POLLIN, 0}};
      poll(sources, 2, pause);
      eventfd_t count;
      eventfd_read(wake_, &count);
      SessionPost post;
      while (recv(socket_, &post, sizeof post, 0) == sizeof post) {
        std::function<void(const SessionPost&)> arrived;
        {
          std::lock_guard lock(mutex_);
          arrived = arrived_;
        }
        if (arrived) arrived(post);
      }
      bool sent = false;
      bool rest = SendWaiting(&sent);
      pause = !rest ? -1 : sent || pause < 0 ? 1 : std::min(pause * 2, 200);
    }
  }

  // Whether something still waits.
  bool SendWaiting(bool* sent) {
    std::lock_guard lock(mutex_);
    for (auto next = waiting_.begin(); next != waiting_.end();) {
      auto& [program, posts] = *next;
      while (!posts.empty()) {
        bool done = SendNow(program, posts.front());
        if (!done && (errno == EAGAIN || errno == ENOBUFS)) break;
        *sent |= done;
        posts.pop_front();  // also when the program has ended
      }
      next = posts.empty() ? waiting_.erase(next) : std::next(next);
    }
    return !waiting_.empty();
  }

  const int socket_, wake_;
  std::mutex mutex_;
  std::function<void(const SessionPost&)> arrived_;
  std::map<int, std::deque<SessionPost>> waiting_;
  bool bound_ = false, started_ = false;
};

// The names that the session has, as far as this program has read them.
class SessionNames {
 public:
  static SessionNames& Get() {
    static auto* names = new SessionNames;
    return *names;
  }

  UINT Register(std::string_view name) {
    std::lock_guard lock(mutex_);
    std::string folded = Fold(name);
    if (auto found = numbers_.find(folded); found != numbers_.end()) return found->second;
    SessionFolder& session = SessionFolder::Get();
    SessionFolder::Gate gate(session);
    int fd = Read();
    auto found = numbers_.find(folded);
    if (found == numbers_.end() && names_.size() < kMost) {
      std::string entry = std::string(name) + '\0';
      // What a crashed program may have left half-written behind the last name is overwritten.
      bool stored = !session.joined() || (fd >= 0 && ftruncate(fd, read_) == 0 &&
                                          pwrite(fd, entry.data(), entry.size(), read_) == ssize_t(entry.size()));
      if (stored) {
        read_ += off_t(entry.size());
        found = Add(std::string(name));
      }
    }
    if (fd >= 0) close(fd);
    return found == numbers_.end() ? 0 : found->second;
  }

 private:
  static constexpr UINT kFirst = 0xC000, kMost = 0x4000;

  static std::string Fold(std::string_view name) {
    std::string folded(name);
    std::ranges::transform(folded, folded.begin(), ToLower);
    return folded;
  }

  std::unordered_map<std::string, UINT>::iterator Add(std::string name) {
    auto place = numbers_.emplace(Fold(name), kFirst + UINT(names_.size())).first;
    names_.push_back(std::move(name));
    return place;
  }

  // Reads the names that other programs have added. Returns the open file, or -1.
  int Read() {
    SessionFolder& session = SessionFolder::Get();
    if (!session.joined()) return -1;
    int fd = openat(session.folder(), "names", O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    struct stat info {};
    if (fd < 0 || fstat(fd, &info) != 0 || info.st_size <= read_) return fd;
    std::string added(std::size_t(info.st_size - read_), '\0');
    ssize_t got = pread(fd, added.data(), added.size(), read_);
    added.resize(got > 0 ? std::size_t(got) : 0);
    for (std::size_t start = 0, end; (end = added.find('\0', start)) != std::string::npos; start = end + 1) {
      Add(added.substr(start, end - start));
      read_ += off_t(end + 1 - start);
    }
    return fd;
  }

  std::mutex mutex_;
  std::vector<std::string> names_;
  std::unordered_map<std::string, UINT> numbers_;
  off_t read_ = 0;
};

}  // namespace

HWND NewWindowNumber() { return WindowNumbers::Get().New(); }

void FreeWindowNumber(HWND window) {
  if (IsOwnWindowNumber(window)) WindowNumbers::Get().Free(window);
}

bool IsOwnWindowNumber(HWND window) { return ProgramOf(window) == SessionFolder::Get().program(); }

bool IsWindowNumber(HWND window) {
  const std::uint32_t number = window % kWindows;
  if (IsOwnWindowNumber(window)) return WindowNumbers::Get().IsSet(number);
  SessionFolder& session = SessionFolder::Get();
  if (!session.joined() || !session.IsRunning(ProgramOf(window))) return false;
  int fd = openat(session.folder(), ("windows." + std::to_string(ProgramOf(window))).c_str(), O_RDONLY | O_CLOEXEC);
  if (fd < 0) return false;
  std::uint8_t bits = 0;
  bool set = pread(fd, &bits, 1, number / 8) == 1 && bits & WindowNumbers::Bit(number);
  close(fd);
  return set;
}

void ReceivePosts(std::function<void(const SessionPost&)> arrived) { Courier::Get().Receive(std::move(arrived)); }

bool PostToProgram(const SessionPost& post) {
  if (!IsWindowNumber(post.window)) return Fail(ERROR_INVALID_WINDOW_HANDLE);
  return Courier::Get().Send(ProgramOf(post.window), post);
}

void PostToOtherPrograms(const SessionPost& post) {
  SessionFolder& session = SessionFolder::Get();
  SessionPost to_all = post;
  to_all.window = 0;
  for (int program : session.Others()) Courier::Get().Send(program, to_all);
}

UINT RegisterSessionName(std::string_view name) {
  if (name.empty() || name.find('\0') != std::string_view::npos) return Fail(ERROR_INVALID_PARAMETER), 0;
  return SessionNames::Get().Register(name);
}
