#include "platform/base/registry.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/handle.h"
#include "platform/base/host_text.h"
#include "platform/base/letters.h"
#include "platform/base/registry_text.h"

namespace {

constexpr std::string_view kClasses = "HKEY_LOCAL_MACHINE\\SOFTWARE\\Classes";

struct KeyNode {
  std::string name;
  std::vector<KeyNode> keys;
  std::vector<RegValue> values;
};

template <class Items>
auto FindNamed(Items& items, std::string_view name) {
  return std::ranges::find_if(items, [&](const auto& item) { return CompareNoCase(item.name, name) == 0; });
}

std::string_view TakeName(std::string_view* path) {
  const auto end = path->find('\\');
  std::string_view name = path->substr(0, end);
  path->remove_prefix(end == std::string_view::npos ? path->size() : end + 1);
  return name;
}

template <class Node>
Node* FindKey(Node* node, std::string_view path) {
  while (node && !path.empty()) {
    std::string_view name = TakeName(&path);
    if (name.empty()) continue;
    auto next = FindNamed(node->keys, name);
    node = next == node->keys.end() ? nullptr : &*next;
  }
  return node;
}

// With the keys above it; null when they lie too deep.
KeyNode* MakeKey(KeyNode* node, std::string_view path) {
  constexpr int kDeepest = 512;
  for (int depth = 0; !path.empty(); ++depth) {
    std::string_view name = TakeName(&path);
    if (name.empty()) continue;
    auto next = FindNamed(node->keys, name);
    if (next == node->keys.end()) {
      if (depth >= kDeepest) return nullptr;
      next = node->keys.insert(next, KeyNode{.name = std::string(name)});
    }
    node = &*next;
  }
  return node;
}

void Apply(KeyNode* root, const RegistryChange& change) {
  using Kind = RegistryChange::Kind;
  if (change.kind == Kind::kDeleteKey) {
    const auto cut = change.key.rfind('\\');
    if (cut == std::string::npos) return;  // the roots stay
    KeyNode* parent = FindKey(root, std::string_view(change.key).substr(0, cut));
    if (!parent) return;
    auto found = FindNamed(parent->keys, std::string_view(change.key).substr(cut + 1));
    if (found != parent->keys.end()) parent->keys.erase(found);
    return;
  }
  KeyNode* node = change.kind == Kind::kDeleteValue ? FindKey(root, change.key) : MakeKey(root, change.key);
  if (!node || change.kind == Kind::kCreateKey) return;
  auto found = FindNamed(node->values, change.value.name);
  if (change.kind == Kind::kDeleteValue) {
    if (found != node->values.end()) node->values.erase(found);
  } else if (found != node->values.end()) {
    found->type = change.value.type;
    found->data = change.value.data;
  } else {
    node->values.push_back(change.value);
  }
}

void Print(const KeyNode& node, const std::string& path, std::string* out) {
  if (!node.values.empty() || node.keys.empty()) AppendRegistryKey(path, node.values, out);
  for (const KeyNode& key : node.keys) Print(key, path.empty() ? key.name : path + "\\" + key.name, out);
}

// The open command of an address scheme, as the desktop has one for all of them.
const KeyNode* SchemeHandler(std::string_view path) {
  static const KeyNode handler = [] {
    KeyNode root;
    MakeKey(&root, "shell\\open\\command")->values.push_back({"", REG_SZ, "xdg-open %1"});
    return root;
  }();
  if (path.size() <= kClasses.size() || !StartsWithNoCase(path, kClasses) || path[kClasses.size()] != '\\')
    return nullptr;
  path.remove_prefix(kClasses.size() + 1);
  std::string_view scheme = TakeName(&path);
  const bool valid = !scheme.empty() && !IsDigit(scheme[0]) && std::ranges::all_of(scheme, [](char c) {
    return IsDigit(c) || (ToLower(c) >= 'a' && ToLower(c) <= 'z') || c == '+' || c == '-';
  });
  return valid ? FindKey(&handler, path) : nullptr;
}

DWORD ReadText(const std::string& path, std::string* text) {
  HANDLE file = CreateFile(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return GetLastError();
  text->resize(std::size_t(std::max<std::int64_t>(GetFileSize(file), 0)));
  DWORD done = 0;
  DWORD error = ReadFile(file, text->data(), DWORD(text->size()), &done) ? DWORD(ERROR_SUCCESS) : GetLastError();
  text->resize(done);
  CloseHandle(file);
  return error;
}

// Replaces the file atomically. With `flush` it is on disk on return. Without, a power cut leaves the old or the new
// one, so the text must be on disk before it gets the file's name.
DWORD ReplaceText(const std::string& path, std::string_view text, bool flush) {
  const std::string temporary = GetTempFileName(path.substr(0, path.rfind('/')), "reg");
  if (temporary.empty()) return GetLastError();
  HANDLE file = CreateFile(temporary, GENERIC_WRITE, 0, OPEN_EXISTING);
  bool done = file != INVALID_HANDLE_VALUE && WriteFile(file, text.data(), DWORD(text.size()), nullptr) &&
              FlushFileBuffers(file);
  DWORD error = GetLastError();
  if (file != INVALID_HANDLE_VALUE && !CloseHandle(file) && done) {
    done = false;
    error = GetLastError();
  }
  if (done) {
    done = flush ? ReplaceFile(temporary, path) : rename(temporary.c_str(), ToHostPath(path).c_str()) == 0;
    error = flush ? GetLastError() : ErrorOfErrno(errno);
  }
  if (done) return ERROR_SUCCESS;
  DeleteFile(temporary);
  return error;
}

class Registry {
 public:
  static Registry& Get() {
    static auto* registry = new Registry;
    return *registry;
  }

  // Calls the function with the current key of that path, or with null.
  template <class Use>
  DWORD Read(const std::string& path, Use use) {
    std::lock_guard lock(mutex_);
    if (DWORD error = Load(); error != ERROR_SUCCESS) return error;
    const KeyNode* node = FindKey(&root_, path);
    return use(node ? node : SchemeHandler(path));
  }

  DWORD Change(std::vector<RegistryChange> changes) {
    std::lock_guard lock(mutex_);
    if (DWORD error = Load(); error != ERROR_SUCCESS) return error;
    if (!commits_at_exit_) std::atexit([] { Get().Commit(false); });
    commits_at_exit_ = true;
    for (RegistryChange& change : changes) {
      Apply(&root_, change);
      waiting_.push_back(std::move(change));
    }
    return ERROR_SUCCESS;
  }

  // Puts the waiting changes into the file, on top of what other programs have put there.
  DWORD Commit(bool flush) {
    std::lock_guard lock(mutex_);
    if (waiting_.empty()) return ERROR_SUCCESS;
    const std::string folder = GetConfigFolder();
    if (folder.empty()) return GetLastError();
    HANDLE gate = CreateFile(folder + "/registry.lock", GENERIC_READ | GENERIC_WRITE,
                             FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_ALWAYS);
    if (gate == INVALID_HANDLE_VALUE) return GetLastError();
    DWORD error = ERROR_SUCCESS;
    constexpr int kPatience = 5000;  // a program that was stopped may hold it; the changes then wait on
    for (int tries = 0; tries < kPatience; ++tries) {
      error = LockFile(gate, 0, 1) ? DWORD(ERROR_SUCCESS) : GetLastError();
      if (error != ERROR_LOCK_VIOLATION) break;
      Sleep(1);
    }
    if (error == ERROR_INVALID_FUNCTION) error = ERROR_SUCCESS;  // a file system without locks
    if (error == ERROR_SUCCESS) error = Load();
    if (error == ERROR_SUCCESS) error = Store(folder, flush);
    CloseHandle(gate);
    return error;
  }

 private:
  struct Stamp {
    ino_t file = 0;
    std::int64_t seconds = 0, nanoseconds = 0, size = -1;
    bool operator==(const Stamp&) const = default;
  };

  static Stamp StampOf(const std::string& path) {
    struct stat info {};
    if (stat(ToHostPath(path).c_str(), &info) != 0) return {};
    return {info.st_ino, info.st_mtim.tv_sec, info.st_mtim.tv_nsec, info.st_size};
  }

  DWORD Load() {
    const std::string folder = GetConfigFolder();
    if (folder.empty()) return GetLastError();
    const std::string path = folder + "/registry.reg";
    const Stamp stamp = StampOf(path);
    if (stamp == stamp_) return ERROR_SUCCESS;
    std::string text;
    if (stamp.size >= 0)
      if (DWORD error = ReadText(path, &text); error != ERROR_SUCCESS) return error;
    RegistryText parsed = ParseRegistryText(text);
    // Someone has edited it; the next commit must not destroy what wasn't understood.
    if (!parsed.whole && !text.empty() && !CopyFile(path, path + ".damaged", false)) return GetLastError();
    root_ = {.keys = {{.name = "HKEY_LOCAL_MACHINE"}, {.name = "HKEY_CURRENT_USER"}}};
    for (const RegistryChange& change : parsed.changes) Apply(&root_, change);
    for (const RegistryChange& change : waiting_) Apply(&root_, change);
    stamp_ = stamp;
    return ERROR_SUCCESS;
  }

  DWORD Store(const std::string& folder, bool flush) {
    std::string text = std::string(kRegistryHeader) + "\r\n";
    Print(root_, "", &text);
    if (DWORD error = ReplaceText(folder + "/registry.reg", text, flush); error != ERROR_SUCCESS) return error;
    stamp_ = StampOf(folder + "/registry.reg");
    waiting_.clear();
    return ERROR_SUCCESS;
  }

  std::mutex mutex_;
  KeyNode root_;
  std::optional<Stamp> stamp_;  // of the file that root_ was read from
  std::vector<RegistryChange> waiting_;
  bool commits_at_exit_ = false;
};

class OpenKey : public SystemObject {
 public:
  OpenKey(std::string path, DWORD access) : path_(std::move(path)), writable_(access & KEY_WRITE & ~KEY_READ) {}
  const std::string& path() const { return path_; }
  bool writable() const { return writable_; }

 private:
  std::string path_;
  bool writable_;
};

std::shared_ptr<OpenKey> KeyOf(HKEY key) {
  static const auto classes = std::make_shared<OpenKey>(std::string(kClasses), KEY_ALL_ACCESS);
  static const auto user = std::make_shared<OpenKey>("HKEY_CURRENT_USER", KEY_ALL_ACCESS);
  static const auto machine = std::make_shared<OpenKey>("HKEY_LOCAL_MACHINE", KEY_ALL_ACCESS);
  if (key == HKEY_CLASSES_ROOT) return classes;
  if (key == HKEY_CURRENT_USER) return user;
  if (key == HKEY_LOCAL_MACHINE) return machine;
  return HandleTo<OpenKey>(key);
}

std::string Join(const std::string& parent, std::string_view path) {
  std::string joined = parent;
  while (!path.empty())
    if (std::string_view name = TakeName(&path); !name.empty()) (joined += '\\') += name;
  return joined;
}

// Names that the text form can't hold.
bool IsValidName(std::string_view name) {
  return std::ranges::none_of(name, [](char c) { return c == '\0' || c == '\r' || c == '\n'; });
}

}  // namespace

DWORD RegOpenKeyEx(HKEY parent, std::string_view path, DWORD access, HKEY* key) {
  *key = nullptr;
  auto above = KeyOf(parent);
  if (!above) return ERROR_INVALID_HANDLE;
  std::string full = Join(above->path(), path);
  DWORD error = Registry::Get().Read(
      full, [](const KeyNode* node) -> DWORD { return node ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND; });
  if (error == ERROR_SUCCESS) *key = AddHandle(std::make_shared<OpenKey>(std::move(full), access));
  return error;
}

DWORD RegCreateKeyEx(HKEY parent, std::string_view path, DWORD access, HKEY* key) {
  DWORD error = RegOpenKeyEx(parent, path, access, key);
  if (error != ERROR_FILE_NOT_FOUND) return error;
  if (!IsValidName(path)) return ERROR_INVALID_PARAMETER;
  error = Registry::Get().Change({{RegistryChange::Kind::kCreateKey, Join(KeyOf(parent)->path(), path), {}}});
  return error == ERROR_SUCCESS ? RegOpenKeyEx(parent, path, access, key) : error;
}

DWORD RegCloseKey(HKEY key) {
  if (!KeyOf(key)) return ERROR_INVALID_HANDLE;
  CloseHandle(key);
  return Registry::Get().Commit(false);
}

DWORD RegFlushKey(HKEY key) { return KeyOf(key) ? Registry::Get().Commit(true) : DWORD(ERROR_INVALID_HANDLE); }

DWORD RegQueryValueEx(HKEY key, std::string_view name, RegValue* value) {
  auto open = KeyOf(key);
  if (!open) return ERROR_INVALID_HANDLE;
  return Registry::Get().Read(open->path(), [&](const KeyNode* node) -> DWORD {
    if (!node) return ERROR_FILE_NOT_FOUND;
    auto found = FindNamed(node->values, name);
    if (found == node->values.end()) return ERROR_FILE_NOT_FOUND;
    *value = *found;
    return ERROR_SUCCESS;
  });
}

DWORD RegSetValueEx(HKEY key, std::string_view name, DWORD type, std::string_view data) {
  auto open = KeyOf(key);
  if (!open) return ERROR_INVALID_HANDLE;
  if (!open->writable()) return ERROR_ACCESS_DENIED;
  if (!IsValidName(name) || (type == REG_DWORD && data.size() != 4)) return ERROR_INVALID_PARAMETER;
  if ((type == REG_SZ || type == REG_EXPAND_SZ) && data.ends_with('\0')) data.remove_suffix(1);
  return Registry::Get().Change(
      {{RegistryChange::Kind::kSetValue, open->path(), {std::string(name), type, std::string(data)}}});
}

DWORD RegSetDword(HKEY key, std::string_view name, DWORD number) {
  const char bytes[] = {char(number), char(number >> 8), char(number >> 16), char(number >> 24)};
  return RegSetValueEx(key, name, REG_DWORD, {bytes, 4});
}

DWORD RegDeleteValue(HKEY key, std::string_view name) {
  auto open = KeyOf(key);
  if (!open) return ERROR_INVALID_HANDLE;
  if (!open->writable()) return ERROR_ACCESS_DENIED;
  RegValue value;
  if (DWORD error = RegQueryValueEx(key, name, &value); error != ERROR_SUCCESS) return error;
  return Registry::Get().Change({{RegistryChange::Kind::kDeleteValue, open->path(), {std::string(name)}}});
}

DWORD RegDeleteKey(HKEY key, std::string_view path) {
  auto open = KeyOf(key);
  if (!open) return ERROR_INVALID_HANDLE;
  std::string full = Join(open->path(), path);
  if (full == open->path()) return ERROR_INVALID_PARAMETER;
  DWORD error = Registry::Get().Read(
      full, [](const KeyNode* node) -> DWORD { return node ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND; });
  return error == ERROR_SUCCESS ? Registry::Get().Change({{RegistryChange::Kind::kDeleteKey, full, {}}}) : error;
}

DWORD RegEnumKeyEx(HKEY key, DWORD index, std::string* name) {
  auto open = KeyOf(key);
  if (!open) return ERROR_INVALID_HANDLE;
  return Registry::Get().Read(open->path(), [&](const KeyNode* node) -> DWORD {
    if (!node) return ERROR_FILE_NOT_FOUND;
    if (index >= node->keys.size()) return ERROR_NO_MORE_ITEMS;
    *name = node->keys[index].name;
    return ERROR_SUCCESS;
  });
}

DWORD RegEnumValue(HKEY key, DWORD index, RegValue* value) {
  auto open = KeyOf(key);
  if (!open) return ERROR_INVALID_HANDLE;
  return Registry::Get().Read(open->path(), [&](const KeyNode* node) -> DWORD {
    if (!node) return ERROR_FILE_NOT_FOUND;
    if (index >= node->values.size()) return ERROR_NO_MORE_ITEMS;
    *value = node->values[index];
    return ERROR_SUCCESS;
  });
}

DWORD ImportRegistry(std::string_view file) {
  std::string text;
  if (DWORD error = ReadText(std::string(file), &text); error != ERROR_SUCCESS) return error;
  RegistryText parsed = ParseRegistryText(text);
  if (!parsed.whole) return ERROR_INVALID_DATA;
  constexpr std::string_view kClassesRoot = "HKEY_CLASSES_ROOT";
  for (RegistryChange& change : parsed.changes) {
    if (StartsWithNoCase(change.key, kClassesRoot)) change.key.replace(0, kClassesRoot.size(), kClasses);
    std::string_view path = change.key, root = TakeName(&path);
    if (CompareNoCase(root, "HKEY_LOCAL_MACHINE") != 0 && CompareNoCase(root, "HKEY_CURRENT_USER") != 0)
      return ERROR_INVALID_DATA;
  }
  if (DWORD error = Registry::Get().Change(std::move(parsed.changes)); error != ERROR_SUCCESS) return error;
  return Registry::Get().Commit(true);
}
