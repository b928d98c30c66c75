/*
 * Turns the elements of a written text into the lines of a message body. The plain writer lays the
 * text out as the window shows it, with blanks for tabs and indents; the enriched one writes
 * paragraphs that the reader wraps anew. Both go through the elements once, convert characters by
 * ForWire just before output and note the line count where the signature begins.
 */
#include "message/posting/text_writers.h"

#include <algorithm>
#include <utility>

#include "message/body/charset_converter.h"
#include "platform/base/host_text.h"

namespace message {
namespace {

using Element = WrittenText::Element;

// Counted in characters before ForWire, so a line in UTF-8 may have more bytes.
constexpr std::size_t kEnrichedWidth = 80;

// The stops must be in ascending order. A column that is itself a stop moves on to the next:
// without stops, 8 leads to 16, and so does 10.
std::size_t NextTabStop(const WrittenText& text, std::size_t column) {
  const auto stop = std::ranges::upper_bound(text.tab_stops, column);
  return stop != text.tab_stops.end() ? *stop : (column / 8 + 1) * 8;
}

// A single "<" would open a command in enriched text.
std::string DoubleAngles(std::string_view text) {
  std::string doubled;
  for (char c : text) {
    doubled += c;
    if (c == '<') doubled += c;
  }
  return doubled;
}

// Cuts the line where it gets too long: at a blank, which the reader puts back, or else for good.
void FoldEnriched(LineWriter& out, std::string& line, WireCharset charset) {
  std::size_t done = 0;
  while (line.size() - done > kEnrichedWidth) {
    const std::string_view rest = std::string_view(line).substr(done);
    // A blank at index 80 still leaves 80 characters before it. One at index 0 doesn't count,
    // since cutting there would write an empty line, which reads as a lasting break.
    if (const std::size_t blank = rest.rfind(' ', kEnrichedWidth); blank != rest.npos && blank > 0) {
      out.Write(ForWire(rest.substr(0, blank), charset));
      out.Write("\r\n");
      done += blank + 1;
      continue;
    }
    // An odd run of angles before the cut means that it would split a pair: with three of them the
    // cut moves from 80 to 79.
    std::size_t cut = kEnrichedWidth;
    std::size_t angles = 0;
    while (angles < cut && rest[cut - 1 - angles] == '<') ++angles;
    cut -= angles % 2;  // "<<" stays together
    out.Write(ForWire(rest.substr(0, cut), charset));
    out.Write("\r\n\r\n");
    done += cut;
  }
  // The rest, at most 80 characters, waits for the next element. Of 200 characters without a
  // blank, 40 remain.
  line.erase(0, done);
}

}  // namespace

std::string ForWire(std::string_view characters, WireCharset charset) {
  const std::string sendable = ReplaceMissingCharacters(std::string(characters));
  return charset == WireCharset::kUtf8 ? Utf8FromWindows1252(sendable) : sendable;
}

std::optional<std::size_t> WritePlain(LineWriter& out, const WrittenText& text, TextElements elements,
                                      WireCharset charset) {
  std::optional<std::size_t> signature;
  std::size_t column = 0;
  std::size_t blanks = 0;          // at the end of the line, which are dropped where the window has wrapped it
  std::size_t hanging_indent = 0;  // 0 without a hanging tab
  bool at_start = true;            // of a line
  bool is_wrapped = false;         // the line goes on with a paragraph
  // Sets the column before the first characters are written, so that a leading tab counts from the
  // indent. On wrapped lines a hanging tab goes before the flush edge.
  const auto begin_line = [&](const Element& element) {
    if (!at_start) return;
    const std::size_t indent = is_wrapped ? text.left_indent : text.first_indent;
    column = is_wrapped && hanging_indent ? hanging_indent : element.is_flush ? 0 : indent;
  };
  const auto write = [&](std::string_view characters) {
    if (characters.empty()) return;
    // The indent is written only once characters follow, so an empty line stays empty.
    if (at_start) out.WriteRepeated(column, ' ');
    at_start = false;
    column += characters.size();
    // Without any other character than blanks this is npos + 1, which is 0. For "ab  " it is 2,
    // and two blanks are held back.
    const std::size_t end = characters.find_last_not_of(' ') + 1;
    if (end > 0) {
      out.WriteRepeated(std::exchange(blanks, 0), ' ');
      out.Write(ForWire(characters.substr(0, end), charset));
    }
    blanks += characters.size() - end;
  };
  const auto end_line = [&] {
    out.Write("\r\n");
    at_start = true;
    blanks = 0;
  };
  for (const Element& element : elements) {
    begin_line(element);
    switch (element.kind) {
      case Element::kText:
        write(element.text);
        break;
      case Element::kPageBreak:
        write("\f");
        break;
      case Element::kTab:
      case Element::kHangingTab:
        // Tabs become blanks and are held back like others. After the call the column is the stop
        // itself, which the hanging indent then takes over.
        write(std::string(NextTabStop(text, column) - column, ' '));
        if (element.kind == Element::kHangingTab) hanging_indent = column;
        break;
      case Element::kWrap:
        end_line();
        is_wrapped = true;
        break;
      case Element::kParagraphEnd:
        // Blanks that were typed at the end of a paragraph are kept, such as the one in "-- ".
        // They must go out before end_line forgets them.
        out.WriteRepeated(blanks, ' ');
        end_line();
        is_wrapped = false;
        hanging_indent = 0;
        break;
      case Element::kSignature:
        signature = out.counts().lines;
        break;
      case Element::kPart:
        break;
    }
  }
  out.WriteRepeated(blanks, ' ');
  return signature;
}

std::optional<std::size_t> WriteEnriched(LineWriter& out, TextElements elements, WireCharset charset) {
  std::optional<std::size_t> signature;
  std::string line;
  bool is_first = true;
  for (const Element& element : elements) {
    switch (element.kind) {
      case Element::kText:
        line += DoubleAngles(element.text);
        break;
      case Element::kPageBreak:
        line += '\f';
        break;
      case Element::kTab:
      case Element::kHangingTab:
        line += '\t';
        break;
      case Element::kParagraphEnd:
        out.Write(ForWire(line, charset));
        // The reader takes n line ends in a row as n - 1 breaks. The paragraph before has already
        // written two, so an empty one adds just one; at the very start it needs both.
        out.Write(line.empty() && !is_first ? "\r\n" : "\r\n\r\n");
        line.clear();
        break;
      case Element::kSignature:
        signature = out.counts().lines;
        break;
      case Element::kWrap:
      case Element::kPart:
        // The reader wraps lines itself. Skipping the end of the loop also leaves is_first as it
        // was.
        continue;
    }
    FoldEnriched(out, line, charset);
    is_first = false;
  }
  out.Write(ForWire(line, charset));
  return signature;
}

}  // namespace message
