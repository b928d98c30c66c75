/*
 * Takes paths apart, looks them up on disk, and makes file names of limited length. Lengths are
 * counted by HostLength in bytes on disk rather than in characters, and MakeSafeFileName and
 * NextNumberedFileName both cut against kLongestName. The numbering functions build on one
 * another: UnusedFileName repeats NextNumberedFileName until PathExists finds nothing, and that
 * one splits the path, counts up the base with NextNumberedName and joins the parts again.
 */
#include "core/file/path_names.h"

#include <algorithm>
#include <cstdlib>
#include <random>

#include "core/base/format.h"
#include "core/base/text.h"
#include "platform/base/file.h"

namespace core {
namespace {

constexpr std::size_t kLongestName = 255;       // in the host's bytes
constexpr std::size_t kLongestExtension = 200;  // leaves room for a name

// The host writes names in UTF-8.
std::size_t HostLength(char c) {
  // char may be signed; without the conversion, characters from 0x80 up would be negative and
  // count as one byte.
  auto code = std::uint8_t(c);
  return code < 0x80 ? 1 : code < 0xA0 ? 3 : 2;
}

std::size_t HostLength(std::string_view name) {
  std::size_t length = 0;
  for (char c : name) length += HostLength(c);
  return length;
}

// Returns the longest prefix that fits.
std::string_view CutToHostLength(std::string_view name, std::size_t limit) {
  // A character that would cross the limit is left out whole, so the result can be a byte or two
  // shorter than the limit.
  std::size_t count = 0, length = 0;
  while (count < name.size() && (length += HostLength(name[count])) <= limit) ++count;
  return name.substr(0, count);
}

// Keeps the start and the end of a long name, each within half the limit. The end is found by
// cutting a reversed copy, which is then turned round again. With a limit of 251, each half gets
// 125 bytes, so one byte stays unused.
std::string CutMiddle(std::string_view name, std::size_t limit) {
  if (HostLength(name) <= limit) return std::string(name);
  std::string start(CutToHostLength(name, limit / 2));
  std::string end(name.rbegin(), name.rend());
  end = CutToHostLength(end, limit / 2);
  return start + std::string(end.rbegin(), end.rend());
}

std::string KeepFileNameChars(std::string_view text, int& changes) {
  std::string kept;
  std::ranges::copy_if(text, std::back_inserter(kept), IsFileNameChar);
  if (kept.size() < text.size()) changes |= SafeFileName::kCharactersDropped;
  return kept;
}

std::string JoinName(std::string_view base, std::string_view extension) {
  return std::string(base) + (extension.empty() ? "" : ".") + std::string(extension);
}

bool HasWildcard(std::string_view path) { return path.find_first_of("*?") != path.npos; }

std::string_view WithoutTrailingSlash(std::string_view path) {
  if (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
  return path;
}

}  // namespace

PathParts SplitPath(std::string_view path) {
  path = WithoutTrailingSlash(path);
  std::size_t slash = path.rfind('/') + 1;  // 0 without one
  PathParts parts{std::string(path.substr(0, slash)), std::string(path.substr(slash)), ""};
  // Searching for both characters at once finds whichever comes last. In "v1.0 notes" that is the
  // blank, so there is no extension; in ".profile" the dot is at 0, which stop > 0 rejects.
  std::size_t stop = parts.base.find_last_of(". ");
  if (stop != std::string::npos && stop > 0 && parts.base[stop] == '.') {
    parts.extension = parts.base.substr(stop + 1);
    parts.base.resize(stop);
  }
  return parts;
}

std::string AddTrailingSlash(std::string path) {
  if (!path.empty() && !path.ends_with('/')) path += '/';
  return path;
}

bool IsFullPath(std::string_view path) { return path.starts_with('/'); }

bool PathExists(std::string_view path, bool folders_too) {
  if (HasWildcard(path)) return !FindFileNames(path, folders_too).empty();
  DWORD attributes = GetFileAttributes(path);
  return attributes != INVALID_FILE_ATTRIBUTES && (folders_too || !(attributes & FILE_ATTRIBUTE_DIRECTORY));
}

bool IsDirectory(std::string_view path) {
  DWORD attributes = GetFileAttributes(path);
  return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

bool IsAccessDenied(std::string_view path) {
  const HANDLE file = CreateFile(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return GetLastError() == ERROR_ACCESS_DENIED;
  CloseHandle(file);
  return false;
}

TimeValue FileModifiedTime(std::string_view path) {
  if (path.empty()) return {};
  std::vector<FoundFile> found = FindFiles(WithoutTrailingSlash(path));
  return found.empty() ? TimeValue() : TimeValue::FromSystemSeconds(found[0].modified);
}

bool CreateDirectoryPath(std::string_view folder) {
  folder = WithoutTrailingSlash(folder);
  if (folder.empty() || PathExists(folder, true)) return true;
  if (CreateDirectory(folder)) return true;
  if (GetLastError() != ERROR_PATH_NOT_FOUND) return PathExists(folder, true);  // made by someone else meanwhile
  std::size_t slash = folder.rfind('/');
  // The recursion ends at the root or at a name without a slash. With only /a present, /a/b/c
  // fails at first, the inner call creates /a/b, and then /a/b/c is tried again.
  return slash != folder.npos && slash > 0 && CreateDirectoryPath(folder.substr(0, slash)) &&
         (CreateDirectory(folder) || PathExists(folder, true));
}

std::vector<std::string> FindFileNames(std::string_view pattern, bool folders_too) {
  std::vector<std::string> names;
  for (FoundFile& file : FindFiles(pattern))
    if (folders_too || !(file.attributes & FILE_ATTRIBUTE_DIRECTORY)) names.push_back(std::move(file.name));
  return names;
}

RenameResult RenameFile(std::string_view from, std::string_view to) {
  if (MoveFile(from, to)) return RenameResult::kDone;
  // Has to follow MoveFile directly, before another system call can replace the error.
  switch (GetLastError()) {
    case ERROR_FILE_NOT_FOUND:
      return RenameResult::kNotFound;
    case ERROR_ACCESS_DENIED:
    case ERROR_ALREADY_EXISTS:
      return RenameResult::kDenied;
    default:
      return RenameResult::kFailed;
  }
}

bool IsFileNameChar(char c) {
  return std::uint8_t(c) >= 32 && c != '\x7F' && std::string_view("<>:\"/\\|*?").find(c) == std::string_view::npos;
}

SafeFileName MakeSafeFileName(std::string_view suggested, Folders folders, std::string_view forced_extension) {
  SafeFileName safe;
  // Without a slash, find_last_of returns npos, which + 1 turns into 0, so nothing is removed.
  if (folders == Folders::kCutOff) suggested.remove_prefix(suggested.find_last_of("/\\") + 1);

  std::size_t dot = suggested.rfind('.');
  // A blank after the last dot means that the dot belongs to the text: "Price 1.5 EUR" has no
  // extension.
  if (dot != suggested.npos && suggested.find(' ', dot) != suggested.npos) dot = suggested.npos;
  std::string base = KeepFileNameChars(suggested.substr(0, dot), safe.changes);
  std::string extension;
  if (dot != suggested.npos) extension = KeepFileNameChars(suggested.substr(dot + 1), safe.changes);
  if (HostLength(extension) > kLongestExtension) {
    safe.changes |= SafeFileName::kExtensionCut;
    extension = CutToHostLength(extension, kLongestExtension);
  }
  // A forced extension replaces the suggested one: "x.doc" with "TXT" becomes "x.txt". When they
  // differ only in case, the suggested spelling stays and no change is reported.
  if (!forced_extension.empty() && !EqualsNoCase(extension, forced_extension)) {
    safe.changes |= SafeFileName::kExtensionForced;
    extension = ToLower(forced_extension);
  }

  // The extension must be final by now, as the base gets what it leaves. The empty base makes
  // JoinName count the dot as well: "txt" leaves 255 - 4 = 251 bytes.
  std::size_t room = kLongestName - HostLength(JoinName("", extension));
  if (HostLength(base) > room) {
    safe.changes |= SafeFileName::kBaseCut;
    base = CutMiddle(base, room);
  }
  // Comes after the dropping and cutting, since either can leave a base of nothing but dots and
  // blanks.
  if (base.find_first_not_of(". ") == base.npos) {  // "." and ".." are folders
    safe.changes |= SafeFileName::kInvented;
    // The remainder has at most eight digits, and the format fills shorter ones up with zeros.
    base = FormatStr("%1!.8ld!", std::random_device()() % 100'000'000);
  }
  safe.name = JoinName(base, extension);
  return safe;
}

std::string NextNumberedName(std::string_view base) {
  constexpr std::size_t kMostDigits = 9;  // those before them stay part of the name
  std::size_t digits = 0;
  while (digits < std::min(base.size(), kMostDigits) && IsDigit(base[base.size() - digits - 1])) ++digits;
  std::string_view name = base.substr(0, base.size() - digits);
  // The number has at least three digits and grows when needed: "report" gives "report001" and
  // "x999" gives "x1000".
  return std::string(name) + FormatStr("%1!.3li!", ParseNumber(base.substr(name.size())) + 1);
}

std::string NextNumberedFileName(std::string_view path) {
  PathParts parts = SplitPath(path);
  std::string base = NextNumberedName(parts.base);
  std::size_t number = base.find_last_not_of("0123456789") + 1;
  // Counting up may lengthen the name, so room is made before the number, which stays whole. For
  // 255 times "x" the number "001" leaves 252 of them. The std::min keeps the subtraction from
  // wrapping below 0.
  std::size_t room = kLongestName - std::min(kLongestName, HostLength(JoinName(base.substr(number), parts.extension)));
  base = std::string(CutToHostLength(base.substr(0, number), room)) + base.substr(number);
  return parts.folder + JoinName(base, parts.extension);
}

// A folder of that name counts as taken too. With report.txt and report001.txt present, the result
// is report002.txt.
std::string UnusedFileName(std::string path) {
  while (PathExists(path, true)) path = NextNumberedFileName(path);
  return path;
}

}  // namespace core
