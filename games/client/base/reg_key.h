// Registry keys as objects that remember failures.
//
//   CIFRegKeySvrFactory factory;
//   CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE, fallback_file);
//   CIFRegKey& product = root.CreateKey(kProductKey);
//   product.GetString("Version", version);
//   product.CreateKey("Html").SetString("HELP", page);
//   root.Close();
//   if (root.GetError()) ...
//
// A key owns the one sub-key that it opened last, so a returned key is valid until its parent opens another. A key's
// error flag passes to its parent when it is closed or replaced.
//
// A read that fails takes its value from the fallback file, a text in the REGEDIT4 form, and still returns false.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "games/client/base/string_array.h"
#include "platform/base/registry.h"

namespace games {

// Whether a failed read sets the key's error flag.
enum class Need { kRequired, kQuiet };
// Plain texts, or texts of up to 8 characters in scrambled binary values.
enum class ValueForm { kPlain, kScrambled };
enum class Order { kAsStored, kSorted };

class CIFRegKey {
 public:
  virtual ~CIFRegKey() = default;

  // A key that cannot be opened is returned all the same, with its error flag set.
  virtual CIFRegKey& OpenKey(std::string_view name) = 0;    // for reading
  virtual CIFRegKey& CreateKey(std::string_view name) = 0;  // for reading and writing
  virtual void Close() = 0;

  virtual void SetString(std::string_view name, std::string_view text) = 0;
  virtual void SetDword(std::string_view name, DWORD number) = 0;
  virtual void SetBinary(std::string_view name, std::string_view bytes) = 0;
  // The bytes are cut, or filled with zeros, to 8 or 256.
  virtual void SetScrambled8(std::string_view name, std::string_view bytes) = 0;
  virtual void SetScrambled256(std::string_view name, std::string_view bytes) = 0;

  // These read only the fallback file. An absent value gives 0 or "".
  virtual bool GetFileDword(std::string_view name, DWORD& number) = 0;
  virtual bool GetFileString(std::string_view name, std::string& text) = 0;

  virtual bool GetString(std::string_view name, std::string& text, Need need = Need::kRequired,
                         std::size_t minimum_length = 0) = 0;
  virtual bool GetDword(std::string_view name, DWORD& number, Need need = Need::kRequired, DWORD minimum = 0,
                        DWORD maximum = ~DWORD{0}) = 0;
  // The result is filled with zeros to the capacity.
  virtual bool GetBinary(std::string_view name, std::string& bytes, std::size_t capacity,
                         Need need = Need::kRequired) = 0;
  virtual bool GetScrambled8(std::string_view name, std::string& bytes, Need need = Need::kRequired) = 0;
  virtual bool GetScrambled256(std::string_view name, std::string& bytes, Need need = Need::kRequired) = 0;

  virtual void DeleteValue(std::string_view name) = 0;
  virtual void DeleteKey(std::string_view name) = 0;  // with everything below it

  // Adds the values of that form to the arrays, which stay parallel. Either may be null.
  virtual void EnumValues(CTSStringArray* names, CTSStringArray* data, ValueForm form, Order order) = 0;
  // Replaces all values of the key. Without names they are numbered from 0.
  virtual void WriteValues(const CTSStringArray* names, const CTSStringArray& data, ValueForm form) = 0;
  virtual void EnumKeys(CTSStringArray& names, Order order) = 0;
  virtual void PruneKeys(const CTSStringArray& names) = 0;  // afterwards the key has exactly these sub-keys
  // Past the last one it sets the error flag and returns null.
  virtual CIFRegKey* SubKeyAt(DWORD index, std::string* name = nullptr) = 0;

  virtual bool GetError(bool clear = false) = 0;
  virtual void SetError(bool error) = 0;
};

// Makes and owns the root of one use of the registry.
class CIFRegKeySvrFactory {
 public:
  // Later calls return the same object.
  CIFRegKey& CreateObject(HKEY root, std::string_view fallback_file = {});

 private:
  std::unique_ptr<CIFRegKey> root_;
};

// The text in bytes that are filled with zeros.
inline std::string UpToZero(std::string_view bytes) { return std::string(bytes.substr(0, bytes.find('\0'))); }

}  // namespace games
