// The changes that the user makes, and the checks that keep quoted and inspected text from being changed by accident.
#include <algorithm>

#include "core/base/busy_cursor.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/model/strings.h"
#include "mailapp/editor/model/text_clipboard.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/strings.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/text_spelling.h"
#include "mailapp/editor/view/view_document.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

namespace {

constexpr unsigned kRubOut = 0x7F;  // Ctrl+Backspace sends it.

// A missing record never matches, so callers may ask about either end of the text without checking
// first.
bool Is(const std::optional<TextRecord>& record, RecordType type) { return record && record->type == type; }
bool IsQuotedRecord(const std::optional<TextRecord>& record) { return record && IsQuoted(record->kind()); }

// The code that a typed character stands for, if any.
std::optional<RecordType> CodeFor(unsigned character) {
  // WM_CHAR carries the same tab with or without Shift, so the key state has to be asked for.
  if (character == '\t') return GetKeyState(VK_SHIFT) < 0 ? RecordType::kHangingTab : RecordType::kTab;
  // Ctrl+Enter arrives as a line feed, while plain Enter arrives as the carriage return below.
  if (character == '\n' || character == '\f') return RecordType::kPageBreak;
  if (character == '\r') return RecordType::kLineEnd;
  return {};
}

// The ends of quoted lines may be trimmed without a question, and so may their beginnings.
bool TrimsQuotedLine(EditMode mode, const EditContext& context) {
  if (mode == EditMode::kDeleteBackward) return context.quoted_line_end_here && !context.mark_here;
  return mode == EditMode::kDeleteForward &&
         (context.mark_before || context.mark_here || (context.quoted_line_end_before && context.quoted_line_end_here));
}

// True if the range holds a quote mark and stops just before a line end. DeleteSelection then
// takes that line end too.
bool EndsAtQuotedBreak(const TextModel& text, TextRange range) {
  if (!Is(text.At(range.end), RecordType::kLineEnd)) return false;
  for (const TextRecord& record : text.Records(range))
    if (record.type == RecordType::kQuoteMark) return true;
  return false;
}

}  // namespace

// ---- Checks

bool TextEngine::CheckWritable() const {
  if (!IsWritable()) MessageBeep();
  return IsWritable();
}

bool TextEngine::CheckSelectionEditable() const {
  if (!CheckWritable()) return false;
  const std::optional<GuardedSection> section = HasSelection() ? InsideObjectRange(text_, selection()) : std::nullopt;
  if (!section) return true;
  uikit::AlertWarnId(
      view_, section->is_image ? text::kDeletingImages : text::kDeletingInspectedText,
      uikit::AlertRequest(section->is_image ? text::kHighlightHasPartOfImage : text::kHighlightHasInspectedText));
  return false;
}

// Returns the context to edit with, or nothing if the edit is refused. Objects come first and
// can't be overridden. Quoted text passes if the caller allows it or only a line is trimmed.
// Otherwise the user is asked, and a yes turns the block into unquoted text before the edit goes
// on.
std::optional<EditContext> TextEngine::CheckEdit(EditMode mode, Quoted quoted) {
  const EditContext context = GetEditContext(text_, mode, caret_.offset);
  if (context.allowed) return context;
  const bool backward = mode == EditMode::kDeleteBackward;
  // Backspace changes what lies before the caret, so a section that ends there refuses it even
  // when the caret itself isn't blocked.
  if (const auto& section = context.blocked || !backward ? context.blocked : context.section_before) {
    uikit::AlertWarnId(
        view_, section->is_image ? text::kDisplayedImages : text::kInspectedText,
        uikit::AlertRequest(section->is_image ? text::kDisplayedImageIsFixed : text::kInspectedTextIsFixed));
    return {};
  }
  if (quoted == Quoted::kAllow || TrimsQuotedLine(mode, context)) return context;
  if (uikit::AlertAskId(view_, text::kEditor, uikit::AlertRequest(text::kChangeQuotedText)) != IDYES) return {};
  // Backspace at 20 acts on record 19, so that is the block to unquote, not the one that begins at
  // 20.
  UnquoteBlock(text_, backward ? caret_.offset - 1 : caret_.offset);
  // The old context described the block while it was still quoted, so its flags about marks and
  // line ends aren't handed on.
  return EditContext{};
}

