/*
 * Lets a game borrow the line over a local socket. Start connects and asks for the line, later
 * calls send a request and wait for its answer, and Stop returns the line and closes the socket.
 * The functions share that one socket, so a request and its answer are exchanged under one lock,
 * taken through TakeTurn. When a later request fails the socket stays in place, and Start refuses
 * until Stop has closed it.
 */
#include "outside/line/tsgapi/tsgapi.h"

#include <algorithm>
#include <mutex>

#include "outside/line/comm_string.h"
#include "outside/line/game_frame.h"
#include "outside/line/lending_protocol.h"
#include "outside/line/virtual_device.h"
#include "platform/base/local_socket.h"
#include "platform/base/module.h"

namespace outside {
namespace {

std::mutex mutex;  // one request at a time
std::mutex turn;   // held while waiting for the other
// How long a request to receive may keep another thread from sending.
constexpr std::chrono::milliseconds kShortWait{10};
static_assert(kShortWait <= lending::kMostWait);
SOCKET device = INVALID_SOCKET;

// Without turns, a thread that receives would take the mutex again and again before the others.
std::unique_lock<std::mutex> TakeTurn() {
  // A receiving thread that has just released the mutex must first get past this lock, which a
  // waiting sender holds until it has the mutex. So the sender goes next.
  const std::lock_guard next(turn);
  return std::unique_lock(mutex);
}

std::optional<std::string> AskLocked(lending::Request request, std::string_view data = {}) {
  const std::string message = char(request) + std::string(data);
  if (device == INVALID_SOCKET || send(device, message.data(), int(message.size())) < 0) return std::nullopt;
  char answer[lending::kMostMessage];
  int size;
  do size = recv(device, answer, sizeof answer);
  while (size < 0 && WSAGetLastError() == WSAEINTR);
  // An answer starts with a status byte. Only kDone gives a value, which may be empty; another
  // status, an error or a closed socket gives nothing.
  if (size <= 0 || answer[0] != lending::kDone) return std::nullopt;
  return std::string(answer + 1, answer + size);
}

std::optional<std::string> Ask(lending::Request request, std::string_view data = {}) {
  const auto lock = TakeTurn();
  return AskLocked(request, data);
}

void Close() {
  closesocket(device);
  device = INVALID_SOCKET;
}

int Start() {
  const auto lock = TakeTurn();
  if (device != INVALID_SOCKET) return -1;
  device = ConnectLocal(lending::kSocketName);
  if (AskLocked(lending::kTake)) return 0;
  Close();
  return -1;
}

int Stop() {
  const auto lock = TakeTurn();
  const bool returned = AskLocked(lending::kReturn).has_value();
  Close();
  return returned ? 0 : -1;
}

int SendFrame(const char* data, int size, int destination) {
  if (size < 0 || std::size_t(size) > GameFrame::kMostPayload) return -1;
  return Ask(lending::kSend, GameFrame{destination, 0, {data, data + size}}.Encode()) ? 0 : -1;
}

int RecvFrame(char* buffer, int* size, int* source, int milliseconds) {
  using Clock = std::chrono::steady_clock;
  using Milliseconds = std::chrono::milliseconds;
  const auto deadline = Clock::now() + Milliseconds(milliseconds);
  for (;;) {
    // Rounding up keeps a remainder of 0.4 ms from becoming a wait of 0, with which the loop would
    // spin until the deadline. With 25 ms left the wait is 10, and past the deadline it is 0.
    const auto wait = std::clamp(std::chrono::ceil<Milliseconds>(deadline - Clock::now()), {}, kShortWait);
    const std::optional<std::string> packet = Ask(lending::kReceive, std::string(1, char(wait.count())));
    if (!packet) return -1;
    if (const std::optional<GameFrame> frame = GameFrame::Decode(*packet)) {
      *size = int(frame->payload.copy(buffer, GameFrame::kMostPayload));
      *source = frame->source;
      return 1;
    }
    // A packet that is no frame is skipped even after the deadline, so a frame queued behind it is
    // still found.
    if (packet->empty() && Clock::now() >= deadline) return 0;
  }
}

int GetCommEntry(char key, char* buffer) {
  const std::optional<std::string> text = comm_string::Find(Ask(lending::kGetCommString).value_or(""), key);
  if (!text) return -1;
  // At most 255 characters are copied, which leaves room for the final zero in a buffer of 256.
  buffer[text->copy(buffer, VirtualDevice::kMostCommString)] = '\0';
  return 0;
}

int SetCommEntry(char key, const char* text) {
  // One lock covers both the reading and the writing back, or an entry set by another thread in
  // between would be lost.
  const auto lock = TakeTurn();
  std::optional<std::string> entries = AskLocked(lending::kGetCommString);
  if (!entries) return -1;
  entries = comm_string::With(*entries, key, text);
  return entries->size() <= VirtualDevice::kMostCommString && AskLocked(lending::kSetCommString, *entries) ? 0 : -1;
}

template <class Function>
FARPROC Entry(Function* function) {
  return reinterpret_cast<FARPROC>(function);
}

}  // namespace

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED int tsStart() { return Start(); }
EXPORTED int tsStop() { return Stop(); }
EXPORTED int tsSendFrame(const char* data, int size, int destination) { return SendFrame(data, size, destination); }
EXPORTED int tsRecvFrame(char* buffer, int* size, int* source, int milliseconds) {
  return RecvFrame(buffer, size, source, milliseconds);
}
EXPORTED int tsGetCommEntry(char key, char* buffer) { return GetCommEntry(key, buffer); }
EXPORTED int tsSetCommEntry(char key, const char* text) { return SetCommEntry(key, text); }

// The table names the inner functions, since tscapi exports a tsStart and a tsStop too.
EXPORTED const ModuleOrdinal module_ordinals[] = {
    {tsgapi::kStart, Entry<tsgapi::Start>(Start)},
    {tsgapi::kStop, Entry<tsgapi::Stop>(Stop)},
    {tsgapi::kSendFrame, Entry<tsgapi::SendFrame>(SendFrame)},
    {tsgapi::kRecvFrame, Entry<tsgapi::RecvFrame>(RecvFrame)},
    {tsgapi::kGetCommEntry, Entry<tsgapi::GetCommEntry>(GetCommEntry)},
    {tsgapi::kSetCommEntry, Entry<tsgapi::SetCommEntry>(SetCommEntry)},
    {0, nullptr},
};

}  // namespace outside
