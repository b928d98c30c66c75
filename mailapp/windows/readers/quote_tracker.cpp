/*
 * Judges each line by its first character after the indent and carries the mark and its run from
 * call to call, so an article's lines must come in order, each once.
 */
#include "mailapp/windows/readers/quote_tracker.h"

namespace mailapp {
namespace {

constexpr std::string_view kMarks = ">:]!|=})";
constexpr std::size_t kMostIndent = 8;
constexpr std::size_t kShortestRule = 30, kNarrowestBox = 31;

bool IsRule(std::string_view line) {
  return line.size() >= kShortestRule && line.find_first_not_of(line.front()) == line.npos;
}

// A row of a table or a frame: it ends as it begins.
bool IsBoxLine(std::string_view line, char first) {
  const std::size_t last = line.find_last_not_of(' ');
  return (first == '!' || first == '|') && last + 1 >= kNarrowestBox && line[last] == first;
}

}  // namespace

bool QuoteTracker::IsQuoteLine(std::string_view line) {
  std::size_t start = 0;
  while (start < line.size() && start < kMostIndent && (line[start] == ' ' || line[start] == '\f')) ++start;
  if (start == line.size() || IsRule(line)) return false;

  const char first = line[start];
  if (run_ > 0 && first == mark_) {
    ++run_;
  } else {
    if (run_ >= kEstablished) return false;
    // Below five, another beginning starts the count afresh; blank lines and rules have already
    // returned and leave it alone.
    run_ = 0;
    if (kMarks.find(first) == kMarks.npos) return false;
    mark_ = first;
    run_ = first == '>' ? kEstablished : 1;
  }
  if (run_ >= kEstablished || !IsBoxLine(line, first)) return true;
  // Uncounted again, so that a table's rows can't establish "|".
  --run_;
  return false;
}

}  // namespace mailapp
