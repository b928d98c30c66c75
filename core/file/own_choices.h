// Values in a user's settings that name a program to run, or a file elsewhere.
//
// Accounts of the computer that share an installation can write each other's settings. There, such a value counts only
// for the account that has entered it. That one notes it in its own folder, in ~/.config/larkmoor/CHOICES.INI:
//
//   [CHOICES]
//   Signature=/home/ann/work.sig
#pragma once

#include <string>
#include <string_view>

namespace core {

// The folder is that of the settings.
bool IsOwnChoice(const std::string& folder, std::string_view key, std::string_view value);
void NoteOwnChoice(std::string_view key, std::string_view value);
// The same for the full path of a file. What lies in that folder counts for everybody.
bool IsOwnFile(const std::string& folder, std::string_view key, std::string_view path);
void NoteOwnFile(const std::string& folder, std::string_view key, std::string_view path);

}  // namespace core
