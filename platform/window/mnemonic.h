// The letters that are underlined in captions.
#pragma once

#include "platform/base/letters.h"

// 'X' for "E&xit"; "&&" is an ordinary "&"; 0 without a letter.
constexpr char MnemonicOf(std::string_view text) {
  for (std::size_t i = 0; i + 1 < text.size(); i++) {
    if (text[i] != '&') continue;
    if (text[i + 1] != '&') return ToUpper(text[i + 1]);
    i++;
  }
  return 0;
}
