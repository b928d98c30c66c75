// The statements that send to the line and wait for its text.
//
// Texts compare byte for byte; a line feed from the line also counts as a carriage return. Where the line can't be
// reached, since the dialler logs in itself, all of these are complete at once.
#pragma once

#include "duvariv/script/script_runtime.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

// Waits until the line has been quiet for three ticks.
class SendStatement : public Statement {
 public:
  explicit SendStatement(std::string text) : text_(std::move(text)) {}
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override;

 private:
  const std::string text_;
  std::string_view unsent_;
};

// The base of those that take some seconds at most.
class TimedStatement : public Statement {
 protected:
  explicit TimedStatement(unsigned seconds) : seconds_(seconds) {}
  void StartClock(ScriptRuntime& runtime) { deadline_ = runtime.Deadline(seconds_); }
  bool IsTimeUp(ScriptRuntime& runtime) const { return runtime.HasPassed(deadline_); }
  std::string WithSeconds(std::string_view keyword) const { return std::string(keyword) + std::to_string(seconds_); }

 private:
  const unsigned seconds_;
  DWORD deadline_ = 0;
};

class DelayStatement : public TimedStatement {
 public:
  explicit DelayStatement(unsigned seconds) : TimedStatement(seconds) {}
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override { return !runtime.IsLineReachable() || IsTimeUp(runtime); }
};

// WAIT with texts. An empty one stands for any dotted address.
class MatchStatement : public TimedStatement {
 public:
  MatchStatement(unsigned seconds, std::vector<std::string> successes, const std::vector<std::string>& failures);
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override;

 private:
  const std::size_t successes_;
  std::vector<std::string> texts_;  // the failures follow the successes
};

class CaseStatement;

class SelectStatement : public TimedStatement {
 public:
  SelectStatement(unsigned seconds, std::string message) : TimedStatement(seconds), message_(std::move(message)) {}
  void AddCase(std::string text, Statement* body);
  void SetEnd(Statement* end) { end_ = end; }
  Statement* end() const { return end_; }
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override;

 private:
  const std::string message_;
  std::vector<std::string> texts_;
  std::vector<Statement*> bodies_;
  Statement* end_ = nullptr;
};

// CASE, or without a text ENDSELECT.
class CaseStatement : public Statement {
 public:
  CaseStatement(const SelectStatement& select, std::optional<std::string> text)
      : select_(select), text_(std::move(text)) {}
  void Enter(ScriptRuntime& runtime) override;

 private:
  const SelectStatement& select_;
  const std::optional<std::string> text_;
};

// Takes the next dotted address from the line into the settings.
class FetchStatement : public TimedStatement {
 public:
  using Target = std::optional<std::uint32_t> TcpIpSettings::*;
  FetchStatement(unsigned seconds, std::string name, Target target)
      : TimedStatement(seconds), name_(std::move(name)), target_(target) {}
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override;

 private:
  const std::string name_;
  const Target target_;
};

// Resets the universal modem by dropping DTR for a while.
class ResetStatement : public TimedStatement {
 public:
  explicit ResetStatement(unsigned seconds) : TimedStatement(seconds) {}
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override;
};

}  // namespace duvariv
