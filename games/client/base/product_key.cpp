/*
 * Reads and writes single values below the product key, opening and closing the key within each
 * call, so no handle outlives one. The number functions pack a DWORD into bytes and go through the
 * text functions.
 */
#include "games/client/base/product_key.h"

#include "core/base/little_endian.h"

namespace games {

bool WriteTessarilRegistry(std::string_view sub_path, std::string_view name, std::string_view data, DWORD type) {
  HKEY key = nullptr;
  if (RegCreateKeyEx(HKEY_LOCAL_MACHINE, kProductKey + std::string(sub_path), KEY_WRITE, &key) != ERROR_SUCCESS)
    return false;
  const bool written = RegSetValueEx(key, name, type, data) == ERROR_SUCCESS;
  // Closing stands first in the condition, so that it also happens after a failed write.
  return RegCloseKey(key) == ERROR_SUCCESS && written;
}

std::string ReadTessarilRegistry(std::string_view sub_path, std::string_view name) {
  HKEY key = nullptr;
  if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, kProductKey + std::string(sub_path), KEY_READ, &key) != ERROR_SUCCESS) return {};
  RegValue value;
  const bool read = RegQueryValueEx(key, name, &value) == ERROR_SUCCESS;
  RegCloseKey(key);
  return read ? value.data : "";
}

bool WriteTessarilNumber(std::string_view sub_path, std::string_view name, DWORD number) {
  // Lowest byte first: 258 is stored as 02 01 00 00.
  std::string bytes(sizeof number, '\0');
  core::StoreLittle(bytes.data(), number);
  return WriteTessarilRegistry(sub_path, name, bytes, REG_DWORD);
}

DWORD ReadTessarilNumber(std::string_view sub_path, std::string_view name) {
  const std::string bytes = ReadTessarilRegistry(sub_path, name);
  // A value of another length reads as 0, just like a missing one.
  return bytes.size() == sizeof(DWORD) ? core::LoadLittle<DWORD>(bytes.data()) : 0;
}

bool RegistryKeyExists(HKEY root, std::string_view path) {
  HKEY key = nullptr;
  // A key that exists but cannot be opened for reading also counts as absent.
  if (RegOpenKeyEx(root, path, KEY_READ, &key) != ERROR_SUCCESS) return false;
  RegCloseKey(key);
  return true;
}

}  // namespace games
