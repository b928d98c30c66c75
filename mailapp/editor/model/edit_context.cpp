/*
 * Tells before an edit whether the place is the writer's own text, and mends the lines afterwards.
 * GetEditContext judges by the records on both sides of an offset and by InsideObjectRange, which
 * finds guarded sections. After an edit, LineEndBetweenKinds and RenewQuoteMarks insert what is
 * missing through InsertCodeAt. No state is kept here between calls; it is all in the text.
 */
#include "mailapp/editor/model/edit_context.h"

#include <algorithm>
#include <vector>

#include "mailapp/editor/model/text_mark.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/model/words.h"

namespace mailapp {
namespace {

bool IsQuotedCode(const std::optional<TextRecord>& record, RecordType type) {
  return record && record->type == type && IsQuoted(record->kind());
}

// Inserts a code of that kind, and leaves the cursor with the text that it stood at.
void InsertCodeAt(TextModel& text, TextOffset offset, RecordType type, BlockKind kind) {
  const TextMark cursor(text, text.cursor());
  text.Seek(offset);
  text.InsertRecord(type, {}, {.kind = kind, .language = text.LanguageAt(offset)});
  text.Seek(cursor.offset());
}

// A blank quoted line, which is only a kLineEnd, gets a mark too; other records that end a line
// don't.
bool NeedsQuoteMark(const TextRecord& first) {
  return first.kind() == BlockKind::kQuotedInReply && first.type != RecordType::kQuoteMark &&
         (first.type == RecordType::kLineEnd || !EndsLine(first.type));
}

}  // namespace

std::optional<GuardedSection> InsideObjectRange(const TextModel& text, TextRange range, const InlineObject* ignore) {
  const auto objects = text.objects();
  // Relies on the objects being in order of offset, and stops at the first one at or after the
  // range's end. So an empty range at 3 is inside a section [1, 5), while one at 1 or 5 is not.
  for (auto opening = objects.begin(); opening != objects.end() && (*opening)->offset() < range.end; ++opening) {
    const InlineObject& object = **opening;
    const bool opens = object.type() == ObjectType::kFile || object.type() == ObjectType::kMessage;
    if (!opens || &object == ignore || !object.GuardsSection()) continue;
    const auto closing =
        std::find_if(opening + 1, objects.end(), [&](const auto& other) { return other->id() == object.id(); });
    if (closing == objects.end() || (*closing)->type() != ObjectType::kSectionEnd) continue;
    const TextRange section{object.offset(), (*closing)->offset() + 1};
    const bool is_covered = range.begin <= section.begin && range.end >= section.end;
    if (section.end > range.begin && !is_covered) return GuardedSection{section, object.ShowsImage()};
  }
  return {};
}

EditContext GetEditContext(const TextModel& text, EditMode mode, TextOffset offset) {
  EditContext context;
  const std::optional<TextRecord> here = text.At(offset), before = text.Before(offset);
  const bool takes_next = mode == EditMode::kOvertype || mode == EditMode::kDeleteForward;
  // Overtyping and deleting forward take the character at the offset, so the range covers it and
  // an opening object there already blocks them.
  context.blocked = InsideObjectRange(text, {offset, takes_next ? offset + 1 : offset});
  if (context.blocked) {
    context.allowed = false;
    return context;
  }
  if (before) context.section_before = InsideObjectRange(text, {offset - 1, offset});

  context.mark_here = IsQuotedCode(here, RecordType::kQuoteMark);
  // In a blank quoted line the line end stands behind the mark, so look one place further.
  context.quoted_line_end_here = IsQuotedCode(context.mark_here ? text.At(offset + 1) : here, RecordType::kLineEnd);
  const auto begins = [&](BlockKind kind) {
    return here && here->kind() == kind && !(before && before->kind() == kind);
  };
  context.starts_quoted_text = begins(BlockKind::kQuoted);
  context.starts_signature = begins(BlockKind::kSignature);
  if (!context.section_before) {
    context.mark_before = IsQuotedCode(before, RecordType::kQuoteMark);
    context.quoted_line_end_before = IsQuotedCode(before, RecordType::kLineEnd);
  }

  const bool own_here = !here || IsOwnText(here->kind());
  const bool own_before = !before || (!context.section_before && IsOwnText(before->kind()));
  // A missing neighbour counts as own text. Inserting needs own text on one side only, so one can
  // type at the border of a quotation; the other modes need it where they take a character.
  context.allowed = mode == EditMode::kDeleteBackward ? own_before : takes_next ? own_here : own_here || own_before;
  return context;
}

BlockKind ClassAt(const TextModel& text, TextOffset offset) {
  const std::optional<TextRecord> here = text.At(offset);
  if (here && here->type == RecordType::kListEnd) return BlockKind::kPlain;
  // At the end of the text the last record decides, so typing behind a signature stays in it.
  const std::optional<TextRecord> record = here ? here : text.Before(text.size());
  return record && record->kind() == BlockKind::kSignature ? BlockKind::kSignature : BlockKind::kPlain;
}

bool EndsInText(const TextModel& text, TextOffset offset) {
  const std::optional<TextRecord> before = text.Before(offset);
  return before && !EndsLine(before->type) && before->type != RecordType::kQuoteMark;
}

bool LineEndBetweenKinds(TextModel& text, TextOffset offset) {
  const std::optional<TextRecord> here = text.At(offset);
  if (!here || !EndsInText(text, offset)) return false;
  const BlockKind kind_before = text.Before(offset)->kind();
  if (kind_before == here->kind()) return false;
  // The line end takes the kind of the text before it, since it closes that text's line.
  InsertCodeAt(text, offset, RecordType::kLineEnd, kind_before);
  return true;
}

void RenewQuoteMarks(TextModel& text, TextRange range) {
  struct Edit {
    TextOffset offset;
    bool inserts;
  };
  // Edits are only collected in the first pass and then applied from last to first, so that
  // neither the iteration nor the offsets still to be used are disturbed.
  std::vector<Edit> edits;
  bool at_line_start = true, after_quoted = false;
  for (const TextRecord& record : text.Records({LineStart(text, range.begin), NextLineStart(text, range.end)})) {
    if (at_line_start && NeedsQuoteMark(record)) edits.push_back({record.offset, true});
    if (IsQuotedCode(record, RecordType::kQuoteMark)) {
      const std::optional<TextRecord> next = text.At(record.end());
      const bool quotes_nothing = !next || !IsQuoted(next->kind());
      // A mark goes when no quoted record follows it, or when it stands within a line after quoted
      // text: in ">joined >lines" that is the second one, at offset 8.
      if (quotes_nothing || (!at_line_start && after_quoted)) edits.push_back({record.offset, false});
    }
    at_line_start = EndsLine(record.type);
    after_quoted = IsQuoted(record.kind());
  }

  const UndoLog::Group group(UndoLog::Of(text));
  for (auto edit = edits.rbegin(); edit != edits.rend(); ++edit) {
    if (edit->inserts)
      InsertCodeAt(text, edit->offset, RecordType::kQuoteMark, BlockKind::kQuotedInReply);
    else
      text.Erase({edit->offset, edit->offset + 1});
  }
}

std::optional<TextRange> UnquoteBlock(TextModel& text, TextOffset offset) {
  std::optional<TextRecord> record = text.At(offset);
  if (!record || !IsQuoted(record->kind())) record = text.Before(offset);
  if (!record || !IsQuoted(record->kind())) return {};

  const auto has_kind = [&](const std::optional<TextRecord>& other) {
    return other && other->kind() == record->kind();
  };
  // The run holds one kind only: where kQuoted meets kQuotedInReply, it ends.
  TextRange block{record->offset, record->offset};
  while (has_kind(text.Before(block.begin))) --block.begin;
  while (has_kind(text.At(block.end))) ++block.end;
  text.ChangeKind(block, BlockKind::kPlain);
  return block;
}

}  // namespace mailapp
