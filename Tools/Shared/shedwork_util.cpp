/*
 * Keeps the Shedwork registry key open and builds on it: settings for each game, starting a game,
 * and the program's own trace log. It also has a small download and a search of the fixed disks.
 * The constructor opens the key, and methods that need it call CreateCache first, which tries
 * again if that failed. Each game has a subkey, where WriteGameCacheValue stores the values that
 * RunGame later reads.
 */
#include "Tools/Shared/shedwork_util.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <ctime>
#include <thread>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/drives.h"
#include "platform/base/file.h"
#include "platform/base/letters.h"
#include "platform/base/module.h"
#include "platform/base/process.h"
#include "platform/base/socket.h"

namespace {

constexpr std::string_view kCacheKey = "Software\\Corvane Networks PLC\\Tessaril\\Shedwork";
constexpr std::size_t kReceivedLimit = 4095, kMostResponse = 4 << 20;

std::string JoinPath(std::string folder, std::string_view name) {
  if (!folder.ends_with('/')) folder += '/';
  return folder.append(name);
}

std::optional<std::string> ReadText(HKEY key, std::string_view name) {
  RegValue value;
  if (RegQueryValueEx(key, name, &value) != ERROR_SUCCESS) return {};
  // Registry text may carry its terminating zero, which is cut off here. Without one, find returns
  // npos and the whole text is kept.
  return value.data.substr(0, value.data.find('\0'));
}

}  // namespace

CShedworkUtil::CShedworkUtil() {
  std::string log_folder = GetTempPath();
  if (CreateCache()) {
    // The log goes to the installation folder, or to the temporary folder if the key or the value
    // can't be read.
    if (auto installed = ReadText(cache_, "Installation Path")) log_folder = *installed;
    auto debug = ReadText(cache_, "Debug");
    trace_on_ = debug && CompareNoCase(*debug, "on") == 0;
  }
  // Must be set before the first trace below, which writes to this file.
  log_file_ = JoinPath(log_folder, "QuorDbg.log");
  TraceTime("CShedworkUtil");
}

CShedworkUtil::~CShedworkUtil() {
  TraceTime("~CShedworkUtil");
  if (cache_) RegCloseKey(cache_);
}

void CShedworkUtil::Trace(TraceTexts texts, std::source_location where) const {
  if (trace_on_) AppendTraceLine(log_file_, texts, where);
}

void CShedworkUtil::TraceTime(std::string_view name) const {
  if (!trace_on_) return;
  const std::time_t now = GetSystemSeconds();
  std::tm time{};
  gmtime_r(&now, &time);
  char text[80];
  std::strftime(text, sizeof text, ": Time - %H:%M:%S, Date %d/%m/%Y", &time);
  Trace({std::string(name) + text});
}

std::optional<std::string> CShedworkUtil::GetFileVersion(std::string_view module) {
  Trace({"GetFileVersion", module});
  auto version = ::GetFileVersion(module);
  return version ? std::optional(version->ToString()) : std::nullopt;
}

std::optional<DWORD> CShedworkUtil::GetFileSize(std::string_view path) {
  Trace({"GetFileSize", path});
  const auto found = FindFiles(path);
  return found.empty() ? std::nullopt : std::optional(DWORD(found[0].size));
}

bool CShedworkUtil::FileExists(std::string_view path) {
  Trace({"FileExists", path});
  return !FindFiles(path).empty();
}

// ---- The cache

bool CShedworkUtil::CreateCache() {
  if (cache_) return true;
  Trace({"CreateCache"});
  if (RegCreateKeyEx(HKEY_LOCAL_MACHINE, kCacheKey, KEY_READ | KEY_WRITE, &cache_) == ERROR_SUCCESS) return true;
  // Null marks the key as not open: the next call tries again, and the destructor has nothing to
  // close.
  cache_ = nullptr;
  Trace({"CreateCache", "RegCreateKeyEx failed", kCacheKey});
  return false;
}

std::optional<std::string> CShedworkUtil::ReadCacheValue(std::string_view name) {
  Trace({"ReadCacheValue", name});
  if (!CreateCache()) return {};
  auto text = ReadText(cache_, name);
  if (!text) Trace({"ReadCacheValue", "RegQueryValueEx failed", name});
  return text;
}

std::optional<std::string> CShedworkUtil::ReadGameCacheValue(std::string_view game, std::string_view name) {
  Trace({"ReadGamesCacheValue", game, name});
  HKEY key = nullptr;
  if (!CreateCache() || RegOpenKeyEx(cache_, game, KEY_READ, &key) != ERROR_SUCCESS) return {};
  auto text = ReadText(key, name);
  RegCloseKey(key);
  if (!text) Trace({"ReadGameCacheValue", "RegQueryValueEx failed", name});
  return text;
}

bool CShedworkUtil::WriteGameCacheValue(std::string_view game, std::string_view name, std::string_view text) {
  Trace({"WriteGamesCacheValue", game, name, text});
  HKEY key = nullptr;
  // Creates the game's subkey if this is its first value, whereas reading only opens it.
  if (!CreateCache() || RegCreateKeyEx(cache_, game, KEY_WRITE, &key) != ERROR_SUCCESS) {
    Trace({"WriteGameCacheValue", "RegCreateKeyEx failed", game, name});
    return false;
  }
  const bool written = RegSetValueEx(key, name, REG_SZ, text) == ERROR_SUCCESS;
  // The key is closed first in the expression, so that it is closed even when the write failed.
  return RegCloseKey(key) == ERROR_SUCCESS && written;
}

