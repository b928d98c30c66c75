// Finding and marking the errors of a text.
#include "mailapp/editor/spelling/text_spell_checker.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/text_search.h"
#include "mailapp/editor/spelling/strings.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr std::size_t kLongestRun = 1999;
constexpr std::size_t kContext = 100;              // Characters on each side of a run.
constexpr std::size_t kLongestWord = 1000;         // No search for the end of a word goes further.
constexpr std::size_t kProgressFrom = 100 * 1000;  // Less text is checked before a box could appear.
constexpr std::size_t kErrorContext = 40;

// Quote marks and the place behind the last character count as blank, so a word ends at both.
bool IsBlankAt(const TextModel& text, TextOffset offset) {
  const std::optional<TextRecord> record = text.At(offset);
  return !record || record->type == RecordType::kQuoteMark || IsSpellBlank(record->text[0]);
}

}  // namespace

bool TextError::IsWrongEverywhere() const {
  return kind == SpellErrorKind::kNotInDictionary || kind == SpellErrorKind::kCapitalisation ||
         kind == SpellErrorKind::kMissingSpaces;
}

// The range counts from the start of `characters`, and CheckRun moves it to its place in the text.
// The context is cut at the string's ends: an error at 12 gets 12 characters before it, one at 100
// gets those from 60 to 99.
TextError MakeTextError(std::string_view characters, const SpellError& error, LanguageId language) {
  const std::size_t before = std::min(error.start, kErrorContext);
  return {.range = {error.start, error.end()},
          .kind = error.kind,
          .language = language,
          .word = std::string(characters.substr(error.start, error.length)),
          .correction = error.correction,
          .before = std::string(characters.substr(error.start - before, before)),
          .after = std::string(characters.substr(error.end(), kErrorContext))};
}

TextSpellChecker::TextSpellChecker(TextModel& text) : text_(text) { text_.AddObserver(*this); }
TextSpellChecker::~TextSpellChecker() { text_.RemoveObserver(*this); }

// Keeps one span that covers all changes since the last check, in offsets of the text as it is
// now. The ends of the old span are shifted by the change before the two are joined. With {5, 9}
// waiting, 3 characters inserted at 20 make it {5, 23}, so the text between them is checked again
// as well.
void TextSpellChecker::OnTextChanged(const TextChange& change) {
  if (change.what != TextChange::kContent && change.what != TextChange::kAttributes) return;
  TextRange span{change.offset, change.offset + change.inserted};
  if (unchecked_)
    span = {std::min(span.begin, change.Shift(unchecked_->begin)), std::max(span.end, change.Shift(unchecked_->end))};
  unchecked_ = span;
}

TextRange TextSpellChecker::WidenToWords(TextRange range, int further) const {
  range.end = std::min(range.end, text_.size());
  range.begin = std::min(range.begin, range.end);
  const TextRange limit{range.begin - std::min(range.begin, kLongestWord),
                        std::min(range.end + kLongestWord, text_.size())};
  // Words and gaps take turns.
  for (int step = 0; step <= 2 * further; ++step) {
    const bool over_blanks = step % 2 == 1;
    while (range.begin > limit.begin && IsBlankAt(text_, range.begin - 1) == over_blanks) --range.begin;
    while (range.end < limit.end && IsBlankAt(text_, range.end) == over_blanks) ++range.end;
  }
  return range;
}

// Plain text is always checked and a signature only if the caller or the options ask for it. Other
// kinds, such as quoted lines, never are.
TextSpellChecker::Run TextSpellChecker::RunOf(const TextRecord& record, bool with_signature) const {
  const bool is_signature = record.kind() == BlockKind::kSignature && (with_signature || options().sig_check);
  return {{record.offset, record.end()},
          LanguageOr(record.attributes.language),
          record.kind() == BlockKind::kPlain || is_signature};
}

// The first stretch of the range that has one language, and is either checked or not.
TextSpellChecker::Run TextSpellChecker::NextRun(TextRange range, bool with_signature) const {
  // A guarded section becomes a run that isn't checked, so ForEachError steps over it.
  if (const std::optional<GuardedSection> section = InsideObjectRange(text_, {range.begin, range.begin}))
    return {{range.begin, std::min(section->range.end, range.end)}};
  // There must be a character at the start of the range. The loop in ForEachError sees to that.
  Run run = RunOf(*text_.At(range.begin), with_signature);
  for (const TextRecord& record : text_.Records({range.begin, std::min(range.end, range.begin + kLongestRun)})) {
    const Run next = RunOf(record, with_signature);
    if (next.language != run.language || next.is_checked != run.is_checked) return run;
    run.range.end = record.end();
    if (record.type == RecordType::kLineObject) return run;  // A guarded section may begin.
  }
  // The next run begins with a word.
  const TextOffset word = WidenToWords({run.range.end, run.range.end}).begin;
  // A cut at 1999, in or right behind a word that began at 1993, moves back to 1993. If a single
  // word fills the whole run, the cut stays inside it, because an empty run would keep
  // ForEachError on the same spot for ever.
  if (run.range.end < range.end && word > run.range.begin) run.range.end = word;
  return run;
}