// ---- What every edit ends with

// Keeps quoted and own text on separate lines, and each quoted line behind its mark.
void TextEngine::MendQuotedText(TextRange range) {
  // Looks at the records on both sides of an end of the range, since an edit can bring a quotation
  // against either side.
  const auto touches_quote = [&](TextOffset offset) {
    return IsQuotedRecord(text_.At(offset)) || IsQuotedRecord(text_.Before(offset));
  };
  if (touches_quote(range.begin) || touches_quote(range.end)) RenewQuoteMarks(text_, range);
}

void TextEngine::FinishEdit() {
  if (spelling_) spelling_->OnEdited();
  Refresh(Reveal::kWithMargin);
}

// ---- Typing

void TextEngine::OnChar(unsigned character, unsigned repeat) {
  // A repeated key and the deletion of a selection share one undo group. The loop stops at the
  // first character that is refused, so a question answered with no isn't asked again for every
  // repeat.
  const std::optional<RecordType> code = CodeFor(character);
  // Ctrl with a letter that has no command here types nothing, least of all a character that nobody can read.
  if ((character < ' ' && !code) || character == kRubOut || character > 0xFF) return;
  if (!CheckSelectionEditable()) return;
  const UndoLog::Group group(&undo_log());
  std::size_t typed = 0;
  while (typed < std::max(repeat, 1u) && (code ? InsertCodeRecord(*code) : InsertChar(char(character)))) ++typed;
  // Three characters typed up to offset 12 are reported as 9 to 12. The minimum keeps the unsigned
  // subtraction from wrapping below zero.
  if (spelling_ && typed) spelling_->OnTyped({caret_.offset - std::min(typed, caret_.offset), caret_.offset});
  Refresh(Reveal::kWithMargin);
}

// The new record takes the kind that ClassAt finds at the caret. The model's cursor does the
// inserting, and the caret follows it afterwards.
void TextEngine::InsertAtCaret(RecordType type, char character, bool needs_own_line) {
  const TextOffset start = caret_.offset;
  text_.set_kind(ClassAt(text_, start));
  text_.Seek(start);
  if (type == RecordType::kText)
    text_.InsertText({&character, 1});
  else
    text_.InsertCode(type, character);
  // Taken before the extra line end goes in, so that the caret stays behind the typed record and
  // not on the next line.
  const TextOffset end = text_.cursor();
  if (needs_own_line && !EndsLine(type)) text_.InsertCode(RecordType::kLineEnd);
  MoveCaret({end, true});
  // A quotation just before the insertion mustn't share its line with the writer's text. A record
  // that ends the line needs no such break.
  if (IsQuotedRecord(text_.Before(start)) && !EndsLine(type)) LineEndBetweenKinds(text_, start);
}

// What is typed over a part of a quotation gets a line of its own there. A question would come too late.
bool TextEngine::MakeWayForTyping() {
  // Returns whether a selection was deleted. Both insert methods use the answer to switch
  // overtyping off, since the deleted text has already made room.
  if (!DeleteSelection()) return false;
  if (!GetEditContext(text_, EditMode::kInsert, caret_.offset).allowed) InsertCodeRecord(RecordType::kLineEnd);
  return true;
}

