/*
 * Keeps a copied range as records in a store of its own and serves it in two forms. Store fills
 * that copy and notes where the window wraps its lines; Render turns both into plain text with
 * CRLF line ends for other programs, and Release drops both. Paste prefers this copy, then items
 * that another source in the program offers, and last the system's text, which TextFromClipboard
 * first turns into records. PasteFrom does the inserting for the first and last of these, as one
 * undo group.
 */
#include "mailapp/editor/model/text_clipboard.h"

#include <utility>

#include "core/base/prompts.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/format_marks.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/model/strings.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/model/words.h"
#include "platform/base/resources.h"
#include "platform/window/clipboard.h"

namespace mailapp {
namespace {

constexpr std::string_view kCrLf = "\r\n";

// Words from within a line need no marks.
bool HoldsLineEnd(const TextModel& text, TextRange range) {
  for (const TextRecord& record : text.Records(range))
    if (EndsLine(record.type)) return true;
  return false;
}

// What stands for an object that the text can't hold, on lines of its own.
void InsertTextOf(const InlineObject& object, TextModel& text) {
  object.ExportText(text);
  if (EndsInText(text, text.cursor())) text.InsertCode(RecordType::kLineEnd);
}

// Only kind, rot13 and language survive: spelling marks and formats are dropped here. A link is
// reduced to its text, and an object that gives no clone is written out as text.
void StoreRecord(TextModel& store, const TextRecord& record, BlockKind kind) {
  const TextAttributes attributes{
      .kind = kind, .rot13 = record.attributes.rot13, .language = record.attributes.language};
  store.set_kind(kind);
  if (!record.object) {
    store.InsertRecord(record.type, record.text, attributes);
  } else if (record.type == RecordType::kLinkObject) {
    store.InsertRecord(RecordType::kText, record.object->GetText().text, attributes);
  } else if (std::unique_ptr<InlineObject> clone = record.object->Clone(store, false)) {
    store.InsertObject(std::move(clone), record.type);
  } else {
    InsertTextOf(*record.object, store);
  }
}

void EndWrappedLine(std::string& rendered) {
  // If there is nothing but blanks, find_last_not_of gives npos, npos + 1 wraps to 0, and all of
  // it is erased.
  rendered.erase(rendered.find_last_not_of(" \t") + 1);
  rendered += kCrLf;
}

void RenderRecord(std::string& rendered, const TextRecord& record) {
  // A real line end returns before the trimming below, so blanks before it stay. The signature
  // separator "-- " depends on that.
  if (record.type == RecordType::kLineEnd) {
    rendered += kCrLf;
    return;
  }
  // The list end in front of a signature doesn't break the line; other list ends do, at the end of
  // this function.
  if (record.type == RecordType::kListEnd && record.kind() == BlockKind::kSignature) return;
  if (record.object) {
    const InlineObject::Text text = record.object->GetText();
    const std::string_view around = text.on_own_lines ? kCrLf : "";
    rendered.append(around).append(text.text).append(around);
  } else if (record.type != RecordType::kListEnd && record.text[0] != '\0') {
    // A leading null is left out because CF_TEXT ends at the first null.
    rendered += record.text;
  }
  // A page break gets here after its own character was added, so "a\f" becomes "a\f\r\n".
  if (EndsLine(record.type)) EndWrappedLine(rendered);
}

// The kind of the line that the cursor is in.
BlockKind KindAtCursor(const TextModel& text) {
  if (const auto here = text.At(text.cursor())) return here->kind();
  // At the end of the text no record follows, so an unfinished last line is judged by the record
  // before the cursor, and a fresh line by its place.
  return EndsInText(text, text.cursor()) ? text.Before(text.cursor())->kind() : ClassAt(text, text.cursor());
}

void PasteRecord(TextModel& target, const TextRecord& record, const TextAttributes& attributes) {
  // List ends mark the structure of the text they came from, so in the target they become ordinary
  // line ends.
  if (IsListEnd(record.type)) {
    target.InsertRecord(RecordType::kLineEnd, {}, attributes);
  } else if (!record.object) {
    target.InsertRecord(record.type, record.text, attributes);
  } else if (std::unique_ptr<InlineObject> clone = record.object->Clone(target, false)) {
    target.InsertObject(std::move(clone), record.type);
  } else {
    InsertTextOf(*record.object, target);
  }
}

}  // namespace

TextClipboard& TextClipboard::Get() {
  // Never destroyed: its objects must not end after the fonts and files that they use.
  static TextClipboard* const clipboard = new TextClipboard;
  return *clipboard;
}

bool TextClipboard::Copy(const TextModel& source, TextRange range) {
  if (!SetClipboardSource(*this)) {
    core::GetPrompts().Show({.title = LoadString(text::kEditor), .lines = {LoadString(text::kCopyFailed)}});
    return false;
  }
  // Filled only after the clipboard was taken, so a failed copy doesn't put a new range in the
  // store.
  Store(source, range);
  return true;
}

void TextClipboard::Store(const TextModel& source, TextRange range) {
  Release();
  store_ = std::make_unique<TextModel>();
  store_->settings().is_clipboard = true;
  range.end = std::min(range.end, source.size());
  std::vector<TextOffset> line_ends = SoftBreaksOf(source, range);
  // A break inside a word is no place to put a line end, so that line just runs on.
  std::erase_if(line_ends, [&](TextOffset offset) { return CutsWord(source, offset); });
  // The end of the range closes the last piece, so the loop below needs no extra step after it.
  line_ends.push_back(range.end);
  FormatMarks marks(source, range.begin);
  const bool has_marks = source.has_formats() && HoldsLineEnd(source, range);
  // Kept at the start of the current unwrapped line, because the marks of a wrapped quoted line
  // are looked up from there.
  TextOffset line_start = LineStart(source, range.begin);
  for (const TextOffset end : line_ends) {
    for (const TextRecord& record : source.Records({range.begin, end})) {
      if (EndsLine(record.type)) line_start = record.end();
      const BlockKind kind = source.MapKind(record.kind());
      if (has_marks) store_->InsertRecord(RecordType::kText, marks.Before(record), {.kind = kind});
      StoreRecord(*store_, record, kind);
    }
    if (end < range.end) {
      // There is a record here, since end is less than range.end, which was limited to the size of
      // the source.
      const TextRecord next = *source.At(end);
      const bool is_plain = !next.attributes.format;
      // The wrapped line repeats what its paragraph begins with: the quotation marks for quoted
      // text without a format, or the plain prefix for formatted text when the range gets marks at
      // all.
      std::string line_marks = is_plain && IsQuoted(next.kind()) ? QuoteMarksAt(source, line_start) : "";
      if (!is_plain && has_marks) line_marks = PlainPrefix(*next.attributes.format, false);
      // The offset counts in the store, not in the source; marks inserted so far have already made
      // the two differ.
      soft_breaks_.push_back({store_->size(), std::move(line_marks)});
    }
    range.begin = end;
  }
}

std::string TextClipboard::Render() {
  std::string rendered;
  if (!store_) return rendered;
  TextOffset begin = 0;
  const auto render_up_to = [&](TextOffset end) {
    // The exchange yields the old begin and moves it to end, so each call continues where the last
    // one stopped and a text record is split at a soft break.
    for (const TextRecord& record : store_->Records({std::exchange(begin, end), end})) RenderRecord(rendered, record);
  };
  for (const SoftBreak& soft_break : soft_breaks_) {
    render_up_to(soft_break.offset);
    EndWrappedLine(rendered);
    rendered += soft_break.marks;
  }
  render_up_to(kTextEnd);
  return rendered;
}

void TextClipboard::Release() {
  store_.reset();
  soft_breaks_.clear();
}

bool TextClipboard::CanPaste() { return IsClipboardFormatAvailable(CF_TEXT) || IsClipboardFormatAvailable(CF_OEMTEXT); }

std::size_t TextClipboard::Paste(TextModel& target, bool sends_mime) {
  const ClipTextSource* const source = GetClipboardSource();
  // Pasting from the store directly keeps kinds, languages and objects, which the system's text
  // would lose.
  if (source == this && store_) return PasteFrom(target, *store_);

  if (const CopiedItems* const items = source ? source->GetCopiedItems() : nullptr) {
    std::unique_ptr<InlineObject> object = GetObjectFactory().MakeItems(target, *items, sends_mime);
    if (!object) return 0;
    const UndoLog::Group group(UndoLog::Of(target));
    const TextOffset start = target.cursor();
    // The closing line end takes the kind of the line it ends; only then is the kind chosen for
    // the object on its new line.
    target.set_kind(KindAtCursor(target));
    if (EndsInText(target, start)) target.InsertCode(RecordType::kLineEnd);
    target.set_kind(ClassAt(target, target.cursor()));
    target.InsertObject(std::move(object));
    return target.cursor() - start;
  }

  if (!OpenClipboard(GetClipboardWindow())) return 0;
  const std::optional<std::string> characters = GetClipboardData(CF_TEXT);
  // The characters are already held in a string, so the clipboard is closed before the slower work
  // of inserting them.
  CloseClipboard();
  return characters ? PasteFrom(target, *TextFromClipboard(*characters)) : 0;
}

std::size_t PasteFrom(TextModel& target, const TextModel& source) {
  if (source.empty()) return 0;
  const UndoLog::Group group(UndoLog::Of(target));
  const TextOffset start = target.cursor();
  // Both are read before anything is inserted, since the insertions change what surrounds the
  // cursor.
  const BlockKind around = KindAtCursor(target);
  const bool in_signature = ClassAt(target, start) == BlockKind::kSignature;
  const auto pasted_kind = [&](const TextRecord& record) {
    return in_signature ? BlockKind::kSignature : IsQuoted(record.kind()) ? record.kind() : BlockKind::kPlain;
  };
  // Ends the current line if it holds text before the cursor and the two kinds differ, or if the
  // surrounding text is quoted. Pasting a quotation into "ab" at 1 therefore gives "a", the
  // quotation and "b" on three lines.
  const auto part_from = [&](BlockKind pasted, BlockKind line_kind) {
    target.set_kind(line_kind);
    if ((IsQuoted(around) || pasted != around) && EndsInText(target, target.cursor()))
      target.InsertCode(RecordType::kLineEnd);
    target.set_kind(pasted);
  };

  const TextRecord first = *source.At(0);
  // The line end belongs to the line before the cursor, so it gets the kind of the record there
  // rather than the pasted one.
  part_from(pasted_kind(first), target.Before(start) ? target.Before(start)->kind() : around);
  // A copy that starts in mid-line lacks its mark, and a quoted line in a reply has to begin with
  // one.
  if (target.kind() == BlockKind::kQuotedInReply && first.type != RecordType::kQuoteMark)
    target.InsertCode(RecordType::kQuoteMark);
  for (const TextRecord& record : source.Records()) {
    TextAttributes attributes = record.attributes;
    target.set_kind(attributes.kind = pasted_kind(record));
    PasteRecord(target, record, attributes);
  }
  // Parts the pasted text from the rest of the split line; this line end takes the pasted kind.
  part_from(target.kind(), target.kind());
  // Typing after the paste should continue in the kind that fits the place, not in the pasted one.
  target.set_kind(ClassAt(target, target.cursor()));
  return target.cursor() - start;
}

std::unique_ptr<TextModel> TextFromClipboard(std::string_view characters) {
  auto text = std::make_unique<TextModel>();
  // Whatever follows the first null is not part of the clipboard's text.
  characters = characters.substr(0, characters.find('\0'));
  while (!characters.empty()) {
    const std::size_t run = std::min(characters.find_first_of("\t\n\f\r"), characters.size());
    text->InsertText(characters.substr(0, run));
    if (run == characters.size()) break;
    if (characters[run] == '\t') text->InsertCode(RecordType::kTab);
    if (characters[run] == '\f') text->InsertCode(RecordType::kPageBreak);
    // Only a carriage return ends a line. A line feed is dropped, so "\r\n" gives one line end and
    // "b\nc" becomes "bc".
    if (characters[run] == '\r') text->InsertCode(RecordType::kLineEnd);
    characters.remove_prefix(run + 1);
  }
  return text;
}

}  // namespace mailapp
