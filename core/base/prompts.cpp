#include "core/base/prompts.h"

#include <atomic>
#include <cstdio>

#include "core/base/noted_alerts.h"

namespace core {
namespace {

class ConsolePrompts : public Prompts {
 public:
  Answer Show(const Alert& alert) override {
    std::string text = alert.title;
    for (const std::string& line : alert.lines) text += "\n" + line;
    std::fprintf(stderr, "%s\n", text.c_str());
    switch (alert.buttons) {
      case Alert::Buttons::kOk:
        return kOk;
      case Alert::Buttons::kYesNo:
        return kNo;
      default:
        return kCancel;
    }
  }
  std::unique_ptr<Progress> ShowProgress(const std::string&, const std::string&) override {
    return std::make_unique<Progress>();
  }
  std::optional<std::string> ChooseFile(const FileQuestion&) override { return std::nullopt; }
};

std::atomic<Prompts*> g_prompts;

}  // namespace

Prompts& GetPrompts() {
  NotedAlerts* noted = NotedAlerts::OfThisThread();
  return noted ? *noted : GetProgramPrompts();
}

Prompts& GetProgramPrompts() {
  static ConsolePrompts console;
  Prompts* prompts = g_prompts;
  return prompts ? *prompts : console;
}

Prompts* SetPrompts(Prompts* prompts) { return g_prompts.exchange(prompts); }

}  // namespace core
