/*
 * Builds the unfinished line in two versions and passes both to the LineStore when it ends. shown_
 * is what stands on the line, where a character replaces the one in its column, and form_ keeps
 * what came, in order, with names for some controls. After "Hi", CR and "J" they hold "Ji" and
 * "Hi\rJ". Flush hands over shown_ while the line is still open.
 */
#include "duvariv/tools/terminal/telnet_line_store.h"

#include <utility>

#include "duvariv/tools/terminal/emulation.h"
#include "duvariv/tools/terminal/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr std::string_view kLineEnd = "\r\n";
// A progress display may rewrite one line for hours.
constexpr std::size_t kLongestForm = 4 * LineStore::kLongestLine;

}  // namespace

void TelnetLineStore::Put(int output) {
  is_changed_ = true;
  // The controls so far are lost, but the line's text stays.
  if (form_.size() > kLongestForm) form_ = shown_;
  switch (output) {
    case 0:
      form_ += "<NULL>";
      return;
    case event::kFreshLine:
      // A line with nothing on it already is a fresh one.
      if (column_ == 0 && shown_.empty()) return;
      [[fallthrough]];
    case event::kNewLine:
      return EndLine(kLineEnd, 0);
    case event::kBell:
      form_ += "<BEL>\r\n";
      return;
    case event::kBackspace:
      form_ += '\b';
      column_ -= column_ > 0;
      return;
    case event::kTab:
      form_ += '\t';
      column_ = std::min(column_ + kTabWidth - column_ % kTabWidth, LineStore::kLongestLine);
      return;
    case event::kLineFeed:
      return EndLine("\n", column_);
    case event::kVerticalTab:
      return EndLine("<VT>\r\n", column_);
    case event::kFormFeed:
      return EndLine("<FF>\r\n", 0);
    case event::kCarriageReturn:
      form_ += '\r';
      column_ = 0;
      return;
    case event::kEraseCharacter:
      form_ += "<EC>";
      // After a tab the column can lie beyond the text, where there is nothing to erase.
      if (column_ > 0 && --column_ < shown_.size()) shown_.erase(column_, 1);
      return;
    case event::kEraseLine:
      form_ += "<EL>\r\n";
      shown_.clear();
      column_ = 0;
      return;
    default:
      return PutCharacter(static_cast<char>(output));
  }
}

void TelnetLineStore::PutCharacter(char character) {
  if (column_ >= LineStore::kLongestLine) EndLine(kLineEnd, 0);
  // Columns skipped by a tab or a line feed become blanks.
  if (shown_.size() <= column_) shown_.resize(column_ + 1, ' ');
  shown_[column_++] = character;
  form_ += character;
}

void TelnetLineStore::EndLine(std::string_view form, std::size_t next_column) {
  // A form that would only repeat the text is passed as empty.
  const bool is_plain = form == kLineEnd && form_ == shown_;
  lines_.FinishLastLine(shown_, is_plain ? std::string() : form_.append(form));
  shown_.clear();
  form_.clear();
  column_ = next_column;
}

void TelnetLineStore::PutLine(std::string_view text) {
  Put(event::kFreshLine);
  lines_.FinishLastLine(text, {});
}

void TelnetLineStore::Flush() {
  if (std::exchange(is_changed_, false)) lines_.SetLastLine(shown_);
}

void TelnetLineStore::MarkEndOfSession() { PutLine(LoadString(text::kEndOfTelnetSession)); }

}  // namespace duvariv
