// Parts of a program that it loads while it runs.
//
// Modules are loaded from the folder "plugins" beside the program and from nowhere else, by their plain name: the name
// may come from a downloaded list. "GXSin.dll" finds plugins/gxsin.so.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

HANDLE LoadLibrary(std::string_view name);  // null on failure
bool FreeLibrary(HANDLE module);

using FARPROC = void (*)();
FARPROC GetProcAddress(HANDLE module, const char* name);
FARPROC GetProcAddress(HANDLE module, unsigned ordinal);

// A module that is also called by numbers exports this table under the name module_ordinals; a null function ends it.
struct ModuleOrdinal {
  unsigned ordinal;
  FARPROC function;
};

struct FileVersion {
  WORD parts[4] = {};
  std::string ToString() const;  // "1, 0, 2, 0"
};
// Of a module by its plain name, or of the running program for "".
std::optional<FileVersion> GetFileVersion(std::string_view module = {});

// Stands once in a module or program and gives it its version: FILE_VERSION("1.0.2.0");
#define FILE_VERSION(text)                                           \
  [[gnu::used, gnu::retain]] static const char file_version_mark[] = \
      "\x1b"                                                         \
      "FileVersion=" text
