// A modem for tests. The other end answers what it is sent from a table, and time passes only when the test says so.
#pragma once

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

#include "duvariv/costs/call_log.h"
#include "duvariv/dial/connections/dialler.h"

namespace duvariv {

struct FakeLine {
  std::deque<std::string> greetings;           // one for each call; "BUSY" makes the call fail
  std::map<std::string, std::string> replies;  // to what is sent
  bool has_built_in_script = true, has_port = false;

  std::string sent, waiting;
  ModemSetup setup;
  int calls = 0;
  bool is_up = false, is_monitored = false;
  std::optional<LineCounters> counters = LineCounters();

  void Take(std::string_view bytes) {
    sent += bytes;
    waiting += replies[std::string(bytes)];
  }
};

class FakeController : public DialController {
 public:
  explicit FakeController(FakeLine& line, CallLog* calls = nullptr) : line_(line), calls_(calls) {}

  std::unique_ptr<ModemPort> OpenModemPort() override {
    return line_.has_port ? std::make_unique<Port>(line_) : nullptr;
  }
  void StoreModemSetup(const ModemSetup& setup) override { line_.setup = setup; }
  void EnterCallPhase() override { line_.is_monitored = false; }
  void Dial(ScriptFlags& flags) override {
    ++line_.calls;
    is_handed_over_ = false;
    if (calls_) calls_->BeginCall("connection", "123", CallLog::Dialler::kOwn);
    if (!line_.greetings.empty()) {
      line_.waiting = line_.greetings.front();
      line_.greetings.pop_front();
    }
    flags.failed = line_.waiting == "BUSY";
    line_.is_up = !flags.failed;
    if (flags.failed && calls_) calls_->AbortCall();
  }
  void StartHangUp(ScriptFlags&) override { line_.is_up = false; }
  bool CheckProgress(ScriptFlags&) override { return is_handed_over_ || !line_.has_built_in_script || !line_.is_up; }
  bool HasBuiltInScript() const override { return line_.has_built_in_script; }
  bool IsLineOpen() const override { return line_.is_up; }
  // A few bytes at a time, as from a slow line.
  std::string ReadLine() override {
    const std::string piece = line_.waiting.substr(0, 3);
    line_.waiting.erase(0, piece.size());
    return piece;
  }
  void SendToLine(std::string_view& bytes) override { line_.Take(std::exchange(bytes, {})); }
  bool EndLineScript() override { return is_handed_over_ = true; }

  void Reset() override {}
  bool PollHangUp(ScriptFlags&) override { return !std::exchange(line_.is_up, false); }
  bool HangUp() override { return !(line_.is_up = false); }
  bool OnConnected() override {
    if (calls_) calls_->CallConnected();
    return line_.is_monitored = true;
  }
  bool LineIsUp() override { return line_.is_up || !line_.is_monitored; }
  bool IsMonitoring() const override { return line_.is_monitored; }
  void SetMonitoring(bool on) override { line_.is_monitored = on; }
  std::optional<LineCounters> Statistics() override { return line_.counters; }

 private:
  struct Port : ModemPort {
    explicit Port(FakeLine& other_end) : line(other_end) {}
    std::string Read() override { return std::exchange(line.waiting, {}); }
    bool Write(std::string_view bytes) override {
      line.Take(bytes);
      return true;
    }
    void SetDtr(bool on) override { line.sent += on ? "<DTR on>" : "<DTR off>"; }
    FakeLine& line;
  };

  FakeLine& line_;
  CallLog* const calls_;
  bool is_handed_over_ = false;
};

class FakeDialler : public Dialler {
 public:
  explicit FakeDialler(CallLog& calls) : calls_(calls) {}

  std::vector<std::string> ListModems() override {
    return device.name.empty() ? std::vector<std::string>() : std::vector{device.name};
  }
  bool InstallModem(HWND) override { return false; }
  bool OfferToInstall(HWND, const std::string& missing, OtherWay) override {
    device.name = missing;
    return true;
  }
  bool CanRunBuiltInScript() override { return true; }
  bool IsValidEntryName(std::string_view) override { return true; }
  std::optional<DialUpEntry> FindEntry(std::string_view name) override {
    const auto entry = entries.find(std::string(name));
    return entry == entries.end() ? std::nullopt : std::optional(entry->second);
  }
  std::string DialUpEntryName(HWND, unsigned) override { return {}; }
  bool CreateOrUpdateEntry(HWND, const ConnectionEntry& connection, const DialUpEntry& entry) override {
    entries[connection.name] = entry;
    return true;
  }
  void DeleteEntry(std::string_view name) override { entries.erase(std::string(name)); }
  std::optional<ModemDevice> EntryDevice(HWND, ConnectionEntry&) override { return device; }
  std::unique_ptr<DialController> MakeController(const CallOrder& order) override {
    login = order.login + "/" + order.password;
    return std::make_unique<FakeController>(line, &calls_);
  }
  void SetLineState(WPARAM) override {}

  FakeLine line;
  ModemDevice device{"Test modem", "COM1"};
  std::map<std::string, DialUpEntry> entries;
  std::string login;

 private:
  CallLog& calls_;
};

}  // namespace duvariv
