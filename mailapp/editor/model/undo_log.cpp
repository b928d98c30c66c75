/*
 * Keeps edits as steps of entries and replays them in either direction. The Add methods describe
 * an edit and pass it to Append, which opens a step or extends the open one. Undo and Redo both go
 * through Replay, which takes the newest step off one list, applies its entries in reverse and
 * puts it on the other list. Entries hold plain offsets, so they are right only when the text is
 * just as it was beside them: steps must be replayed strictly in order.
 */
#include "mailapp/editor/model/undo_log.h"

#include <algorithm>
#include <utility>

#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/text_mark.h"

namespace mailapp {
namespace {

// What undoing a change of kind or language brings back.
struct Look {
  // Where a look begins is not stored: it is the start of the range plus the counts before it.
  std::size_t count = 0;
  BlockKind kind = BlockKind::kPlain;
  LanguageId language = kLanguageNotSet;
};

std::vector<Look> LooksOf(const TextModel& text, TextRange range) {
  std::vector<Look> looks;
  for (const TextRecord& record : text.Records(range)) {
    if (looks.empty() || looks.back().kind != record.kind() || looks.back().language != record.attributes.language)
      looks.push_back({0, record.kind(), record.attributes.language});
    looks.back().count += record.size();
  }
  return looks;
}

// The range must be in the text when this is asked, so insertions are reported after they are made
// and deletions before.
bool IsQuoteMark(const TextModel& text, TextRange range) {
  const std::optional<TextRecord> record = text.At(range.begin);
  return range.size() == 1 && record && record->type == RecordType::kQuoteMark;
}

}  // namespace

// Applying an entry turns it into its own inverse, so the same entry serves undo and redo.
struct UndoLog::Entry {
  enum Kind { kInserted, kDeleted, kRestyled, kRotated, kAction };

  Kind kind = kAction;
  TextRange range;
  // If several entries of a step move the caret, the one applied last wins, apart from the
  // exception in Replay.
  bool moves_caret = true;
  bool caret_behind = false;
  bool all_kinds = false;
  std::unique_ptr<TextModel> saved = {};
  std::vector<Look> looks = {};
  Action action = {};

