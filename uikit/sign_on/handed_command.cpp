#include "uikit/sign_on/handed_command.h"

#include <algorithm>

#include "core/app/shared_memory.h"
#include "core/base/format.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "platform/window/window.h"

namespace uikit {
namespace {

constexpr char kMemoryName[] = "LarkmoorVaderudaFile%1!lu!", kSemaphoreName[] = "LarkmoorVaderudaSema%1!lu!";
constexpr std::size_t kLongestCommand = 65536;
constexpr DWORD kHandOverMilliseconds = 10000;

}  // namespace

UINT KickerMessage() { return RegisterWindowMessage("LarkmoorKicker"); }

bool HandCommandOver(std::string_view command) {
  core::SharedMemory memory = core::SharedMemory::Create(command.size() + 1, kMemoryName);
  const HANDLE taken =
      memory.data() ? CreateSemaphore(0, 1, core::FormatStr(kSemaphoreName, memory.number())) : nullptr;
  if (!taken) return false;
  memory.SetText(command);
  const bool done = PostMessage(HWND_BROADCAST, KickerMessage(), memory.number()) &&
                    WaitForSingleObject(taken, kHandOverMilliseconds) == WAIT_OBJECT_0;
  CloseHandle(taken);
  return done;
}

// Number 0 once meant that the message carries a pointer to the text. Any program can post one, so it is not followed.
std::string TakeHandedCommand(DWORD number, const std::function<bool(std::string_view)>& is_ours) {
  if (number == 0) return {};
  const core::SharedMemory memory = core::SharedMemory::Open(kMemoryName, number);
  if (!memory.data()) return {};
  const std::string_view bytes(memory.data(), std::min(memory.size(), kLongestCommand));
  std::string text(bytes.substr(0, bytes.find('\0')));
  // The sender waits for the program that the command is meant for.
  if (!is_ours(text)) return {};
  if (const HANDLE taken = OpenSemaphore(core::FormatStr(kSemaphoreName, number))) {
    ReleaseSemaphore(taken, 1);
    CloseHandle(taken);
  }
  return text;
}

}  // namespace uikit
