// An open registry key that closes itself.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/registry.h"

class RegistryKey {
 public:
  enum class Mode { kRead, kCreate };

  RegistryKey(HKEY parent, std::string_view path, Mode mode = Mode::kRead);
  RegistryKey(const RegistryKey&) = delete;
  RegistryKey& operator=(const RegistryKey&) = delete;
  ~RegistryKey();

  explicit operator bool() const { return key_ != nullptr; }
  HKEY get() const { return key_; }

  // A key that isn't open has nothing, and takes nothing.
  std::optional<std::string> Data(std::string_view name) const;
  std::string Text(std::string_view name, std::string_view otherwise = {}) const;
  std::optional<DWORD> Number(std::string_view name) const;
  std::vector<std::string> Keys() const;
  std::vector<RegValue> Values() const;

  void SetText(std::string_view name, std::string_view text) { Set(name, REG_SZ, text); }
  void SetBinary(std::string_view name, std::string_view bytes) { Set(name, REG_BINARY, bytes); }
  void SetNumber(std::string_view name, DWORD number);
  // Returns true when everything that was set is on disk.
  [[nodiscard]] bool Flush();

 private:
  void Set(std::string_view name, DWORD type, std::string_view data);

  HKEY key_ = nullptr;
  bool failed_ = false;
};
