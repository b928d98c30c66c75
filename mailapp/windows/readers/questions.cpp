/*
 * Builds the alerts of readers and writers and shows them through the program's shared prompts.
 * MakeAlert fills in the common parts, and the functions that ask turn the answer into a bool or
 * hand it back.
 */
#include "mailapp/windows/readers/questions.h"

#include "core/base/prompts.h"
#include "platform/base/resources.h"

namespace mailapp {

using core::Alert;

namespace {

Alert MakeAlert(Alert::Icon icon, unsigned title, std::string text, Alert::Buttons buttons = Alert::Buttons::kOk) {
  return {.icon = icon, .title = LoadString(title), .lines = {std::move(text)}, .buttons = buttons};
}

}  // namespace

void WarnUser(unsigned title, std::string text) {
  core::GetPrompts().Show(MakeAlert(Alert::Icon::kWarning, title, std::move(text)));
}

void InformUser(unsigned title, std::string text) {
  core::GetPrompts().Show(MakeAlert(Alert::Icon::kInformation, title, std::move(text)));
}

bool AskOkCancel(unsigned title, std::string text) {
  const Alert alert = MakeAlert(Alert::Icon::kInformation, title, std::move(text), Alert::Buttons::kOkCancel);
  // Anything but OK counts as a refusal, including a box closed without a choice.
  return core::GetPrompts().Show(alert) == core::kOk;
}

bool AskYesNo(unsigned title, std::string text, DefaultAnswer usual) {
  Alert alert = MakeAlert(Alert::Icon::kQuestion, title, std::move(text), Alert::Buttons::kYesNo);
  // This only moves the default button; the result still depends on the answer.
  alert.second_is_default = usual == DefaultAnswer::kNo;
  return core::GetPrompts().Show(alert) == core::kYes;
}

core::Answer AskChoice(unsigned title, std::string text, std::initializer_list<unsigned> captions) {
  Alert alert = MakeAlert(Alert::Icon::kQuestion, title, std::move(text), Alert::Buttons::kOwn);
  // Buttons follow the order of the captions, and there are named answers for three.
  for (unsigned caption : captions) alert.own_buttons.push_back(LoadString(caption));
  return core::GetPrompts().Show(alert);
}

}  // namespace mailapp
