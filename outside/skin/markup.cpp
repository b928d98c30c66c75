/*
 * Writes list rows as marked-up text and takes them apart into pieces, each a text or a picture in
 * its column. The writers join strings that are marked up already, while the parser keeps whatever
 * is no valid token as plain text and so has no failure to report.
 */
#include "outside/skin/markup.h"

#include <charconv>
#include <optional>

namespace skin {

namespace {

struct Token {
  char letter;
  int number;
  size_t length;
};

std::optional<Token> TokenAt(std::string_view text) {
  if (text.size() < 4 || text[0] != '{') return {};
  Token token{text[1], 0, 0};
  const char* const last = text.data() + text.size();
  const auto [end, error] = std::from_chars(text.data() + 2, last, token.number);
  // from_chars also accepts a minus sign, and it may stop at the end of the text, where there is
  // no character to compare with the brace.
  if (error != std::errc() || end == last || *end != '}' || token.number < 0) return {};
  token.length = size_t(end + 1 - text.data());
  const bool known = (token.letter == 'c' && token.number >= 1 && token.number <= kMostColumns) ||
                     (token.letter == 'I' && token.number < kListPictures) || token.letter == 'F';
  return known ? std::optional(token) : std::nullopt;
}

}  // namespace

std::string Escape(std::string_view text) {
  std::string escaped;
  for (const char c : text) escaped.append(c == '{' ? 2 : 1, c);
  return escaped;
}

std::string Mark(ListPicture picture) { return "{I" + std::to_string(int(picture)) + "}"; }

std::string Cells(const std::vector<std::string>& marked_up) {
  std::string row;
  for (size_t i = 0; i < marked_up.size(); ++i) row += "{c" + std::to_string(i + 1) + "}" + marked_up[i];
  return row;
}

std::vector<RowPiece> ParseRow(std::string_view row) {
  std::vector<RowPiece> pieces;
  RowPiece open;
  const auto close = [&] {
    if (!open.text.empty()) pieces.push_back(open);
    open.text.clear();
  };
  while (!row.empty()) {
    const std::optional<Token> token = TokenAt(row);
    if (!token) {
      open.text += static_cast<unsigned char>(row[0]) < ' ' ? ' ' : row[0];
      // Escape turns "{c1}" into "{{c1}", of which this takes both braces for one and leaves "c1}"
      // as text.
      row.remove_prefix(row.starts_with("{{") ? 2 : 1);
      continue;
    }
    close();
    // The whole piece is replaced, so bold ends at each new column.
    if (token->letter == 'c') open = {.column = token->number - 1};
    if (token->letter == 'F') open.bold = token->number == 1;
    if (token->letter == 'I') pieces.push_back({.column = open.column, .picture = token->number});
    row.remove_prefix(token->length);
  }
  close();
  return pieces;
}

}  // namespace skin
