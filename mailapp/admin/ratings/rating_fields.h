// What the two dialogs about ratings have in common: the list of the services and their categories, the levels of the
// selected category as a column of buttons, and its description.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/dialogs/dialog_table.h"
#include "store/rules/rating_services.h"

namespace mailapp {

namespace rating_control {
enum : unsigned {
  kServices = 3101,
  kAddService = 3102,
  kRemoveService = 3103,
  kDescription = 3108,
  kLevel = 3109,
  kFirstLevel = 3110,
};
}  // namespace rating_control
constexpr unsigned kMostLevels = 10;

layout::Row ServiceFields(std::string_view levels_title);
layout::Group RatingDescription();

// What the list shows for them. A service needn't name itself or its categories.
const std::string& NameOf(const store::RatingService& service);
const std::string& NameOf(const store::RatingCategory& category);

// Marks one level of the category; without a category, the buttons are hidden.
void ShowLevels(HWND dialog, const store::RatingCategory* category, std::optional<std::size_t> marked);

}  // namespace mailapp
