/*
 * Keeps the one factory that makes spelling checks for views; until one is set, MakeTextSpelling
 * returns null, and setting one hands back its predecessor so that the caller can restore it.
 */
#include "mailapp/editor/view/text_spelling.h"

#include <utility>

namespace mailapp {

namespace {
SpellingFactory spelling_factory;
}

SpellingFactory SetSpellingFactory(SpellingFactory factory) {
  return std::exchange(spelling_factory, std::move(factory));
}

std::unique_ptr<TextSpelling> MakeTextSpelling(EView& view) {
  return spelling_factory ? spelling_factory(view) : nullptr;
}

}  // namespace mailapp
