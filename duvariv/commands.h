// The commands of the online program. Those that every program has are in platform/frame/standard_commands.h.
#pragma once

namespace duvariv::command {

enum : unsigned {
  kCloseWindow = 1164,

  kFinger = 1204,
  kTelnet = 1205,
  kPing = 1206,
  kTraceroute = 1207,
  kCallCosts = 1208,

  kReadMail = 1400,
  kSaveLog,
  kCheckFiles,
  kRebuildMail,
  kRebuildNews,
  kRebuildAddresses,
  kCreateFiles,

  kToggleOnline = 1410,
  kCollectMail,
  kSendMail,
  kFetchNews,
  kCheckTime,
  kStopTransfers,

  // The commands of a telnet window.
  kAreYouThere = 1420,
  kInterruptProcess,
  kAbortOutput,
  kEraseLine,
  kViewScreen = 1430,
  kViewHistory,
  kTelnetOptions = 34122,
  kTelnetDefaults = 34124,
  kTelnetKeyboard = 34125,

  kConnections = 1440,
  kProvider,
  kMailAccounts,
  kSending,
  kLocalServers,
  kNewsServers,
  kTimeSettings,
  kHousehold,
  kOptions,
  kFont,

  kGuide = 1460,

  // The entries of the Window menu.
  kFirstWindow = 1500,
  kLastWindow = 1599,

  kWindowFont = 34120,
  kWindowColors = 34121,
};

}  // namespace duvariv::command
