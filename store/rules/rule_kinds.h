// How the tables of rules read what users typed: an address or a subject with wildcards, or an expression of their own.
#pragma once

#include <initializer_list>

#include "message/body/wildcards.h"
#include "store/records/rule_page.h"
#include "store/rules/rule_compiler.h"

namespace store {

struct PatternKind {
  std::uint8_t kind;
  char letter;  // the field that the pattern is for
  Anchors anchors = {};
  bool only_address = false;  // the user may have typed a name with it
};

struct RuleKinds {
  std::string_view letters;
  char default_letter;
  std::initializer_list<PatternKind> patterns;
  std::uint8_t expression;  // kind of a rule in the language itself
};

// Returns null for a faulty rule, and for one of a kind that isn't among these.
CompiledRule CompileRule(std::uint8_t kind, std::string_view text, const RuleKinds& kinds);

}  // namespace store