// Errors such as a doubled word or "a" before "egg" show only beside their neighbours, so the run
// is checked together with the text around it. That text must be checked text of the same
// language, unbroken by a line object.
TextRange TextSpellChecker::WithContext(const Run& run, bool with_signature) const {
  const auto belongs = [&](const TextRecord& record) {
    const Run other = RunOf(record, with_signature);
    return other.is_checked && other.language == run.language && record.type != RecordType::kLineObject;
  };
  TextRange context{run.range.begin - std::min(run.range.begin, kContext), run.range.end};
  // Each record that doesn't belong moves the start behind itself, so what remains is the unbroken
  // piece next to the run.
  for (const TextRecord& record : text_.Records({context.begin, run.range.begin}))
    if (!belongs(record)) context.begin = record.end();
  for (const TextRecord& record : text_.Records({run.range.end, run.range.end + kContext})) {
    if (!belongs(record)) break;
    context.end = record.end();
  }
  return context;
}

// The text begins with a sentence, and so does an answer below quoted lines.
bool TextSpellChecker::BeginsSentence(TextOffset context_start) const {
  // If the context was merely cut off in the middle of the writer's text, the record before it is
  // own text and the answer is no.
  const std::optional<TextRecord> before = text_.Before(context_start);
  return !before || (EndsLine(before->type) && !IsOwnText(before->kind()));
}

// Returns false when `found` did.
bool TextSpellChecker::CheckRun(const Run& run, const Scan& scan, const std::function<bool(TextError)>& found) {
  if (!SelectLanguage(run.language)) {
    const bool is_wanted = run.language != kAnyLanguage && run.language != kNoProofing;
    // A run in a language without a dictionary is passed over and the scan goes on. The callback
    // hears only of real languages, not of text that is marked as not to be checked.
    if (is_wanted && scan.on_missing_dictionary) scan.on_missing_dictionary(run.language);
    return true;
  }
  const TextRange context = WithContext(run, scan.with_signature);
  // The offsets of all hits count in this copy. A `found` that changes the length of the text must
  // therefore return false, or later errors would get the wrong ranges.
  const std::string characters = text_.GetString(context);
  outside::Stretch stretch{run.range.begin - context.begin, run.range.end - context.begin,
                           BeginsSentence(context.begin), scan.sentence_starts};
  while (const std::optional<SpellError> hit = FindNextError(characters, stretch)) {
    // The search goes on behind the hit, otherwise the same error would be found again.
    stretch.from = hit->end();
    TextError error = MakeTextError(characters, *hit, run.language);
    error.range = {context.begin + hit->start, context.begin + hit->end()};
    // An ignored mark counts only if it covers exactly this word, no more and no less.
    error.is_ignored = text_.FindMarkedRange(error.range.begin, SpellMark::kIgnored) == error.range;
    if (!found(std::move(error))) return false;
  }
  return true;
}

TextOffset TextSpellChecker::ForEachError(TextRange range, const Scan& scan,
                                          const std::function<bool(TextError)>& found) {
  range.end = std::min(range.end, text_.size());
  std::unique_ptr<core::Progress> progress;
  // The size is read again on each turn because the progress box lets messages through, and the
  // text may have become shorter meanwhile.
  for (TextOffset next = range.begin; next < std::min(range.end, text_.size());) {
    const Run run = NextRun({next, range.end}, scan.with_signature);
    // When `found` stops the scan, the result is the start of the run that held the error.
    if (run.is_checked && !CheckRun(run, scan, found)) return next;
    next = run.range.end;

    // The box can appear only after 100,000 characters, so a shorter range never gets one. At
    // 250,000 of 1,000,000 it shows 25.
    if (!scan.progress_title || next - range.begin < kProgressFrom) continue;
    if (!progress) progress = core::GetPrompts().ShowProgress(LoadString(scan.progress_title), {});
    progress->SetText(core::FormatRes(text::kPercentChecked, (next - range.begin) * 100 / range.size()));
    if (progress->IsCancelled()) return next;
  }
  return range.end;
}

