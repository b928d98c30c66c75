/*
 * Builds the lines of a trace and keeps them in memory until they are taken. The error and event
 * methods put a mark and an origin before the text and end in the LogMessage that takes a string.
 * That one drops the line while logging is off. The mutex guards both the switch and the lines.
 */
#include "games/client/event_log.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <typeinfo>
#include <utility>

#include "platform/frame/wnd.h"

namespace games {
namespace {

std::string Where(const CWnd& window, std::string_view operation) {
  return RuntimeClassName(window) + "::" + std::string(operation);
}

std::string Line(std::string_view mark, std::string_view where, std::string_view text) {
  return std::string(mark).append(where).append(" : ").append(text);
}

}  // namespace

std::string RuntimeClassName(const CWnd& window) {
  const char* mangled = typeid(window).name();
  // The demangler allocates its result with malloc, hence std::free. If it fails, the mangled name
  // is used.
  const std::unique_ptr<char, void (*)(void*)> full(abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr), std::free);
  const std::string name = full ? full.get() : mangled;
  // Keeps what follows the last colon: "games::CTSDialog" gives "CTSDialog". Without a colon, npos
  // + 1 wraps to 0 and the whole name stays.
  return name.substr(name.rfind(':') + 1);
}

void CTSEventLog::EnableLogging(bool on) {
  std::lock_guard lock(mutex_);
  logging_ = on;
}

void CTSEventLog::LogError(std::string_view text, std::string_view where) { LogMessage(Line("! ", where, text)); }

void CTSEventLog::LogError(const CWnd* window, std::string_view operation, std::string_view text) {
  LogError(text, window ? Where(*window, operation) : "");
}

void CTSEventLog::LogEvent(const CWnd* window, std::string_view operation, std::string_view text) {
  // Without a living window the text is logged with no origin.
  const bool live = window && IsWindow(*window);
  LogMessage(live ? Line("+ ", Where(*window, operation), text) : "+ " + std::string(text));
}

void CTSEventLog::LogApiError(std::string_view operation, std::string_view text) {
  LogMessage(Line("$ ", operation, text));
}

void CTSEventLog::LogMessage(unsigned kind) { LogMessage(kEventMark + std::to_string(kind)); }

void CTSEventLog::LogMessage(std::string line) {
  std::lock_guard lock(mutex_);
  if (logging_) lines_.push_back(std::move(line));
}

std::vector<std::string> CTSEventLog::TakeLines() {
  std::lock_guard lock(mutex_);
  // Taking and emptying happen under one lock, so a line from another thread is neither lost nor
  // returned twice.
  return std::exchange(lines_, {});
}

}  // namespace games
