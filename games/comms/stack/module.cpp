/*
 * Ends the program with the operation's name when a call falls through to the base module, so a
 * layer that forgot to answer it shows up at once instead of returning a made-up result. It also
 * holds the helper that turns several pieces into one write.
 */
#include "games/comms/stack/module.h"

#include <cstdio>
#include <cstdlib>

namespace games {
namespace {

// Being noreturn, it lets the int functions below end without a return value. The name goes to
// stderr, which isn't buffered, since abort needn't flush open streams.
[[noreturn]] void Misused(const char* operation) {
  std::fprintf(stderr, "%s is not implemented\n", operation);
  std::abort();
}

}  // namespace

int CModule::Start() { Misused("CModule::Start"); }
int CModule::Stop() { Misused("CModule::Stop"); }
int CModule::Suspend() { Misused("CModule::Suspend"); }
int CModule::Resume() { Misused("CModule::Resume"); }
int CModule::Read(std::span<char>) { Misused("CModule::Read"); }
int CModule::Fetch(std::span<char>) { Misused("CModule::Fetch"); }
int CModule::Write(std::string_view) { Misused("CModule::Write"); }
int CModule::Writev(std::span<const std::string_view>) { Misused("CModule::Writev"); }
int CModule::Nread() { Misused("CModule::Nread"); }
int CModule::Nwrite() { Misused("CModule::Nwrite"); }
int CModule::Eof() { Misused("CModule::Eof"); }
int CModule::Process() { Misused("CModule::Process"); }
int CModule::Connect() { Misused("CModule::Connect"); }
int CModule::Disconnect() { Misused("CModule::Disconnect"); }
int CModule::Wait(Seconds) { Misused("CModule::Wait"); }
int CModule::Config(ConfigCode, std::string_view) { Misused("CModule::Config"); }
int CModule::Ioctl(IoctlCode, int) { Misused("CModule::Ioctl"); }
int CModule::GetCommString(std::string&) { Misused("CModule::CommString"); }
int CModule::SetCommString(std::string_view) { Misused("CModule::CommString"); }
// The two overloads add their kind to the text, as the name alone wouldn't tell them apart.
int CModule::Control(IoctlCode, int) { Misused("CModule::Control(ioctl)"); }
int CModule::Control(ConfigCode, std::string_view) { Misused("CModule::Control(config)"); }

// Puts nothing between the pieces: "ab" and "c" give "abc", and no pieces give an empty string.
std::string JoinPieces(std::span<const std::string_view> pieces) {
  std::string joined;
  for (std::string_view piece : pieces) joined += piece;
  return joined;
}

}  // namespace games
