/*
 * Gathers text that arrives in pieces of any size into numbered lines, and gives back single lines
 * or ranges. The public methods lock the mutex and the private ones rely on that, since a
 * std::mutex must not be locked twice by one thread. The deque is never empty: its last element is
 * the line being written. A line's number minus first_ is its index, so first_ has to grow with
 * each line dropped from the front.
 */
#include "duvariv/shell/text/line_store.h"

#include <algorithm>
#include <utility>

#include "duvariv/shell/text/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

void LineStore::PutText(std::string_view text) {
  std::lock_guard guard(mutex_);
  Put(text);
}

void LineStore::MarkEndOfSession() {
  std::lock_guard guard(mutex_);
  if (!lines_.back().text.empty()) EndLine();
  Put(LoadString(text::kEndOfSession));
}

void LineStore::Put(std::string_view text) {
  constexpr std::size_t kTabWidth = 8;
  for (const char c : text) {
    if (c == '\n' || c == '\f') {
      lines_.back().ends_page = c == '\f';
      EndLine();
    } else if (c == '\t' || static_cast<unsigned char>(c) >= ' ') {
      // Tested before adding, so a full line is broken only when more text comes. As 1,000 is a
      // multiple of 8, blanks for a tab cannot pass the limit.
      if (lines_.back().text.size() >= kLongestLine) EndLine();
      std::string& line = lines_.back().text;
      if (c == '\t')
        line.append(kTabWidth - line.size() % kTabWidth, ' ');
      else
        line += c;
      widest_ = std::max(widest_, line.size());
    }
  }
  if (!text.empty()) NoteChange();
}

void LineStore::SetLastLine(std::string_view text) {
  std::lock_guard guard(mutex_);
  Replace(text);
}

void LineStore::FinishLastLine(std::string_view text, std::string form) {
  std::lock_guard guard(mutex_);
  Replace(text);
  lines_.back().form = std::move(form);
  EndLine();
}

void LineStore::Replace(std::string_view text) {
  lines_.back().text = text;
  widest_ = std::max(widest_, text.size());
  NoteChange();
}

void LineStore::NoteChange() {
  // The notice runs with the mutex held, so calling back into this object from it would lock
  // twice.
  if (!std::exchange(is_changed_, true) && notice_) notice_();
}

void LineStore::EndLine() {
  lines_.emplace_back();
  // The extra one is the line still being written.
  if (lines_.size() <= kMostLines + 1) return;
  lines_.pop_front();
  ++first_;
}

LineStore::Extent LineStore::extent() const {
  std::lock_guard guard(mutex_);
  return {first_, first_ + std::ssize(lines_) - 1, widest_};
}

std::string LineStore::GetLine(std::int64_t number) const {
  std::lock_guard guard(mutex_);
  if (number < first_ || number - first_ >= std::ssize(lines_)) return {};
  return lines_[static_cast<std::size_t>(number - first_)].text;
}

std::string LineStore::GetText(TextPlace from, TextPlace to) const {
  std::lock_guard guard(mutex_);
  const std::int64_t last = std::min(to.line, first_ + std::ssize(lines_) - 1);
  std::string result;
  for (std::int64_t number = std::max(from.line, first_); number <= last; ++number) {
    const Line& line = lines_[static_cast<std::size_t>(number - first_)];
    // The form is used only if the range takes in the whole line and its end; a line cut at either
    // side gives its plain text.
    if (!line.form.empty() && number < last && TextPlace{number, 0} >= from) {
      result += line.form;
      continue;
    }
    std::string_view part = line.text;
    // The end is cut before the start, while both columns still count from the line's beginning: 1
    // to 3 of "three" gives "hr".
    if (number == to.line) part = part.substr(0, to.column);
    if (number == from.line) part.remove_prefix(std::min(from.column, part.size()));
    result += part;
    if (number < last) result += line.ends_page ? "\f" : "\r\n";
  }
  return result;
}

void LineStore::SetChangeNotice(std::function<void()> notice) {
  std::lock_guard guard(mutex_);
  notice_ = std::move(notice);
  is_changed_ = false;
}

bool LineStore::TakeChange() {
  std::lock_guard guard(mutex_);
  return std::exchange(is_changed_, false);
}

}  // namespace duvariv
