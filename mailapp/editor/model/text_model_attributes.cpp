// Languages, kinds, ROT-13 and spelling marks.
#include "mailapp/editor/model/text_model.h"
#include "mailapp/editor/model/undo_log.h"

namespace mailapp {

char Rot13(char character) {
  constexpr int kHalfAlphabet = 13;
  // Setting bit 0x20 folds upper case onto lower: 'N' becomes 'n', lies past 'm', and so turns
  // into 'A'. A character such as '@' becomes '`', just below 'a', and is returned unchanged.
  const char lower = char(character | 0x20);
  if (lower < 'a' || lower > 'z') return character;
  return char(character + (lower <= 'm' ? kHalfAlphabet : -kHalfAlphabet));
}

std::string Rot13(std::string_view characters) {
  std::string rotated(characters);
  for (char& character : rotated) character = Rot13(character);
  return rotated;
}

LanguageId TextModel::LanguageAt(TextOffset offset) const {
  if (empty()) return kLanguageNotSet;
  // The character before the offset decides, or the first one at offset 0. In a text of three
  // characters, offset 9 is cut to 3 and reads index 2.
  const TextOffset source = std::max<TextOffset>(std::min(offset, size()), 1) - 1;
  return styles_[store_.RunAt(source, 1).style].attributes.language;
}

void TextModel::ApplyLanguageRange(TextRange range, LanguageId language) {
  language_written_ = true;
  // Recorded before the change, while the old attributes are still in the text.
  if (undo_log_ && undo_log_->IsRecording()) undo_log_->AddRestyling(Clamp(range));
  Restyle(range, TextChange::kAttributes, [&](TextAttributes& attributes) { attributes.language = language; });
}

void TextModel::ChangeKind(TextRange range, BlockKind kind) {
  if (undo_log_ && undo_log_->IsRecording()) undo_log_->AddRestyling(Clamp(range));
  Restyle(range, TextChange::kAttributes, [&](TextAttributes& attributes) {
    // This reads the old kind, so it must come before the next line. Text that leaves a quoted
    // kind gets the flag; a further change between unquoted kinds clears it again.
    attributes.was_quoted = IsQuoted(attributes.kind) && !IsQuoted(kind);
    attributes.kind = kind;
  });
}

void TextModel::RemoveFormats(TextRange range) {
  if (!has_formats_) return;
  Restyle(range, TextChange::kAttributes, [](TextAttributes& attributes) { attributes.format.reset(); });
  // After a partial removal the rest may still have formats, so the flag stays set unless the
  // range covered the whole text.
  has_formats_ = range.begin > 0 || range.end < size();
}

void TextModel::Rot13(TextRange range, bool all_kinds) {
  range = Clamp(range);
  if (range.empty()) return;
  if (undo_log_ && undo_log_->IsRecording()) undo_log_->AddRotation(range, all_kinds);
  for (const TextRecord& record : Records(range)) {
    if (!record.is_text() || (record.kind() == BlockKind::kHeaderLines && !all_kinds)) continue;
    TextAttributes attributes = record.attributes;
    // A reader only shows the letters rotated; what is copied from it counts as written that way.
    if (!settings_.read_only) attributes.rot13 = !attributes.rot13;
    store_.Overwrite(record.offset, mailapp::Rot13(record.text), StyleNumber(record.type, attributes));
  }
  // The two sizes are equal because letters are replaced one for one.
  Notify({TextChange::kAttributes, range.begin, range.size(), range.size()});
}

bool TextModel::SetSpellMark(TextRange range, SpellMark mark) {
  return Restyle(range, TextChange::kSpellMarks, [&](TextAttributes& attributes) { attributes.mark = mark; });
}

std::optional<TextRange> TextModel::FindMarkedRange(TextOffset offset, SpellMark mark) const {
  const auto is_marked = [&](TextOffset place) { return place < size() && RecordAt(place, 1).attributes.mark == mark; };
  // Starts empty and grows backwards, then forwards. With marks on [3, 7), offset 7 still finds
  // the word, since the character before it is marked; offset 8 finds nothing.
  TextRange range{offset, offset};
  while (range.begin > 0 && is_marked(range.begin - 1)) --range.begin;
  while (is_marked(range.end)) ++range.end;
  if (range.empty()) return {};
  return range;
}

}  // namespace mailapp
