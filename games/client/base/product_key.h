// Where the games client keeps its settings below HKEY_LOCAL_MACHINE, and access to single values there.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/registry.h"

namespace games {

inline const std::string kMakerKey = "SOFTWARE\\Corvane Networks PLC";
inline const std::string kProductKey = kMakerKey + "\\Tessaril";
// The sub-key of the connections, and the value that names the one in use or a connection's kind.
inline constexpr std::string_view kConnectionsKey = "Vidediduvus", kConnectionValue = "Vidediduvu";
// The class key of the client stub. It holds the scrambled values, which outlive a new installation.
inline const std::string kStubKey = "SOFTWARE\\Classes\\CLSID\\{595AE080-4FC3-11d1-AC14-00805F8A61E0}";

// The sub-path is empty or begins with a backslash. Data is as in RegValue. A missing value reads as "".
[[nodiscard]] bool WriteTessarilRegistry(std::string_view sub_path, std::string_view name, std::string_view data,
                                         DWORD type);
std::string ReadTessarilRegistry(std::string_view sub_path, std::string_view name);

// The same for a REG_DWORD. A missing value reads as 0.
[[nodiscard]] bool WriteTessarilNumber(std::string_view sub_path, std::string_view name, DWORD number);
DWORD ReadTessarilNumber(std::string_view sub_path, std::string_view name);

[[nodiscard]] bool RegistryKeyExists(HKEY root, std::string_view path);

}  // namespace games
