// The settings in the registry.
#include <algorithm>

#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "games/client/base/product_key.h"
#include "games/client/base/scrambler.h"
#include "games/client/settings/ts_registry.h"
#include "games/client/texts.h"
#include "games/client/ts_app.h"
#include "outside/languages/english/client.h"

namespace games {
namespace {

constexpr std::string_view kLanguages[] = {"NL", "ENAU", "EN", "ENUS"};

constexpr std::pair<const char*, std::string PageNames::*> kPageValues[] = {
    {"HELP", &PageNames::help},     {"NEWS", &PageNames::news},      {"MAIL", &PageNames::mail},
    {"ABOT", &PageNames::about},    {"OFFR", &PageNames::offers},    {"COMP", &PageNames::competitions},
    {"WHON", &PageNames::whats_on}, {"SDML", &PageNames::send_mail},
};

// The scrambled values of the stub key. Those of 8 bytes are viewed as one record, in the order of kStubBlocks.
constexpr const char* kStubBlocks[] = {"1", "2", "3", "4", "7"};
constexpr const char* kStubSecret = "5";
constexpr const char* kStubUser = "6";

struct StubRecord : core::RecordView {
  using RecordView::RecordView;
  auto client_id() { return At<DWORD>(0); }
  auto allowed_from() { return At<WORD>(4); }
  auto allowed_until() { return At<WORD>(6); }
  auto daily_limit() { return At<WORD>(8); }
  auto weekly_limit() { return At<WORD>(10); }
  auto daily_used() { return At<WORD>(12); }
  auto weekly_used() { return At<WORD>(14); }
  auto last_access() { return At<DWORD>(16); }
  auto options() { return At<BYTE>(20); }
  auto password() { return Text(24, kPasswordLength); }
  auto allowed_rating() { return At<DWORD>(32); }
};

std::string ReadLongText(CIFRegKey& key, const char* name) {
  std::string bytes;
  key.GetScrambled256(name, bytes, Need::kQuiet);
  return UpToZero(bytes);
}

}  // namespace

void CTSRegistry::LoadInstallation() {
  options = ReadTessarilNumber("", "Options");
  new_installation = ReadTessarilNumber("", "NewInstall");
  config_path = ReadTessarilRegistry("", "ConfigPath");
  if (!config_path.empty()) config_path = ShippedFile(config_path);
}

bool CTSRegistry::Load(Selection selection) {
  CIFRegKeySvrFactory factory;
  CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE, config_path);
  CIFRegKey& product = root.CreateKey(kProductKey);
  LoadProductValues(product);
  modem.Load(product);

  CIFRegKey& callback = product.CreateKey("Callback");
  callback.GetDword("MinDigits", min_digits);
  if (HasOption(kOptionReadAreaCodes)) {
    area_codes.clear();
    callback.EnumValues(nullptr, &area_codes, ValueForm::kScrambled, Order::kSorted);
  }

  const std::string downloaded_user = LoadDownload(product);
  if (selection == Selection::kReload) LoadSelection(product);
  LoadUsers(product, downloaded_user);
  noticeboard_names.clear();
  noticeboard_addresses.clear();
  product.CreateKey("Noticeboards")
      .EnumValues(&noticeboard_names, &noticeboard_addresses, ValueForm::kPlain, Order::kAsStored);
  friends.clear();
  product.CreateKey("Friends").EnumKeys(friends, Order::kSorted);
  LoadConnections(product);
  CIFRegKey& html = product.CreateKey("Html");
  for (const auto& [name, page] : kPageValues) html.GetString(name, pages.*page, Need::kRequired, 1);

  LoadStubValues(root);
  if (billing.empty()) {
    billing = chap_secret.empty() ? kBillingPayAsYouGo : kBillingCard;
    root.CreateKey(kProductKey).SetString("Billing", billing);
  }
  root.Close();
  return !root.GetError();
}

void CTSRegistry::LoadProductValues(CIFRegKey& product) {
  product.GetString("Version", version);
  product.GetString("GamesPath", games_path);
  product.GetString("LastUser", last_user);
  last_user = core::ToUpper(last_user);
  product.GetString("Channel", channel);
  product.GetString("Language", language);
  if (!std::ranges::count(kLanguages, language)) product.GetFileString("Language", language);
  product.GetString("Client", client);
  product.GetString(kConnectionValue, connection_, Need::kQuiet);
  product.GetDword("Window", window, Need::kQuiet);
  product.GetString("BatchID", batch_id);
  product.GetString("Billing", billing, Need::kQuiet);
  product.GetString("Protocol", protocol);
  product.GetDword("ChannelInfo", channel_info, Need::kQuiet);
  product.GetString("Dialer", dialer, Need::kQuiet);
}

