// The calls that say which line to use and how to reach the service.
#include "games/comms/api/library.h"
#include "games/comms/line/serial_binder.h"
#include "games/comms/line/socket_binder.h"

namespace games {
namespace {

// The connect thread reads the settings, so they can't be changed while it runs.
int ChangeSettings(auto change) {
  Library& library = Library::Get();
  if (library.connect_thread.running()) return ts_error::kFailed;
  change(library.engine, library.engine.line_settings);
  return ts_error::kOk;
}

// An empty lock means that the library is not started or the mutex could not be taken, and the
// change is then not run.
int ChangeSettingsLocked(auto change) {
  const ApiLock lock;
  return lock ? ChangeSettings(change) : ts_error::kProtocol;
}

// An empty text keeps the present value, so a caller can change the port alone.
void Replace(std::string& setting, std::string_view text) {
  if (!text.empty()) setting = text;
}

// Writes every setting: surplus texts are dropped, and settings without a text are cleared. Two
// texts for four settings leave the last two empty.
void Fill(std::span<std::string> settings, std::span<const std::string> texts) {
  for (std::size_t i = 0; i < settings.size(); ++i) settings[i] = i < texts.size() ? texts[i] : "";
}

}  // namespace

int tsBindSerial(const tsSerialLine& line) {
  return ChangeSettingsLocked([&](Engine& engine, LineSettings& settings) {
    engine.line.SetBinder(std::make_unique<CSerialBinder>(line));
    settings.init_string = line.initString;
    settings.hang_up_string = line.hangUpString;
    settings.dial_prefix = line.dialPrefix;
    settings.phone_number = line.phoneNumber;
  });
}

int tsBindSocket(const tsSocketLine& line) {
  return ChangeSettingsLocked([&](Engine& engine, LineSettings& settings) {
    engine.line.SetBinder(std::make_unique<CSocketBinder>(line));
    settings.phone_number = line.phoneNumber;
    settings.close_policy = line.closePolicy;
  });
}

int tsService(std::string_view host, std::string_view port, std::string_view service, std::string_view notice_host,
              std::string_view notice_port) {
  return ChangeSettingsLocked([&](Engine& engine, LineSettings& settings) {
    Replace(engine.service.host, host);
    Replace(engine.service.port, port);
    Replace(engine.service.service, service);
    Replace(engine.service.notice_host, notice_host);
    Replace(engine.service.notice_port, notice_port);
    // Comes after the replacements because the reply uses their results: host "a" with an empty
    // port over a stored "23" gives "tcp a 23". The last entry of each list is read before the
    // assignment, and so is kept.
    settings.expected = {"ascend%", "connected", "", settings.expected.back()};
    settings.replies = {"tcp " + engine.service.host + " " + engine.service.port, "", settings.replies.back()};
  });
}

// tsService overwrites all but the last prompt and reply, so a script that is to last must be set
// after it.
int tsLoginScript(std::span<const std::string> prompts, std::span<const std::string> replies) {
  return ChangeSettings([&](Engine&, LineSettings& settings) {
    Fill(settings.expected, prompts);
    Fill(settings.replies, replies);
  });
}

int tsSetChapParameters(std::string_view name, std::string_view secret) {
  return ChangeSettings([&](Engine&, LineSettings& settings) {
    settings.chap_name = name;
    settings.chap_secret = secret;
  });
}

}  // namespace games