bool TextEngine::InsertChar(char character) {
  const bool replaces_selection = MakeWayForTyping();
  // Only a text record is typed over. Before a tab or a line end the character is inserted, so
  // overtyping never joins two lines.
  const bool overtypes =
      !replaces_selection && GetEditorShell().IsOvertype() && Is(text_.At(caret_.offset), RecordType::kText);
  const std::optional<EditContext> context = CheckEdit(overtypes ? EditMode::kOvertype : EditMode::kInsert);
  if (!context) return false;
  // The old character goes last, since the new one takes its kind.
  InsertAtCaret(RecordType::kText, character, !overtypes && context->NeedsOwnLine());
  // The caret already stands behind the new character. Typing "o" at offset 1 of "cat" gives
  // "coat" with the caret at 2, and erasing 2 to 3 leaves "cot".
  if (overtypes) text_.Erase({caret_.offset, caret_.offset + 1});
  return true;
}

bool TextEngine::InsertCodeRecord(RecordType type) {
  // A line end deletes the selection directly, because MakeWayForTyping itself calls this method
  // with a line end and the two would otherwise call each other.
  const bool replaces_selection = type == RecordType::kLineEnd ? DeleteSelection() : MakeWayForTyping();
  const BlockKind kind = ClassAt(text_, caret_.offset);
  // A signature takes no page break. The change comes before the next check, so that it is handled
  // like Enter from here on.
  if (type == RecordType::kPageBreak && kind == BlockKind::kSignature) type = RecordType::kLineEnd;
  if (type == RecordType::kLineEnd && SplitQuotedText()) return true;

  const std::optional<TextRecord> here = text_.At(caret_.offset);
  // Typing a code over the same code of the same kind would change nothing, so the caret only
  // steps past it.
  const bool overtypes = !replaces_selection && GetEditorShell().IsOvertype() && Is(here, type) && here->kind() == kind;
  const std::optional<EditContext> context = CheckEdit(overtypes ? EditMode::kOvertype : EditMode::kInsert);
  if (!context) return false;
  if (overtypes)
    MoveCaret({caret_.offset + 1});
  else
    InsertAtCaret(type, 0, context->NeedsOwnLine());
  return true;
}

// Enter in quoted text opens a line of the writer's own there. Returns false anywhere else.
bool TextEngine::SplitQuotedText() {
  TextOffset at = caret_.offset;
  const std::optional<TextRecord> here = text_.At(at);
  if (!IsQuotedRecord(here) || InsideObjectRange(text_, {at, at})) return false;
  // Kept for the line end that closes the first half, so that it still belongs to the quotation.
  const TextAttributes quoted{.kind = here->kind(), .language = here->attributes.language};

  // At the end of a quoted line the new line goes below it, and right behind the mark it goes
  // above. Elsewhere the line is cut: with the caret after "abc" in a quoted "abcdef", "abc" and
  // "def" end up on quoted lines with an empty plain line between.
  if (here->type == RecordType::kLineEnd)
    ++at;
  else if (Is(text_.Before(at), RecordType::kQuoteMark) && text_.IsAtLineStart(at - 1))
    --at;
  text_.Seek(at);
  if (!text_.IsAtLineStart(at)) text_.InsertRecord(RecordType::kLineEnd, {}, quoted);
  at = text_.cursor();
  text_.set_kind(BlockKind::kPlain);
  text_.InsertCode(RecordType::kLineEnd);
  MoveCaret({at});
  // The range ends where the rest of the quotation begins, so that a second half that has lost its
  // mark is noticed.
  MendQuotedText({at, at + 1});
  return true;
}

// ---- Deleting

void TextEngine::DeleteRange(TextRange range, Direction direction) {
  // Every deletion by key or selection ends here. The caret goes to the beginning first, which
  // also drops the selection.
  MoveCaret({range.begin});
  text_.Seek(range.begin);
  const std::size_t size = text_.size();
  text_.Delete(range.size(), {.skip_list_ends = true, .stop_at_foreign_kinds = false});
  // The size tells whether anything went. If not, there is no seam to mend and nothing to tell the
  // undo log.
  if (text_.size() == size) return;
  if (direction == Direction::kBackward) undo_log().CaretFollowsDeletion();
  const TextOffset end = text_.cursor();
  LineEndBetweenKinds(text_, range.begin);
  // One past the cursor, so that the record that has moved up against the gap is covered as well.
  MendQuotedText({range.begin, end + 1});
}

