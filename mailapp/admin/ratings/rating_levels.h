// The levels of a rating category, as a column of buttons in the dialogs about ratings.
#pragma once

#include <optional>
#include <string_view>

#include "platform/dialogs/dialog_table.h"
#include "store/rules/rating_services.h"

namespace mailapp {

constexpr unsigned kFirstLevel = 3110, kMostLevels = 10;  // the buttons' numbers

layout::Group LevelButtons(std::string_view title);

// Marks one level of the category; without a category, the buttons are hidden.
void ShowLevels(HWND dialog, const store::RatingCategory* category, std::optional<std::size_t> marked);

}  // namespace mailapp
