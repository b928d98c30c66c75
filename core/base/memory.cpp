#include "core/base/memory.h"

#include <atomic>

#include "core/base/prompts.h"
#include "core/base/strings.h"
#include "platform/base/resources.h"
#include "platform/base/system_info.h"

namespace core {
namespace {

std::atomic<std::uint64_t> g_threshold = 2 * 1024 * 1024;

MEMORYSTATUS Status() {
  MEMORYSTATUS status;
  GlobalMemoryStatus(&status);
  return status;
}

}  // namespace

std::uint64_t TotalMemory() { return Status().dwTotalPhys; }
std::uint64_t AvailableMemory() { return Status().dwAvailVirtual; }

void SetMemoryThreshold(std::uint64_t bytes) { g_threshold = bytes; }

std::uint64_t MemoryHeadroom() {
  std::uint64_t available = AvailableMemory(), threshold = g_threshold;
  return available > threshold ? available - threshold : 0;
}

int MemoryShortage() {
  std::uint64_t available = AvailableMemory(), threshold = g_threshold;
  return available < threshold ? int((threshold - available) * 100 / threshold) : 0;
}

bool CheckStartupResources(std::uint64_t memory_needed, unsigned files_needed) {
  Alert alert;
  alert.title = LoadString(text::kProblemTitle);
  if (!SetHandleCount(files_needed)) {
    alert.lines = {LoadString(text::kFewFileHandles), "", LoadString(text::kCannotRunApplication)};
    GetPrompts().Show(alert);
    return false;
  }
  if (AvailableMemory() >= memory_needed) return true;
  alert.lines = {LoadString(text::kLittleHeapSpace)};
  alert.buttons = Alert::Buttons::kYesNoCancel;
  return GetPrompts().Show(alert) == kNo;
}

}  // namespace core