// Takes what the sign-up and the card registration have left for the client. Returns the user who signed up.
std::string CTSRegistry::LoadDownload(CIFRegKey& product) {
  CIFRegKey& download = product.CreateKey("Download");
  download.GetString("CHAPUsername", chap_user, Need::kQuiet);
  download.GetString("CHAPSecret", chap_secret, Need::kQuiet);
  download.GetString("CHAPPath", card_applet_path, Need::kQuiet);
  if (!CFolder::ProgramExists(card_applet_path)) card_applet_path.clear();
  download.GetString("ISPName", provider_name, Need::kQuiet);
  std::string user;
  download.GetString("TSusername", user, Need::kQuiet);
  for (const char* name : {"CHAPSecret", "TSusername", "TSpassword"}) download.DeleteValue(name);
  return user;
}

void CTSRegistry::LoadSelection(CIFRegKey& product) {
  games.ResetSelection();
  for (const char* path : {"Games", "Servers\\Tessaril\\Games"}) {
    CIFRegKey& key = product.OpenKey(path);
    if (key.GetError(true)) continue;
    CTSStringArray codes, paths;
    key.EnumValues(&codes, &paths, ValueForm::kPlain, Order::kSorted);
    games.LoadSelection(codes, paths);
    return;
  }
}

void CTSRegistry::LoadUsers(CIFRegKey& product, const std::string& downloaded_user) {
  CIFRegKey& key = product.CreateKey("Users");
  CTSStringArray names, passwords;
  key.EnumValues(&names, &passwords, ValueForm::kScrambled, Order::kSorted);
  user_names.clear();
  user_passwords.clear();
  for (std::size_t i = 0; i < names.size(); i++) AddUser(core::ToUpper(names[i]), core::ToUpper(passwords[i]));
  if (!downloaded_user.empty()) AddUser(core::ToUpper(downloaded_user), "");
  if (user_names != names || user_passwords != passwords)
    key.WriteValues(&user_names, user_passwords, ValueForm::kScrambled);
}

void CTSRegistry::LoadConnections(CIFRegKey& product) {
  CIFRegKey& key = product.CreateKey(kConnectionsKey);
  CTSStringArray names;
  key.EnumKeys(names, Order::kAsStored);
  connections.clear();
  broken_connections_.clear();
  for (const std::string& name : names) {
    CTSProtocol connection;
    if (connection.Load(key, name))
      connections.push_back(connection);
    else
      broken_connections_.push_back(name);
  }
}

void CTSRegistry::LoadStubValues(CIFRegKey& root) {
  CIFRegKey& stored =
      root.CreateKey(RegistryKeyExists(HKEY_LOCAL_MACHINE, kStubKey) ? kStubKey : kMakerKey + "\\Vellin");
  std::string bytes, block;
  bool has_rating = false;  // the last block holds it
  for (const char* name : kStubBlocks) {
    has_rating = stored.GetScrambled8(name, block, Need::kQuiet);
    bytes += block;
  }
  StubRecord record(bytes);
  client_id = record.client_id();
  parental = {record.password(),    record.allowed_from(), record.allowed_until(),
              record.daily_limit(), record.weekly_limit(), record.daily_used(),
              record.weekly_used(), record.last_access(),  record.options()};
  if (has_rating || record.allowed_rating() != 0) parental.allowed_rating = record.allowed_rating();
  const std::string user = ReadLongText(stored, kStubUser), secret = ReadLongText(stored, kStubSecret);

  // From now on only the stub key is read, so what came from the other key is carried over.
  const bool carried_over = !RegistryKeyExists(HKEY_LOCAL_MACHINE, kStubKey);
  if (carried_over) SaveStubValues(root);
  CIFRegKey& stub = root.CreateKey(kStubKey);
  if (carried_over && !user.empty()) stub.SetScrambled256(kStubUser, user);
  if (carried_over && !secret.empty()) stub.SetScrambled256(kStubSecret, secret);
  MergeChapIdentity(stub, user, secret);
}

