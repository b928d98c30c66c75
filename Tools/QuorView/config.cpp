/*
 * Turns a list of servers into a queue that eight detached threads work off. LoadConfigProc reads
 * or downloads the list, loads the plug-in named on each line and queues the servers through
 * ReCalcTree, which also serves later refreshes. A worker takes one entry, runs the plug-in's
 * Refresh with the tree callbacks and reports back to the window. Entries, queue and the count of
 * running queries share one mutex, which isn't held while a plug-in runs. The queue holds pointers
 * into the entries, so an entry must stay in place once it is added.
 */
#include "Tools/QuorView/config.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "Tools/QuorView/dll_interface.h"
#include "Tools/QuorView/main_wnd.h"
#include "Tools/QuorView/quorview.h"
#include "Tools/QuorView/strings.h"
#include "Tools/Shared/shedwork_util.h"
#include "core/base/format.h"
#include "core/base/text.h"
#include "platform/base/file.h"
#include "platform/base/module.h"
#include "platform/base/process.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog.h"

namespace quorview {
namespace {

constexpr int kWorkers = 8;

struct ServerEntry {
  std::string game;
  RefreshExport refresh;
  LaunchExport launch;
  std::string address;
  int port;
};

struct Work {
  std::mutex lock;  // of all below
  std::condition_variable filled;
  std::deque<ServerEntry> entries;  // in the list's order; they stay where they are
  std::deque<const ServerEntry*> queue;
  int running = 0;
};
// It is never destroyed, because workers still wait on it while the program ends.
Work& Shared() {
  static auto* work = new Work;
  return *work;
}

// An empty file gives an empty string; a file that can't be opened or read gives nothing.
std::optional<std::string> ReadWholeFile(const std::string& path) {
  HANDLE file = CreateFile(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return {};
  std::string text;
  char piece[4096];
  DWORD done = 0;
  bool read = false;
  while ((read = ReadFile(file, piece, sizeof piece, &done)) && done > 0) text.append(piece, done);
  CloseHandle(file);
  // At the end of the file ReadFile succeeds with 0 bytes and leaves read true. False means that
  // an error ended the loop, and the part read so far is dropped.
  return read ? std::optional(text) : std::nullopt;
}

std::optional<std::string> Download(const Options& options, const std::string& path) {
  const std::string target = GetTempFileName(GetTempPath(), "qv");
  std::optional<std::string> text;
  if (CShedworkUtil().GetHTTP(options.server, options.port, path, target)) text = ReadWholeFile(target);
  // The temporary file is deleted whether or not the download and the reading succeeded.
  DeleteFile(target);
  return text;
}

bool AddEntry(const ConfigurationLine& line) {
  ViewTrace({"LoadConfigProc", line.plugin});
  HANDLE module = LoadLibrary(line.plugin);
  if (!module) return ViewTrace({"LoadLibrary failed!", line.plugin}), false;
  auto get_name = reinterpret_cast<GetNameExport>(GetProcAddress(module, "GetName"));
  auto refresh = reinterpret_cast<RefreshExport>(GetProcAddress(module, "Refresh"));
  auto launch = reinterpret_cast<LaunchExport>(GetProcAddress(module, "Launch"));
  if (!get_name || !refresh || !launch) {
    ViewTrace({"Failed to get function pointers"});
    MessageBox(MainWindow(), line.plugin, LoadString(text::kInvalidModule));
    FreeLibrary(module);
    return false;
  }
  const std::string game = get_name();
  ViewTrace({"LoadConfigProc", game, line.address, std::to_string(line.port)});
  std::lock_guard lock(Shared().lock);
  // The module stays loaded from here on, because the entry keeps pointers to its functions.
  Shared().entries.push_back({game, refresh, launch, line.address, line.port});
  return true;
}

void WorkerThreadProc(int number) {
  Work& work = Shared();
  for (;;) {
    std::unique_lock lock(work.lock);
    work.filled.wait(lock, [&] { return !work.queue.empty(); });
    // Counted before the pop, so it includes the entry taken here: with three waiting, this worker
    // reports 3.
    const std::size_t waiting = work.queue.size();
    const ServerEntry& entry = *work.queue.front();
    work.queue.pop_front();
    // Raised under the same lock as the pop; otherwise QueriesRun could see an empty queue and no
    // running query just before this one begins.
    ++work.running;
    lock.unlock();

    const std::string port = std::to_string(entry.port);
    ViewTrace({"Thread " + std::to_string(number) + " has woken up. There are " + std::to_string(waiting) +
               " items in the queue."});
    ViewTrace({"Querying " + entry.game + " on " + entry.address + ":" + port});
    SetStatus(core::FormatRes(text::kQueryingGameServers, waiting), true);
    EnableRefresh(false);
    entry.refresh(entry.address.c_str(), entry.port, SetAttribute, PruneTree, UpdateTree, AsyncSelect, SetLaunch);
    ForgetSocketEvents();

    lock.lock();
    --work.running;
    const bool all_taken = work.queue.empty();
    lock.unlock();
    // Comes after the decrement, so that the tree pass it leads to can find QueriesRun false and
    // remove the items of vanished nodes.
    TreeChanged();
    if (!all_taken) continue;
    SetStatus(LoadString(text::kReady), true);
    EnableRefresh(true);
  }
}

}  // namespace

Options ReadOptions(std::span<const std::string> arguments) {
  Options options;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string& name = arguments[i];
    if (name == "-Debug") SetTracing(true);
    // The last argument has no value behind it. "-Debug" needs none and is therefore tested before
    // this.
    if (i + 1 == arguments.size()) break;
    const std::string& value = arguments[i + 1];
    if (name == "-Server") options.server = value;
    if (name == "-Port") options.port = int(core::ParseNumber(value));
    if (name == "-Path") options.path = value;
    if (name == "-File") options.file = value;
  }
  return options;
}

// Stops at the first line without two slashes and keeps the lines before it. Blank lines are
// skipped.
std::vector<ConfigurationLine> ParseConfiguration(std::string_view text) {
  std::vector<ConfigurationLine> lines;
  for (;;) {
    text.remove_prefix(std::min(text.find_first_not_of("\r\n"), text.size()));
    const std::size_t end = text.find_first_of("\r\n");
    if (end == std::string_view::npos) return lines;
    const std::string_view line = text.substr(0, end);
    const std::size_t address = line.find('/') + 1, port = address ? line.find('/', address) + 1 : 0;
    if (port == 0) return lines;
    lines.push_back({std::string(line.substr(0, address - 1)), std::string(line.substr(address, port - 1 - address)),
                     int(core::ParseNumber(line.substr(port)))});
    text.remove_prefix(end);
  }
}

void LoadConfigProc(const Options& options) {
  if (options.path.empty() || options.file.empty()) {
    MessageBox(MainWindow(), LoadString(text::kInvalidArguments), LoadString(text::kQuorViewTitle),
               MB_OK | MB_ICONERROR);
    ExitProcess(1);
  }
  const std::string name = options.path + "/" + options.file;
  std::optional<std::string> text;
  if (options.server.empty()) {
    text = ReadWholeFile(name);
    if (!text) return SetStatus(LoadString(text::kNoConfigFile), false);
  } else {
    SetStatus(LoadString(text::kDownloadingConfig), true);
    text = Download(options, name);
    if (!text) return SetStatus(LoadString(text::kNoConnection), false);
    SetStatus(LoadString(text::kConfigDownloaded), true);
  }
  int count = 0;
  // AddEntry's result counts as 0 or 1, so a plug-in that fails to load doesn't stop the others.
  for (const ConfigurationLine& line : ParseConfiguration(*text)) count += AddEntry(line);
  if (count == 0) return SetStatus(LoadString(text::kInvalidConfig), false);
  SetStatus(core::FormatRes(text::kQueryingServers, count), true);
  ReCalcTree("");
}

void StartWorkerThreads() {
  for (int number = 1; number <= kWorkers; ++number) std::thread(WorkerThreadProc, number).detach();
}

bool ReCalcTree(std::string_view path) {
  // The path "Chess/Club" gives the game "Chess"; a path without a slash is the game itself.
  const std::string_view game = path.substr(0, path.find('/'));
  Work& work = Shared();
  bool any = false;
  {
    std::lock_guard lock(work.lock);
    for (const ServerEntry& entry : work.entries) {
      if (!path.empty() && entry.game != game) continue;
      work.queue.push_back(&entry);
      any = true;
    }
  }
  ViewTrace({"Wakeup thread"});
  // One call may queue many entries, so all workers wake; those that find the queue empty go on
  // waiting.
  work.filled.notify_all();
  return any;
}

bool QueriesRun() {
  std::lock_guard lock(Shared().lock);
  return Shared().running > 0 || !Shared().queue.empty();
}

LaunchExport FindLaunch(std::string_view game) {
  std::lock_guard lock(Shared().lock);
  for (const ServerEntry& entry : Shared().entries)
    if (entry.game == game) return entry.launch;
  return nullptr;
}

}  // namespace quorview
