/*
 * Opens a serial device or pseudo-terminal for one user, makes it raw and moves bytes without
 * waiting. Open locks the device before it touches the settings, so a port in use elsewhere keeps
 * its own. SetState then serves both the opening and later changes, and the modem lines found by
 * the constructor decide how DTR and carrier are handled.
 */
#include "platform/lines/terminal.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>

#include <cerrno>

#include "platform/base/handle.h"
#include "platform/base/host_text.h"

namespace {

// Rounds up to the next listed rate, so the table must stay ascending: 28800 gives B38400, and
// anything above 115200 gives B230400.
speed_t HostSpeed(DWORD rate) {
  constexpr std::pair<DWORD, speed_t> kSpeeds[] = {{300, B300},     {1200, B1200},   {2400, B2400},
                                                   {4800, B4800},   {9600, B9600},   {19200, B19200},
                                                   {38400, B38400}, {57600, B57600}, {115200, B115200}};
  for (const auto& [number, speed] : kSpeeds)
    if (rate <= number) return speed;
  return B230400;
}

// Tells "nothing just now" (0) from "the line is gone" (nullopt). A plain result of 0 counts as
// gone, which is why Read and Write answer empty requests themselves.
std::optional<std::size_t> Transferred(ssize_t result) {
  if (result > 0) return std::size_t(result);
  if (result < 0 && (errno == EAGAIN || errno == EINTR)) return 0;
  return std::nullopt;
}

}  // namespace

std::shared_ptr<Terminal> Terminal::Open(std::string_view device, const DCB& state) {
  Descriptor fd(open(ToHostPath(device).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  if (!fd) return Fail(errno == EBUSY ? DWORD{ERROR_SHARING_VIOLATION} : ErrorOfErrno(errno)), nullptr;
  if (!isatty(fd.get())) return Fail(ERROR_INVALID_FUNCTION), nullptr;
  // The lock belongs to the open descriptor and ends when that is closed. It keeps out only
  // programs that also use flock.
  if (flock(fd.get(), LOCK_EX | LOCK_NB) != 0) return Fail(ERROR_SHARING_VIOLATION), nullptr;
  std::shared_ptr<Terminal> terminal(new Terminal(std::move(fd)));
  if (!terminal->SetState(state)) return nullptr;
  terminal->DropInput();
  return terminal;
}

Terminal::Terminal(Descriptor fd) : fd_(std::move(fd)) {
  int lines = 0;
  has_modem_lines_ = ioctl(fd_.get(), TIOCMGET, &lines) == 0;
}

bool Terminal::SetState(const DCB& state) {
  constexpr BYTE kSevenBits = 7;
  termios settings{};
  if (tcgetattr(fd(), &settings) != 0) return FailWithErrno();
  cfmakeraw(&settings);
  cfsetspeed(&settings, HostSpeed(state.BaudRate));
  // cfmakeraw clears IXON and PARENB but leaves IXOFF, which would put flow control bytes into the
  // data.
  settings.c_iflag &= ~tcflag_t{IXOFF};
  // With CLOCAL the device stays usable without a carrier; HUPCL drops DTR when it is closed.
  settings.c_cflag &= ~tcflag_t{CSIZE | PARODD | CSTOPB | CRTSCTS};
  settings.c_cflag |= CLOCAL | CREAD | HUPCL | (state.ByteSize == kSevenBits ? CS7 : CS8);
  if (state.Parity != NOPARITY) settings.c_cflag |= PARENB | (state.Parity == ODDPARITY ? PARODD : 0);
  if (state.StopBits == TWOSTOPBITS) settings.c_cflag |= CSTOPB;
  if (state.fOutxCtsFlow) settings.c_cflag |= CRTSCTS;
  if (tcsetattr(fd(), TCSANOW, &settings) != 0) return FailWithErrno();
  // Kept only once the device has taken the settings, so a failure leaves the former state.
  state_ = state;
  SetDtr(state.fDtrControl != DTR_CONTROL_DISABLE);
  return true;
}

std::optional<std::size_t> Terminal::Read(char* buffer, std::size_t size) {
  return size == 0 ? 0 : Transferred(read(fd(), buffer, size));
}

std::optional<std::size_t> Terminal::Write(std::string_view bytes) {
  return bytes.empty() ? 0 : Transferred(write(fd(), bytes.data(), bytes.size()));
}

void Terminal::DropInput() { tcflush(fd(), TCIFLUSH); }

void Terminal::DropOutput() { tcflush(fd(), TCOFLUSH); }

void Terminal::SetDtr(bool on) {
  const int line = TIOCM_DTR;
  if (has_modem_lines_) ioctl(fd(), on ? TIOCMBIS : TIOCMBIC, &line);
}

bool Terminal::HasCarrier() const {
  int lines = 0;
  if (has_modem_lines_) return ioctl(fd(), TIOCMGET, &lines) == 0 && lines & TIOCM_CD;
  // With no events asked for, poll reports only a hang-up or an error, so any report means that
  // the other end is gone.
  pollfd closed{fd(), 0, 0};
  return !PollUntil({&closed, 1}, Deadline{});
}
