// Finding an entry of a list by typing the start of its text.
#pragma once

#include <functional>
#include <string>

#include "platform/base/types.h"

class TypeAhead {
 public:
  // The entry that the typed character leads to, or -1. Characters that follow each other quickly make one text; one
  // character again and again walks through the entries that start with it.
  int Find(char character, DWORD time, int current, int count, const std::function<std::string(int)>& text_of);
  // Whether a text is being typed, so that a blank belongs to it.
  bool Typing(DWORD time) const { return !typed_.empty() && time - last_time_ < kPause; }
  // Whether a typed character is part of the search text.
  bool Takes(WPARAM character, DWORD time) const { return character > ' ' || (character == ' ' && Typing(time)); }

 private:
  static constexpr DWORD kPause = 1000;
  std::string typed_;
  DWORD last_time_ = 0;
};
