// The short forms of the messages and questions of readers and writers. Titles and captions are numbers of texts.
#pragma once

#include <initializer_list>
#include <string>

#include "core/base/prompts.h"

namespace mailapp {

void WarnUser(unsigned title, std::string text);
void InformUser(unsigned title, std::string text);
[[nodiscard]] bool AskOkCancel(unsigned title, std::string text);

enum class DefaultAnswer { kYes, kNo };
[[nodiscard]] bool AskYesNo(unsigned title, std::string text, DefaultAnswer usual = DefaultAnswer::kYes);
// Returns core::kFirstOwn, kSecondOwn or kThirdOwn; anything else when the box was closed.
[[nodiscard]] core::Answer AskChoice(unsigned title, std::string text, std::initializer_list<unsigned> captions);

}  // namespace mailapp
