#include "mailapp/shell/app/command_line.h"

#include <vector>

#include "core/app/shared_memory.h"
#include "core/base/format.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "platform/window/window.h"

namespace mailapp {
namespace {

constexpr char kMemoryName[] = "LarkmoorVaderudaFile%1!lu!", kSemaphoreName[] = "LarkmoorVaderudaSema%1!lu!";
constexpr std::size_t kLongestCommand = 65536;
constexpr DWORD kHandOverMilliseconds = 10000;

enum Field { kUser, kUnused, kAdminPath, kMailPath, kNewsPath, kFields };

// Takes the word, and the colon or blank behind it, off the text.
bool TakeVerb(std::string_view& text, std::string_view verb) {
  if (!core::StartsWithNoCase(text, verb)) return false;
  const std::string_view rest = text.substr(verb.size());
  if (!rest.empty() && rest[0] != ':' && !core::IsBlank(rest[0])) return false;
  text = core::Trim(rest.substr(rest.empty() ? 0 : 1));
  return true;
}

}  // namespace

CommandLine ParseCommandLine(std::span<const std::string> arguments) {
  std::string line;
  for (const std::string& argument : arguments) line += (line.empty() ? "" : " ") + argument;
  if (ParseOutsideCommand(line)) return {.command = line};  // it may hold commas, too
  std::vector<std::string> fields;
  for (std::string rest = line; !rest.empty();) fields.emplace_back(core::Trim(core::CutToken(rest, ',')));
  if (fields.size() < kFields || fields[kUser].empty()) return {.command = line};
  const auto folder = [&](Field field) { return fields[field].empty() ? "" : core::AddTrailingSlash(fields[field]); };
  return {.user = fields[kUser], .paths = {folder(kAdminPath), folder(kMailPath), folder(kNewsPath)}};
}

std::optional<OutsideCommand> ParseOutsideCommand(std::string_view text) {
  text = core::Trim(text);
  if (TakeVerb(text, "news")) return OutsideCommand{OutsideCommand::Verb::kNews, std::string(text)};
  if (!TakeVerb(text, "mailto")) return std::nullopt;
  if (core::StartsWithNoCase(text, "mailto:")) TakeVerb(text, "mailto");
  return OutsideCommand{OutsideCommand::Verb::kMailTo, text == "%1" ? std::string() : std::string(text)};
}

UINT KickerMessage() { return RegisterWindowMessage("LarkmoorKicker"); }
UINT FocusMessage() { return RegisterWindowMessage("LarkmoorLarkmoorFocus"); }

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
std::string TakeHandedCommand(DWORD number) {
  if (number == 0) return {};
  const core::SharedMemory memory = core::SharedMemory::Open(kMemoryName, number);
  if (!memory.data()) return {};
  const std::string_view bytes(memory.data(), std::min(memory.size(), kLongestCommand));
  std::string text(bytes.substr(0, bytes.find('\0')));
  // The sender waits for the program that the command is meant for.
  if (!ParseOutsideCommand(text)) return {};
  if (const HANDLE taken = OpenSemaphore(core::FormatStr(kSemaphoreName, number))) {
    ReleaseSemaphore(taken, 1);
    CloseHandle(taken);
  }
  return text;
}

}  // namespace mailapp
