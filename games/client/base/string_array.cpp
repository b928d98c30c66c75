#include "games/client/base/string_array.h"

#include <algorithm>

#include "core/base/text.h"

namespace games {

int CTSStringArray::GetIndex(std::string_view text) const {
  const auto found = std::find(begin(), end(), text);
  return found == end() ? -1 : int(found - begin());
}

int CTSStringArray::SortInsert(std::string_view text) {
  const auto place = std::find_if(begin(), end(), [&](const std::string& other) { return other >= text; });
  const int index = int(place - begin());
  emplace(place, text);
  return index;
}

void CTSStringArray::Remove(std::string_view text) { std::erase(*this, std::string(text)); }

void CTSStringArray::MakeUpper() {
  for (std::string& text : *this) text = core::ToUpper(text);
}

void CTSStringArray::Sort() { std::sort(begin(), end()); }

CTSStringArray SplitFields(std::string_view text, char separator) {
  CTSStringArray fields;
  for (;;) {
    const std::size_t end = text.find(separator);
    fields.emplace_back(text.substr(0, end));
    if (end == text.npos) return fields;
    text.remove_prefix(end + 1);
  }
}

}  // namespace games
