// Encoded files for tests, made by other programs where that matters.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "testkit/test_folder.h"

namespace message {

using Lines = std::vector<std::string>;

// A line end closes a line and doesn't begin another: "a\n\nb\n" gives "a", "" and "b", and an
// empty text gives no lines. A "\r" stays in its line.
inline Lines SplitLines(std::string_view text) {
  Lines lines;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    lines.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

// The numbers of mt19937 for a given seed are fixed by the standard, so a failing test can be
// repeated.
inline std::string RandomBytes(std::size_t size, unsigned seed = 1) {
  std::mt19937 random(seed);
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = char(random());
  return bytes;
}

// What the command prints, run in the folder.
inline std::string OutputOf(const TestFolder& folder, const std::string& command) {
  FILE* pipe = popen(("cd " + folder.path() + " && " + command).c_str(), "r");
  std::string output;
  char buffer[4096];
  while (const std::size_t count = fread(buffer, 1, sizeof buffer, pipe)) output.append(buffer, count);
  // A command that fails makes the test fail, but what it printed is still returned.
  EXPECT_EQ(pclose(pipe), 0) << command;
  return output;
}

}  // namespace message
