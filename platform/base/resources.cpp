#include "platform/base/resources.h"

#include <algorithm>

#include "platform/base/module.h"

namespace {

// Set once by a constructor of the packed file; constant-initialised, so the order of start-up doesn't matter.
constinit std::span<const PackedEntry> g_texts;
constinit std::span<const PackedEntry> g_pictures;

const PackedEntry* Find(std::span<const PackedEntry> table, unsigned number) {
  auto found = std::ranges::lower_bound(table, number, {}, &PackedEntry::number);
  return found != table.end() && found->number == number ? &*found : nullptr;
}

}  // namespace

bool AddPackedResources(std::span<const PackedEntry> texts, std::span<const PackedEntry> pictures) {
  g_texts = texts;
  g_pictures = pictures;
  return true;
}

std::string LoadString(unsigned number) {
  const PackedEntry* entry = Find(g_texts, number);
  return entry ? std::string(entry->bytes) : std::string();
}

std::string LoadString(HANDLE module, unsigned number) {
  const auto* carried = reinterpret_cast<const PackedResources*>(GetProcAddress(module, "module_resources"));
  const PackedEntry* entry = carried ? Find(carried->texts, number) : nullptr;
  return entry ? std::string(entry->bytes) : std::string();
}

bool HasString(unsigned number) { return Find(g_texts, number) != nullptr; }

std::string_view LoadPicture(unsigned number) {
  const PackedEntry* entry = Find(g_pictures, number);
  return entry ? entry->bytes : std::string_view();
}
