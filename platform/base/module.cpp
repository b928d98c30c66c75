/*
 * Loads shared libraries from the plugin folder and looks up functions in them by name or number.
 * PathOfModule turns a requested name into a file, and both LoadLibrary and GetFileVersion rely on
 * it. A loaded library lives in a Module behind a handle and is unloaded when the last pointer to
 * that object goes. Versions are read from the file's bytes, without loading it.
 */
#include "platform/base/module.h"

#include <dlfcn.h>

#include <charconv>

#include "platform/base/file.h"
#include "platform/base/handle.h"
#include "platform/base/host_text.h"
#include "platform/base/letters.h"

namespace {

class Module : public SystemObject {
 public:
  explicit Module(void* library) : library_(library) {}
  ~Module() override { dlclose(library_); }
  void* Find(const char* name) const { return dlsym(library_, name); }

 private:
  void* library_;
};

// The module's file, or "".
std::string PathOfModule(std::string_view name) {
  // A bare ".dll" is not shortened, since the name must be longer than the ending.
  for (std::string_view ending : {".dll", ".so"})
    if (name.size() > ending.size() && CompareNoCase(name.substr(name.size() - ending.size()), ending) == 0)
      name.remove_suffix(ending.size());
  // Slashes would lead out of the folder, and wildcards would make FindFiles match other modules.
  if (name.empty() || name.find_first_of("/\\*?") != std::string_view::npos) return {};
  const std::string program = GetModuleFileName();
  const std::string folder = program.substr(0, program.rfind('/')) + "/plugins/";
  const auto found = FindFiles(folder + std::string(name) + ".so");
  // Uses the spelling found on disk, which may differ from the request in case.
  return found.empty() ? std::string() : folder + found[0].name;
}

// Needs four numbers with dots between them and ignores what follows. A number too large for a
// WORD fails.
std::optional<FileVersion> ParseVersion(std::string_view text) {
  FileVersion version;
  for (int i = 0; i < 4; ++i) {
    if (i > 0 && !text.starts_with('.')) return {};
    text.remove_prefix(i > 0);
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), version.parts[i]);
    if (error != std::errc()) return {};
    text.remove_prefix(std::size_t(end - text.data()));
  }
  return version;
}

}  // namespace

HANDLE LoadLibrary(std::string_view name) {
  const std::string path = PathOfModule(name);
  // RTLD_NOW makes a library with unresolved functions fail here and not at a later call.
  void* library = path.empty() ? nullptr : dlopen(ToHostPath(path).c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) return Fail(ERROR_MOD_NOT_FOUND), nullptr;
  return AddHandle(std::make_shared<Module>(library));
}

// The check keeps handles of other kinds open. Its pointer lives to the end of the statement, so
// the library is unloaded just after CloseHandle returns.
bool FreeLibrary(HANDLE module) { return HandleTo<Module>(module) && CloseHandle(module); }

FARPROC GetProcAddress(HANDLE handle, const char* name) {
  auto module = HandleTo<Module>(handle);
  if (!module) return nullptr;
  void* found = module->Find(name);
  if (!found) Fail(ERROR_PROC_NOT_FOUND);
  return reinterpret_cast<FARPROC>(found);
}

FARPROC GetProcAddress(HANDLE handle, unsigned ordinal) {
  auto module = HandleTo<Module>(handle);
  if (!module) return nullptr;
  auto* entry = static_cast<const ModuleOrdinal*>(module->Find("module_ordinals"));
  while (entry && entry->function && entry->ordinal != ordinal) ++entry;
  if (!entry || !entry->function) return Fail(ERROR_PROC_NOT_FOUND), nullptr;
  return entry->function;
}

std::string FileVersion::ToString() const {
  std::string text;
  for (WORD part : parts) text += (text.empty() ? "" : ", ") + std::to_string(part);
  return text;
}

std::optional<FileVersion> GetFileVersion(std::string_view module) {
  const std::string path = module.empty() ? GetModuleFileName() : PathOfModule(module);
  HANDLE file = path.empty() ? INVALID_HANDLE_VALUE : CreateFile(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return Fail(ERROR_FILE_NOT_FOUND), std::nullopt;
  // Two literals, because F is a hexadecimal digit and would be read as part of the escape.
  constexpr std::string_view kMark =
      "\x1b"
      "FileVersion=";
  constexpr std::size_t kLongest = 64;  // of a mark with its version
  std::optional<FileVersion> version;
  std::string text;
  char block[64 * 1024];
  for (DWORD done = 1; !version && done > 0 && ReadFile(file, block, sizeof block, &done);) {
    // Keeps the last 64 bytes, so that a mark split between two blocks is found whole.
    text.erase(0, text.size() - std::min(text.size(), kLongest));
    text.append(block, done);
    // A mark near the end of a full block waits for the next one. A short or empty block is the
    // last, so there it is parsed at once. A mark without a version, like kMark itself, is
    // skipped.
    for (std::size_t at = 0; !version && (at = text.find(kMark, at)) != std::string::npos; at += kMark.size())
      if (text.size() - at >= kLongest || done < sizeof block)
        version = ParseVersion(std::string_view(text).substr(at + kMark.size()));
  }
  CloseHandle(file);
  return version;
}
