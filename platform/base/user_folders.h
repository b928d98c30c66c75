// The folders of the user who runs the program, without a "/" at their end. See also GetConfigFolder.
#pragma once

#include <string>

std::string GetHomeFolder();
std::string GetDataFolder();  // where the programs keep this user's data; it is not made here
