// Python's libraries as a second reader: what a script prints about the files that it is given.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

inline std::string AskPython(const std::string& script, const std::vector<std::filesystem::path>& files) {
  std::string command = "/usr/bin/python3 -c '" + script + "'";
  for (const auto& file : files) command += " " + file.string();
  std::string output;
  FILE* pipe = popen(command.c_str(), "r");
  for (int c; (c = std::getc(pipe)) != EOF;) output += char(c);
  EXPECT_EQ(pclose(pipe), 0);
  return output;
}

// Messages that others collected, most of them broken in some way; package libpython3.11-testsuite.
inline std::vector<std::filesystem::path> SampleMessages() {
  std::vector<std::filesystem::path> paths;
  for (const auto& entry : std::filesystem::directory_iterator("/usr/lib/python3.11/test/test_email/data"))
    if (entry.path().extension() == ".txt") paths.push_back(entry.path());
  EXPECT_GT(paths.size(), 40u);
  return paths;
}
