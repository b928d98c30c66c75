// Addresses as the fields of a writer show them. A header holds names beyond ASCII as encoded words, which nobody can
// read.
//
// The functions take a line of addresses with commas between them, and leave all else in it as it is written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace mailapp {

std::string DecodeNames(std::string_view line);  // For a field.
std::string EncodeNames(std::string_view line);  // For the header.
// For addresses that a stranger has written. It leaves out names that read like another address or push the true one
// out of sight.
std::string DropMisleadingNames(std::string_view line);
std::vector<std::string> DecodeNames(std::vector<std::string> lines);
std::vector<std::string> EncodeNames(std::vector<std::string> lines);

}  // namespace mailapp
