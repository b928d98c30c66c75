// Whether a file that was found by searching may be run.
#pragma once

#include <string_view>

// True if the file and every folder above it belong to the user or to root, and nobody else can change or replace them.
bool IsTrustedFile(std::string_view path);
