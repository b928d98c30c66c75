#include "platform/controls/type_ahead.h"

#include "platform/base/letters.h"

int TypeAhead::Find(char character, DWORD time, int current, int count,
                    const std::function<std::string(int)>& text_of) {
  if (!Typing(time)) typed_.clear();
  last_time_ = time;
  typed_ += character;
  bool repeated = typed_.find_first_not_of(character) == std::string::npos;
  std::string_view wanted = repeated ? std::string_view(typed_).substr(0, 1) : std::string_view(typed_);
  int first = std::max(current, 0) + (repeated && current >= 0 ? 1 : 0);
  for (int i = 0; i < count; ++i) {
    int index = (first + i) % count;
    if (StartsWithNoCase(text_of(index), wanted)) return index;
  }
  return -1;
}
