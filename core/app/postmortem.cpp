/*
 * Turns a recorded fault into a text report and puts it at the head of a file of earlier ones.
 * InstallPostmortem packs the settings into the text that it gives to the fault handler.
 * RunPostmortem unpacks them from the FaultReport, formats the fault and writes the file, once
 * before it asks the user for comments and once with them. The fault's memory ranges serve to name
 * modules and to tell which bytes can be written.
 */
#include "core/app/postmortem.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/base/time_value.h"
#include "core/file/xfile.h"
#include "platform/base/system_info.h"

namespace core {
namespace {

// Ends every report, and KeepReports finds the reports by it, so a change here makes it drop those
// already in a file.
const std::string kEndMark = "\r\n@" + std::string(70, '*') + "\r\n\r\n";
constexpr std::size_t kLongestLine = 69;
constexpr int kBytesPerLine = 16;

const MemoryRange* RangeAt(const FaultReport& fault, std::uint64_t address) {
  auto found =
      std::ranges::find_if(fault.memory, [&](const MemoryRange& r) { return r.begin <= address && address < r.end; });
  return found == fault.memory.end() ? nullptr : &*found;
}

// "module section:offset", the offset counted from where the module begins in memory; "" outside of every module.
std::string LocateAddress(const FaultReport& fault, std::uint64_t address) {
  const MemoryRange* range = RangeAt(fault, address);
  if (!range || range->file.empty()) return {};
  auto is_same = [&](const MemoryRange& r) { return r.file == range->file; };
  // Sections are counted from 1 by the ranges of the same file, which must be listed in ascending
  // order. With ranges from 0x1000 to 0x2000 and from 0x2000 to 0x3000, address 0x2010 becomes
  // 0002:00001010.
  auto first = std::ranges::find_if(fault.memory, is_same);
  auto section = std::count_if(first, fault.memory.begin() + (range - fault.memory.data()), is_same) + 1;
  return FormatStr("%1 %2!04x!:%3!08x!", range->file, section, address - first->begin);
}

// Lines of bytes with the dumped address marked, then what the program may do with each byte.
std::string FormatDump(const FaultReport& fault, const FaultState::Window& window, bool characters) {
  std::string dump, map;
  std::uint64_t begin = window.address - FaultState::Window::kBefore;
  for (int i = 0; i < FaultState::Window::kSize; ++i) {
    bool known = window.readable >> i & 1;
    const MemoryRange* range = RangeAt(fault, begin + i);
    if (i % kBytesPerLine == 0) {
      dump += FormatStr("%1!016lX! :", begin + i);
      map += '/';
    } else if (i % 8 == 0) {
      map += ':';
    }
    dump += i == FaultState::Window::kBefore ? '*' : i % kBytesPerLine == 8 ? ':' : ' ';
    dump += known ? FormatStr("%1!02X!", window.bytes[i]) : "..";
    // Writable wins, whether or not the byte could be read; r is for other bytes that were read, x
    // for the rest.
    map += range && range->writable ? 'w' : known ? 'r' : 'x';
    // A line is finished only at its 16th byte, so kSize must be a multiple of 16.
    if (i % kBytesPerLine != kBytesPerLine - 1) continue;
    if (characters) {
      dump += ' ';
      for (int n = i - kBytesPerLine + 1; n <= i; ++n)
        dump += window.bytes[n] >= 0x20 && window.bytes[n] <= 0x7E ? char(window.bytes[n]) : '.';
    }
    dump += "\r\n";
  }
  return window.readable ? dump + map + "\r\n" : "";
}

std::string FormatSystem() {
  MEMORYSTATUS memory;
  GlobalMemoryStatus(&memory);
  std::string text = "System Info:\r\n" + GetSystemName() + "\r\n";
  FormatInto(text, "Physical Memory: Total %1!12lu!  Available %2!12lu!\r\n", memory.dwTotalPhys, memory.dwAvailPhys);
  FormatInto(text, "Page File:       Total %1!12lu!  Available %2!12lu!\r\n\r\n", memory.dwTotalPageFile,
             memory.dwAvailPageFile);
  std::vector<std::string> programs = GetProgramNames();
  FormatInto(text, "%1!ld! processes executing:\r\n", programs.size());
  std::string line;
  for (const std::string& program : programs) {
    if (line.size() + program.size() > 70) text += std::exchange(line, "") + "\r\n";
    line += program + " ";
  }
  return text + line + "\r\n\r\n";
}

std::string FormatRegisters(const FaultState& state) {
  std::string text = "Registers:\r\n";
  for (int i = 0; i < state.register_count; ++i)
    FormatInto(text, "%1!-3s!=%2!016lX!%3", state.registers[i].name, state.registers[i].value,
               i % 4 == 3 ? "\r\n" : "  ");
  FormatInto(text, "\r\nflags=%1!08lX! :", state.flags);
  // Flags of 0x246 have bits 9, 6, 2 and 1 set and give O- D- I+ T- S- Z+ A- P+ C-; bit 1 has no
  // letter here.
  for (const auto& [letter, bit] :
       {std::pair{'O', 11}, {'D', 10}, {'I', 9}, {'T', 8}, {'S', 7}, {'Z', 6}, {'A', 4}, {'P', 2}, {'C', 0}})
    FormatInto(text, " %1%2", letter, state.flags >> bit & 1 ? '+' : '-');
  return text + "\r\n\r\n";
}

// Writes a new file beside the old one and swaps it in only after the whole text is written, so a
// failed write leaves the earlier reports as they were.
bool WriteReport(const std::string& path, const std::string& text) {
  XFile file;
  return file.Open(path + ".new", GENERIC_WRITE, 0, CREATE_ALWAYS) && file.WriteString(text) &&
         file.PutInPlaceOf(path) && file.Close();
}

std::string ReadOldReports(const std::string& path, int count) {
  XFile file;
  DWORD error = 0;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error)) return {};
  return KeepReports(file.ReadAll().value_or(""), count);
}

}  // namespace

