// Inserting strings, lines and the text of messages.
#include <algorithm>
#include <utility>

#include "core/base/busy_cursor.h"
#include "core/base/prompts.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/model/strings.h"
#include "mailapp/editor/model/text_model.h"
#include "mailapp/editor/model/undo_log.h"
#include "message/body/part_data.h"
#include "message/header/encoded_words.h"
#include "message/html/html_reader.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

using message::CharsetConverter;

constexpr std::string_view kDashEscape = "- ";

bool IsPrintableAscii(char c) { return c >= ' ' && c < '\x7F'; }

// How many characters at the start need no conversion.
std::size_t PlainPrefix(std::string_view characters, int charset) {
  // In other charsets even a plain letter must pass through the converter: in UTF-8 an accent may
  // follow an 'e' and join it.
  if (charset != CharsetConverter::kLatin1 && charset != CharsetConverter::kUnlabelled &&
      charset != CharsetConverter::kUsAscii)
    return 0;
  const char *const begin = characters.data(), *const end = begin + characters.size();
  const char* c = begin;
  while (c != end && IsPrintableAscii(*c)) ++c;
  return std::size_t(c - begin);
}

}  // namespace

// The kind comes from kind_, the language from resumed_language_ or the neighbouring text, and
// was_quoted from the character behind the cursor, so it is false at the end of the text. A
// spelling mark is taken over when both neighbours have the same one, so typing at the edge of a
// marked word doesn't extend the mark.
TextAttributes TextModel::InsertionAttributes() const {
  TextAttributes attributes{.kind = kind_, .language = resumed_language_.value_or(LanguageAt(cursor_))};
  const std::optional<TextRecord> after = At(cursor_);
  attributes.was_quoted = after && after->is_text() && after->attributes.was_quoted;
  // A marked word stays one marked word until it is checked again.
  if (after && after->attributes.mark != SpellMark::kNone && cursor_ > 0 &&
      Before(cursor_)->attributes.mark == after->attributes.mark)
    attributes.mark = after->attributes.mark;
  return attributes;
}

// A surplus call leaves the level at 0.
void TextModel::PopDashEscape() {
  if (dash_levels_ > 0) --dash_levels_;
}

std::size_t TextModel::InsertEscaped(std::string_view characters, const TextAttributes& attributes) {
  const TextOffset start = cursor_;
  // This looks at the first character alone, so callers must hand over text without line ends
  // inside. The line start is tested once, before the loop, because the first "- " already moves
  // the cursor away from it.
  if (dash_levels_ > 0 && characters.starts_with('-') && (cursor_ == 0 || EndsLine(Before(cursor_)->type)))
    for (int level = 0; level < dash_levels_; ++level) Put(RecordType::kText, kDashEscape, attributes);
  Put(RecordType::kText, characters, attributes);
  // The escapes count too: "-a" at two levels becomes "- - -a" and returns 6.
  return cursor_ - start;
}

std::size_t TextModel::InsertText(std::string_view characters) {
  // Groups the escapes and the text for undo.
  const UndoLog::Group group(undo_log_);
  return InsertEscaped(characters, InsertionAttributes());
}

void TextModel::InsertCode(RecordType type, char literal) { InsertRecord(type, {&literal, 1}, InsertionAttributes()); }

void TextModel::InsertRecord(RecordType type, std::string_view characters, const TextAttributes& attributes) {
  // An object type needs the object itself, which these arguments can't carry; InsertObject takes
  // those.
  if (IsObject(type)) return;
  // Once set, the flag stays set. Text without a language, or with kNoProofing, doesn't set it.
  language_written_ =
      language_written_ || (attributes.language != kLanguageNotSet && attributes.language != kNoProofing);
  if (type == RecordType::kText)
    InsertEscaped(characters, attributes);
  else
    Put(type, characters, attributes);
}

InlineObject& TextModel::InsertObject(std::unique_ptr<InlineObject> object, RecordType type) {
  // The reference is taken before the pointer moves into the text, which owns the object from then
  // on. The pointer must not be null.
  InlineObject& inserted = *object;
  Put(type, {}, InsertionAttributes(), std::move(object));
  return inserted;
}

void TextModel::InsertLinked(std::string_view characters, const TextAttributes& attributes) {
  while (settings_.link_addresses && !characters.empty()) {
    std::optional<ObjectFactory::FoundLink> found = GetObjectFactory().FindLink(*this, characters);
    // A link of length 0 would let the loop run on without using up characters.
    if (!found || !found->link || found->length == 0) break;
    InsertEscaped(characters.substr(0, found->start), attributes);
    Put(RecordType::kLinkObject, {}, attributes, std::move(found->link));
    // A length that reaches past the end is cut; the start must lie within the characters, as
    // substr above requires.
    characters.remove_prefix(std::min(found->start + found->length, characters.size()));
  }
  InsertEscaped(characters, attributes);
}

