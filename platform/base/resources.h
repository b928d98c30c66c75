// The texts and pictures that the build packs into a program, found by number.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/types.h"

struct PackedEntry {
  std::uint32_t number;
  std::string_view bytes;
};

// A module that carries texts or pictures of its own exports this under the name module_resources.
struct PackedResources {
  std::span<const PackedEntry> texts, pictures;
};

// Called by the packed source file before the program starts; the entries are sorted by number.
bool AddPackedResources(std::span<const PackedEntry> texts, std::span<const PackedEntry> pictures);

// The text of that number in Windows-1252, or "" when the program has none.
std::string LoadString(unsigned number);
bool HasString(unsigned number);
// The same from a module that LoadLibrary has loaded.
std::string LoadString(HANDLE module, unsigned number);

// The whole picture file (PNG or SVG) of that number, or "".
std::string_view LoadPicture(unsigned number);
