// The registry: keys in a tree, each with named and typed values, kept for the user and shared by the programs.
//
// It lies in the user's configuration folder as one text file, registry.reg, in the form that ImportRegistry reads.
// Other programs see a change, and it survives a crash, once any key is closed or flushed; all changes since the last
// time then arrive together or not at all.
//
// HKEY_CLASSES_ROOT is the part of HKEY_LOCAL_MACHINE below SOFTWARE\Classes. There the key <scheme>\shell\open\command
// of any address scheme names the desktop's own opener unless something else was stored.
//
// Names match in either case; "\" stands between the names of a path. Keys and values are listed as they were added.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/types.h"

using HKEY = HANDLE;
inline const HKEY HKEY_CLASSES_ROOT = reinterpret_cast<HKEY>(std::uintptr_t{0x80000000});
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(std::uintptr_t{0x80000001});
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(std::uintptr_t{0x80000002});

enum : DWORD { KEY_READ = 0x20019, KEY_WRITE = 0x20006, KEY_ALL_ACCESS = 0xF003F };
enum : DWORD { REG_NONE = 0, REG_SZ = 1, REG_EXPAND_SZ = 2, REG_BINARY = 3, REG_DWORD = 4, REG_MULTI_SZ = 7 };

struct RegValue {
  std::string name;  // "" for the key's default value
  DWORD type = REG_NONE;
  std::string data;  // texts without the zero at their end; a REG_DWORD as 4 bytes, the lowest first
};

// All return ERROR_SUCCESS or the error's number.
[[nodiscard]] DWORD RegOpenKeyEx(HKEY parent, std::string_view path, DWORD access, HKEY* key);
[[nodiscard]] DWORD RegCreateKeyEx(HKEY parent, std::string_view path, DWORD access, HKEY* key);  // or opens it
DWORD RegCloseKey(HKEY key);
DWORD RegFlushKey(HKEY key);  // on disk when it returns

[[nodiscard]] DWORD RegQueryValueEx(HKEY key, std::string_view name, RegValue* value);
[[nodiscard]] DWORD RegSetValueEx(HKEY key, std::string_view name, DWORD type, std::string_view data);
[[nodiscard]] DWORD RegSetDword(HKEY key, std::string_view name, DWORD number);
DWORD RegDeleteValue(HKEY key, std::string_view name);
DWORD RegDeleteKey(HKEY key, std::string_view path);  // with everything below it

// ERROR_NO_MORE_ITEMS behind the last one.
[[nodiscard]] DWORD RegEnumKeyEx(HKEY key, DWORD index, std::string* name);
[[nodiscard]] DWORD RegEnumValue(HKEY key, DWORD index, RegValue* value);

// A text that begins with the line REGEDIT4; its other lines are [key], [-key] to delete one, "name"="text",
// "name"=dword:0000002a, "name"=hex:01,02 and "name"=- to delete a value. All of it arrives, or nothing.
[[nodiscard]] DWORD ImportRegistry(std::string_view file);
