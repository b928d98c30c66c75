// Whom a script tells of its errors, and asks its questions.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace duvariv {

struct ScriptQuestion {
  // kServer, written SERVER, is "host" or "host:port".
  enum class Type { kNone = 1, kYesNo, kNoYes, kText, kPassword, kLocal, kDomain, kAddress, kServer };

  // Returns the number of the text that says what is wrong with the answer, or 0.
  unsigned Check(const std::string& answer) const;

  std::string title;
  std::vector<std::string> lines;
  Type type = Type::kNone;
  bool may_be_empty = false;
  std::string label, start_value;
};

// This one hears nothing, and cancels every question.
class ScriptUser {
 public:
  virtual ~ScriptUser() = default;
  virtual void ReportError(const std::string&) {}
  // An answer that has passed the question's check; "YES" or "NO" for those two types. None when the user cancels.
  virtual std::optional<std::string> Ask(const ScriptQuestion&) { return std::nullopt; }
};

}  // namespace duvariv
