/*
 * Cuts a pattern at its percent escapes into pieces and puts them at the top of a text or joins
 * them into lines. The pieces keep values apart from the pattern's own words, which lets
 * InsertTemplate treat the two differently.
 */
#include "mailapp/windows/writers/standard_text.h"

#include <algorithm>
#include <utility>

#include "core/base/text.h"
#include "mailapp/editor/model/text_model.h"
#include "mailapp/windows/readers/header_summary.h"

namespace mailapp {

std::vector<TemplatePiece> ExpandTemplate(std::string_view pattern, std::span<const std::string> values) {
  std::vector<TemplatePiece> pieces;
  std::string current;
  for (std::size_t at = 0; at < pattern.size(); ++at) {
    // A percent sign at the very end has no letter behind it and stays as text.
    if (pattern[at] != '%' || at + 1 == pattern.size()) {
      current += pattern[at];
      continue;
    }
    const char letter = pattern[++at];
    // Only the letter is lowered, so each value must begin with a small one. "%N" isn't a line
    // end, but looks for a value under n.
    const auto value =
        std::ranges::find_if(values, [&](auto& entry) { return entry.starts_with(core::ToLower(letter)); });
    if (letter == '%') {
      current += '%';
    } else if (letter == 'n') {
      pieces.push_back({TemplatePiece::kEndsLine, std::exchange(current, {})});
    } else if (value != values.end()) {
      pieces.push_back({TemplatePiece::kText, std::exchange(current, {})});
      pieces.push_back({TemplatePiece::kValue, CleanHeaderText(value->substr(1))});
    } else {
      current += {'%', letter};
    }
  }
  // The last piece always ends a line, even an empty one, so TemplateLines has nothing left over:
  // "%a%n" gives two lines, the second empty.
  pieces.push_back({TemplatePiece::kEndsLine, std::move(current)});
  return pieces;
}

std::vector<std::string> TemplateLines(std::span<const TemplatePiece> pieces) {
  std::vector<std::string> lines;
  std::string line;
  for (const TemplatePiece& piece : pieces) {
    line += piece.text;
    if (piece.kind == TemplatePiece::kEndsLine) lines.push_back(std::exchange(line, {}));
  }
  return lines;
}

void InsertTemplate(TextModel& text, std::string_view pattern, std::span<const std::string> values) {
  if (pattern.empty()) return;
  text.Seek(0);
  text.set_kind(BlockKind::kPlain);
  for (const TemplatePiece& piece : ExpandTemplate(pattern, values)) {
    if (piece.kind == TemplatePiece::kEndsLine)
      text.InsertLine(piece.text);
    else if (piece.kind == TemplatePiece::kText)
      text.InsertConverted(piece.text);
    else if (!piece.text.empty())
      text.InsertUnchecked(piece.text);
  }
}

}  // namespace mailapp
