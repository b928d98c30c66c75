// Plays the user of the desktop's dialogs.
//
//   testkit::ScriptedDialogs user;
//   user.file = {[](FileDialogState& state) { state.folder = "/other"; return DialogEvent::kFolderChanged; },
//                [](FileDialogState& state) { EXPECT_EQ(state.name, "log002.txt"); return DialogEvent::kCancelled; }};
//
// Each step sees what the dialog shows, changes it and says what the user did. Without a step left, dialogs are
// cancelled.
#pragma once

#include <deque>
#include <functional>
#include <utility>

#include "platform/dialogs/common_dialogs.h"

namespace testkit {

class ScriptedDialogs : public SystemDialogs {
 public:
  template <class State>
  using Steps = std::deque<std::function<DialogEvent(State&)>>;

  ScriptedDialogs() : former_(SetSystemDialogs(this)) {}
  ~ScriptedDialogs() override { SetSystemDialogs(former_); }

  Steps<FileDialogState> file;
  Steps<ColorDialogState> color;
  Steps<FontDialogState> font;
  Steps<PrintDialogState> print;
  std::string title;  // The title of the last dialog that was shown.

  Shown<FileDialogState> Show(HWND, const std::string& text, const FileDialogState& state,
                              DialogReport<FileDialogState> report) override {
    return Play(text, state, std::move(report), file);
  }
  Shown<ColorDialogState> Show(HWND, const std::string& text, const ColorDialogState& state,
                               DialogReport<ColorDialogState> report) override {
    return Play(text, state, std::move(report), color);
  }
  Shown<FontDialogState> Show(HWND, const std::string& text, const FontDialogState& state,
                              DialogReport<FontDialogState> report) override {
    return Play(text, state, std::move(report), font);
  }
  Shown<PrintDialogState> Show(HWND, const std::string& text, const PrintDialogState& state,
                               DialogReport<PrintDialogState> report) override {
    return Play(text, state, std::move(report), print);
  }

 private:
  template <class State>
  class Played : public ShownDialog<State> {
   public:
    Played(DialogReport<State> report, Steps<State>& steps) : report_(std::move(report)), steps_(steps) {}
    void Update(const State& state) override {
      State changed = state;
      if (steps_.empty()) return report_(DialogEvent::kCancelled, changed);
      auto step = std::move(steps_.front());
      steps_.pop_front();
      const DialogEvent event = step(changed);
      report_(event, changed);
    }

   private:
    DialogReport<State> report_;
    Steps<State>& steps_;
  };

  template <class State>
  Shown<State> Play(const std::string& text, const State& state, DialogReport<State> report, Steps<State>& steps) {
    title = text;
    auto played = std::make_unique<Played<State>>(std::move(report), steps);
    played->Update(state);
    return played;
  }

  SystemDialogs* const former_;
};

}  // namespace testkit
