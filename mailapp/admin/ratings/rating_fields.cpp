/*
 * Builds the controls that the rating dialogs share, and shows a category's levels in them. The
 * level buttons are laid out hidden and without text, since their number and captions depend on
 * the selected category; ShowLevels fills them in later.
 */
#include "mailapp/admin/ratings/rating_fields.h"

namespace mailapp {
namespace {

using namespace rating_control;

// A single "&" would mark the button's key.
std::string ButtonCaption(std::string_view label) {
  std::string caption;
  // Each "&" is doubled: "Work & play" becomes "Work && play", which the button shows with one.
  for (const char letter : label) caption.append(letter == '&' ? 2 : 1, letter);
  return caption;
}

layout::Group LevelButtons(std::string_view title) {
  layout::Group group{title};
  // The buttons take the ids 3110 to 3119, in the order of the levels.
  for (unsigned level = 0; level < kMostLevels; level++)
    group.parts.push_back(layout::Radio{kFirstLevel + level, ""}.Width(50).Hidden());
  return group;
}

}  // namespace

layout::Row ServiceFields(std::string_view levels_title) {
  return {layout::Column{layout::Label{"Rating &services and their categories"},
                         layout::List{kServices}.Lines(9).Width(50).Style(LBS_OWNERDRAWFIXED),
                         layout::Row{layout::Button{kAddService, "&Add service..."},
                                     layout::Button{kRemoveService, "&Remove..."}}},
          LevelButtons(levels_title)};
}

layout::Group RatingDescription() {
  return layout::Group{"Description", layout::Label{kDescription, ""}.Plain().Lines(2).Grow(),
                       layout::Label{kLevel, ""}.Plain().Lines(2).Grow()};
}

// The result refers into the service itself and mustn't outlive it.
const std::string& NameOf(const store::RatingService& service) {
  return service.name.empty() ? service.url : service.name;
}
const std::string& NameOf(const store::RatingCategory& category) {
  return category.name.empty() ? category.transmit_name : category.name;
}

void ShowLevels(HWND dialog, const store::RatingCategory* category, std::optional<std::size_t> marked) {
  for (unsigned level = 0; level < kMostLevels; level++) {
    // Levels beyond the tenth have no button and aren't shown.
    const bool exists = category && level < category->labels.size();
    if (exists) SetDlgItemText(dialog, kFirstLevel + level, ButtonCaption(category->labels[level].name));
    // An empty `marked` equals no level, so no button is checked. Buttons about to be hidden lose
    // their mark too.
    CheckDlgButton(dialog, kFirstLevel + level, exists && level == marked);
    ::ShowWindow(GetDlgItem(dialog, kFirstLevel + level), exists ? SW_SHOW : SW_HIDE);
  }
}

}  // namespace mailapp
