// larksmm, the dial module that lets duvariv's login script talk to the line.
#include <thread>

#include "outside/larksmm/smm_link.h"
#include "platform/base/clock.h"
#include "platform/base/session.h"
#include "platform/lines/dial_module.h"

namespace {

using outside::SmmLink;

// Returns true when the script has finished.
bool PassToLine(SmmLink& link, ModuleLine& line, const std::atomic<bool>& is_over) {
  while (!is_over) {
    const std::optional<SmmLink::Arrival> arrival = link.Await();
    if (!arrival || !line.Write(arrival->bytes)) break;
    if (arrival->is_finished) return true;
  }
  return false;
}

void PassToScript(SmmLink& link, ModuleLine& line, const std::atomic<bool>& is_over) {
  constexpr DWORD kPauseForRoom = 50;  // nothing tells when the script has read
  while (!is_over) {
    const std::optional<std::string> bytes = line.Read();
    if (!bytes) return;
    for (std::string_view rest = *bytes; !rest.empty() && !is_over;) {
      if (!link.Write(rest) || line.HasEnded()) return;
      if (!rest.empty()) Sleep(kPauseForRoom);
    }
  }
}

}  // namespace

extern "C" [[gnu::visibility("default")]] bool SmmLogIn(ModuleLine* line) {
  SmmLink link(SmmLink::Side::kOpener);
  // Another program has dialled the entry, and leaves the login to the link command.
  if (link.error() == ERROR_FILE_NOT_FOUND) return true;
  if (link.error() != ERROR_SUCCESS) return false;
  PostToOtherPrograms({.message = RegisterSessionName(outside::kSmmMessage), .wparam = outside::kSmmLineOpen});

  std::atomic<bool> is_over = false;
  std::thread reader([&] {
    PassToScript(link, *line, is_over);
    is_over = true;
    link.Interrupt();
  });
  const bool is_finished = PassToLine(link, *line, is_over);
  is_over = true;
  line->StopReading();
  reader.join();
  return is_finished;
}
