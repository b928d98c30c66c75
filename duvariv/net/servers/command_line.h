// A client's command, as the local servers read it.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "core/base/text.h"

namespace duvariv {

struct CommandLine {
  explicit CommandLine(std::string_view line) {
    line = core::Trim(line);
    const auto end =
        std::ranges::find_if(line, [](char c) { return core::ToUpper(c) < 'A' || core::ToUpper(c) > 'Z'; });
    word.assign(line.begin(), end);
    argument = core::Trim(line.substr(word.size()));
  }

  bool Is(std::string_view name) const { return core::EqualsNoCase(word, name); }

  std::string word;  // The letters that the line begins with.
  std::string argument;
};

}  // namespace duvariv
