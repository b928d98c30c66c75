/*
 * Wraps the functions of the TSGAPI module, found by ordinal, in an object that holds the line.
 * Take loads the module and starts it; the destructor stops and releases it, so the two stay
 * paired. A function that isn't found gives -1, which the methods with a result treat as a failure
 * or a lost line.
 */
#include "outside/line/game_line.h"

#include "outside/line/tsgapi/tsgapi.h"
#include "outside/line/virtual_device.h"
#include "platform/base/module.h"

namespace outside {
namespace {

template <class Function, class... Arguments>
int Call(HANDLE module, tsgapi::Ordinal ordinal, Arguments... arguments) {
  // The cast takes Function as given, so each caller must name the type that belongs to the
  // ordinal.
  const FARPROC function = GetProcAddress(module, ordinal);
  return function ? reinterpret_cast<Function*>(function)(arguments...) : -1;
}

}  // namespace

std::unique_ptr<GameLine> GameLine::Take() {
  const HANDLE module = LoadLibrary(tsgapi::kModule);
  if (!module) return nullptr;
  if (Call<tsgapi::Start>(module, tsgapi::kStart) == 0) return std::unique_ptr<GameLine>(new GameLine(module));
  FreeLibrary(module);
  return nullptr;
}

GameLine::~GameLine() {
  // Stop is code of the module, so it must run before the module is released.
  Call<tsgapi::Stop>(module_, tsgapi::kStop);
  FreeLibrary(module_);
}

bool GameLine::Send(std::string_view payload, int destination) {
  return Call<tsgapi::SendFrame>(module_, tsgapi::kSendFrame, payload.data(), int(payload.size()), destination) == 0;
}

GameLine::Received GameLine::Receive(GameFrame& frame, std::chrono::milliseconds wait) {
  // 2,048 bytes, the most that a packet of 2,054 holds behind its header of 6.
  char buffer[GameFrame::kMostPayload];
  int size = 0;
  const int result =
      Call<tsgapi::RecvFrame>(module_, tsgapi::kRecvFrame, +buffer, &size, &frame.source, int(wait.count()));
  // Below 0 the line is lost; 0 means that no frame came in time. The payload is replaced only
  // when there is a frame.
  if (result <= 0) return result == 0 ? Received::kNothing : Received::kLineLost;
  frame.payload.assign(buffer, std::size_t(size));
  return Received::kFrame;
}

std::optional<std::string> GameLine::GetEntry(char key) {
  char text[VirtualDevice::kMostCommString + 1];
  if (Call<tsgapi::GetCommEntry>(module_, tsgapi::kGetCommEntry, key, +text) != 0) return std::nullopt;
  return text;
}

bool GameLine::SetEntry(char key, const std::string& text) {
  return Call<tsgapi::SetCommEntry>(module_, tsgapi::kSetCommEntry, key, text.c_str()) == 0;
}

}  // namespace outside
