// What a program supplies in place of main.
#pragma once

#include <span>
#include <string>

int AppMain(std::span<const std::string> arguments);  // without the program's own name; returns the exit code
