/*
 * Implements registry keys as a chain in which each node owns at most one open sub-key and points
 * back to its parent. Reads go to the registry first and, when type, length or range don't suit,
 * to the section of the fallback file that bears the node's full path. Failures collect in a flag
 * that climbs to the parent on closing. A node without a handle stays usable: writes do nothing
 * and reads use the fallback file.
 */
#include "games/client/base/reg_key_node.h"

#include <algorithm>
#include <utility>

#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "core/text/hex.h"
#include "games/client/base/folder.h"
#include "games/client/base/scrambler.h"

namespace games {
namespace {

// What follows the "=" of a value, without its quotes or the name of its type.
std::string_view BareValue(std::string_view text) {
  // The maximum with 2 keeps a lone quote from wrapping the length below zero. Escapes inside the
  // quotes are left as they stand.
  if (text.starts_with('"')) return text.substr(1, std::max<std::size_t>(text.size(), 2) - 2);
  const std::string_view type = text.starts_with('d') ? "dword:" : "hex:";
  // "dword:0000001f" gives "0000001f". The minimum keeps substr from throwing when the text is
  // shorter than the type's name.
  return text.substr(std::min(type.size(), text.size()));
}

// Reads the file anew at each call. The header must match the whole line, and the name is compared
// with its quotes, so "Name" does not match "Name2".
std::optional<std::string> FindInFallbackFile(const std::string& file, const std::string& key, std::string_view name) {
  const std::optional<std::string> content = file.empty() ? std::nullopt : CFolder::ReadText(file);
  if (!content) return {};
  const std::string header = "[" + key + "]", start = "\"" + std::string(name) + "\"=";
  bool inside = false;
  for (const std::string& line : SplitFields(*content, '\n')) {
    if (line.starts_with('[')) {
      // Only the first section of that key is searched.
      if (inside) break;
      inside = line == header;
    } else if (inside && line.starts_with(start)) {
      return std::string(BareValue(std::string_view(line).substr(start.size())));
    }
  }
  return {};
}

// Turns "41,42" into "AB". Parts that are not hexadecimal bytes are skipped.
std::string ParseByteList(std::string_view list) {
  std::string bytes;
  for (const std::string& pair : SplitFields(list))
    if (const auto byte = core::ParseHexByte(pair)) bytes += *byte;
  return bytes;
}

}  // namespace

CIFRegKey& CIFRegKeySvrFactory::CreateObject(HKEY root, std::string_view fallback_file) {
  // Any other root gets an empty path, so headers that start with its name are not found in the
  // fallback file.
  const char* path = root == HKEY_LOCAL_MACHINE  ? "HKEY_LOCAL_MACHINE"
                     : root == HKEY_CURRENT_USER ? "HKEY_CURRENT_USER"
                                                 : "";
  // Only the first call's root and file count.
  if (!root_) root_ = std::make_unique<CRegKeyNode>(root, path, std::string(fallback_file), nullptr);
  return *root_;
}

// A null handle marks the key as failed from the start, which is why later calls can pass over it
// in silence.
CRegKeyNode::CRegKeyNode(HKEY handle, std::string path, std::string fallback_file, CRegKeyNode* parent)
    : handle_(handle),
      path_(std::move(path)),
      fallback_file_(std::move(fallback_file)),
      parent_(parent),
      error_(!handle) {}

CIFRegKey& CRegKeyNode::Adopt(HKEY handle, std::string_view name) {
  // The path grows along with the keys: "HKEY_LOCAL_MACHINE" and "A" give "HKEY_LOCAL_MACHINE\A",
  // the form of the headers in the fallback file.
  child_ = std::make_unique<CRegKeyNode>(handle, path_ + "\\" + std::string(name), fallback_file_, this);
  return *child_;
}

CIFRegKey& CRegKeyNode::OpenKey(std::string_view name) {
  // The former sub-key goes before the new one is opened, so its flag has arrived here and
  // references to it end at this point, even if the opening fails.
  child_.reset();
  HKEY key = nullptr;
  return Adopt(handle_ && RegOpenKeyEx(handle_, name, KEY_READ, &key) == ERROR_SUCCESS ? key : nullptr, name);
}

CIFRegKey& CRegKeyNode::CreateKey(std::string_view name) {
  child_.reset();
  HKEY key = nullptr;
  return Adopt(handle_ && RegCreateKeyEx(handle_, name, KEY_ALL_ACCESS, &key) == ERROR_SUCCESS ? key : nullptr, name);
}

// The exchange leaves handle_ null, so a second call closes nothing again. The root has no parent
// and did not open its handle, so it only flushes it. The flag outlives the closing and can still
// be asked for.
void CRegKeyNode::Close() {
  // Must come first: the sub-key's flag has to be in error_ before this key passes its own to the
  // parent.
  child_.reset();
  // The registry's file is written at this point, so this is where a full disk shows.
  if (const HKEY handle = std::exchange(handle_, nullptr))
    error_ |= (parent_ ? RegCloseKey(handle) : RegFlushKey(handle)) != ERROR_SUCCESS;
  if (parent_ && error_) parent_->SetError(true);
}

bool CRegKeyNode::GetError(bool clear) { return clear ? std::exchange(error_, false) : error_; }

void CRegKeyNode::Write(std::string_view name, DWORD type, std::string_view data) {
  if (handle_ && RegSetValueEx(handle_, name, type, data) != ERROR_SUCCESS) error_ = true;
}

void CRegKeyNode::SetDword(std::string_view name, DWORD number) {
  if (handle_ && RegSetDword(handle_, name, number) != ERROR_SUCCESS) error_ = true;
}

void CRegKeyNode::SetScrambled(std::string_view name, std::string_view bytes, std::size_t size) {
  std::string sized(bytes);
  // Cuts longer bytes and fills shorter ones with zeros, so the stored length is fixed.
  sized.resize(size);
  SetBinary(name, ScrambleValue(name, sized, Direction::kScramble));
}

std::optional<std::string> CRegKeyNode::Read(std::string_view name, DWORD type) const {
  RegValue value;
  // A value of another type counts as missing, so a number is never taken for a text.
  if (!handle_ || RegQueryValueEx(handle_, name, &value) != ERROR_SUCCESS || value.type != type) return {};
  return value.data;
}

bool CRegKeyNode::GetFileString(std::string_view name, std::string& text) {
  const auto found = FindInFallbackFile(fallback_file_, path_, name);
  text = found.value_or("");
  return found.has_value();
}

bool CRegKeyNode::GetFileDword(std::string_view name, DWORD& number) {
  std::string text;
  const bool found = GetFileString(name, text);
  // The file writes numbers in hexadecimal.
  number = core::ParseNumber(text, 16);
  return found;
}

bool CRegKeyNode::GetString(std::string_view name, std::string& text, Need need, std::size_t minimum_length) {
  // The minimum applies to the stored text alone; what the fallback file gives is not measured.
  if (const auto stored = Read(name, REG_SZ); stored && stored->size() >= minimum_length) {
    text = *stored;
    return true;
  }
  NoteFailedRead(need);
  GetFileString(name, text);
  return false;
}

bool CRegKeyNode::GetDword(std::string_view name, DWORD& number, Need need, DWORD minimum, DWORD maximum) {
  if (const auto stored = Read(name, REG_DWORD); stored && stored->size() == sizeof number) {
    number = core::LoadLittle<DWORD>(stored->data());
    // A number out of range is overwritten below by the fallback's, or by 0, which need not lie in
    // the range either.
    if (number >= minimum && number <= maximum) return true;
  }
  NoteFailedRead(need);
  GetFileDword(name, number);
  return false;
}

bool CRegKeyNode::GetBinary(std::string_view name, std::string& bytes, std::size_t capacity, Need need) {
  const auto stored = Read(name, REG_BINARY);
  // A value that is too long fails instead of being cut, whereas a byte list from the file is cut
  // by the resize below. Without either, the result is all zeros.
  const bool fits = stored && stored->size() <= capacity;
  if (!fits) NoteFailedRead(need);
  bytes = fits ? *stored : ParseByteList(FindInFallbackFile(fallback_file_, path_, name).value_or(""));
  bytes.resize(capacity);
  return fits;
}

bool CRegKeyNode::GetScrambled(std::string_view name, std::string& bytes, std::size_t size, Need need) {
  // On failure the bytes stay as the fallback file gave them, without unscrambling.
  if (!GetBinary(name, bytes, size, need)) return false;
  bytes = ScrambleValue(name, bytes, Direction::kUnscramble);
  return true;
}

void CRegKeyNode::DeleteValue(std::string_view name) {
  if (handle_) RegDeleteValue(handle_, name);
}

void CRegKeyNode::DeleteKey(std::string_view name) {
  // The open sub-key may be the one to be deleted, so its handle is given up first.
  child_.reset();
  if (handle_ && !name.empty()) RegDeleteKey(handle_, name);
}

void CRegKeyNode::EnumValues(CTSStringArray* names, CTSStringArray* data, ValueForm form, Order order) {
  const bool scrambled = form == ValueForm::kScrambled;
  RegValue value;
  for (DWORD index = 0; handle_ && RegEnumValue(handle_, index, &value) == ERROR_SUCCESS; index++) {
    if (value.type != (scrambled ? REG_BINARY : REG_SZ)) continue;
    if (scrambled) {
      // Gives ScrambleValue exactly one block, whatever length was stored. The zeros that filled
      // up a short text are cut off again afterwards.
      value.data.resize(kScrambleBlockSize);
      value.data = UpToZero(ScrambleValue(value.name, value.data, Direction::kUnscramble));
    }
    if (order == Order::kAsStored) {
      if (names) names->push_back(value.name);
      if (data) data->push_back(value.data);
    } else if (names) {
      // The data goes to the place its name took: if "A" arrives after "B", both it and its data
      // go to 0. The minimum guards against a data array that was shorter than the names on entry.
      const std::size_t place = std::size_t(names->SortInsert(value.name));
      if (data) data->insert(data->begin() + std::ptrdiff_t(std::min(place, data->size())), value.data);
    } else if (data) {
      // Without names the data is sorted by itself.
      data->SortInsert(value.data);
    }
  }
}

void CRegKeyNode::WriteValues(const CTSStringArray* names, const CTSStringArray& data, ValueForm form) {
  // Scrambling reads the registry, which stores all changes so far. It comes first, so that a crash never finds the
  // key emptied.
  CTSStringArray value_names, values = data;
  for (std::size_t i = 0; i < values.size(); i++) {
    // Data beyond the names is numbered by its position: the name "x" with two values gives "x"
    // and "1".
    value_names.push_back(names && i < names->size() ? (*names)[i] : std::to_string(i));
    if (form == ValueForm::kPlain) continue;
    // Texts longer than one block lose the rest here.
    values[i].resize(kScrambleBlockSize);
    values[i] = ScrambleValue(value_names[i], values[i], Direction::kScramble);
  }
  RegValue old;
  // Each deletion moves the next value to index 0. A value that cannot be deleted would come up
  // forever, so the loop then ends.
  while (handle_ && RegEnumValue(handle_, 0, &old) == ERROR_SUCCESS)
    if (RegDeleteValue(handle_, old.name) != ERROR_SUCCESS) break;
  for (std::size_t i = 0; i < values.size(); i++)
    Write(value_names[i], form == ValueForm::kPlain ? REG_SZ : REG_BINARY, values[i]);
}

void CRegKeyNode::EnumKeys(CTSStringArray& names, Order order) {
  std::string name;
  for (DWORD index = 0; handle_ && RegEnumKeyEx(handle_, index, &name) == ERROR_SUCCESS; index++) {
    if (order == Order::kSorted)
      names.SortInsert(name);
    else
      names.push_back(name);
  }
}

void CRegKeyNode::PruneKeys(const CTSStringArray& names) {
  if (!handle_) return;
  CTSStringArray present;
  // Listed in full before any change, because deleting during the enumeration would shift the
  // indexes and skip keys.
  EnumKeys(present, Order::kAsStored);
  for (const std::string& name : present)
    if (names.GetIndex(name) < 0) DeleteKey(name);
  // Each new key replaces the one before as the open sub-key, so a failed creation sets the flag
  // of this key by the next replacement or closing.
  for (const std::string& name : names)
    if (present.GetIndex(name) < 0) CreateKey(name);
}

CIFRegKey* CRegKeyNode::SubKeyAt(DWORD index, std::string* name) {
  std::string found;
  if (!handle_ || RegEnumKeyEx(handle_, index, &found) != ERROR_SUCCESS) {
    // A loop that runs to the end thus leaves the flag set, and GetError(true) clears it.
    error_ = true;
    return nullptr;
  }
  if (name) *name = found;
  // Opens the existing key for writing too, and ends the sub-key returned by the call before.
  return &CreateKey(found);
}

}  // namespace games
