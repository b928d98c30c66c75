/*
 * Keeps a script's named texts, and hides the passwords among them in whatever is to be shown. A
 * text that is marked secret or has a password's name also enters the list of secrets when it is
 * set, and nothing here takes it out again. Output that arrives in pieces is cut at SettledLength
 * before it goes through Mask, or a password split between two pieces would be missed.
 */
#include "duvariv/script/script_variables.h"

#include <algorithm>

namespace duvariv {

bool IsPasswordName(std::string_view variable) {
  return std::ranges::any_of(std::initializer_list<std::string_view>{"PASSWORD", "POPPASSWORD", "NEWSPASSWORD"},
                             [&](std::string_view password) { return EqualsNoCase(variable, password); });
}

void Secrets::Add(std::string_view secret) {
  if (!secret.empty()) secrets_.emplace_back(secret);
}

// The length of the longest password that the text begins with. Some hosts echo in capitals.
std::size_t Secrets::MatchAt(std::string_view text) const {
  // With "abc" and "abcdef" both known, the longer must win, or Mask would leave "def" readable.
  std::size_t longest = 0;
  for (const std::string& secret : secrets_)
    if (StartsWithNoCase(text, secret)) longest = std::max(longest, secret.size());
  return longest;
}

std::string Secrets::Mask(std::string_view text) const {
  std::string masked;
  while (!text.empty()) {
    const std::size_t length = MatchAt(text);
    masked += length ? kMask : text.substr(0, 1);
    text.remove_prefix(std::max<std::size_t>(length, 1));
  }
  return masked;
}

std::size_t Secrets::SettledLength(std::string_view text) const {
  std::size_t at = 0;
  while (at < text.size()) {
    const std::string_view rest = text.substr(at);
    const auto may_follow = [&](const std::string& secret) {
      return secret.size() > rest.size() && StartsWithNoCase(secret, rest);
    };
    // With the secret "hunter", the text "xhun" gives 1: "x" is settled, but "hun" may still grow
    // into the secret.
    if (std::ranges::any_of(secrets_, may_follow)) break;
    at += std::max<std::size_t>(MatchAt(rest), 1);
  }
  return at;
}

const ScriptText* ScriptVariables::ScriptVariable(std::string_view name) const {
  const auto found = values_.find(name);
  return found == values_.end() ? nullptr : &found->second;
}

std::string ScriptVariables::ValueOf(std::string_view name) const {
  const ScriptText* value = ScriptVariable(name);
  return value ? value->text : std::string();
}

void ScriptVariables::SetScriptVariable(std::string_view name, ScriptText value) {
  if (IsPasswordName(name)) value.is_secret = true;
  // The value that is overwritten stays in secrets_, so a late echo of it is still masked.
  if (value.is_secret) secrets_.Add(value.text);
  values_.insert_or_assign(std::string(name), std::move(value));
}

}  // namespace duvariv
