/*
 * Lays out a fixed column of hidden level buttons, and later shows as many as the selected
 * category has labels, up to kMostLevels.
 */
#include "mailapp/admin/ratings/rating_levels.h"

#include <string>

namespace mailapp {
namespace {

// A single "&" would mark the button's key.
std::string ButtonCaption(std::string_view label) {
  std::string caption;
  for (const char letter : label) caption.append(letter == '&' ? 2 : 1, letter);
  return caption;
}

}  // namespace

layout::Group LevelButtons(std::string_view title) {
  layout::Group group{title};
  for (unsigned level = 0; level < kMostLevels; level++)
    group.parts.push_back(layout::Radio{kFirstLevel + level, ""}.Width(50).Hidden());
  return group;
}

void ShowLevels(HWND dialog, const store::RatingCategory* category, std::optional<std::size_t> marked) {
  for (unsigned level = 0; level < kMostLevels; level++) {
    // A null category ends the test before its labels are read, and so hides all the buttons.
    const bool exists = category && level < category->labels.size();
    if (exists) SetDlgItemText(dialog, kFirstLevel + level, ButtonCaption(category->labels[level].name));
    // The mark is set or cleared on every button, so none is left over from the category shown
    // before.
    CheckDlgButton(dialog, kFirstLevel + level, exists && level == marked);
    ::ShowWindow(GetDlgItem(dialog, kFirstLevel + level), exists ? SW_SHOW : SW_HIDE);
  }
}

}  // namespace mailapp
