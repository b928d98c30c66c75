/*
 * Supplies the values that rule terms match, preparing the header's fields and search results on
 * first use and keeping them for later terms.
 */
#include "store/rules/rule_fields.h"

#include <algorithm>

#include "message/header/header_lines.h"
#include "store/records/name_hash.h"

namespace store {

void RuleFields::Add(char letter, std::string_view value) {
  // The folded form is made once here, as many terms may ask for it.
  fields_.push_back({letter, std::string(value), FoldCase(value)});
}

const RuleFields::Field* RuleFields::Find(char letter) const {
  auto field = std::ranges::find(fields_, letter, &Field::letter);
  return field == fields_.end() ? nullptr : &*field;
}

std::string_view RuleFields::Value(char letter, bool fold) {
  const Field* field = Find(letter);
  // Supply may add the missing field, so the search is repeated. If it is still missing,
  // lacked_field_ records that, and the term sees an empty value.
  if (!field) {
    Supply(letter);
    field = Find(letter);
  }
  if (!field) {
    lacked_field_ = true;
    return {};
  }
  return fold ? field->folded : field->value;
}

const std::vector<std::string>& RuleHeader::Fields(bool fold) {
  if (!fields_) {
    fields_.emplace();
    for (message::HeaderLines field(lines_); field.Next();) fields_->emplace_back(field.text());
  }
  if (!fold) return *fields_;
  if (!folded_fields_) {
    folded_fields_.emplace();
    for (const std::string& field : *fields_) folded_fields_->push_back(FoldCase(field));
  }
  return *folded_fields_;
}

bool RuleHeader::Remember(std::uint64_t pattern, const std::function<bool()>& search) {
  // The entry is made before the search runs, and a result of false is remembered like a true one.
  const auto [result, is_new] = results_.try_emplace(pattern);
  if (is_new) result->second = search();
  return result->second;
}

}  // namespace store
