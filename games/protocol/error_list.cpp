/*
 * Turns error codes into bracketed texts that wait in a queue, oldest first, and into negative
 * results. Report adds to both; PopErrorText takes a text but leaves the last result, which stays
 * until the next Report or Clear.
 */
#include "games/protocol/error_list.h"

#include <algorithm>

namespace games {
namespace {

struct ErrorKind {
  ErrorCode code;
  int result;
  std::string_view format;
};

// Each format must contain this mark, or the replace in Report throws.
constexpr std::string_view kPlace = "%s";
constexpr ErrorKind kUnknownKind{{}, -1, "unknown error code, msg = '%s'"};
constexpr ErrorKind kKinds[] = {
    {ErrorCode::kGeneral, -1, "Error - `%s'"},
    {ErrorCode::kNotImplemented, -2, "Feature `%s' is not yet implemented"},
    {ErrorCode::kOutOfMemory, -3, "Out of memory in %s"},
    {ErrorCode::kInternal, -4, "Internal error in `%s'"},
    {ErrorCode::kCommunication, -5, "Communication failure: `%s'"},
    {ErrorCode::kBuffer, -6, "Buffer problem: `%s'"},
    {ErrorCode::kMessage, -7, "Message problem: `%s'"},
    {ErrorCode::kParameter, -8, "Parameter problem: `%s'"},
    {ErrorCode::kNoticeboard, -9, "Noticeboard problem: `%s'"},
};

}  // namespace

// kBuffer with "read underflow" queues "[Buffer problem: `read underflow']" and returns -6. Only
// the format's own mark is replaced, so a %s inside the text stays as it is. A code that isn't in
// the table gives -1, like kGeneral.
int ErrorList::Report(ErrorCode code, std::string_view text) {
  const auto found = std::ranges::find(kKinds, code, &ErrorKind::code);
  const ErrorKind& kind = found == std::end(kKinds) ? kUnknownKind : *found;
  std::string report(kind.format);
  report.replace(report.find(kPlace), kPlace.size(), text);
  reports_.push_back('[' + report + ']');
  return last_result_ = kind.result;
}

std::optional<std::string> ErrorList::PopErrorText() {
  if (reports_.empty()) return std::nullopt;
  std::string text = std::move(reports_.front());
  reports_.pop_front();
  return text;
}

void ErrorList::Clear() {
  reports_.clear();
  last_result_ = 0;
}

}  // namespace games
