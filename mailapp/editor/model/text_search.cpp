/*
 * Compares a search string with the records of a text and hands out the matches one by one,
 * wrapping once. FindNext builds a new Matcher for each call; progress lives only in start_, next_
 * and wrapped_, so the text may be edited between calls. Such edits arrive in OnTextChanged, which
 * moves both places along. Replace sets the places itself after its own edits, and ReplaceAll
 * alternates it with FindNext inside one undo group.
 */
#include "mailapp/editor/model/text_search.h"

#include <utility>

#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/model/words.h"
#include "platform/base/letters.h"

namespace mailapp {
namespace {

class Matcher {
 public:
  // A character matches when it equals either spelling at its place. With match_case both
  // spellings stay as given, which makes the same comparison exact.
  Matcher(const TextModel& text, const SearchOptions& options)
      : text_(text), whole_word_(options.whole_word), upper_(options.find), lower_(options.find) {
    if (options.match_case) return;
    for (char& c : upper_) c = ToUpper(c);
    for (char& c : lower_) c = ToLower(c);
  }

  // Only the beginning of a match is bound to `starts`; its end may lie beyond. An empty search
  // string has to be turned away before its first character is read.
  std::optional<TextMatch> FindFirst(TextRange starts) const {
    if (upper_.empty()) return {};
    const char upper = upper_[0], lower = lower_[0];
    std::string link;
    for (const TextRecord& record : text_.Records(starts)) {
      const std::string_view characters = CharactersOf(record, link);
      const char* const data = characters.data();
      for (std::size_t index = 0, count = characters.size(); index < count; ++index) {
        if (data[index] != upper && data[index] != lower) continue;
        // All characters of a link share one offset, so the place within the link is passed
        // separately.
        const auto match = record.object ? MatchAt(record.offset, index) : MatchAt(record.offset + index, 0);
        if (match) return match;
      }
    }
    return {};
  }

  // FindFirst only goes forwards, so this steps back stride by stride and keeps the last match of
  // the first stride that has any. In 5004 characters the first stride is 3980 to 5004. A match
  // that runs out of its stride still counts, as only its beginning must lie inside.
  std::optional<TextMatch> FindLast(TextRange starts) const {
    constexpr std::size_t kStride = 1024;
    while (!starts.empty()) {
      TextRange stride{starts.end - std::min(starts.size(), kStride), starts.end};
      starts.end = stride.begin;
      std::optional<TextMatch> last;
      for (std::optional<TextMatch> match; (match = FindFirst(stride)); last = match)
        stride.begin = match->range.begin + 1;
      if (last) return last;
    }
    return {};
  }

 private:
  // What a record offers to a search; nothing when no match may pass it. A link's characters are kept in `link`.
  static std::string_view CharactersOf(const TextRecord& record, std::string& link) {
    if (record.type == RecordType::kLinkObject) return link = record.object->GetText().text;
    return record.is_text() || record.type == RecordType::kQuoteMark ? record.text : std::string_view();
  }

  // A match that begins at the offset; inside a link there, after `skipped` of its characters.
  std::optional<TextMatch> MatchAt(TextOffset offset, std::size_t skipped) const {
    std::size_t matched = 0;
    bool is_replaceable = true;
    std::string link;
    // Whatever may be matched gives at least one character per offset, so the length of the search
    // string is enough offsets to read.
    for (const TextRecord& record : text_.Records({offset, offset + upper_.size()})) {
      std::string_view characters = CharactersOf(record, link);
      if (characters.empty()) return {};
      if (whole_word_ && matched == 0 && !BeginsWord(offset, characters, skipped)) return {};
      characters.remove_prefix(std::exchange(skipped, 0));
      is_replaceable = is_replaceable && !record.object && IsOwnText(record.kind());

      const std::size_t count = std::min(characters.size(), upper_.size() - matched);
      for (std::size_t index = 0; index < count; ++index, ++matched)
        if (characters[index] != upper_[matched] && characters[index] != lower_[matched]) return {};
      if (matched < upper_.size()) continue;

      // A link that is matched only in part is taken in whole, since no offset points into it.
      const TextRange range{offset, record.object ? record.end() : record.offset + count};
      const bool ends_in_link = record.object && count < characters.size();
      if (whole_word_ && !(ends_in_link ? IsWordBreak(characters[count], 0) : IsWordBreakAt(text_, range.end)))
        return {};
      return TextMatch{range, is_replaceable && !InsideObjectRange(text_, range)};
    }
    return {};
  }