HANDLE CShedworkUtil::RunGame(std::string_view game, std::span<const std::string> arguments) {
  Trace({"RunGame", game});
  const auto program = ReadGameCacheValue(game, "Game Exe");
  const auto folder = ReadGameCacheValue(game, "Game Path");
  // Both values are required. The working directory is optional, and the game's folder stands in
  // for it below.
  if (!program || !folder) return nullptr;
  const auto working_folder = ReadGameCacheValue(game, "Working Directory");
  const auto found = FindFiles(JoinPath(*folder, *program));  // it may be written in other letters on the disk
  // With "My.EXE" stored and "my.exe" on the disk, the disk's spelling is run. If nothing is
  // found, the stored name is tried as it is.
  std::vector<std::string> command{JoinPath(*folder, found.empty() ? *program : found[0].name)};
  command.insert(command.end(), arguments.begin(), arguments.end());
  return CreateProcess(command, working_folder.value_or(*folder));
}

// ---- What only the browser uses

bool CShedworkUtil::GetHTTP(std::string_view host, int port, std::string_view path, std::string_view target_file) {
  Trace({"GetHTTP", host, path});
  // Cleared before anything can fail, so a failed call doesn't leave the previous reply behind.
  received_.clear();
  const auto address = ParseDotted(host);
  SOCKET socket = CreateSocket(SOCK_STREAM);
  if (socket == INVALID_SOCKET) return Trace({"GetHTTP", "Invalid socket"}), false;
  // Closing the socket ends whichever call waits on it.
  std::atomic<bool> timed_out = false;
  const std::jthread watchdog([&timed_out, socket, limit = http_time_limit](std::stop_token finished) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    // The predicate is always false, so a stray wake-up doesn't end the wait. It ends at the
    // limit, or when the jthread's destructor asks for a stop as GetHTTP returns.
    std::condition_variable_any().wait_for(lock, finished, limit, [] { return false; });
    timed_out = !finished.stop_requested();
    if (timed_out) closesocket(socket);
  });
  HANDLE file = nullptr;
  // Every return below goes through here, so that the file is closed on each path. An empty fault
  // means success and gives true.
  auto end = [&](std::string_view fault, std::string_view detail = {}) {
    if (!fault.empty()) Trace({"GetHTTP", fault, detail});
    closesocket(socket);
    if (file) CloseHandle(file);
    return fault.empty();
  };
  if (!address || connect(socket, {*address, std::uint16_t(port)}) != 0) return end("Could not connect");
  // The oldest form of the request, without a version or headers. The server marks the end of its
  // reply by closing the connection, so the loop below reads until recv returns 0.
  const std::string request = "GET " + std::string(path) + "\n";
  if (send(socket, request.data(), int(request.size())) != int(request.size())) return end("send failed");
  if (!target_file.empty()) {
    HANDLE created = CreateFile(target_file, GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS);
    if (created == INVALID_HANDLE_VALUE) return end("CreateFile failed", target_file);
    // Assigned only after the check, so that `end` never tries to close INVALID_HANDLE_VALUE.
    file = created;
  }
  char piece[4096];
  std::size_t total = 0;
  for (int size; (size = recv(socket, piece, sizeof piece)) != 0;) {
    if (size < 0) return end("recv failed");
    // Tested before the piece is written, so the file never grows past 4 << 20 = 4194304 bytes.
    if ((total += std::size_t(size)) > kMostResponse) return end("Too long");
    DWORD done = 0;
    if (file && !WriteFile(file, piece, DWORD(size), &done)) return end("WriteFile failed", target_file);
    // The file gets the whole reply, but memory only its first 4095 bytes. If 5000 bytes come as
    // 4096 and 904, the first piece adds 4095 and the second min(904, 0) = 0.
    received_.append(piece, std::min(std::size_t(size), kReceivedLimit - received_.size()));
  }
  // Leaving the loop isn't enough for success: a reply that the watchdog cut short must not pass
  // for a whole one.
  return end(timed_out ? "Timed out" : "");
}

std::optional<std::string> CShedworkUtil::SearchForFile(std::string_view file_name,
                                                        const std::function<void(CancelFlag& cancel)>& progress,
                                                        CancelFlag& cancel) {
  Trace({"SearchForFile", file_name});
  if (file_name.empty()) return {};
  std::thread progress_thread;
  if (progress) {
    Trace({"SearchForFile", "Creating thread for search dialog"});
    // Runs beside the search and shares its flag: `progress` can set it to stop the search, and
    // finds it set when the search is over.
    progress_thread = std::thread([&] { progress(cancel); });
  }
  std::optional<std::string> found;
  for (const std::string& drive : GetLogicalDrives(Drives::kFixed)) {
    if (found || cancel) break;
    Trace({"SearchForFile", "Drive", "Searching drive..", drive});
    found = SearchDirectory(drive, file_name, cancel);
  }
  // Leaves the folder without the file's name: "/opt/sin/sin.exe" becomes "/opt/sin". For
  // "/sin.exe" the slash is at 0, and the 1 keeps it, giving "/".
  if (found) found->erase(std::max<std::size_t>(found->rfind('/'), 1));
  // Set even after a match, because the progress thread must learn that it is over before it is
  // joined. Callers should therefore judge by the result and not by the flag.
  cancel = 1;
  if (progress_thread.joinable()) progress_thread.join();
  return found;
}
