#include "platform/base/registry_text.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace {

std::string_view Trim(std::string_view text) {
  const auto first = text.find_first_not_of(" \t\r");
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(" \t\r") - first + 1);
}

std::string_view TakeLine(std::string_view* text) {
  const auto end = text->find('\n');
  std::string_view line = text->substr(0, end);
  text->remove_prefix(end == std::string_view::npos ? text->size() : end + 1);
  return Trim(line);
}

bool TakeStart(std::string_view* text, std::string_view start) {
  if (!text->starts_with(start)) return false;
  text->remove_prefix(start.size());
  return true;
}

// "text", with "\" before a quote or another "\".
bool TakeQuoted(std::string_view* text, std::string* out) {
  if (!TakeStart(text, "\"")) return false;
  for (std::size_t i = 0; i < text->size(); ++i) {
    char c = (*text)[i];
    if (c == '"') {
      text->remove_prefix(i + 1);
      return true;
    }
    if (c == '\\' && i + 1 < text->size()) c = (*text)[++i];
    *out += c;
  }
  return false;
}

bool TakeHex(std::string_view* text, std::uint32_t* number) {
  auto [end, error] = std::from_chars(text->data(), text->data() + text->size(), *number, 16);
  if (error != std::errc()) return false;
  text->remove_prefix(std::size_t(end - text->data()));
  return true;
}

std::string DwordBytes(std::uint32_t number) {
  return {char(number), char(number >> 8), char(number >> 16), char(number >> 24)};
}

bool EndsWithZero(DWORD type) { return type == REG_SZ || type == REG_EXPAND_SZ; }

// hex:01,02 or hex(type):..., whose lines go on behind a "\".
bool ParseBytes(std::string_view text, std::string_view* more_lines, RegValue* value) {
  value->type = REG_BINARY;
  if (TakeStart(&text, "(") && !(TakeHex(&text, &value->type) && TakeStart(&text, ")"))) return false;
  if (!TakeStart(&text, ":")) return false;
  for (text = Trim(text); !text.empty(); text = Trim(text)) {
    if (text == "\\") {
      text = TakeLine(more_lines);
      continue;
    }
    std::uint32_t byte = 0;
    if (!TakeHex(&text, &byte) || byte > 0xFF) return false;
    value->data += char(byte);
    text = Trim(text);
    if (!text.empty() && !TakeStart(&text, ",")) return false;
  }
  if (EndsWithZero(value->type) && value->data.ends_with('\0')) value->data.pop_back();
  return value->type != REG_DWORD || value->data.size() == 4;
}

std::optional<RegistryChange> ParseValue(const std::string& key, std::string_view line, std::string_view* more_lines) {
  RegistryChange change{RegistryChange::Kind::kSetValue, key, {}};
  RegValue& value = change.value;
  if (!TakeStart(&line, "@") && !TakeQuoted(&line, &value.name)) return {};
  line = Trim(line);
  if (!TakeStart(&line, "=")) return {};
  line = Trim(line);
  if (line == "-") {
    change.kind = RegistryChange::Kind::kDeleteValue;
  } else if (line.starts_with('"')) {
    value.type = REG_SZ;
    if (!TakeQuoted(&line, &value.data)) return {};
  } else if (TakeStart(&line, "dword:")) {
    std::uint32_t number = 0;
    if (!TakeHex(&line, &number)) return {};
    value.type = REG_DWORD;
    value.data = DwordBytes(number);
  } else if (!TakeStart(&line, "hex") || !ParseBytes(line, more_lines, &value)) {
    return {};
  }
  return change;
}

void AppendQuoted(std::string_view text, std::string* out) {
  *out += '"';
  for (char c : text) {
    if (c == '"' || c == '\\') *out += '\\';
    *out += c;
  }
  *out += '"';
}

void AppendHex(std::uint32_t number, int digits, std::string* out) {
  while (digits-- > 0) *out += "0123456789abcdef"[number >> digits * 4 & 15];
}

void AppendBytes(const RegValue& value, std::string* out) {
  *out += "hex";
  if (value.type != REG_BINARY) {
    char type[8];
    *out += "(" + std::string(type, std::to_chars(type, type + sizeof type, value.type, 16).ptr) + ")";
  }
  *out += ':';
  std::string bytes = value.data;
  if (EndsWithZero(value.type)) bytes += '\0';
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    if (i > 0) *out += i % 24 == 0 ? ",\\\r\n  " : ",";
    AppendHex(static_cast<unsigned char>(bytes[i]), 2, out);
  }
}

bool IsPlain(std::string_view text) {
  return std::ranges::none_of(text, [](char c) { return static_cast<unsigned char>(c) < ' ' && c != '\t'; });
}

}  // namespace

RegistryText ParseRegistryText(std::string_view text) {
  using Kind = RegistryChange::Kind;
  RegistryText result;
  std::string_view line;
  while (line.empty() && !text.empty()) line = TakeLine(&text);
  result.whole = line == kRegistryHeader;
  if (!result.whole) return result;
  std::string key;
  while (!text.empty()) {
    line = TakeLine(&text);
    if (line.empty() || line.starts_with(';')) continue;
    if (line.starts_with('[') && line.ends_with(']')) {
      line = line.substr(1, line.size() - 2);
      const bool deleted = TakeStart(&line, "-");
      result.changes.push_back({deleted ? Kind::kDeleteKey : Kind::kCreateKey, std::string(line), {}});
      key = deleted ? "" : line;
      continue;
    }
    auto change = key.empty() ? std::nullopt : ParseValue(key, line, &text);
    if (change)
      result.changes.push_back(std::move(*change));
    else
      result.whole = false;
  }
  return result;
}

void AppendRegistryKey(std::string_view key, const std::vector<RegValue>& values, std::string* out) {
  *out += "\r\n[" + std::string(key) + "]\r\n";
  for (const RegValue& value : values) {
    if (value.name.empty())
      *out += '@';
    else
      AppendQuoted(value.name, out);
    *out += '=';
    if (value.type == REG_SZ && IsPlain(value.data)) {
      AppendQuoted(value.data, out);
    } else if (value.type == REG_DWORD) {
      *out += "dword:";
      for (int i = 3; i >= 0; --i) AppendHex(static_cast<unsigned char>(value.data[std::size_t(i)]), 2, out);
    } else {
      AppendBytes(value, out);
    }
    *out += "\r\n";
  }
}
