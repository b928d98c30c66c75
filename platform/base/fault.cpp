/*
 * Turns a fatal signal into a report for another program. The handler collects registers, memory
 * and the call stack in g_state, writes them with the text and the memory map to a file in memory,
 * and starts the prepared command with that file as its standard input. There ReadFaultReport
 * reads the parts in the same order. InstallFaultHandler must run beforehand, as it makes ready
 * everything that would need allocation. FailProgram takes the same way through abort.
 */
#include "platform/base/fault.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <ucontext.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <atomic>
#include <cinttypes>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>

// Everything that runs after a crash uses static memory and plain system calls only.
namespace {

constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// Written out as raw bytes, so the program that reads the report must be built with the same
// layout of FaultState.
FaultState g_state;
char g_fail_name[sizeof g_state.name];
// 0 until a thread faults; that thread then owns all the state here.
std::atomic<pid_t> g_faulting_thread;
int g_stage;  // of the handler; a further fault goes on behind the step that failed
std::string g_text;
std::vector<std::string> g_command;
// Points into the strings of g_command, which must not change while these are in use.
std::vector<char*> g_arguments;
// The handler's own stack, since a thread that has overflowed its stack has no room left to run
// it.
alignas(16) char g_stack[256 * 1024];

const char* FaultName(const siginfo_t& info) {
  switch (info.si_signo) {
    case SIGBUS:
      return info.si_code == BUS_ADRALN ? "datatype misalignment" : "page error";
    case SIGILL:
      return info.si_code == ILL_PRVOPC || info.si_code == ILL_PRVREG ? "private instruction" : "illegal instruction";
    case SIGABRT:
      return g_fail_name[0] ? g_fail_name : "unhandled exception";
    case SIGFPE:
      switch (info.si_code) {
        case FPE_INTDIV:
          return "int divide by zero";
        case FPE_INTOVF:
          return "int overflow";
        case FPE_FLTDIV:
          return "flt divide by zero";
        case FPE_FLTOVF:
          return "flt overflow";
        case FPE_FLTUND:
          return "flt underflow";
        case FPE_FLTRES:
          return "flt inexact result";
        case FPE_FLTSUB:
          return "array bounds exceeded";
        default:
          return "flt invalid operation";
      }
    default:
      return "access violation";
  }
}

// Copies what can be read, through a pipe: the system checks the addresses.
void Capture(FaultState::Window& window, std::uint64_t address) {
  constexpr std::uint64_t kPage = 4096;
  window.address = address;
  std::uint64_t begin = address - FaultState::Window::kBefore;
  int pipe_ends[2];
  // Addresses so near either end of the address space that the window would wrap round are given
  // up, and no byte is marked readable.
  if (begin > address || begin + FaultState::Window::kSize < begin || pipe(pipe_ends) != 0) return;
  for (std::uint64_t done = 0; done < FaultState::Window::kSize;) {
    std::uint64_t at = begin + done;
    // A piece never crosses a page, because readability can change there. From 0x1FE0 the first
    // piece has 32 bytes and sets bits 0 to 31; the next starts at 0x2000. If one fails, its bits
    // stay clear and the others still count. A full 64 needs its own case, as shifting by 64 is
    // undefined.
    std::uint64_t count = std::min(FaultState::Window::kSize - done, kPage - at % kPage);
    // A direct system call, because the sanitizers' wrappers would reject unreadable addresses.
    if (syscall(SYS_write, pipe_ends[1], at, count) == ssize_t(count) &&
        read(pipe_ends[0], window.bytes + done, count) == ssize_t(count))
      window.readable |= (count == 64 ? ~std::uint64_t{0} : (std::uint64_t{1} << count) - 1) << done;
    done += count;
  }
  close(pipe_ends[0]);
  close(pipe_ends[1]);
}

void CaptureRegisters(const ucontext_t& context) {
#if defined(__x86_64__)
  constexpr struct {
    char name[4];
    int index;
  } kNames[] = {{"rax", REG_RAX}, {"rbx", REG_RBX}, {"rcx", REG_RCX}, {"rdx", REG_RDX},
                {"rsi", REG_RSI}, {"rdi", REG_RDI}, {"rbp", REG_RBP}, {"rsp", REG_RSP},
                {"r8", REG_R8},   {"r9", REG_R9},   {"r10", REG_R10}, {"r11", REG_R11},
                {"r12", REG_R12}, {"r13", REG_R13}, {"r14", REG_R14}, {"r15", REG_R15}};
  const auto& values = context.uc_mcontext.gregs;
  g_state.pc = std::uint64_t(values[REG_RIP]);
  g_state.flags = std::uint64_t(values[REG_EFL]);
  for (const auto& [name, index] : kNames) {
    FaultState::Register& target = g_state.registers[g_state.register_count++];
    std::memcpy(target.name, name, sizeof name);
    target.value = std::uint64_t(values[index]);
  }
  // Positions in kNames, so the two tables have to be changed together.
  constexpr int kWindows[] = {4, 5, 1, 7};  // rsi, rdi, rbx, rsp
  for (int i = 0; i < 4; ++i) {
    const FaultState::Register& source = g_state.registers[kWindows[i]];
    std::memcpy(g_state.window_names[i], source.name, sizeof source.name);
    Capture(g_state.windows[i], source.value);
  }
#elif defined(__aarch64__)
  g_state.pc = context.uc_mcontext.pc;
  std::memcpy(g_state.window_names[0], "sp", 3);
  Capture(g_state.windows[0], context.uc_mcontext.sp);
#else
  (void)context;
#endif
}

_Unwind_Reason_Code AddFrame(_Unwind_Context* context, void*) {
  if (g_state.frame_count == FaultState::kFrames) return _URC_END_OF_STACK;
  std::uint64_t pc = _Unwind_GetIP(context);
  if (pc == 0) return _URC_END_OF_STACK;
  // The walk starts inside the handler; on reaching the faulting address it starts counting again,
  // which makes that function frame 0.
  if (pc == g_state.pc) g_state.frame_count = 0;  // what came before is this handler
  FaultState::Frame& frame = g_state.frames[g_state.frame_count];
  // The slot may hold a frame of the handler, and Capture only adds readable bits, never clears
  // them.
  frame = {};
  frame.pc = pc;
  Capture(frame.stack, _Unwind_GetCFA(context));
  Capture(frame.code, pc);
  // Raised last, so that a fault while capturing leaves only complete frames in the count.
  ++g_state.frame_count;
  return _URC_NO_REASON;
}

bool WriteAll(int fd, const void* data, std::size_t size) {
  for (std::size_t done = 0; done < size;) {
    // One write may take only a part, so the rest is offered again.
    ssize_t count = write(fd, static_cast<const char*>(data) + done, size - done);
    if (count <= 0) return false;
    done += std::size_t(count);
  }
  return true;
}

void StartReporter() {
  // Closed on exec, but the copy that dup2 puts on standard input doesn't inherit that flag and
  // reaches the reporter.
  int fd = memfd_create("fault", MFD_CLOEXEC);
  std::uint64_t text_size = g_text.size();
  if (fd < 0 || !WriteAll(fd, &g_state, sizeof g_state) || !WriteAll(fd, &text_size, sizeof text_size) ||
      !WriteAll(fd, g_text.data(), g_text.size()))
    return;
  // Comes last, because its length isn't known beforehand; without it the report is still sent.
  if (int maps = open("/proc/self/maps", O_RDONLY | O_CLOEXEC); maps >= 0) {
    static char block[4096];
    for (ssize_t count; (count = read(maps, block, sizeof block)) > 0;) WriteAll(fd, block, std::size_t(count));
  }
  // _Fork skips the handlers registered for fork, which could wait for locks held at the crash.
  // The parent, or a failed fork, returns to OnFault.
  if (_Fork() != 0) return;
  // The writing left the position at the end, and the reporter reads from where it stands.
  lseek(fd, 0, SEEK_SET);
  dup2(fd, STDIN_FILENO);
  // Blocked signals stay blocked across execv, so the reporter would inherit this thread's mask.
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
  execv(g_arguments[0], g_arguments.data());
  _exit(127);
}

void OnFault(int, siginfo_t* info, void* context) {
  pid_t self = pid_t(syscall(SYS_gettid)), none = 0;
  // The first thread enters its number and goes on, as it does when it faults again in here.
  // Others wait until _exit ends them.
  if (!g_faulting_thread.compare_exchange_strong(none, self) && none != self)
    for (;;) pause();  // the first fault ends the program
  // A fault while collecting comes back as stage 2 and sends what there is, marked as curtailed.
  // One during that sending is stage 3 and only exits.
  int stage = ++g_stage;
  if (stage > 1) g_state.curtailed = true;
  if (stage == 1) {
    std::string_view(FaultName(*info)).copy(g_state.name, sizeof g_state.name - 1);
    CaptureRegisters(*static_cast<const ucontext_t*>(context));
    _Unwind_Backtrace(AddFrame, nullptr);
  }
  if (stage <= 2) StartReporter();
  _exit(1);
}

}  // namespace

