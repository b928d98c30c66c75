/*
 * Builds the small pieces of layout that panels share, and chooses the picture that stands for a
 * player. Heading and EntryHint differ only in what they ask of QuietText.
 */
#include "games/lobby/base/lobby_layout.h"

#include "outside/languages/english/lobby.h"

namespace games {
namespace {

skin::Item QuietText(skin::Caption caption, CTSText::Style style, CTSText::Alignment alignment) {
  const auto text = std::make_shared<CTSText>(style, alignment);
  text->SetForeColor(skin::color::kQuietText);
  skin::Item item = skin::Put(*text, 0, std::move(caption));
  // The item shares ownership of the text, which would otherwise be gone when this function
  // returns.
  item.owned = text;
  return item;
}

}  // namespace

skin::Item TitleWithRefresh(skin::Item title, skin::Item connection, CTSBitmapButton& refresh, unsigned refresh_id) {
  // A connection that isn't a text keeps its own look.
  if (auto* name = dynamic_cast<CTSText*>(connection.control)) {
    name->SetAlignment(CTSText::kRight);
    name->SetForeColor(skin::color::kQuietText);
  }
  return skin::Row(
      {std::move(title), std::move(connection).Grow(), skin::Put(refresh, refresh_id).Tip(text::kLobbyRefreshTip)});
}

skin::Item Heading(skin::Caption caption) { return QuietText(std::move(caption), CTSText::kLabel, CTSText::kLeft); }

skin::Item EntryHint(skin::Caption caption) {
  return QuietText(std::move(caption), CTSText::kValue, CTSText::kRight).Height(skin::kFieldHeight);
}

std::string PlayerMark(const CTSUser& user, bool is_host, bool is_present) {
  using enum skin::ListPicture;
  // Being host comes first: an ignored host still has a crown, and is_present counts only for him.
  return skin::Mark(is_host ? (is_present ? kLitCrown : kDimCrown) : user.ignore ? kBarred : kSmile);
}

}  // namespace games
