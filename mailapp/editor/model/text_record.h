// What a text is made of: runs of characters and codes, each with the attributes that its characters share.
//
// Places in a text are offsets from its start. A character counts one, and so does every code and inline object.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "message/html/text_format.h"

namespace mailapp {

class InlineObject;
using message::TextFormat;

using TextOffset = std::size_t;
inline constexpr TextOffset kTextEnd = TextOffset(-1);

// From `begin` up to, but not including, `end`.
struct TextRange {
  TextOffset begin = 0, end = 0;

  std::size_t size() const { return end - begin; }
  bool empty() const { return end <= begin; }
  bool Contains(TextOffset offset) const { return begin <= offset && offset < end; }
  bool operator==(const TextRange&) const = default;
};
inline constexpr TextRange kWholeText{0, kTextEnd};

enum class RecordType : std::uint8_t {
  kLineEnd = 2,
  kTab = 3,
  kHangingTab = 4,  // The paragraph's further lines begin below it.
  kPageBreak = 5,
  kListEnd = 6,  // Closes header lines; in signature text it marks where the signature begins.
  kLiteral = 7,  // A character that can't be shown.
  kQuoteMark = 8,
  kLineObject = 9,   // An object on a line of its own.
  kPageObject = 10,  // An object that stands for a page break.
  kLinkObject = 11,  // An object within a line.
  kText = 12,
};

constexpr bool IsObject(RecordType type) { return type >= RecordType::kLineObject && type <= RecordType::kLinkObject; }
constexpr bool EndsLine(RecordType type) {
  using enum RecordType;
  return type == kLineEnd || type == kPageBreak || type == kListEnd || type == kLineObject || type == kPageObject;
}
// These two divide a text into its sections. Deleting a selection leaves them in place.
constexpr bool IsListEnd(RecordType type) { return type == RecordType::kListEnd || type == RecordType::kPageObject; }

enum class BlockKind : std::uint8_t {
  kPlain = 1,
  kQuotedInReply = 2,  // Each line begins with a quotation mark record.
  kQuoted = 3,         // Has its quotation marks as ordinary characters.
  kHeaderLines = 4,
  kSignature = 5,
};

constexpr bool IsQuoted(BlockKind kind) { return kind == BlockKind::kQuotedInReply || kind == BlockKind::kQuoted; }
// The writer's own text, which may be changed without a question.
constexpr bool IsOwnText(BlockKind kind) { return kind == BlockKind::kPlain || kind == BlockKind::kSignature; }

using LanguageId = std::uint16_t;
inline constexpr LanguageId kAnyLanguage = 0;
inline constexpr LanguageId kNoProofing = 1024;
inline constexpr LanguageId kLanguageNotSet = 0xFFFF;  // The spelling options name the language.

enum class SpellMark : std::uint8_t { kNone, kError, kIgnored };

struct TextAttributes {
  BlockKind kind = BlockKind::kPlain;
  SpellMark mark = SpellMark::kNone;  // Only text and literals carry one.
  bool rot13 = false;                 // The letters were rotated after they were written.
  bool was_quoted = false;            // Until the writer edited it.
  LanguageId language = kLanguageNotSet;
  std::optional<TextFormat> format = {};  // Only formatted text has one; its line ends are kLineEnd records.

  bool operator==(const TextAttributes&) const = default;
};

// One run or one code as it is read. It is valid until the text changes. A long run may come in several records, and
// may be cut anywhere, even inside a word.
struct TextRecord {
  RecordType type = RecordType::kText;
  TextOffset offset = 0;
  // The characters of a run. A code has one: a tab, a form feed, '>', the literal itself, or else a carriage return.
  std::string_view text;
  TextAttributes attributes;
  InlineObject* object = nullptr;

  std::size_t size() const { return text.size(); }
  TextOffset end() const { return offset + text.size(); }
  BlockKind kind() const { return attributes.kind; }
  bool is_text() const { return type == RecordType::kText; }
};

}  // namespace mailapp
