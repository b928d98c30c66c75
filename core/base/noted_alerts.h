// While this object lives, its thread's plain alerts are collected instead of shown. It is for work that would
// otherwise show the same box for every record. Questions still reach the user.
#pragma once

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
  // Each different message once, on one line.
  const std::vector<std::string>& lines() const { return lines_; }

  Answer Show(const Alert& alert) override;
  Answer ShowBlocking(const Alert& alert) override { return former_.ShowBlocking(alert); }
  std::unique_ptr<Progress> ShowProgress(const std::string& title, const std::string& text) override {
    return former_.ShowProgress(title, text);
  }
  std::optional<std::string> ChooseFile(const FileQuestion& question) override { return former_.ChooseFile(question); }

 private:
  Prompts& former_ = GetPrompts();
  NotedAlerts* const outer_ = OfThisThread();
  std::vector<std::string> lines_;
};

}  // namespace core
