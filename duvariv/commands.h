// The commands of the online program. Those that every program has are in platform/frame/standard_commands.h.
#pragma once

namespace duvariv::command {

enum : unsigned {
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

  kToggleOnline = 1420,
  kCollectMail,
  kSendMail,
  kFetchNews,
  kCheckTime,
  kStopTransfers,

  kConnections = 1440,
  kProvider,
  kMailAccounts,
  kSending,
  kLocalServers,
  kNewsServers,
  kTimeSettings,
  kOptions,
  kFont,

  kGuide = 1460,

  // The entries of the Window menu.
  kFirstWindow = 1500,
  kLastWindow = 1599,
};

}  // namespace duvariv::command
