// The letters that are underlined in captions.
#pragma once

#include <string_view>

#include "platform/base/types.h"

// The letter's capital, in Windows-1252.
constexpr char CapitalOf(char c) {
  const bool small = (c >= 'a' && c <= 'z') || (BYTE(c) >= 0xE0 && BYTE(c) != 0xF7 && BYTE(c) != 0xFF);
  return small ? char(c - 0x20) : c;
}

// 'X' for "E&xit"; "&&" is an ordinary "&"; 0 without a letter.
constexpr char MnemonicOf(std::string_view text) {
  for (std::size_t i = 0; i + 1 < text.size(); i++) {
    if (text[i] != '&') continue;
    if (text[i + 1] != '&') return CapitalOf(text[i + 1]);
    i++;
  }
  return 0;
}