bool TextEngine::DeleteSelection() {
  if (!HasSelection()) return false;
  TextRange range = selection();
  // A caret at the end of the selection counts as deleting backward, so that the undo log is told
  // as it is for Backspace.
  const Direction direction = caret_.offset == range.end ? Direction::kBackward : Direction::kForward;
  // With a mark at 10, text from 11 and the line end at 15, a selection of 10 to 15 grows to 16.
  // Otherwise an empty line would stay behind.
  if (EndsAtQuotedBreak(text_, range)) ++range.end;
  DeleteRange(range, direction);
  return true;
}

void TextEngine::DeleteBackward() {
  const std::optional<EditContext> context = caret_.offset ? CheckEdit(EditMode::kDeleteBackward) : std::nullopt;
  if (!context) return;
  // With the caret at 8 this is 7 to 8. The first case below makes it 6 to 8, the second 7 to 9.
  TextRange range{caret_.offset - 1, caret_.offset};
  // An empty quoted line goes as a whole, since its mark alone would come back.
  if (context->mark_before && IsQuotedRecord(text_.Before(range.begin)))
    --range.begin;
  else if (context->mark_before)
    ++range.end;
  DeleteRange(range, Direction::kBackward);
}

void TextEngine::DeleteForward() {
  const auto context = caret_.offset < text_.size() ? CheckEdit(EditMode::kDeleteForward) : std::nullopt;
  if (!context) return;
  // DeleteRange moves the caret and so clears this flag. It is put back at the end to keep the
  // caret on the line where it was shown.
  const bool at_line_end = caret_.at_line_end;
  TextRange range{caret_.offset, caret_.offset + 1};
  // With the caret at 8 and a mark there, 8 to 10 goes if a quoted line end is here. If not, the
  // mark stays and only 9 to 10 goes.
  if (context->mark_here) ++range.end;
  if (context->mark_here && !context->quoted_line_end_here) ++range.begin;
  DeleteRange(range, Direction::kForward);
  caret_.at_line_end = at_line_end;
}

void TextEngine::DeleteCharAt(Direction direction) {
  if (!CheckSelectionEditable()) return;
  const UndoLog::Group group(&undo_log());
  // A selection goes as a whole, whichever key was pressed.
  if (!DeleteSelection()) direction == Direction::kBackward ? DeleteBackward() : DeleteForward();
  FinishEdit();
}

// Without a selection DeleteCharAt would take the character after the caret, hence the check.
void TextEngine::ClearSelection() {
  if (HasSelection()) DeleteCharAt(Direction::kForward);
}

// ---- The clipboard

bool TextEngine::Copy() { return HasSelection() && TextClipboard::Get().Copy(text_, selection()); }

void TextEngine::Cut() {
  // The copy comes first, and if it fails the text stays.
  if (CheckSelectionEditable() && Copy()) ClearSelection();
}

bool TextEngine::CanPaste() const { return IsWritable() && TextClipboard::CanPaste(); }

void TextEngine::Paste() {
  // Pasting into a quotation asks nothing, but a blocked section still refuses it.
  if (!CheckSelectionEditable() || !CheckEdit(EditMode::kInsert, Quoted::kAllow) || !CanPaste()) return;
  const core::BusyCursor busy;
  const UndoLog::Group group(&undo_log());
  DeleteSelection();
  const TextOffset start = caret_.offset;
  text_.set_kind(ClassAt(text_, start));
  text_.Seek(start);
  TextClipboard::Get().Paste(text_, view_.document().SendsMime());
  MoveCaret({text_.cursor(), true});
  // The marks are renewed over all that was pasted, not only when its ends touch a quotation,
  // since quoted lines may lie anywhere within it.
  RenewQuoteMarks(text_, {start, caret_.offset});
  FinishEdit();
}