  bool BeginsWord(TextOffset offset, std::string_view characters, std::size_t skipped) const {
    if (skipped > 0) return IsWordBreak(characters[skipped - 1], characters[skipped]);
    return offset == 0 || IsWordBreakAt(text_, offset - 1);
  }

  const TextModel& text_;
  bool whole_word_;
  std::string upper_, lower_;
};

}  // namespace

std::optional<TextMatch> FindInModel(const TextModel& text, const SearchOptions& options, TextRange starts) {
  return Matcher(text, options).FindFirst(starts);
}

TextSearch::TextSearch(TextModel& text, SearchOptions options, TextOffset start)
    : text_(text), options_(std::move(options)), start_(std::min(start, text.size())), next_(start_) {
  text_.AddObserver(*this);
}

TextSearch::~TextSearch() { text_.RemoveObserver(*this); }

void TextSearch::OnTextChanged(const TextChange& change) {
  start_ = change.Shift(start_);
  next_ = change.Shift(next_);
}

std::optional<TextMatch> TextSearch::FindNext() { return options_.down ? FindDown() : FindUp(); }

// Before it wraps, a search downwards finds the matches that begin at its start or later; afterwards the others.
std::optional<TextMatch> TextSearch::FindDown() {
  const Matcher matcher(text_, options_);
  std::optional<TextMatch> match = matcher.FindFirst({next_, wrapped_ ? start_ : kTextEnd});
  if (!match && !std::exchange(wrapped_, true)) match = matcher.FindFirst({0, start_});
  // Going one past the beginning, not past the end, also finds overlapping matches: "aa" in "aaa"
  // at 0 and at 1. Without a match, next_ = start_ leaves an empty range, so later calls find
  // nothing either.
  next_ = match ? match->range.begin + 1 : start_;
  return match;
}

// Before it wraps, a search upwards finds the matches that end at its start or earlier; afterwards the others.
std::optional<TextMatch> TextSearch::FindUp() {
  const Matcher matcher(text_, options_);
  while (true) {
    const std::optional<TextMatch> match = matcher.FindLast({0, next_});
    if (!match && !std::exchange(wrapped_, true)) {
      next_ = text_.size();
      continue;
    }
    if (!match || (wrapped_ && match->range.end <= start_)) break;
    next_ = match->range.begin;
    // A match across the start is stepped over now and returned after the wrap. In "ab ab" with
    // the start at 4, the match at 3 ends at 5 and must wait, so 0 comes first.
    if (wrapped_ || match->range.end <= start_) return match;
  }
  next_ = 0;
  return {};
}

TextRange TextSearch::Replace(TextRange range) {
  const UndoLog::Group group(UndoLog::Of(text_));
  // Asked before the edits, because Erase moves such a start to range.begin and the insertion
  // leaves it there. When {2, 3} becomes "aaa" and the start was 3, it would end up at 2 instead
  // of 5, and an upward search would meet the replacement again after its wrap.
  const bool holds_start = start_ > range.begin && start_ <= range.end;
  const std::optional<TextRecord> first = text_.At(range.begin);
  TextAttributes attributes = first ? first->attributes : TextAttributes();
  attributes.mark = SpellMark::kNone;
  attributes.rot13 = false;
  text_.Erase(range);
  if (UndoLog* const log = UndoLog::Of(text_)) log->CaretFollowsDeletion();
  text_.Seek(range.begin);
  text_.InsertRecord(RecordType::kText, options_.replacement, attributes);

  const TextRange replacement{range.begin, text_.cursor()};
  if (holds_start) start_ = replacement.end;
  next_ = options_.down ? replacement.end : replacement.begin;
  return replacement;
}

std::optional<TextRange> TextSearch::ReplaceAll(std::optional<TextMatch> first) {
  const UndoLog::Group group(UndoLog::Of(text_));
  std::optional<TextRange> last;
  // The search wraps once and resumes outside each replacement, so the loop ends even when the
  // replacement contains the search string.
  for (std::optional<TextMatch> match = first ? first : FindNext(); match; match = FindNext())
    if (match->is_replaceable) last = Replace(match->range);
  return last;
}

}  // namespace mailapp
