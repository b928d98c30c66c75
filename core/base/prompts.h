// The interface through which code without windows reaches the user: alerts, questions, progress and file dialogs.
//
// The programs implement it with dialogs, the tests with a script (core/base/testing/scripted_prompts.h).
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
  kFirstOwn = 410,  // the alert's custom buttons
  kSecondOwn = 411,
  kThirdOwn = 412,
};

struct Alert {
  enum class Icon { kNone, kStop, kQuestion, kWarning, kInformation };
  enum class Buttons { kOk, kOkCancel, kRetryCancel, kYesNo, kYesNoCancel, kOwn };

  Icon icon = Icon::kWarning;
  std::string title;               // follows the program's name
  std::vector<std::string> lines;  // An empty line separates paragraphs.
  Buttons buttons = Buttons::kOk;
  std::vector<std::string> own_buttons;  // captions, at most three, for Buttons::kOwn
  bool second_is_default = false;        // Enter presses the second button, such as No
  unsigned help = 0;                     // the help page, 0 for none
};

// A long operation. Its box appears after a moment and closes when this object is destroyed. The base class shows
// nothing.
class Progress {
 public:
  virtual ~Progress() = default;
  virtual void SetText(const std::string&) {}
  virtual void SetDone(std::uint64_t, std::uint64_t) {}
  // Processes window messages. Returns true once the user has pressed Cancel.
  virtual bool IsCancelled() { return false; }
};

struct FileQuestion {
  std::string title;
  std::string folder;  // the initial folder
  std::string name;    // the proposed file name
  bool saving = false;
};

class Prompts {
 public:
  virtual ~Prompts() = default;

  // Waits for the answer; closing the box gives kCancel, or the only button.
  virtual Answer Show(const Alert& alert) = 0;
  // Like Show, but no other window gets messages meanwhile. The record files use it in the middle of an operation.
  virtual Answer ShowBlocking(const Alert& alert) { return Show(alert); }
  virtual std::unique_ptr<Progress> ShowProgress(const std::string& title, const std::string& text) = 0;
  virtual std::optional<std::string> ChooseFile(const FileQuestion& question) = 0;
};

// Returns the program's prompts. Until the program sets its own, alerts go to standard error and every question is
// answered with Cancel or No.
Prompts& GetPrompts();
// Returns the previous prompts. Null restores the default.
Prompts* SetPrompts(Prompts* prompts);

}  // namespace core
