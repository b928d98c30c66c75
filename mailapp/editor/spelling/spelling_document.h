// What the spelling check asks of a writer's document. A document that doesn't derive from it gets the usual options.
#pragma once

namespace mailapp {

class SpellChecker;

class SpellingDocument {
 public:
  virtual ~SpellingDocument() = default;
  // Sets the options and the 'Ignore All' list that the text begins with.
  virtual void LoadSpellOptions(SpellChecker& checker) = 0;
};

}  // namespace mailapp
