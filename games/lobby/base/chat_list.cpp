/*
 * Breaks what people say into rows that fit beside the speaker's name, and keeps a limited number
 * of them. AddChatLine takes its rows from WrapChatText, which measures plain text and then
 * escapes it. speakers_ must change together with the rows, since SpeakerAt finds a speaker by row
 * number.
 */
#include "games/lobby/base/chat_list.h"

#include "core/base/text.h"
#include "outside/skin/markup.h"

namespace games {
namespace {

constexpr int kWrapWidth = 250, kSpeakerWidth = 104;

// Only a first word that is too wide is cut.
std::size_t PieceLength(std::string_view text) {
  // The search begins at 1, so that a blank in front can't give an empty piece, with which
  // WrapChatText would never end.
  std::size_t length = std::min(text.find(' ', 1), text.size());
  while (length > 1 && skin::TextWidth(text.substr(0, length)) > kWrapWidth) --length;
  while (length < text.size() && text[length] == ' ') {
    const std::size_t longer = std::min(text.find(' ', length + 1), text.size());
    if (skin::TextWidth(text.substr(0, longer)) > kWrapWidth) break;
    length = longer;
  }
  return length;
}

void ReplaceFirst(std::vector<std::string>& pieces, std::string_view typed, skin::ListPicture picture) {
  for (std::string& piece : pieces) {
    if (const std::size_t place = piece.find(typed); place != piece.npos) {
      piece.replace(place, typed.size(), skin::Mark(picture));
      return;
    }
  }
}

}  // namespace

std::vector<std::string> WrapChatText(std::string_view text) {
  std::vector<std::string> pieces;
  do {
    const std::size_t length = PieceLength(text);
    pieces.push_back(skin::Escape(text.substr(0, length)));
    text.remove_prefix(length);
    text.remove_prefix(text.starts_with(' '));
  } while (!text.empty());
  // The pictures come after Escape, which would double the braces of their marks.
  ReplaceFirst(pieces, ":)", skin::ListPicture::kSmile);
  ReplaceFirst(pieces, "8)", skin::ListPicture::kDarkGlasses);
  return pieces;
}

ChatList::ChatList(int most_rows) : most_rows_(most_rows) { SetColumns({kSpeakerWidth, 0}); }

void ChatList::AddChatLine(std::string_view speaker, std::string_view text, Speaker shown) {
  // This is asked before the new rows move the end.
  const bool follows = IsAtEnd();
  int top = GetTopIndex();
  const auto add = [&](std::string_view row) {
    AddItem(row);
    speakers_.emplace_back(speaker);
  };
  std::string first_cell = shown == Speaker::kShown ? "{F1}" + skin::Escape(speaker) + "{F0}" : "";
  const bool is_wide = skin::TextWidth(speaker, skin::Face::kLabel) > kSpeakerWidth - skin::kGap;
  // The exchange leaves first_cell empty, so the name isn't repeated beside the text.
  if (is_wide && !first_cell.empty()) add(std::exchange(first_cell, {}));
  for (const std::string& piece : WrapChatText(text)) add(skin::Cells({std::exchange(first_cell, {}), piece}));
  // The view moves up with each deleted row, to keep the same text in sight: when 25 rows are
  // full, two more take top from 10 to 8.
  for (; GetCount() > most_rows_; top -= top > 0) {
    DeleteItem(0);
    speakers_.pop_front();
  }
  follows ? ScrollToEnd() : SetTopIndex(top);
}

void ChatList::Clear() {
  ResetContent();
  speakers_.clear();
}

ChatEntry::ChatEntry() {
  constexpr int kLongestLine = 80;
  SetMaxLength(kLongestLine);
}

void ChatEntry::GiveBack(const std::string& line) {
  if (GetText().empty()) SetText(line);
}

std::string ChatEntry::TakeLine() {
  const std::string line = GetText();
  // Trim serves only this test; the line is returned with its blanks.
  if (core::Trim(line).empty()) return {};
  SetText("");
  return line;
}

}  // namespace games
