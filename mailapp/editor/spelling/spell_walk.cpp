/*
 * Leads a spelling check through a text and its subject, one error per call. The constructor
 * splits the work into legs, and FindNextWalkError works on the front leg until it has no more
 * errors, then drops it. Between calls the text may be edited: the walk observes it and shifts its
 * legs, while changes to the subject must be reported through AdjustSubject. A cancelled scan ends
 * the walk for good.
 */
#include "mailapp/editor/spelling/spell_walk.h"

#include <utility>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "mailapp/editor/model/strings.h"
#include "mailapp/editor/spelling/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

// The checker's text must outlive the walk, which stays registered with it until the destructor. A
// selection must not be empty, since its last character is read.
SpellWalk::SpellWalk(TextSpellChecker& checker, Plan plan) : checker_(checker), plan_(std::move(plan)) {
  checker_.text().AddObserver(*this);
  if (plan_.selection) {
    // A selection that ends with the blank before a word leaves that word out.
    const TextRange last{plan_.selection->end - 1, plan_.selection->end};
    const bool ends_in_blank = IsSpellBlank(checker_.text().GetString(last)[0]);
    legs_.push_back({checker_.WidenToWords({plan_.selection->begin, ends_in_blank ? last.begin : last.end})});
    return;
  }
  const TextOffset end = checker_.text().size();
  // Going back to the start of the word keeps it from being split between two legs. With 100
  // characters and a start at 40 in a word that begins at 37, the legs are 37 to 100, the subject,
  // and 0 to 37. A start at the end leaves the first leg empty.
  const TextOffset start = plan_.start >= end ? end : checker_.WidenToWords({plan_.start, plan_.start}).begin;
  if (!plan_.subject_only) legs_.push_back({{start, end}});
  if (plan_.subject) legs_.push_back({{}, true});
  if (!plan_.subject_only) legs_.push_back({{0, start}});
}

SpellWalk::~SpellWalk() { checker_.text().RemoveObserver(*this); }

// Subject legs are passed over, because their positions count in another string.
void SpellWalk::OnTextChanged(const TextChange& change) {
  for (Leg& leg : legs_)
    if (!leg.is_subject) leg.range = {change.Shift(leg.range.begin), change.Shift(leg.range.end)};
}

// Moves the place to go on from by the change in length. If 4 to 8 is replaced by six characters,
// 8 becomes 8 - 4 + 6 = 10. A place inside the replaced range is first moved to its end, so the
// new word isn't checked.
void SpellWalk::AdjustSubject(TextRange range, std::size_t inserted) {
  for (Leg& leg : legs_)
    if (leg.is_subject && leg.range.begin > range.begin)
      leg.range.begin = std::max(leg.range.begin, range.end) - range.size() + inserted;
}

std::optional<TextError> SpellWalk::FindNextWalkError() {
  for (; !legs_.empty() && !was_cancelled_; legs_.pop_front()) {
    Leg& leg = legs_.front();
    std::optional<TextError> error = leg.is_subject ? FindInSubject(leg.range.begin) : FindInText(leg.range);
    if (!error) continue;
    // The leg stays in front and goes on behind this error at the next call.
    leg.range.begin = error->range.end;
    found_any_ = true;
    return error;
  }
  return {};
}

std::optional<TextError> SpellWalk::FindInText(TextRange range) {
  if (range.empty()) return {};
  std::optional<TextError> first;
  const TextSpellChecker::Scan scan{
      .with_signature = plan_.selection.has_value(),
      .sentence_starts = true,
      .progress_title = text::kCheckingSpelling,
      .on_missing_dictionary = [this](LanguageId language) { ReportMissingDictionary(language); }};
  // The callback returns false once an error is kept, which stops the scan. Ignored errors are
  // passed over unless the plan shows them.
  const TextOffset reached = checker_.ForEachError(range, scan, [&](TextError error) {
    if (!error.is_ignored || plan_.show_ignored) first = std::move(error);
    return !first;
  });
  // Stopping early without an error can only mean that the scan was broken off.
  was_cancelled_ = !first && reached < std::min(range.end, checker_.text().size());
  return first;
}

std::optional<TextError> SpellWalk::FindInSubject(TextOffset from) {
  const LanguageId language = checker_.options().language;
  // Without a dictionary no language is active, so the search below finds nothing and the leg
  // ends. For kNoProofing that is expected and isn't reported.
  if (!checker_.SelectLanguage(language) && language != kNoProofing) ReportMissingDictionary(language);
  const std::string subject = plan_.subject();
  const std::optional<SpellError> hit = checker_.FindNextError(subject, {.from = from});
  if (!hit) return {};
  TextError error = MakeTextError(subject, *hit, language);
  error.in_subject = true;
  return error;
}

void SpellWalk::ReportMissingDictionary(LanguageId language) {
  // This set lasts as long as the program, so before posting a language is reported once in all
  // walks together. Other walks use their own set and report it once each.
  static std::set<LanguageId> reported_before_posting;
  if (!(plan_.before_posting ? reported_before_posting : reported_).insert(language).second) return;
  core::GetPrompts().Show({.icon = core::Alert::Icon::kInformation,
                           .title = LoadString(text::kEditor),
                           .lines = {core::FormatRes(text::kNoDictionaryFor, LanguageName(language)), "",
                                     LoadString(text::kOtherLanguage)}});
}

}  // namespace mailapp