void InstallFaultHandler(const std::vector<std::string>& command, std::string_view text) {
  g_text = text;
  g_command = command;
  g_arguments.clear();
  for (std::string& argument : g_command) g_arguments.push_back(argument.data());
  // execv finds the end of the arguments by this null.
  g_arguments.push_back(nullptr);
  // The unwinder loads what it needs at its first use.
  _Unwind_Backtrace([](_Unwind_Context*, void*) { return _URC_END_OF_STACK; }, nullptr);

  // An alternate stack belongs to the calling thread alone; other threads run the handler on
  // whatever stack they have.
  stack_t stack{};
  stack.ss_sp = g_stack;
  stack.ss_size = sizeof g_stack;
  // The thread gets its former stack back when it ends, since whoever set that one may free what is set then.
  thread_local struct FormerStack {
    explicit FormerStack(const stack_t& ours) { sigaltstack(&ours, &former); }
    ~FormerStack() { sigaltstack(&former, nullptr); }
    stack_t former{};
  } former_stack(stack);
  struct sigaction action {};
  action.sa_sigaction = OnFault;
  // SA_NODEFER lets a fault inside the handler enter it again, on which the stages rely.
  action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
  for (int number : kSignals) sigaction(number, &action, nullptr);
}

std::optional<FaultReport> ReadFaultReport() {
  FaultReport report;
  std::uint64_t text_size = 0;
  // Keeps a damaged length, or input that is no report, from causing a huge allocation.
  constexpr std::uint64_t kLongestText = 1 << 20;
  if (std::fread(&report.state, sizeof report.state, 1, stdin) != 1 ||
      std::fread(&text_size, sizeof text_size, 1, stdin) != 1 || text_size > kLongestText)
    return std::nullopt;
  report.text.resize(text_size);
  if (std::fread(report.text.data(), 1, text_size, stdin) != text_size) return std::nullopt;

  std::string maps;
  char block[4096];
  for (std::size_t count; (count = std::fread(block, 1, sizeof block, stdin)) > 0;) maps.append(block, count);
  std::istringstream lines(maps);
  for (std::string line; std::getline(lines, line);) {
    MemoryRange range;
    char rights[5] = {};
    int path = 0;
    // Four values must be converted: begin, end, rights and offset. Device and inode are skipped,
    // and %n, which isn't counted, notes where the path begins. It stays 0 if the line ends too
    // early.
    if (std::sscanf(line.c_str(), "%" SCNx64 "-%" SCNx64 " %4s %" SCNx64 " %*s %*s %n", &range.begin, &range.end,
                    rights, &range.file_offset, &path) < 4)
      continue;
    range.readable = rights[0] == 'r';
    range.writable = rights[1] == 'w';
    // Ranges without a file, or with a name such as "[heap]", are kept with `file` empty.
    if (path > 0 && std::size_t(path) < line.size() && line[std::size_t(path)] == '/')
      range.file = line.substr(std::size_t(path));
    report.memory.push_back(std::move(range));
  }
  return report;
}

void FailProgram(std::string_view name) {
  // A longer name is cut to leave room for the closing zero.
  std::size_t length = name.copy(g_fail_name, sizeof g_fail_name - 1);
  g_fail_name[length] = '\0';
  std::fprintf(stderr, "%s\n", g_fail_name);
  // Raises SIGABRT, for which FaultName returns the name stored above.
  std::abort();
}
