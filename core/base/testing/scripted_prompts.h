// Prompts for tests: records what was shown and answers from a list.
#pragma once

#include <deque>
#include <mutex>

#include "core/base/prompts.h"

namespace core {

class ScriptedPrompts : public Prompts {
 public:
  ScriptedPrompts() : former_(SetPrompts(this)) {}
  ~ScriptedPrompts() override { SetPrompts(former_); }

  std::deque<Answer> answers;  // used up in order; then kOk, or kCancel where a question is asked
  std::deque<std::optional<std::string>> files;
  int cancel_after = -1;  // the call of Progress::IsCancelled that returns true
  std::vector<Alert> shown;
  std::vector<std::string> progress;  // titles and texts

  Answer Show(const Alert& alert) override {
    std::lock_guard lock(mutex_);
    shown.push_back(alert);
    if (answers.empty()) return alert.buttons == Alert::Buttons::kOk ? kOk : kCancel;
    Answer answer = answers.front();
    answers.pop_front();
    return answer;
  }
  std::unique_ptr<Progress> ShowProgress(const std::string& title, const std::string& text) override {
    std::lock_guard lock(mutex_);
    progress.push_back(title);
    progress.push_back(text);
    return std::make_unique<Recorded>(*this);
  }
  std::optional<std::string> ChooseFile(const FileQuestion&) override {
    std::lock_guard lock(mutex_);
    if (files.empty()) return std::nullopt;
    std::optional<std::string> file = files.front();
    files.pop_front();
    return file;
  }

 private:
  class Recorded : public Progress {
   public:
    explicit Recorded(ScriptedPrompts& owner) : owner_(owner) {}
    void SetText(const std::string& text) override {
      std::lock_guard lock(owner_.mutex_);
      owner_.progress.push_back(text);
    }
    void SetDone(std::uint64_t, std::uint64_t) override {}
    bool IsCancelled() override { return owner_.cancel_after >= 0 && owner_.cancel_after-- <= 0; }

   private:
    ScriptedPrompts& owner_;
  };

  std::mutex mutex_;
  Prompts* former_;
};

}  // namespace core
