#include "store/rules/rule_fields.h"

#include <algorithm>

#include "store/records/name_hash.h"

namespace store {

void RuleFields::Add(char letter, std::string_view value) {
  fields_.push_back({letter, std::string(value), FoldCase(value)});
}

const RuleFields::Field* RuleFields::Find(char letter) const {
  auto field = std::ranges::find(fields_, letter, &Field::letter);
  return field == fields_.end() ? nullptr : &*field;
}

std::string_view RuleFields::Value(char letter, bool fold) {
  const Field* field = Find(letter);
  if (!field) {
    Supply(letter);
    field = Find(letter);
  }
  if (!field) return {};
  return fold ? field->folded : field->value;
}

const std::vector<std::string>& RuleFields::HeaderLines(bool fold) {
  static const std::vector<std::string> kNone;
  if (!header_lines_) return kNone;
  if (!fold) return *header_lines_;
  if (!folded_lines_) {
    auto end = std::ranges::find(*header_lines_, std::string());
    folded_lines_.emplace();
    for (auto line = header_lines_->begin(); line != end; ++line) folded_lines_->push_back(FoldCase(*line));
  }
  return *folded_lines_;
}

}  // namespace store