void TextModel::InsertControl(char character, const TextAttributes& attributes) {
  if (character == '\t') return Put(RecordType::kTab, {}, attributes);
  // The character is kept in the record, so "\x01" is still there as a code with the value 1.
  if (character != '\f') return Put(RecordType::kLiteral, {&character, 1}, attributes);
  std::unique_ptr<InlineObject> object;
  if (settings_.page_breaks_as_objects) object = GetObjectFactory().MakePageBreak(*this);
  // When no object is wanted, or the factory makes none, the form feed becomes an ordinary page
  // break record.
  const RecordType type = object ? RecordType::kPageObject : RecordType::kPageBreak;
  Put(type, {}, attributes, std::move(object));
}

// Printable ASCII is copied in runs where the charset allows it; the converter gets first say on
// the rest, and what it declines is mapped alone or becomes a code. The caller owns the converter,
// which carries an unfinished character from one call to the next: "caf\xC3" followed by "\xA9"
// gives one accented letter.
std::size_t TextModel::InsertConverted(std::string_view characters, int charset, CharsetConverter& converter,
                                       const TextAttributes& attributes) {
  const UndoLog::Group group(undo_log_);
  std::size_t missing = 0;
  CharsetConverter::Converted gathered;
  // Gathered text must go in before a code does, or the two would change places. Gathering also
  // lets the link search see an address whole, though it was converted in pieces.
  const auto flush = [&] { InsertLinked(std::exchange(gathered.text, {}), attributes); };
  while (!characters.empty()) {
    const std::size_t plain = PlainPrefix(characters, charset);
    gathered.text += characters.substr(0, plain);
    characters.remove_prefix(plain);
    if (characters.empty()) break;

    char character = characters.front();
    characters.remove_prefix(1);
    const bool is_taken = converter.Step(character, charset, CharsetConverter::kScreen, gathered);
    // The flag is reset after it is read, so one bad character isn't counted again at the next
    // step.
    missing += !std::exchange(gathered.clean, true);
    if (is_taken) continue;
    // Only the pair makes a line end. A carriage return or line feed alone falls through and
    // becomes a literal code: "b\rc\nd" has two of them.
    if (character == '\r' && characters.starts_with('\n')) {
      characters.remove_prefix(1);
      flush();
      Put(RecordType::kLineEnd, {}, attributes);
      continue;
    }
    const CharsetConverter::Mapped mapped = CharsetConverter::MapChar(character, charset, CharsetConverter::kScreen);
    missing += mapped >= CharsetConverter::kMissing;
    const bool is_control = character == '\t' || character == '\f' || character == '\r' || character == '\n';
    // These four become codes whatever the mapping says. Any other character that is mapped
    // neither plain nor shifted is kept as a literal code.
    if (!is_control && (mapped == CharsetConverter::kPlain || mapped == CharsetConverter::kShift)) {
      gathered.text += character;
    } else {
      flush();
      InsertControl(character, attributes);
    }
  }
  // Finishes what is whole and leaves a character that is still incomplete in the converter, for
  // the next call.
  converter.FlushWhole(gathered);
  missing += !gathered.clean;
  flush();
  return missing;
}

std::size_t TextModel::InsertConverted(std::string_view characters, int charset) {
  const UndoLog::Group group(undo_log_);
  CharsetConverter converter;
  const TextAttributes attributes = InsertionAttributes();
  const std::size_t missing = InsertConverted(characters, charset, converter, attributes);
  // No further piece will come for this local converter, so what it still holds is forced out
  // here, with the attributes found before the first insertion.
  const CharsetConverter::Converted rest = converter.Flush();
  InsertLinked(rest.text, attributes);
  return missing + !rest.clean;
}

std::size_t TextModel::InsertLine(std::string_view line) {
  const UndoLog::Group group(undo_log_);
  const TextOffset start = cursor_;
  InsertConverted(line);
  InsertCode(RecordType::kLineEnd);
  // Counts the line end and any dash escapes as well: "ab" gives 3.
  return cursor_ - start;
}

void TextModel::InsertUnchecked(std::string_view characters) {
  // The language must be read before the override is set, or it would come back as kNoProofing.
  const LanguageId language = InsertionAttributes().language;
  resumed_language_ = kNoProofing;
  InsertConverted(characters);
  // Without this, the next insertion would take kNoProofing from the character before the cursor.
  resumed_language_ = language;
}

namespace {

// Many mailers write UTF-8 into their headers as it is.
void InsertHeaderLine(TextModel& text, std::string_view line) {
  // A line that comes back changed held raw UTF-8; an unchanged one goes in unlabelled.
  const bool is_utf8 = message::ConvertRawUtf8(line) != line;
  text.InsertConverted(line, is_utf8 ? CharsetConverter::kUtf8 : CharsetConverter::kUnlabelled);
  text.InsertCode(RecordType::kLineEnd);
}

}  // namespace

