// The short guide that every Help command shows.
#pragma once

#include <string>

namespace mailapp {

std::string GuideText();  // marked up for uikit::ShowGuide

}  // namespace mailapp