// ---- Other changes

void TextEngine::UndoStep(std::optional<TextOffset> (UndoLog::*step)()) {
  CancelSelection();
  // If the log has no offset to give, the caret stays where it is.
  if (const std::optional<TextOffset> offset = (undo_log().*step)()) MoveCaret({*offset});
  FinishEdit();
}

void TextEngine::Undo() { UndoStep(&UndoLog::Undo); }

void TextEngine::Redo() { UndoStep(&UndoLog::Redo); }

void TextEngine::OnRot13() {
  const UndoLog::Group group(&undo_log());
  if (!HasSelection()) {
    text_.Rot13(kWholeText);
  } else if (IsWritable()) {
    text_.Rot13(selection());
  } else {
    // In text that can't be written, the rotation is only for reading. The range is kept in
    // rotated_, and MoveCaret turns it back as soon as the caret moves. A second call on the same
    // selection restores the letters itself, since 13 and 13 make the whole alphabet, and then
    // forgets the range.
    text_.Rot13(selection(), true);
    rotated_ = rotated_ ? std::nullopt : std::optional(selection());
  }
  Refresh();
}

void TextEngine::RulerChanged(const RulerFormat& format) {
  // Saved before SetRuler replaces it, or undo would bring back the new ruler.
  undo_log().SaveRuler(text_);
  text_.SetRuler(format);
}

void TextEngine::InsertOnOwnLine(std::optional<POINT> at, const std::function<bool()>& insert) {
  if (!IsWritable()) return;
  MoveCaret(at ? layout().PositionAt(*at) : caret_);
  // Nothing is inserted into or below the signature. A drop there lands just before it.
  MoveCaret({std::min(caret_.offset, text_.SignatureStart())});
  const UndoLog::Group group(&undo_log());
  if (CheckEdit(EditMode::kInsert, Quoted::kAllow)) {
    TextOffset start = caret_.offset;
    // Right behind a mark the insertion goes before it, so that the mark stays with its quoted
    // line.
    if (Is(text_.Before(start), RecordType::kQuoteMark) && text_.IsAtLineStart(start - 1)) --start;
    text_.set_kind(BlockKind::kPlain);
    text_.Seek(start);
    if (insert()) {
      MoveCaret({text_.cursor()});
      // The line above is closed only once the insertion has succeeded, so a failure leaves no
      // stray line end. The line end takes the kind of the text that it closes.
      if (!text_.IsAtLineStart(start)) {
        text_.Seek(start);
        text_.InsertRecord(RecordType::kLineEnd, {}, {.kind = text_.Before(start)->kind()});
      }
      MendQuotedText({start, caret_.offset});
    }
  }
  FinishEdit();
}

void TextEngine::InsertFile(const std::string& path, std::optional<POINT> at) {
  InsertOnOwnLine(at, [&] { return text_.InsertFileObject(path); });
}

void TextEngine::InsertItems(const CopiedItems& items, std::optional<POINT> at) {
  InsertOnOwnLine(at, [&] {
    std::unique_ptr<InlineObject> object = GetObjectFactory().MakeItems(text_, items, view_.document().SendsMime());
    // The false tells InsertOnOwnLine that the text is unchanged.
    if (!object) return false;
    text_.InsertObject(std::move(object));
    return true;
  });
}

void TextEngine::ShowMimeNotice() {
  if (const std::optional<std::string> warning = notice_shown_ ? std::nullopt : text_.AskObjects()) {
    // Set before the alert opens, so that a call that comes in meanwhile doesn't show it twice.
    notice_shown_ = true;
    uikit::AlertWarnId(view_, text_.settings().is_mime ? text::kPostingWithMime : text::kPostingWithoutMime, *warning);
  }
  Reconfigure();
}

}  // namespace mailapp