// Looks at the whole words around the range with every check turned on, since the error may have
// come from a signature or from the start of a sentence. The scan stops at the first error with
// exactly this range.
std::optional<TextError> TextSpellChecker::RecheckError(TextRange range) {
  std::optional<TextError> same;
  ForEachError(WidenToWords(range), {.with_signature = true, .sentence_starts = true}, [&](TextError error) {
    if (error.range == range) same = std::move(error);
    return !same;
  });
  return same;
}

// Goes from error to error and clears the marks in the gaps between them. `done` is the end of
// what is settled so far. If the user cancels, the marks beyond the point reached stay as they
// were. A call that comes in while another is marking does nothing.
void TextSpellChecker::MarkRange(TextRange range, std::optional<TextOffset> caret, unsigned progress_title) {
  if (std::exchange(is_marking_, true)) return;
  TextOffset done = range.begin;
  // A small letter that begins a sentence isn't marked, but stays ignored if the user said so.
  const Scan scan{.sentence_starts = true, .progress_title = progress_title};
  const TextOffset end = ForEachError(range, scan, [&](const TextError& error) {
    const TextRange word = error.range;
    text_.SetSpellMark({done, word.begin}, SpellMark::kNone);
    done = word.end;
    if (error.is_ignored) return true;
    // With the word at {2, 9}, a caret at 3 to 9 counts as typing, but one at 2 doesn't. A word
    // that already has its error mark keeps it while the caret is there.
    const bool is_typed = caret && word.begin < *caret && *caret <= word.end &&
                          text_.FindMarkedRange(word.begin, SpellMark::kError) != word;
    // The next CheckSpanNow looks at this word again, when the caret may have left it.
    if (is_typed) unchecked_ = word;
    const bool is_marked = !is_typed && error.kind != SpellErrorKind::kSentenceStartCapital;
    text_.SetSpellMark(word, is_marked ? SpellMark::kError : SpellMark::kNone);
    return true;
  });
  text_.SetSpellMark({done, end}, SpellMark::kNone);
  is_marking_ = false;
}

void TextSpellChecker::MarkWholeText() {
  NoteRechecked();
  unchecked_.reset();
  if (options().auto_spell) return MarkRange(kWholeText, {}, text::kCheckingDocument);
  // The ranges are collected first, so that no mark changes while the records are being walked.
  // Ignored words keep their marks.
  std::vector<TextRange> marked;
  for (const TextRecord& record : text_.Records())
    if (record.attributes.mark == SpellMark::kError) marked.push_back({record.offset, record.end()});
  for (const TextRange range : marked) text_.SetSpellMark(range, SpellMark::kNone);
}

void TextSpellChecker::CheckSpanNow(std::optional<TextOffset> caret) {
  // This must come before the span is taken, so that changes made during the marking wait for the
  // next call.
  if (is_marking_) return;
  // Taken out before MarkRange runs, which may put a word that is still being typed back into it.
  const std::optional<TextRange> span = std::exchange(unchecked_, std::nullopt);
  // A word can make its neighbour wrong or right, as with "a" and "an".
  if (span && options().auto_spell) MarkRange(WidenToWords(*span, 1), caret, text::kCheckingSpelling);
}

void TextSpellChecker::RecheckWord(std::string_view word) {
  if (!options().auto_spell) return;
  const SearchOptions search{.find = std::string(word)};
  for (TextOffset from = 0; const std::optional<TextMatch> match = FindInModel(text_, search, {from, kTextEnd});) {
    const TextRange token = WidenToWords(match->range);
    MarkRange(token, {}, 0);
    // Going on behind the whole token means that a token with several matches is checked only
    // once.
    from = token.end;
  }
}

// Tries the replacement in the saved context and leaves the text alone. With 12 characters before
// the error and a replacement of 5, only errors from 12 to 17 count.
bool TextSpellChecker::StillWrongAfter(const TextError& error, std::string_view replacement) {
  SelectLanguage(error.language);
  const std::size_t start = error.before.size();
  const std::string characters = error.before + std::string(replacement) + error.after;
  return FindNextError(characters, {start, start + replacement.size(), false}).has_value();
}

std::vector<std::string> TextSpellChecker::FillSuggestions(const TextError& error, std::size_t most) {
  // Only misspelt and wrongly capitalised words are looked up. Any other kind offers its one
  // correction, or nothing.
  if (error.kind != SpellErrorKind::kNotInDictionary && error.kind != SpellErrorKind::kCapitalisation)
    return error.correction.empty() ? std::vector<std::string>() : std::vector{error.correction};
  SelectLanguage(error.language);
  return GetSuggestions(error.word, most);
}

}  // namespace mailapp
