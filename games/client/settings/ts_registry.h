// The settings of the games client: all that it keeps between runs, and the games list file's games and channels.
//
// Windows read and change the members directly. Save makes the changes last, and Load takes them back.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "games/client/base/folder.h"
#include "games/client/base/games_list_file.h"
#include "games/client/base/reg_key.h"
#include "games/client/settings/channel.h"
#include "games/client/settings/game.h"
#include "games/client/settings/line_device.h"
#include "games/client/settings/protocol.h"

namespace games {

// The interface option bits, which the installation sets.
enum InterfaceOption : DWORD {
  kOptionMinimiseButton = 0x1,
  kOptionServerSetup = 0x2,
  kOptionRegionalSetup = 0x4,
  kOptionMonthFirst = 0x10,
  kOptionSkipNews = 0x20,
  kOptionNoCallBack = 0x40,
  kOptionReadAreaCodes = 0x80,
  kOptionWriteAreaCodes = 0x100,
  kOptionLongLockerChat = 0x200,
  kOptionDebugWindow = 0x400,
  kOptionRememberSize = 0x800,
  kOptionMarkRegisteredGames = 0x1000,
  kOptionShowChecksum = 0x2000,
  kOptionNoClientInfo = 0x4000,
  kOptionNoChannels = 0x8000,
};

inline constexpr std::size_t kPasswordLength = 8;  // no more is stored of a remembered or the parental password

struct ParentalControl {
  static constexpr BYTE kWeekendsOnly = 0x1;

  std::string password;                      // empty: parental control is off
  WORD allowed_from = 0, allowed_until = 0;  // minutes after local midnight; equal values allow every time
  WORD daily_limit = 0, weekly_limit = 0;    // minutes; 0 is no limit
  WORD daily_used = 0, weekly_used = 0;
  DWORD last_access = 0;  // seconds since 1970
  BYTE options = 0;
  DWORD allowed_rating = 10;
};

enum class ParentalAccess { kAllowed, kWeeklyQuotaUsed, kDailyQuotaUsed, kWrongTime, kNotWeekend };

struct PageNames {
  std::string help, news, mail, about, offers, competitions, whats_on, send_mail;
  std::string terms = "tandc", card_terms = "tandccc";
};

class CTSRegistry {
 public:
  enum class Selection { kReload, kKeep };  // what Load does with the selection of games

  // Reads `options`, `new_installation` and `config_path`, which the installation has set. Load and Save leave them
  // alone.
  void LoadInstallation();
  // Neither stops at a failure. They return whether everything worked.
  [[nodiscard]] bool Load(Selection selection = Selection::kReload);
  [[nodiscard]] bool Save();
  // These save only what they name. The other settings may be half edited, or stored anew by another program.
  [[nodiscard]] bool SaveWindow() const;
  [[nodiscard]] bool SaveUsers() const;
  // Reads launchers, games and channels. Returns whether the file was complete and its check line right.
  [[nodiscard]] bool ReadGames();

  bool HasOption(InterfaceOption option) const { return options & option; }

  bool AddUser(std::string_view nickname, std::string_view password);  // false when it is there already
  bool RemoveUser(std::string_view nickname);

  bool CheckGameExists(std::string_view code) const;
  bool CheckLauncherExists(std::string_view code) const;  // true also for a game that needs none
  bool GameRatingOk(const CTSGame& game) const;

  // The connection for the first of these protocols, and then of the configured ones, that has one for the billing
  // method. Without channels it is the connection that was chosen by name. Null when there is none.
  const CTSProtocol* GetConnection(std::string_view preferences) const;
  const std::string& GetConnectionName() const { return connection_; }
  void SetConnection(std::string_view name) { connection_ = name; }
  const CTSChannel* GetChannel() const;  // the selected one, or null
  std::string GetProtocol() const;       // the preferred one
  bool BillingSupport(std::string_view list) const;
  bool ProtocolSupport(std::string_view list) const;
  [[nodiscard]] bool GetNoticeboard(std::string_view name, std::string& host, std::string& port) const;

  std::string GetChapID(std::string_view dial_up_entry) const;
  const std::string& GetChapPassword() const { return chap_secret; }
  std::string GetClientType() const;

  // Starts a new day's or week's count when it is due, and says whether the user may play now. It does not save.
  [[nodiscard]] ParentalAccess UpdateParentalAccess(std::int64_t now);
  [[nodiscard]] bool UpdateUsedQuota(unsigned minutes);  // Also saves the parental control.
  // What is left of the daily or the weekly limit, whichever is less; 0 without any limit.
  int RemainingMinutes() const;

  DWORD options = 0;
  bool new_installation = false;
  std::string config_path;  // the fallback file for values that the registry lacks, or empty

  std::string version;
  std::string last_user;
  std::string games_path;
  std::string channel;
  std::string language;  // "NL", "ENAU", "EN" or "ENUS"
  std::string default_language = "EN";
  std::string client;
  DWORD window = 0;
  std::string batch_id;
  std::string billing;
  std::string protocol;    // parted by commas, the preferred one first
  DWORD channel_info = 0;  // not 0: a channel is described before it is entered
  std::string dialer;      // the name of the dial-up entry
  CTSLineDevice modem;
  CTSStringArray area_codes;  // a call-back number must begin with one of them
  DWORD min_digits = 0;       // of a call-back number
  DWORD client_id = 0;
  ParentalControl parental;
  std::string chap_user, chap_secret;
  std::string card_applet_path;
  std::string provider_name;
  CTSStringArray user_names, user_passwords;  // parallel; an empty password is not remembered
  std::vector<CTSProtocol> connections;
  CTSStringArray noticeboard_names, noticeboard_addresses;  // parallel; an address is "host,port"
  CTSStringArray friends;
  PageNames pages;

  std::string games_list_path = ShippedFile("games.inf");
  bool games_list_valid = false;
  DWORD games_list_checksum = 0;
  CTSStringArray launcher_names, launcher_commands;  // parallel
  CTSGameArray games;
  std::vector<CTSChannel> channels;

 private:
  void LoadProductValues(CIFRegKey& product);
  std::string LoadDownload(CIFRegKey& product);
  void LoadSelection(CIFRegKey& product);
  void LoadUsers(CIFRegKey& product, const std::string& downloaded_user);
  void LoadConnections(CIFRegKey& product);
  void LoadStubValues(CIFRegKey& root);
  void MergeChapIdentity(CIFRegKey& stub, const std::string& stored_user, const std::string& stored_secret);
  void SaveStubValues(CIFRegKey& root) const;
  [[nodiscard]] bool SaveParental() const;
  void SaveProductValues(CIFRegKey& product) const;
  void SaveConnections(CIFRegKey& product) const;

  bool ReadLaunchers(const GamesListFile& file);
  bool ReadGameList(const GamesListFile& file);
  bool ReadChannels(const GamesListFile& file);
  void ReadExtraGameInfo(const GamesListFile& file);
  void ForgetGamesList();

  std::string connection_;
  CTSStringArray broken_connections_;  // Save leaves their keys as they are
};

}  // namespace games
