// What other accounts of the computer can have put in a file's place.
#pragma once

#include <string>
#include <string_view>

// True if the file and every folder above it belong to the user or to root, and nobody else can change or replace them.
// Only such a program may be run when it was found by searching.
bool IsTrustedFile(std::string_view path);

// Where the file lies or would be made, without links; the path itself if its folder is missing, or if another account
// has made a link on the way in a folder that it shares. For callers that put a new file in its place, so that a link
// to it stays one.
std::string GetFinalPathName(std::string_view path);