// The path and the count come first, each on its own line, because the header lines contain line
// ends themselves; RunPostmortem cuts the two off in this order. The full path keeps the report's
// place independent of the working directory of the process that writes it.
void InstallPostmortem(const PostmortemSettings& settings, std::vector<std::string> command) {
  if (command.empty()) command = {GetModuleFileName(), kPostmortemArgument};
  std::string text = GetFullPathName(settings.report) + "\n" + std::to_string(settings.generations) + "\n";
  for (const std::string& line : settings.header_lines) text += line + "\r\n";
  InstallFaultHandler(command, text);
}

std::string FormatFaultLocation(const FaultReport& fault) {
  std::string place = LocateAddress(fault, fault.state.pc);
  return place.empty() ? "" : FormatStr("A '%1' fault occurred at: %2:", fault.state.name, place);
}

std::string FormatFault(const FaultReport& fault) {
  const FaultState& state = fault.state;
  std::string text = FormatStr("%1 at pc=%2!016lX!\r\n\r\n", state.name, state.pc);
  if (std::string location = FormatFaultLocation(fault); !location.empty()) text += location + "\r\n\r\n";
  text += FormatSystem();
  if (state.register_count > 0) text += FormatRegisters(state);

  for (int i = 0; i < 4 && state.window_names[i][0]; ++i) {
    const FaultState::Window& window = state.windows[i];
    FormatInto(text, "%1 = %2!016lX!%3\r\n", state.window_names[i], window.address,
               window.readable ? "" : " (invalid data pointer)");
    text += FormatDump(fault, window, true) + "\r\n";
  }
  for (int i = 0; i < state.frame_count; ++i) {
    const FaultState::Frame& frame = state.frames[i];
    FormatInto(text, "Stack frame %1!lu! (%2)\r\n", i, LocateAddress(fault, frame.pc));
    FormatInto(text, "Stack = %1!016lX!%2\r\n", frame.stack.address,
               frame.stack.readable ? "" : " (invalid stack frame)");
    text += FormatDump(fault, frame.stack, false);
    FormatInto(text, "Code = %1!016lX!%2\r\n", frame.code.address,
               frame.code.readable ? "" : " (invalid code pointer)");
    text += FormatDump(fault, frame.code, false) + "\r\n";
  }
  text += "**** End of stack dump\r\n\r\n";
  if (state.curtailed) text += "----------- Larkmoor postmortem curtailed after nested fault! ------------\r\n";
  return text;
}

std::vector<std::string> WrapComments(std::string_view text) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    // Looks one character past the limit, so that a line of exactly 69 characters with its break
    // behind it stays whole.
    std::size_t end = text.substr(0, kLongestLine + 1).find_first_of("\r\n");
    if (end == text.npos && text.size() > kLongestLine) {
      end = text.rfind(' ', kLongestLine);
      // Without a usable space the word is cut: 80 letters give lines of 69 and 11. A space at 0
      // is no use, since it would give an empty line.
      if (end == text.npos || end == 0) end = kLongestLine;
    }
    lines.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end, text.size()));
    // Only one break is taken, so an empty line in the comments is kept.
    if (text.starts_with("\r\n"))
      text.remove_prefix(2);
    else if (!text.empty() && std::string_view(" \r\n").find(text[0]) != text.npos)
      text.remove_prefix(1);
  }
  return lines;
}

// Keeps the first `count` reports, which are the newest. Text behind the last mark is dropped, and
// a count of 0 or less gives an empty string.
std::string KeepReports(std::string_view file, int count) {
  std::size_t end = 0;
  for (; count > 0; --count) {
    std::size_t mark = file.find(kEndMark, end);
    if (mark == file.npos) break;
    end = mark + kEndMark.size();
  }
  return std::string(file.substr(0, end));
}

// Returns 0 if the last write succeeded, and 1 if it failed or there is no fault report.
int RunPostmortem(const AskForComments& ask) {
  std::optional<FaultReport> fault = ReadFaultReport();
  if (!fault) return 1;
  std::string header = fault->text;
  std::string path = CutToken(header, '\n');
  int generations = int(ParseNumber(CutToken(header, '\n')));

  std::string report = "**** Postmortem : started at " + CurrentTime().FormatRfc822() + "\r\n\r\n" +
                       "Please send this file to the people who look after your copy of this program.\r\n"
                       "It shows parts of the program's memory; read it first.\r\n\r\n" +
                       header + FormatFault(*fault) + "User's Comments:\r\n";
  // Must be read before the first write replaces the file. The second write uses the same text, so
  // this report counts once; with 3 generations, up to 2 older ones stay.
  std::string older = ReadOldReports(path, generations - 1);
  auto write = [&](const std::string& comments) {
    return WriteReport(path, report + comments + "\r\n**** Postmortem : finished at " + CurrentTime().FormatRfc822() +
                                 "\r\n" + kEndMark + older);
  };
  bool written = write("");  // complete, should the user never answer
  if (!ask) return !written;
  std::string comments;
  // The prefix also keeps a comment from being taken for the end mark, which needs an @ at the
  // start of a line.
  for (const std::string& line : WrapComments(ask(FormatFaultLocation(*fault), path))) comments += "> " + line + "\r\n";
  return !write(comments + "> \r\n> TERMINATING!\r\n");
}

}  // namespace core
