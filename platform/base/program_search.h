// Where CreateProcess looks for a program.
#pragma once

#include <string>

// The full path of the program that CreateProcess would start under that name, or "".
std::string FindProgram(std::string name);