// On entry the members hold what a card registration has just left, if anything.
void CTSRegistry::MergeChapIdentity(CIFRegKey& stub, const std::string& stored_user, const std::string& stored_secret) {
  const bool new_secret =
      !chap_secret.empty() && chap_secret != stored_secret &&
      (stored_secret.empty() || ClientMessageBox(ClientText(text::kAskReplaceCard), MB_YESNO | MB_ICONERROR) == IDYES);
  if (new_secret)
    stub.SetScrambled256(kStubSecret, chap_secret);
  else
    chap_secret = stored_secret;

  if (!chap_user.empty() && (new_secret || stored_user.empty()))
    stub.SetScrambled256(kStubUser, chap_user);
  else
    chap_user = stored_user;
}

bool CTSRegistry::Save() {
  CIFRegKeySvrFactory factory;
  CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE, config_path);
  SaveStubValues(root);
  CIFRegKey& product = root.CreateKey(kProductKey);
  SaveProductValues(product);
  modem.Save(product);

  CIFRegKey& callback = product.CreateKey("Callback");
  if (HasOption(kOptionWriteAreaCodes)) callback.WriteValues(nullptr, area_codes, ValueForm::kScrambled);
  callback.SetDword("MinDigits", min_digits);

  CIFRegKey& download = product.CreateKey("Download");
  download.SetString("ISPName", provider_name);
  if (card_applet_path.empty()) download.DeleteValue("CHAPPath");

  if (games_list_valid) {
    CTSStringArray codes, paths;
    games.SaveSelection(codes, paths);
    product.CreateKey("Games").WriteValues(&codes, paths, ValueForm::kPlain);
  }
  product.CreateKey("Users").WriteValues(&user_names, user_passwords, ValueForm::kScrambled);
  product.CreateKey("Friends").PruneKeys(friends);
  SaveConnections(product);
  CIFRegKey& html = product.CreateKey("Html");
  for (const auto& [name, page] : kPageValues) html.SetString(name, pages.*page);
  root.Close();
  return !root.GetError();
}

bool CTSRegistry::SaveParental() const {
  CIFRegKeySvrFactory factory;
  CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE, config_path);
  SaveStubValues(root);
  root.Close();
  return !root.GetError();
}

bool CTSRegistry::SaveUsers() const {
  CIFRegKeySvrFactory factory;
  CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE, config_path);
  root.CreateKey(kProductKey).CreateKey("Users").WriteValues(&user_names, user_passwords, ValueForm::kScrambled);
  root.Close();
  return !root.GetError();
}

bool CTSRegistry::SaveWindow() const { return WriteTessarilNumber("", "Window", window); }

void CTSRegistry::SaveStubValues(CIFRegKey& root) const {
  std::string bytes(std::size(kStubBlocks) * kScrambleBlockSize, '\0');
  StubRecord record(bytes);
  record.client_id() = client_id;
  record.allowed_from() = parental.allowed_from;
  record.allowed_until() = parental.allowed_until;
  record.daily_limit() = parental.daily_limit;
  record.weekly_limit() = parental.weekly_limit;
  record.daily_used() = parental.daily_used;
  record.weekly_used() = parental.weekly_used;
  record.last_access() = parental.last_access;
  record.options() = parental.options;
  record.password() = parental.password;
  record.allowed_rating() = parental.allowed_rating;
  CIFRegKey& stub = root.CreateKey(kStubKey);
  for (std::size_t i = 0; i < std::size(kStubBlocks); i++)
    stub.SetScrambled8(kStubBlocks[i], bytes.substr(i * kScrambleBlockSize));
}

void CTSRegistry::SaveProductValues(CIFRegKey& product) const {
  product.SetString("Version", version);
  product.SetString("LastUser", last_user);
  product.SetString("GamesPath", games_path);
  product.SetString("Channel", channel);
  product.SetString("Language", language);
  product.SetString("Client", client);
  product.SetDword("Window", window);
  product.SetString("BatchID", batch_id);
  product.SetString("Billing", billing);
  product.SetString("Protocol", protocol);
  if (!connection_.empty()) product.SetString(kConnectionValue, connection_);
  product.SetDword("ChannelInfo", channel_info);
}

void CTSRegistry::SaveConnections(CIFRegKey& product) const {
  CIFRegKey& key = product.CreateKey(kConnectionsKey);
  CTSStringArray kept = broken_connections_;
  for (const CTSProtocol& connection : connections)
    if (!connection.name.empty()) kept.push_back(connection.name);
  key.PruneKeys(kept);
  for (const CTSProtocol& connection : connections)
    if (!connection.name.empty() && !connection.Save(key)) key.SetError(true);
}

}  // namespace games
