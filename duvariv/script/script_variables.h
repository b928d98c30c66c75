// The named texts that a script reads as %NAME%. Names are found in any case.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/text.h"
#include "duvariv/namespace.h"

namespace duvariv {

struct ScriptText {
  std::string text;
  bool is_secret = false;  // a password went into it
};

// PASSWORD, POPPASSWORD and NEWSPASSWORD, which are always secret.
bool IsPasswordName(std::string_view variable);

inline constexpr std::string_view kMask = "*****";  // is shown in place of a password

// The passwords that a script knows, so that nothing which is shown holds one.
class Secrets {
 public:
  void Add(std::string_view secret);
  std::string Mask(std::string_view text) const;
  // How much of the text can be masked now: its end may be the beginning of a password that is still arriving.
  std::size_t SettledLength(std::string_view text) const;

 private:
  std::size_t MatchAt(std::string_view text) const;

  std::vector<std::string> secrets_;
};

class ScriptVariables {
 public:
  const ScriptText* ScriptVariable(std::string_view name) const;  // null when it isn't set
  std::string ValueOf(std::string_view name) const;
  void SetScriptVariable(std::string_view name, ScriptText value);
  const Secrets& secrets() const { return secrets_; }
  void AddSecret(std::string_view secret) { secrets_.Add(secret); }

 private:
  std::map<std::string, ScriptText, LessNoCase> values_;
  Secrets secrets_;
};

}  // namespace duvariv
