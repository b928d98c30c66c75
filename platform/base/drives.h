// The equivalent of drives: the folders at which disks are mounted.
#pragma once

#include <string>
#include <string_view>
#include <vector>

enum class Drives { kAll, kFixed };  // fixed: without those of other computers

// "/" first, then the others by name. One that lies below another is listed, too.
std::vector<std::string> GetLogicalDrives(Drives wanted = Drives::kAll);

// The disks among the lines of a mount table, for GetLogicalDrives.
std::vector<std::string> FindDisks(std::string_view mount_table, Drives wanted = Drives::kAll);
