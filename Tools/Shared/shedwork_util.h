// What the game query plug-ins and the server browser share: a log for finding faults, a cache in the registry that
// remembers where each game's program lies, the start of such a program, a small download, and a search of the disks.
//
//   HKEY_LOCAL_MACHINE\Software\Corvane Networks PLC\Tessaril\Shedwork
//     "Debug"               "on" writes the log
//     "Installation Path"   the log's folder; else the one for temporary files
//     <game>\               "Game Exe", "Game Path" and, where it differs, "Working Directory"
//
// An object serves one thread at a time.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "Tools/Shared/search_directory.h"
#include "Tools/Shared/trace_line.h"
#include "platform/base/registry.h"

class CShedworkUtil {
 public:
  CShedworkUtil();
  ~CShedworkUtil();
  CShedworkUtil(const CShedworkUtil&) = delete;
  CShedworkUtil& operator=(const CShedworkUtil&) = delete;

  void Trace(TraceTexts texts, std::source_location where = std::source_location::current()) const;

  std::optional<std::string> GetFileVersion(std::string_view module = {});  // "1, 0, 0, 0"; of this program for ""
  std::optional<DWORD> GetFileSize(std::string_view path);
  bool FileExists(std::string_view path);  // or a folder

  bool CreateCache();
  std::optional<std::string> ReadCacheValue(std::string_view name);
  std::optional<std::string> ReadGameCacheValue(std::string_view game, std::string_view name);
  bool WriteGameCacheValue(std::string_view game, std::string_view name, std::string_view text);

  // Starts the program that the cache names for the game. Returns null if the cache has none or the start fails.
  HANDLE RunGame(std::string_view game, std::span<const std::string> arguments);

  // Sends a request that consists of its first line only, and writes the whole response to `target_file` if one is
  // named. A response that is truncated, or longer than some megabytes, counts as a failure. Its start stays in
  // received().
  bool GetHTTP(std::string_view host, int port, std::string_view path, std::string_view target_file = {});
  std::chrono::milliseconds http_time_limit = std::chrono::seconds(30);  // GetHTTP gives up after this.
  const std::string& received() const { return received_; }

  // Searches all disks and returns the folder that holds the file. `progress` runs on a thread of its own until
  // `cancel` is set; setting it also ends the search. `cancel` starts as 0.
  std::optional<std::string> SearchForFile(std::string_view file_name,
                                           const std::function<void(CancelFlag& cancel)>& progress, CancelFlag& cancel);

 private:
  void TraceTime(std::string_view name) const;

  bool trace_on_ = false;
  std::string log_file_;
  std::string received_;
  HKEY cache_ = nullptr;
};