std::size_t TextModel::InsertLines(std::span<const std::string> lines, TextOffset offset, bool as_header) {
  const UndoLog::Group group(undo_log_);
  Seek(offset);
  // Read after Seek, which cuts an offset beyond the end to the text.
  const TextOffset start = cursor_;
  const BlockKind kind = kind_;
  if (as_header) kind_ = BlockKind::kHeaderLines;
  // Must follow Seek, because it sets aside the objects behind the cursor as it stands now.
  const Insertion insertion(*this);
  for (const std::string& line : lines) InsertHeaderLine(*this, line);
  // The closing code is inserted before the kind is restored, so it has the kind of the lines, and
  // it counts in the result.
  InsertCode(settings_.writer_text ? RecordType::kLineEnd : RecordType::kListEnd);
  kind_ = kind;
  return cursor_ - start;
}

bool TextModel::InsertFileObject(const std::string& path) {
  ObjectFactory::File file;
  {
    // The inner block ends the busy cursor before a prompt can appear.
    const core::BusyCursor busy;
    // Stays in force after the call, so later insertions are plain too.
    kind_ = BlockKind::kPlain;
    file = GetObjectFactory().MakeFile(*this, path);
  }
  if (file.is_empty)
    core::GetPrompts().Show({.title = LoadString(text::kImportFromFile), .lines = {LoadString(text::kFileIsEmpty)}});
  if (!file.object) return false;
  InsertObject(std::move(file.object));
  return true;
}

// Removes what lies between an earlier Position() and the cursor; text behind the cursor stays.
void TextModel::DropFrom(std::size_t position) { Erase({position, cursor_}); }

std::size_t TextModel::AddText(std::string_view characters, int charset, CharsetConverter& converter) {
  return InsertConverted(characters, charset, converter, InsertionAttributes());
}

void TextModel::AddRun(const message::HtmlRun& run) {
  TextAttributes attributes = InsertionAttributes();
  attributes.format = run.format;
  const TextFormat::Kind kind = run.format.kind();
  if (kind == TextFormat::kLineEnd) return Put(RecordType::kLineEnd, {}, attributes);
  // Without link_addresses, a link's text goes in below like that of other runs.
  if (settings_.link_addresses && (kind == TextFormat::kLink || kind == TextFormat::kImageLink))
    return InsertLink(run, attributes);
  CharsetConverter converter;
  InsertConverted(run.text, CharsetConverter::kUnlabelled, converter, attributes);
}

// An object is never broken, but a link is wrapped like other text. So each of its words becomes one, and so does each
// piece of a long address.
void TextModel::InsertLink(const message::HtmlRun& run, const TextAttributes& attributes) {
  constexpr std::size_t kLongestPiece = 24, kMostPieces = 200;
  // Up to 4800 characters a piece has at most 24; a text of 10000 allows 50, which holds down the
  // number of objects.
  const std::size_t longest = std::max(kLongestPiece, run.text.size() / kMostPieces);
  for (std::string_view left = run.text; !left.empty();) {
    // Blanks go in as plain text between the links. If nothing but blanks is left, the minimum
    // takes them all, and the empty piece below ends the loop.
    const std::size_t blanks = std::min(left.find_first_not_of(' '), left.size());
    InsertEscaped(left.substr(0, blanks), attributes);
    left.remove_prefix(blanks);
    std::string_view piece = left.substr(0, longest);
    // Normally a piece ends at the first blank, so "read the page" makes three links to the same
    // target. In a very long text it ends at the last blank that fits, so that several words share
    // one object. Without a blank the piece keeps its full length.
    piece = piece.substr(0, longest > kLongestPiece ? piece.rfind(' ') : piece.find(' '));
    left.remove_prefix(piece.size());
    if (piece.empty()) break;
    if (std::unique_ptr<InlineObject> link = GetObjectFactory().MakeLink(*this, piece, run.link))
      Put(RecordType::kLinkObject, {}, attributes, std::move(link));
    else
      InsertEscaped(piece, attributes);
  }
}

void TextModel::AddHeaderLines(std::span<const std::string> lines, bool with_end_mark) {
  if (with_end_mark) {
    InsertLines(lines, cursor_, true);
    return;
  }
  // These lines take the current kind, and no closing code follows them.
  for (const std::string& line : lines) InsertHeaderLine(*this, line);
}

// Call this before adding text: both settings are consulted during insertion, and text already
// present isn't converted.
void TextModel::BeginFilling(const Filling& filling) {
  settings_.link_addresses = filling.for_reading;
  settings_.page_breaks_as_objects = filling.is_article;
}

}  // namespace mailapp
