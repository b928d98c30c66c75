// What the editor must know before it changes a text: whether the place is quoted, or inside a section that an inline
// object guards, and how it stands to the lines around it.
#pragma once

#include <optional>

#include "mailapp/editor/model/text_model.h"

namespace mailapp {

struct GuardedSection {
  TextRange range;  // From the opening object to just after its section end.
  bool is_image = false;
};
// The first guarded section that the range reaches into without covering all of it. The places just before the opening
// object and just after the section end are outside.
std::optional<GuardedSection> InsideObjectRange(const TextModel& text, TextRange range,
                                                const InlineObject* ignore = nullptr);

enum class EditMode { kInsert, kOvertype, kDeleteBackward, kDeleteForward };

struct EditContext {
  bool allowed = true;                    // The text that the edit touches is the writer's own.
  std::optional<GuardedSection> blocked;  // The place is inside this section.
  // The character before the place belongs to this section, while the place itself doesn't.
  std::optional<GuardedSection> section_before;
  bool mark_before = false;             // A quotation mark record of quoted text precedes the place.
  bool mark_here = false;               // One stands at the place.
  bool quoted_line_end_before = false;  // A line end of quoted text precedes the place.
  bool quoted_line_end_here = false;    // One stands at the place, or follows the quotation mark there.
  bool starts_quoted_text = false;      // Text of kind kQuoted begins at the place.
  bool starts_signature = false;

  // What is typed here needs a line end behind it, to keep it apart from the text that follows.
  bool NeedsOwnLine() const { return mark_here || starts_quoted_text || starts_signature; }
};
EditContext GetEditContext(const TextModel& text, EditMode mode, TextOffset offset);

// The kind for what the user types at the offset: kSignature inside the signature, else kPlain.
BlockKind ClassAt(const TextModel& text, TextOffset offset);

// Whether the line has something other than its quotation mark just before the offset.
bool EndsInText(const TextModel& text, TextOffset offset);

// After a deletion: when text of two kinds now meets within one line at the offset, inserts a line end there and
// returns true.
bool LineEndBetweenKinds(TextModel& text, TextOffset offset);

// Makes every line of kind kQuotedInReply that touches the range begin with one quotation mark record, and removes
// those in the middle of quoted lines. Call it after an edit, inside the edit's undo group.
void RenewQuoteMarks(TextModel& text, TextRange range);

// Makes the run of quoted lines around the offset ordinary text, and returns it; none if the place isn't quoted.
std::optional<TextRange> UnquoteBlock(TextModel& text, TextOffset offset);

}  // namespace mailapp
