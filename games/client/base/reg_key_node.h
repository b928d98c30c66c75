// The registry key object on the platform's registry. Callers get it as a CIFRegKey from the factory.
#pragma once

#include <optional>

#include "games/client/base/reg_key.h"

namespace games {

class CRegKeyNode final : public CIFRegKey {
 public:
  // A null handle stands for a key that could not be opened. A root has no parent.
  CRegKeyNode(HKEY handle, std::string path, std::string fallback_file, CRegKeyNode* parent);
  ~CRegKeyNode() override { Close(); }

  CIFRegKey& OpenKey(std::string_view name) override;
  CIFRegKey& CreateKey(std::string_view name) override;
  void Close() override;

  void SetString(std::string_view name, std::string_view text) override { Write(name, REG_SZ, text); }
  void SetDword(std::string_view name, DWORD number) override;
  void SetBinary(std::string_view name, std::string_view bytes) override { Write(name, REG_BINARY, bytes); }
  void SetScrambled8(std::string_view name, std::string_view bytes) override { SetScrambled(name, bytes, 8); }
  void SetScrambled256(std::string_view name, std::string_view bytes) override { SetScrambled(name, bytes, 256); }

  bool GetFileDword(std::string_view name, DWORD& number) override;
  bool GetFileString(std::string_view name, std::string& text) override;
  bool GetString(std::string_view name, std::string& text, Need need, std::size_t minimum_length) override;
  bool GetDword(std::string_view name, DWORD& number, Need need, DWORD minimum, DWORD maximum) override;
  bool GetBinary(std::string_view name, std::string& bytes, std::size_t capacity, Need need) override;
  bool GetScrambled8(std::string_view name, std::string& bytes, Need need) override {
    return GetScrambled(name, bytes, 8, need);
  }
  bool GetScrambled256(std::string_view name, std::string& bytes, Need need) override {
    return GetScrambled(name, bytes, 256, need);
  }

  void DeleteValue(std::string_view name) override;
  void DeleteKey(std::string_view name) override;
  void EnumValues(CTSStringArray* names, CTSStringArray* data, ValueForm form, Order order) override;
  void WriteValues(const CTSStringArray* names, const CTSStringArray& data, ValueForm form) override;
  void EnumKeys(CTSStringArray& names, Order order) override;
  void PruneKeys(const CTSStringArray& names) override;
  CIFRegKey* SubKeyAt(DWORD index, std::string* name) override;

  bool GetError(bool clear) override;
  void SetError(bool error) override { error_ = error; }

 private:
  CIFRegKey& Adopt(HKEY handle, std::string_view name);
  void Write(std::string_view name, DWORD type, std::string_view data);
  std::optional<std::string> Read(std::string_view name, DWORD type) const;
  void NoteFailedRead(Need need) { error_ |= need == Need::kRequired; }
  void SetScrambled(std::string_view name, std::string_view bytes, std::size_t size);
  bool GetScrambled(std::string_view name, std::string& bytes, std::size_t size, Need need);

  HKEY handle_;
  const std::string path_;
  const std::string fallback_file_;
  CRegKeyNode* const parent_;
  std::unique_ptr<CRegKeyNode> child_;
  bool error_;
};

}  // namespace games
