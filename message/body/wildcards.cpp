/*
 * Translates wildcard patterns into regular expressions, escaping what is special there and adding
 * the anchors that are still wanted.
 */
#include "message/body/wildcards.h"

namespace message {

namespace {

void AppendEscaped(std::string& to, char c) {
  if (std::string_view("/|^$*+?.\\-()[]").find(c) != std::string_view::npos) to += '\\';
  to += c;
}

}  // namespace

std::string EscapeRegExp(std::string_view text) {
  std::string escaped;
  for (char c : text) AppendEscaped(escaped, c);
  return escaped;
}

// With the default anchors, "*.jpg" becomes "\.jpg$" and "a?c*" becomes "^a.c".
std::string WildcardToRegExp(std::string_view pattern, Anchors anchors) {
  std::string expression;
  // The steps below would turn this into "^" by default.
  if (pattern == "*") return {};
  if (pattern.ends_with('*')) {
    pattern.remove_suffix(1);
    anchors.end = false;
  }
  if (pattern.starts_with('*'))
    pattern.remove_prefix(1);
  else if (anchors.start)
    expression = "^";
  for (char c : pattern) {
    if (c == '*')
      expression += ".*";
    else if (c == '?')
      expression += '.';
    else
      AppendEscaped(expression, c);
  }
  if (anchors.end) expression += '$';
  return expression;
}

}  // namespace message