  // An estimate for trimming. Looks and whatever an action holds are not counted.
  std::size_t Bytes() const {
    constexpr std::size_t kBytesPerCharacter = 1 + sizeof(BlockStore::Style);
    return sizeof(Entry) + (saved ? sizeof(TextModel) + saved->size() * kBytesPerCharacter : 0);
  }
};

UndoLog::UndoLog(TextModel& text) : text_(text) { text_.undo_log_ = this; }

UndoLog::~UndoLog() {
  if (text_.undo_log_ == this) text_.undo_log_ = nullptr;
}

UndoLog* UndoLog::Of(const TextModel& text) { return text.undo_log_; }

bool UndoLog::CanUndo() const { return !undo_.empty(); }
bool UndoLog::CanRedo() const { return !redo_.empty(); }
bool UndoLog::IsEmpty() const { return undo_.empty() && redo_.empty() && !trimmed_; }
bool UndoLog::IsRecording() const { return pauses_ == 0 && !text_.settings().read_only; }

void UndoLog::BeginGroup() { ++nesting_; }

void UndoLog::EndGroup() {
  if (--nesting_ == 0) in_step_ = false;
}

void UndoLog::Append(Entry entry) {
  redo_.clear();
  // A step is made only together with its first entry. So a group without edits leaves no step
  // behind, and no step is empty, which the calls of undo_.back().back() rely on.
  if (!in_step_) undo_.emplace_back();
  in_step_ = nesting_ > 0;
  undo_.back().push_back(std::move(entry));
}

void UndoLog::AddInsertion(TextOffset offset, std::size_t count) {
  if (in_step_) {
    Entry& last = undo_.back().back();
    // Adjoining insertions of one group share an entry: 3 characters at 5 and then 2 at 8 become
    // {5, 10}.
    if (last.kind == Entry::kInserted && last.range.end == offset) {
      last.range.end += count;
      return;
    }
  }
  const TextRange range{offset, offset + count};
  // The quotation marks that are renewed after an edit don't take the caret away from the edit.
  const bool moves_caret = !in_step_ || !IsQuoteMark(text_, range);
  Append({.kind = Entry::kInserted, .range = range, .moves_caret = moves_caret, .caret_behind = true});
}

TextModel& UndoLog::AddDeletion(TextRange range) {
  const bool moves_caret = !in_step_ || !IsQuoteMark(text_, range);
  // The model has its own allocation, so the reference returned below stays good when the entry
  // moves within a growing step.
  Append({.kind = Entry::kDeleted, .range = range, .moves_caret = moves_caret, .saved = std::make_unique<TextModel>()});
  return *undo_.back().back().saved;
}

void UndoLog::CaretFollowsDeletion() {
  // In a group that has recorded nothing yet, the last step belongs to an earlier edit and must be
  // left alone.
  if (!IsRecording() || undo_.empty() || (nesting_ > 0 && !in_step_)) return;
  Step& step = undo_.back();
  // Goes back only to the nearest entry whose caret is already behind, such as an insertion;
  // deletions before that keep theirs.
  for (auto entry = step.rbegin(); entry != step.rend() && !entry->caret_behind; ++entry)
    entry->caret_behind = entry->kind == Entry::kDeleted;
}

void UndoLog::AddRestyling(TextRange range) {
  if (!range.empty()) Append({.kind = Entry::kRestyled, .range = range, .looks = LooksOf(text_, range)});
}

void UndoLog::AddRotation(TextRange range, bool all_kinds) {
  // Rotating the whole text leaves the caret where it is.
  Append({.kind = Entry::kRotated, .range = range, .moves_caret = range.size() < text_.size(), .all_kinds = all_kinds});
}

void UndoLog::AddAction(Action action, std::optional<TextOffset> caret) {
  if (!IsRecording()) return;
  const TextOffset offset = caret.value_or(0);
  Append({.range = {offset, offset}, .moves_caret = caret.has_value(), .action = std::move(action)});
}

void UndoLog::SaveRuler(DocumentText& text) {
  AddAction([&text, saved = text.ruler()](bool) mutable {
    // The font, and with it the grid, may have changed since.
    saved.Rescale(text.ruler().grid());
    // The exchange stores the present ruler while the saved one is set, so the next call goes the
    // other way.
    text.SetRuler(std::exchange(saved, text.ruler()));
  });
}

void UndoLog::AddObjectChange(const InlineObject& object, unsigned command) {
  // The object is looked up again by offset and id, because it may have left the text since; then
  // nothing happens.
  AddAction([this, id = object.id(), offset = object.offset(), command](bool redo) {
    InlineObject* const found = text_.ObjectAtOffset(offset);
    if (found && found->id() == id) found->UndoChange(command, redo);
  });
}

// Returns where the caret goes if this entry moves it.
TextOffset UndoLog::Apply(Entry& entry, bool redo) {
  TextRange& range = entry.range;
  switch (entry.kind) {
    case Entry::kInserted:
      entry.kind = Entry::kDeleted;
      entry.saved = std::make_unique<TextModel>();
      entry.saved->MoveFrom(text_, range);
      break;
    case Entry::kDeleted:
      entry.kind = Entry::kInserted;
      text_.Seek(range.begin);
      range.end = range.begin + text_.MoveFrom(*entry.saved);
      entry.saved.reset();
      if (entry.caret_behind) return range.end;
      break;
    case Entry::kRestyled: {
      TextOffset offset = range.begin;
      // The present looks are taken before the first Restyle changes them, and become the inverse.
      // Looks of 3 and 2 characters from 10 on are applied to {10, 13} and {13, 15}.
      for (const Look& look : std::exchange(entry.looks, LooksOf(text_, range))) {
        text_.Restyle({offset, offset + look.count}, TextChange::kAttributes, [&](TextAttributes& attributes) {
          attributes.kind = look.kind;
          attributes.language = look.language;
        });
        offset += look.count;
      }
      break;
    }
    case Entry::kRotated:
      text_.Rot13(range, entry.all_kinds);
      break;
    case Entry::kAction:
      entry.action(redo);
      break;
  }
  return range.begin;
}

std::optional<TextOffset> UndoLog::Replay(Steps& from, Steps& to, bool redo) {
  if (from.empty()) return {};
  Step step = std::move(from.back());
  from.pop_back();
  // Should a group be open, its next edit begins a new step instead of joining an older one.
  in_step_ = false;

  const Pause pause(this);
  // A mark, not an offset, since the entries still to be applied may shift the place.
  std::optional<TextMark> caret;
  // The last edit is taken back first. The step is stored in this reversed order, so the next
  // replay reverses it again and runs it in its original order.
  std::ranges::reverse(step);
  for (Entry& entry : step) {
    const TextOffset offset = Apply(entry, redo);
    // A quotation that was made ordinary for the sake of an edit doesn't take the caret away from that.
    if (entry.moves_caret && !(caret && entry.kind == Entry::kRestyled)) caret.emplace(text_, offset);
  }
  to.push_back(std::move(step));
  if (!caret) return {};
  return std::min(caret->offset(), text_.size());
}

std::optional<TextOffset> UndoLog::Undo() { return Replay(undo_, redo_, false); }
std::optional<TextOffset> UndoLog::Redo() { return Replay(redo_, undo_, true); }

// Returns whether any step was dropped.
bool UndoLog::TrimSteps(Steps& steps, int percent) {
  const auto bytes_of = [](const Step& step) {
    std::size_t bytes = 0;
    for (const Entry& entry : step) bytes += entry.Bytes();
    return bytes;
  };
  std::size_t total = 0;
  for (const Step& step : steps) total += bytes_of(step);
  // Whole steps go until at least this much is freed: of three steps of 100 bytes, 50 percent
  // means 150, so two go. They go from the front, which is farthest from the present state in both
  // lists, and the rest can still be replayed.
  const std::size_t wanted = total * std::size_t(std::clamp(percent, 0, 100)) / 100;
  auto kept = steps.begin();
  for (std::size_t freed = 0; freed < wanted; ++kept) freed += bytes_of(*kept);
  steps.erase(steps.begin(), kept);
  return wanted > 0;
}

void UndoLog::Trim(int percent) {
  if (TrimSteps(undo_, percent)) trimmed_ = true;
  if (TrimSteps(redo_, percent)) trimmed_ = true;
  // With in_step_ still set, the next insertion would look for its step in an empty list.
  if (undo_.empty()) in_step_ = false;
}

void UndoLog::Clear() {
  undo_.clear();
  redo_.clear();
  // The nesting and pause counts stay, because groups and pauses that are still alive will count
  // them down.
  in_step_ = trimmed_ = false;
}

}  // namespace mailapp
