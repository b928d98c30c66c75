// Texts in the player's language, for code that is no dialog.
#pragma once

#include <string>

#include "core/base/format.h"

namespace games {

// From the application's language library; in English before that is loaded.
std::string ClientText(unsigned id);

// The text is a template with the inserts %1, %2 and so on.
template <class... T>
std::string ClientText(unsigned id, const T&... inserts) {
  return core::FormatStr(ClientText(id), inserts...);
}

}  // namespace games
