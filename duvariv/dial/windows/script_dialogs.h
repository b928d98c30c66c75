// Shows a script's errors, and asks its configuration questions, each in a dialog that is built for it.
#pragma once

#include <functional>

#include "duvariv/script/script_user.h"
#include "platform/base/types.h"

namespace duvariv {

class ScriptDialogs : public ScriptUser {
 public:
  // Errors also go to `show`, or without it into the log.
  explicit ScriptDialogs(HWND owner, std::function<void(std::string_view)> show = {})
      : owner_(owner), show_(std::move(show)) {}

  void ReportError(const std::string& error) override;
  std::optional<std::string> Ask(const ScriptQuestion& question) override;

  static constexpr unsigned kQuestionDialog = 2810, kAnswerField = 2811;

 private:
  const HWND owner_;
  const std::function<void(std::string_view)> show_;
};

}  // namespace duvariv
