#include "platform/base/registry_key.h"

#include <cstring>

RegistryKey::RegistryKey(HKEY parent, std::string_view path, Mode mode) {
  const DWORD error = mode == Mode::kRead ? RegOpenKeyEx(parent, path, KEY_READ, &key_)
                                          : RegCreateKeyEx(parent, path, KEY_ALL_ACCESS, &key_);
  if (error != ERROR_SUCCESS) key_ = nullptr;
}

RegistryKey::~RegistryKey() {
  if (key_) RegCloseKey(key_);
}

std::optional<std::string> RegistryKey::Data(std::string_view name) const {
  RegValue value;
  if (RegQueryValueEx(key_, name, &value) != ERROR_SUCCESS) return std::nullopt;
  return value.data;
}

std::string RegistryKey::Text(std::string_view name, std::string_view otherwise) const {
  return Data(name).value_or(std::string(otherwise));
}

std::optional<DWORD> RegistryKey::Number(std::string_view name) const {
  const std::optional<std::string> data = Data(name);
  DWORD number = 0;
  if (!data || data->size() != sizeof number) return std::nullopt;
  std::memcpy(&number, data->data(), sizeof number);
  return number;
}

std::vector<std::string> RegistryKey::Keys() const {
  std::vector<std::string> names;
  for (std::string name; RegEnumKeyEx(key_, DWORD(names.size()), &name) == ERROR_SUCCESS;) names.push_back(name);
  return names;
}

std::vector<RegValue> RegistryKey::Values() const {
  std::vector<RegValue> values;
  for (RegValue value; RegEnumValue(key_, DWORD(values.size()), &value) == ERROR_SUCCESS;) values.push_back(value);
  return values;
}

void RegistryKey::Set(std::string_view name, DWORD type, std::string_view data) {
  if (RegSetValueEx(key_, name, type, data) != ERROR_SUCCESS) failed_ = true;
}

void RegistryKey::SetNumber(std::string_view name, DWORD number) {
  if (RegSetDword(key_, name, number) != ERROR_SUCCESS) failed_ = true;
}

bool RegistryKey::Flush() { return RegFlushKey(key_) == ERROR_SUCCESS && !failed_; }
