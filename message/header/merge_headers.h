// The header of a message that came in parts: from the header around its first part and the one enclosed in it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "message/namespace.h"

namespace message {

std::vector<std::string> MergeEnclosedHeader(std::span<const std::string> outer, std::span<const std::string> enclosed);

// The same with a trace of the parts that came first and last.
struct FragmentHeader {
  std::span<const std::string> lines;
  int number = 0;
};
std::vector<std::string> MergeFragmentHeaders(std::span<const std::string> outer, std::span<const std::string> enclosed,
                                              std::span<const FragmentHeader> fragments);

}  // namespace message
