// While this object lives, its thread's plain alerts are collected instead of shown. It is for work that would
// otherwise show the same box for every record, or while others wait. Questions still reach the user.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/base/prompts.h"

namespace core {

class NotedAlerts : public Prompts {
 public:
  NotedAlerts();
  NotedAlerts(const NotedAlerts&) = delete;
  ~NotedAlerts() override;

  static NotedAlerts* OfThisThread();  // or null
  // Each different message once, as it was and on one line.
  const std::vector<Alert>& alerts() const { return alerts_; }
  const std::vector<std::string>& lines() const { return lines_; }

  Answer Show(const Alert& alert) override;
  Answer ShowBlocking(const Alert& alert) override { return Outer().ShowBlocking(alert); }
  std::unique_ptr<Progress> ShowProgress(const std::string& title, const std::string& text) override {
    return Outer().ShowProgress(title, text);
  }
  std::optional<std::string> ChooseFile(const FileQuestion& question) override { return Outer().ChooseFile(question); }

 private:
  Prompts& Outer() const;

  NotedAlerts* outer_ = OfThisThread();  // It may end before this one.
  std::vector<Alert> alerts_;
  std::vector<std::string> lines_;
};

// Holds a scope's plain alerts back until its end, for work that others wait for. In the scope of another of these, or
// where alerts are noted already, they go there.
class LaterAlerts {
 public:
  LaterAlerts();
  LaterAlerts(const LaterAlerts&) = delete;
  ~LaterAlerts();

 private:
  std::optional<NotedAlerts> noted_;
};

// Does work that may meet the same fault again and again, and that nobody should wait for while a box is open. What it
// would show is shown afterwards, unless `is_new`, which gets the lines, says that the user has seen it.
void ShowAfterwards(const std::function<void()>& work,
                    const std::function<bool(const std::vector<std::string>& lines)>& is_new);

// Those that GetPrompts returns while this thread notes no alerts.
Prompts& GetProgramPrompts();

}  // namespace core
