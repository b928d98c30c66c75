// Reading a text, and the few operations through which every change goes.
#include "mailapp/editor/model/text_model.h"

#include <algorithm>
#include <iterator>

#include "mailapp/editor/model/undo_log.h"

namespace mailapp {
namespace {

// The character that stands in the store for a code.
char CharacterOf(RecordType type) {
  switch (type) {
    case RecordType::kTab:
    case RecordType::kHangingTab:
      return '\t';
    case RecordType::kPageBreak:
      return '\f';
    case RecordType::kQuoteMark:
      return '>';
    // Line ends, list ends and objects share this character; the style of the record tells them
    // apart. Each takes one place, so offsets count them like text.
    default:
      return '\r';
  }
}

}  // namespace

TextPos::TextPos(const TextModel& text, TextRange range) : text_(&text) {
  range = text.Clamp(range);
  end_ = range.end;
  record_.offset = range.begin;
  // The size of the range limits the first record, so a long text run isn't read past its end.
  if (!range.empty()) record_ = text.RecordAt(range.begin, range.size());
}

// After the last record only the offset moves, to end_, which is also where the constructor leaves
// an empty range.
void TextPos::NextRecord() {
  const TextOffset next = record_.end();
  if (next < end_)
    record_ = text_->RecordAt(next, end_ - next);
  else
    record_.offset = end_;
}

// Takes over the settings and the current kind, but no text, observers or undo log.
TextModel::TextModel(const TextModel* settings_from) {
  if (!settings_from) return;
  settings_ = settings_from->settings_;
  kind_ = settings_from->kind_;
}

TextModel::~TextModel() {
  // An object may still look at its text while it ends.
  while (!objects_.empty()) {
    // Taken off the list before it ends, so an object that looks at its text meanwhile finds no
    // dead entry there.
    const std::unique_ptr<InlineObject> last = std::move(objects_.back());
    objects_.pop_back();
  }
}

// Only the address is kept, so an observer must remove itself before it ends.
void TextModel::AddObserver(TextObserver& observer) { observers_.push_back(&observer); }
void TextModel::RemoveObserver(TextObserver& observer) { std::erase(observers_, &observer); }

void TextModel::Notify(const TextChange& change) {
  // An observer must not add or remove observers from within this call, as that would invalidate
  // the loop's iterators.
  for (TextObserver* observer : observers_) observer->OnTextChanged(change);
}

TextRange TextModel::Clamp(TextRange range) const {
  const TextOffset end = std::min(range.end, size());
  // Limiting begin by the new end keeps the range from being inverted: {10, 12} in a text of 8
  // becomes {8, 8}.
  return {std::min(range.begin, end), end};
}

// Expects an offset inside the text. One character is read first to learn the type, and only text
// is then read as a longer run; three tabs in a row share a style but remain three records.
TextRecord TextModel::RecordAt(TextOffset offset, std::size_t most) const {
  BlockStore::Run run = store_.RunAt(offset, 1);
  const Style& style = styles_[run.style];
  if (style.type == RecordType::kText && most > 1) run = store_.RunAt(offset, most);
  return {style.type, offset, run.text, style.attributes, IsObject(style.type) ? ObjectAtOffset(offset) : nullptr};
}

std::optional<TextRecord> TextModel::At(TextOffset offset) const {
  if (offset >= size()) return {};
  return RecordAt(offset, 1);
}

void TextModel::Seek(TextOffset offset) {
  cursor_ = std::min(offset, size());
  // Holds only for the place where it was set, so any move of the cursor, including the one after
  // an insertion, drops it.
  resumed_language_.reset();
}

std::optional<TextRecord> TextModel::ReadRecord() {
  if (cursor_ >= size()) return {};
  const TextRecord record = RecordAt(cursor_, size() - cursor_);
  Seek(record.end());
  return record;
}

// Gives exactly one character for each in the range, so an index into the result plus the start of
// the range is an offset in the text. Quotation marks turn into blanks and the literals 0 and 1
// into 2.
std::string TextModel::GetString(TextRange range) const {
  std::string characters;
  characters.reserve(Clamp(range).size());
  for (const TextRecord& record : Records(range)) {
    const std::size_t first = characters.size();
    characters += record.text;
    if (record.type == RecordType::kQuoteMark) characters.back() = ' ';
    if (record.type == RecordType::kLiteral && std::uint8_t(characters.back()) < 2) characters.back() = 2;
    if (!record.is_text()) continue;
    for (char *c = &characters[first], *end = c + record.size(); c != end; ++c) {
      if (record.attributes.rot13) *c = mailapp::Rot13(*c);
    }
  }
  return characters;
}

// Blanks, tabs, quotation marks and the various line ends don't count as content.
bool TextModel::HasContent(TextRange range) const {
  for (const TextRecord& record : Records(range)) {
    const bool is_visible = record.type == RecordType::kLiteral || record.type == RecordType::kLineObject ||
                            record.type == RecordType::kLinkObject ||
                            (record.is_text() && record.text.find_first_not_of(' ') != record.text.npos);
    if (is_visible) return true;
  }
  return false;
}

// Unlike GetString this doesn't keep offsets: list ends vanish and an object gives its whole text,
// followed by a line end if it stands on its own line.
std::string TextModel::ExportText(TextRange range) const {
  std::string characters;
  for (const TextRecord& record : Records(range)) {
    if (record.object) characters += record.object->GetText().text;
    if (record.type == RecordType::kLineEnd || record.type == RecordType::kLineObject)
      characters += '\n';
    else if (!record.object && record.type != RecordType::kListEnd)
      characters += record.text;
  }
  return characters;
}

// Walks back from the end over signature records, so without a signature the result is size().
TextOffset TextModel::SignatureStart() const {
  TextOffset start = size();
  while (start > 0 && RecordAt(start - 1, 1).kind() == BlockKind::kSignature) --start;
  return start;
}

// Equal styles share one number, which is an index into styles_. Only text and literals can carry
// a spelling mark; it is cleared for other types before the key is built, so it can't create a
// second style for them.
BlockStore::Style TextModel::StyleNumber(RecordType type, const TextAttributes& attributes) {
  Style style{type, attributes};
  if (type != RecordType::kText && type != RecordType::kLiteral) style.attributes.mark = SpellMark::kNone;
  const TextFormat format = attributes.format.value_or(TextFormat());
  const auto bits = [](auto value, int place) { return std::uint64_t(value) << place; };
  // Each value has its own bits, for instance the kind from 8 and the spelling mark from 16. A new
  // attribute needs a place here too, or styles that differ only in it would get the same number.
  // The has_value bit separates no format from a default one.
  const StyleKey key{bits(type, 0) | bits(attributes.kind, 8) | bits(style.attributes.mark, 16) |
                         bits(attributes.rot13, 24) | bits(attributes.format.has_value(), 25) |
                         bits(attributes.was_quoted, 26) | bits(attributes.language, 32),
                     bits(format.level, 0) | bits(format.size, 8) | bits(format.item, 16) | bits(format.flags, 32)};
  // The next free index is offered as the number, and the style is appended only if the key is
  // new, which keeps the numbers and styles_ in step.
  const auto [entry, is_new] = style_numbers_.try_emplace(key, BlockStore::Style(styles_.size()));
  if (is_new) styles_.push_back(style);
  // Once set it stays set, even when the last formatted text is gone.
  has_formats_ = has_formats_ || attributes.format;
  return entry->second;
}

// Relies on objects_ being sorted by offset. Checking the last object first avoids the search when
// inserting behind all of them; objects_.size() means that there is none.
std::size_t TextModel::FirstObjectFrom(TextOffset offset) const {
  if (objects_.empty() || objects_.back()->offset_ < offset) return objects_.size();
  const auto found = std::ranges::lower_bound(objects_, offset, {}, [](const auto& object) { return object->offset_; });
  return std::size_t(found - objects_.begin());
}

InlineObject* TextModel::ObjectAtOffset(TextOffset offset) const {
  const std::size_t index = FirstObjectFrom(offset);
  return index < objects_.size() && objects_[index]->offset_ == offset ? objects_[index].get() : nullptr;
}

void TextModel::Put(RecordType type, std::string_view characters, const TextAttributes& attributes,
                    std::unique_ptr<InlineObject> object) {
  // A literal brings its own character; for other codes the type decides, whatever was passed in.
  // That lets callers pass an empty string for them.
  const char code = type == RecordType::kLiteral && !characters.empty() ? characters[0] : CharacterOf(type);
  if (type != RecordType::kText) characters = {&code, 1};
  if (characters.empty()) return;

  const TextOffset offset = cursor_;
  const std::size_t count = characters.size();
  store_.Insert(offset, characters, StyleNumber(type, attributes));
  const std::size_t first_moved = FirstObjectFrom(offset);
  // An object exactly at the cursor moves as well, because the new characters go in before it.
  for (std::size_t index = first_moved; index < objects_.size(); ++index) objects_[index]->offset_ += count;
  InlineObject* const inserted = object.get();
  if (inserted) {
    inserted->model_ = this;
    inserted->offset_ = offset;
    // This index comes after the objects before the cursor and before those just shifted, so the
    // list stays sorted.
    objects_.insert(objects_.begin() + std::ptrdiff_t(first_moved), std::move(object));
  }
  Seek(offset + count);
  // Text, objects and cursor are complete by now, so the undo log and the observers see a finished
  // change. The view is attached last.
  if (undo_log_ && undo_log_->IsRecording()) undo_log_->AddInsertion(offset, count);
  Notify({TextChange::kContent, offset, 0, count});
  if (inserted && view_) inserted->Attach(*view_);
}

// Sets the objects behind the cursor aside, so that a long series of insertions need not shift
// them one by one. Until it ends they can't be found by offset, and the cursor may move only by
// inserting.
TextModel::Insertion::Insertion(TextModel& text) : text_(text), start_(text.cursor_) {
  const auto first = text.objects_.begin() + std::ptrdiff_t(text.FirstObjectFrom(start_));
  behind_.assign(std::make_move_iterator(first), std::make_move_iterator(text.objects_.end()));
  text.objects_.erase(first, text.objects_.end());
}

TextModel::Insertion::~Insertion() {
  // One shift makes up for the whole series: after inserting 3 characters at 4, an object from 10
  // comes back at 13. Those inserted meanwhile lie before it, so appending keeps the order.
  for (const auto& object : behind_) object->offset_ += text_.cursor_ - start_;
  std::ranges::move(behind_, std::back_inserter(text_.objects_));
}

// Removes the range. Its records and objects go to the receiver's cursor if there is one, or else to the undo log.
void TextModel::Take(TextRange range, TextModel* receiver) {
  range = Clamp(range);
  if (range.empty()) return;
  TextModel* const saved = undo_log_ && undo_log_->IsRecording() ? &undo_log_->AddDeletion(range) : nullptr;
  // With a receiver the objects themselves go there, so the undo log needs a copy, made while the
  // range is still whole.
  if (saved && receiver) saved->CopyFrom(*this, range);

  const auto first = objects_.begin() + std::ptrdiff_t(FirstObjectFrom(range.begin));
  const auto last = objects_.begin() + std::ptrdiff_t(FirstObjectFrom(range.end));
  if (view_) std::for_each(first, last, [](const auto& object) { object->Detach(); });
  // From here on the objects belong to this list. If there is neither receiver nor undo log, they
  // end with this call.
  Objects taken(std::make_move_iterator(first), std::make_move_iterator(last));
  const auto rest = objects_.erase(first, last);

  if (TextModel* const target = receiver ? receiver : saved) {
    auto object = taken.begin();
    for (const TextRecord& record : Records(range)) {
      TextAttributes attributes = record.attributes;
      // Only a receiver gets mapped kinds; the undo log must be able to restore the original ones.
      if (receiver) attributes.kind = MapKind(attributes.kind);
      // Records and taken objects are both in text order, so each object record gets the next one.
      // The records are still read from store_, which is why it is erased only afterwards.
      target->Put(record.type, record.text, attributes, IsObject(record.type) ? std::move(*object++) : nullptr);
    }
  }
  // Objects behind the range move up by its length: one at 12 goes to 9 after removing 3
  // characters before it.
  std::for_each(rest, objects_.end(), [&](const auto& object) { object->offset_ -= range.size(); });
  store_.Erase(range);
  const TextChange change{TextChange::kContent, range.begin, range.size(), 0};
  Seek(change.Shift(cursor_));
  Notify(change);
}

// Returns whether any attributes changed.
bool TextModel::Restyle(TextRange range, TextChange::What what, const std::function<void(TextAttributes&)>& change) {
  // Starts out inverted, so that it counts as empty until the first change and then grows to span
  // from the first to the last changed record.
  TextRange changed{kTextEnd, 0};
  for (const TextRecord& record : Records(range)) {
    TextAttributes attributes = record.attributes;
    change(attributes);
    if (attributes == record.attributes) continue;
    const BlockStore::Style style = StyleNumber(record.type, attributes);
    // StyleNumber may have cleared a spelling mark, for example on a tab, which leaves the record
    // as it was.
    if (styles_[style].attributes == record.attributes) continue;
    // The same characters are written with another style, so offsets and objects stay where they
    // are.
    store_.Overwrite(record.offset, record.text, style);
    changed = {std::min(changed.begin, record.offset), record.end()};
  }
  if (changed.empty()) return false;
  // One notice covers the whole span, including unchanged records in between.
  Notify({what, changed.begin, changed.size(), changed.size()});
  return true;
}

void TextModel::Erase(TextRange range) { Take(range, nullptr); }

// The result counts both erased characters and list ends stepped over. With a list end after 2
// characters and a count of 5, it erases 2, steps over 1, erases 2 more and returns 5.
std::size_t TextModel::Delete(std::size_t count, DeleteOptions options) {
  std::size_t done = 0;
  while (done < count && cursor_ < size()) {
    TextRange range{cursor_, cursor_ + std::min(count - done, size() - cursor_)};
    bool at_list_end = false;
    if (options.skip_list_ends || options.stop_at_foreign_kinds) {
      for (const TextRecord& record : Records(range)) {
        const bool is_foreign = options.stop_at_foreign_kinds && !IsOwnText(record.kind());
        at_list_end = !is_foreign && options.skip_list_ends && IsListEnd(record.type);
        if (!is_foreign && !at_list_end) continue;
        // The range is cut just before the first record that must stay, and may become empty, in
        // which case Erase does nothing.
        range.end = record.offset;
        break;
      }
    }
    Erase(range);
    done += range.size();
    // Either the whole range was erased or a foreign kind stopped it; only a list end lets the
    // loop go on.
    if (!at_list_end) break;
    // After the erasure the cursor stands right before the list end.
    Seek(cursor_ + 1);
    ++done;
  }
  return done;
}

// Erases the header lines that start at the offset, up to and including their list end, and
// returns how many characters that was; 0 if another kind stands there.
std::size_t TextModel::DeleteFrom(TextOffset offset) {
  Seek(offset);
  TextRange lines{cursor_, cursor_};
  for (const TextRecord& record : Records({cursor_, kTextEnd})) {
    if (record.kind() != BlockKind::kHeaderLines) break;
    lines.end = record.end();
    // The header lines of an enclosed message may follow.
    if (record.type == RecordType::kListEnd) break;
  }
  Erase(lines);
  return lines.size();
}

std::size_t TextModel::CopyFrom(const TextModel& source, TextRange range, bool keep_identity) {
  const UndoLog::Group group(undo_log_);
  const TextOffset start = cursor_;
  for (const TextRecord& record : source.Records(range)) {
    TextAttributes attributes = record.attributes;
    attributes.kind = source.MapKind(attributes.kind);
    if (record.is_text()) {
      InsertEscaped(record.text, attributes);
    } else if (!record.object) {
      Put(record.type, record.text, attributes);
    } else if (std::unique_ptr<InlineObject> clone = record.object->Clone(*this, keep_identity)) {
      Put(record.type, {}, attributes, std::move(clone));
    } else {
      // An object that refuses to be cloned writes itself as text at the cursor. The result is
      // measured by the cursor, so this text is counted too.
      record.object->ExportText(*this);
    }
  }
  return cursor_ - start;
}

// The objects themselves change texts here instead of being cloned. The group makes all the
// insertions one step to undo.
std::size_t TextModel::MoveFrom(TextModel& source, TextRange range) {
  const UndoLog::Group group(undo_log_);
  const TextOffset start = cursor_;
  const Insertion insertion(*this);
  source.Take(range, this);
  return cursor_ - start;
}

}  // namespace mailapp
