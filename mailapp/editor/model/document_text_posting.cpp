// A writer's text on its way into a message.
#include <algorithm>
#include <functional>

#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/words.h"

namespace mailapp {
namespace {

using message::CharsetConverter;
using message::PostingConverter;
using Element = message::WrittenText::Element;

// In characters. Nearer to the right margin, the window lets no line begin below a tab.
constexpr int kLeastRoomBelowTab = 10;

constexpr int kLongLine = 160;  // In half characters. Longer lines are reported before they are sent.

// Behind the section that an attachment shows its content in, or behind the attachment itself while it is closed.
TextOffset EndOfPart(const TextModel& text, const InlineObject& part) {
  const TextOffset behind = part.offset() + 1;
  if (!part.GuardsSection()) return behind;
  const auto after =
      std::ranges::lower_bound(text.objects(), behind, {}, [](const auto& each) { return each->offset(); });
  const auto next =
      std::find_if(after, text.objects().end(), [&](const auto& other) { return other->id() == part.id(); });
  return next != text.objects().end() && (*next)->type() == ObjectType::kSectionEnd ? (*next)->offset() + 1 : behind;
}

// Walks what is posted, in order: the records, and the places where the window breaks a line.
void WalkPosted(const TextModel& text, const std::function<void(const TextRecord&)>& on_record,
                const std::function<void(TextOffset)>& on_wrap) {
  const std::vector<TextOffset> breaks = SoftBreaksOf(text, kWholeText);
  for (TextOffset offset = 0; offset < text.size();) {
    const auto next_break = std::ranges::upper_bound(breaks, offset);
    const TextOffset line_end = next_break == breaks.end() ? text.size() : *next_break;
    bool wraps = next_break != breaks.end();
    for (const TextRecord& record : text.Records({offset, line_end})) {
      on_record(record);
      offset = record.end();
      if (!record.object || !record.object->GetPostedPart()) continue;
      offset = EndOfPart(text, *record.object);
      wraps = false;
      break;
    }
    if (wraps) on_wrap(offset);
  }
}

class Scanner {
 public:
  Scanner(const DocumentText& text, bool with_mime) : text_(text), with_mime_(with_mime) {}

  PostingConverter::Scan Run() {
    WalkPosted(
        text_, [this](const TextRecord& record) { Add(record); }, [this](TextOffset offset) { EndLine(offset); });
    EndLine(text_.size());
    return scan_;
  }

 private:
  void Add(const TextRecord& record) {
    if (record.object) scan_.transfer = std::max(scan_.transfer, record.object->GetEncodingLevel(with_mime_));
    if (EndsLine(record.type)) return EndLine(record.offset);
    if (column_ == 0) line_start_ = record.offset;
    is_quoted_ = IsQuoted(record.kind());
    if (record.type == RecordType::kTab || record.type == RecordType::kHangingTab) {
      column_ = text_.NextTabColumn(column_);
      return;
    }
    for (std::size_t index = 0; index < record.size(); ++index) {
      const char character = record.text[index];
      column_ += 2;
      if (character != ' ') width_ = column_;
      if (std::uint8_t(character) >= 0x80) AddEightBit(character, record.offset + index);
    }
  }

  void AddEightBit(char character, TextOffset offset) {
    scan_.has_eight_bit = true;
    if (scan_.odd_place) return;
    // With MIME, every character of the screen can be sent; only the few codes without a meaning are odd.
    if (with_mime_ && CharsetConverter::Classify(character, CharsetConverter::kScreen, CharsetConverter::kUtf8) !=
                          CharsetConverter::kControl)
      return;
    scan_.odd_character = character;
    scan_.odd_place = {offset, offset + 1};
  }

  void EndLine(TextOffset end) {
    if (!scan_.long_line && width_ > kLongLine && !is_quoted_) scan_.long_line = {line_start_, end};
    column_ = width_ = 0;
  }

  const DocumentText& text_;
  const bool with_mime_;
  PostingConverter::Scan scan_;
  TextOffset line_start_ = 0;
  int column_ = 0, width_ = 0;  // In half characters; the width leaves out the blanks at the end.
  bool is_quoted_ = false;
};

void AddCharacters(std::vector<Element>& elements, std::string_view characters, bool is_flush) {
  if (elements.empty() || elements.back().kind != Element::kText) elements.push_back({.is_flush = is_flush});
  elements.back().text += characters;
}

void AddRecord(std::vector<Element>& elements, const TextRecord& record, std::string_view quote_mark) {
  const bool is_flush = record.kind() != BlockKind::kPlain;
  const auto add = [&](Element::Kind kind, message::PostedPart* part = nullptr) {
    elements.push_back({kind, {}, part, is_flush});
  };
  switch (record.type) {
    case RecordType::kText:
    case RecordType::kLiteral:
      return AddCharacters(elements, record.text, is_flush);
    case RecordType::kQuoteMark:
      return AddCharacters(elements, quote_mark, is_flush);
    case RecordType::kLinkObject:
      return AddCharacters(elements, record.object->GetText().text, is_flush);
    case RecordType::kLineEnd:
      return add(Element::kParagraphEnd);
    case RecordType::kTab:
      return add(Element::kTab);
    case RecordType::kHangingTab:
      return add(Element::kHangingTab);
    case RecordType::kPageBreak:
      return add(Element::kPageBreak);
    case RecordType::kListEnd:
      return add(Element::kSignature);
    case RecordType::kLineObject:
    case RecordType::kPageObject:
      if (message::PostedPart* const part = record.object->GetPostedPart()) add(Element::kPart, part);
      return;
  }
}

}  // namespace

PostingConverter::Scan DocumentText::ScanForSending(bool with_mime) const { return Scanner(*this, with_mime).Run(); }

message::WrittenText DocumentText::GetWrittenText() const {
  const RulerSpec columns = RulerSpec::Of(ruler_);
  message::WrittenText written;
  // A margin that all lines share isn't posted.
  const int edge = std::min(columns.left, columns.indent);
  written.first_indent = std::size_t(columns.left - edge);
  written.left_indent = std::size_t(columns.indent - edge);
  // The lines of a paragraph that begin further left have a stop where the others begin.
  if (columns.indent != columns.left) written.tab_stops.push_back(written.first_indent + written.left_indent);
  for (RulerMarker stop = ruler_.NextTabAfter(1); stop; stop = ruler_.NextTabAfter(stop.position + 1))
    written.tab_stops.push_back(std::size_t(stop.position / ruler_.grid() - edge));
  std::ranges::sort(written.tab_stops);

  int column = 2 * columns.left, hanging_indent = 0;  // In half characters.
  WalkPosted(
      *this,
      [&](const TextRecord& record) {
        AddRecord(written.elements, record, quote_mark());
        const bool is_tab = record.type == RecordType::kTab || record.type == RecordType::kHangingTab;
        column = is_tab ? NextTabColumn(column) : column + 2 * int(record.size());
        if (record.type == RecordType::kHangingTab) {
          if (column / 2 + kLeastRoomBelowTab <= columns.right)
            hanging_indent = column;
          else
            written.elements.back().kind = Element::kTab;
        }
        if (EndsLine(record.type)) column = 2 * columns.left, hanging_indent = 0;
      },
      [&](TextOffset offset) {
        column = hanging_indent ? hanging_indent : 2 * columns.indent;
        // The recipient could not follow an address that goes on in the next line.
        if (!CutsWord(*this, offset)) written.elements.push_back({.kind = Element::kWrap});
      });
  return written;
}

}  // namespace mailapp
