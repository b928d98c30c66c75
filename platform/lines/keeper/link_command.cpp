/*
 * Starts the link command, follows what it prints and ends it. Start makes a pseudo-terminal,
 * keeps its master as line_ and gives the other end to the command, together with a pipe for its
 * output and a file of options held in memory. ReadOutput collects the printed text and takes the
 * two addresses from it; Stop ends the process and turns its exit code into an error.
 */
#include "platform/lines/keeper/link_command.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <termios.h>

#include <cstdlib>

#include "platform/base/host_text.h"
#include "platform/base/process.h"
#include "platform/lines/child_process.h"

namespace {

constexpr std::chrono::seconds kPatience{3};
constexpr int kLoginRefused = 19;
constexpr std::size_t kLongestLine = 1024;

std::string Quoted(std::string_view text) {
  std::string quoted = "\"";
  for (char c : text) {
    // Quotes and backslashes get a backslash in front, so a"b becomes "a\"b" and stays one word of
    // the options.
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

Descriptor OptionsFile(const RASENTRY& entry, const RASDIALPARAMS& parameters) {
  std::string text;
  if (!parameters.szUserName.empty())
    text += "user " + Quoted(Utf8FromWindows1252(parameters.szUserName)) + "\npassword " +
            Quoted(Utf8FromWindows1252(parameters.szPassword)) + "\n";
  if (entry.dwfOptions & RASEO_RemoteDefaultGateway) text += "defaultroute\n";
  // pppd uses both compressions unless told not to, so here the missing flag writes a line,
  // whereas the default route needs one when its flag is set.
  if (!(entry.dwfOptions & RASEO_IpHeaderCompression)) text += "novj\n";
  if (!(entry.dwfOptions & RASEO_SwCompression)) text += "noccp\n";
  Descriptor file(memfd_create("options", MFD_CLOEXEC));
  // pwrite leaves the file position at 0. The command shares that position through the inherited
  // descriptor and so reads from the start; after a plain write it would find the end.
  return pwrite(file.get(), text.data(), text.size(), 0) == ssize_t(text.size()) ? std::move(file) : Descriptor();
}

Descriptor OpenOtherEnd(const Descriptor& master) {
  if (!master || grantpt(master.get()) != 0 || unlockpt(master.get()) != 0) return Descriptor();
  Descriptor end(open(ptsname(master.get()), O_RDWR | O_NOCTTY | O_CLOEXEC));
  termios settings{};
  if (tcgetattr(end.get(), &settings) != 0) return Descriptor();
  // In raw mode the terminal neither echoes nor translates bytes, nor turns them into signals,
  // which would spoil the binary data of the link.
  cfmakeraw(&settings);
  return tcsetattr(end.get(), TCSANOW, &settings) == 0 ? std::move(end) : Descriptor();
}

void TakeAddress(std::string_view line, std::string_view label, std::string* address) {
  if (!line.starts_with(label)) return;
  line.remove_prefix(label.size());
  *address = line.substr(0, line.find_first_not_of("0123456789."));
}

}  // namespace

bool LinkCommand::Start(std::string_view command, const RASENTRY& entry, const RASDIALPARAMS& parameters) {
  line_ = Descriptor(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  const Descriptor terminal = OpenOtherEnd(line_), options = OptionsFile(entry, parameters);
  int ends[2];
  if (!terminal || !options || pipe2(ends, O_CLOEXEC) != 0) return false;
  output_ = Descriptor(ends[0]);
  // Closes on return, so that the command's side holds the only writing ends and the end of the
  // output can be seen when they close.
  const Descriptor printed(ends[1]);

  std::vector<std::string> arguments = SplitCommandLine(command);
  if (arguments.empty()) return false;
  for (std::string& argument : arguments) argument = ToHostPath(argument);
  // The position is the number that the descriptor gets in the command: the terminal is 0, the
  // pipe 1 and the options 3.
  const std::vector descriptors{terminal.get(), printed.get(), -1, options.get()};
  process_ = Spawn(arguments, descriptors);
  // An ordinary user's PATH often lacks the folder that pppd lies in.
  if (process_ == 0 && arguments[0].find('/') == std::string::npos) {
    arguments[0].insert(0, "/usr/sbin/");
    process_ = Spawn(arguments, descriptors);
  }
  return process_ != 0;
}

DWORD LinkCommand::Stop() {
  // Covers a command that never started and a second Stop from the destructor. The check must
  // precede the signals, since kill with 0 would strike this process's own group.
  if (process_ == 0) return ERROR_LINK_COMMAND_FAILED;
  // A command that runs as another user takes no signals from here, but ends with its terminal.
  kill(-process_, SIGTERM);
  // Closing the master hangs up the command's terminal.
  line_ = Descriptor();
  pollfd printed{output(), POLLIN, 0};
  // Reading on lets a command that is blocked on a full pipe finish. The loop ends with the output
  // or after kPatience, and then SIGKILL makes sure that waitpid cannot wait for long.
  for (const Deadline deadline = After(kPatience); !HasPassed(deadline) && PollUntil({&printed, 1}, deadline);)
    if (!ReadOutput()) break;
  kill(-process_, SIGKILL);
  int status = 0;
  waitpid(std::exchange(process_, 0), &status, 0);
  return WIFEXITED(status) && WEXITSTATUS(status) == kLoginRefused ? ERROR_AUTHENTICATION_FAILURE
                                                                   : ERROR_LINK_COMMAND_FAILED;
}

bool LinkCommand::ReadOutput() {
  char block[kLongestLine];
  const ssize_t got = read(output(), block, sizeof block);
  if (got <= 0) return false;
  printed_.append(block, std::size_t(got));
  // Only whole lines are examined; the beginning of a line stays in printed_ until a later read
  // brings the rest.
  for (std::size_t end; (end = printed_.find('\n')) != std::string::npos; printed_.erase(0, end + 1)) {
    const std::string_view line = std::string_view(printed_).substr(0, end);
    TakeAddress(line, "local  IP address ", &local_address_);
    TakeAddress(line, "remote IP address ", &server_address_);
  }
  // Keeps output without line ends from growing without bound; the unfinished line is dropped.
  if (printed_.size() > kLongestLine) printed_.clear();
  return true;
}
