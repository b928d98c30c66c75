// Hears of the changes of a text. The layout and the undo log are observers.
#pragma once

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

// At `offset`, `removed` characters gave way to `inserted` ones. Unless the content changed, the two counts are equal.
struct TextChange {
  enum What {
    kContent,     // Characters were inserted or deleted.
    kAttributes,  // Their kind, language or format changed, or they were rotated: lines may break elsewhere.
    kSpellMarks,  // Only the underlines changed.
    kObjectSize,  // An object asks to be measured and drawn again.
  };

  What what = kContent;
  TextOffset offset = 0;
  std::size_t removed = 0, inserted = 0;

  // Where a place of the old text is now. A place at the offset stays, one inside the removed text goes to the offset.
  TextOffset Shift(TextOffset place) const {
    if (what != kContent || place <= offset) return place;
    return place < offset + removed ? offset : place - removed + inserted;
  }
};

class TextObserver {
 public:
  virtual ~TextObserver() = default;
  // Called after every single change; one operation may make many. Note it and do the work later. The text may be read
  // here, but not changed.
  virtual void OnTextChanged(const TextChange& change) = 0;
};

}  // namespace mailapp
