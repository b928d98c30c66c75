// The one way from the code without windows to its user: messages, questions, long waits, choosing a file.
//
// The programs answer with alerts and boxes, the tests from a script (core/base/testing/scripted_prompts.h).
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace core {

// What a question was answered with.
enum Answer {
  kOk = 1,
  kCancel = 2,
  kRetry = 4,
  kYes = 6,
  kNo = 7,
  kFirstOwn = 410,  // the buttons that an alert brings itself
  kSecondOwn = 411,
  kThirdOwn = 412,
};

struct Alert {
  enum class Icon { kNone, kStop, kQuestion, kWarning, kInformation };
  enum class Buttons { kOk, kOkCancel, kRetryCancel, kYesNo, kYesNoCancel, kOwn };

  Icon icon = Icon::kWarning;
  std::string title;               // follows the program's name
  std::vector<std::string> lines;  // an empty one parts two paragraphs
  Buttons buttons = Buttons::kOk;
  std::vector<std::string> own_buttons;  // captions, at most three, for Buttons::kOwn
  bool second_is_default = false;        // Enter presses the second button, such as No
  unsigned help = 0;                     // the help page, 0 for none
};

// A long operation under way. Its box appears after a moment, and goes when this object ends. This one shows nothing.
class Progress {
 public:
  virtual ~Progress() = default;
  virtual void SetText(const std::string&) {}
  virtual void SetDone(std::uint64_t, std::uint64_t) {}
  // Keeps the windows alive; true once the user pressed Cancel.
  virtual bool IsCancelled() { return false; }
};

struct FileQuestion {
  std::string title;
  std::string folder;  // where the user begins
  std::string name;    // the proposal
  bool saving = false;
};

class Prompts {
 public:
  virtual ~Prompts() = default;

  // Waits for the answer; a closed box answers kCancel, or the only button.
  virtual Answer Show(const Alert& alert) = 0;
  // The record files' own question, asked in the midst of their work: only this box may react until it is answered.
  virtual Answer ShowBlocking(const Alert& alert) { return Show(alert); }
  virtual std::unique_ptr<Progress> ShowProgress(const std::string& title, const std::string& text) = 0;
  virtual std::optional<std::string> ChooseFile(const FileQuestion& question) = 0;
};

// The program's own; never null. Until a program sets one, alerts go to standard error and every question is
// answered with Cancel or No.
Prompts& GetPrompts();
// The former one; null puts the first one back.
Prompts* SetPrompts(Prompts* prompts);

}  // namespace core
