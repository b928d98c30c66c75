#include "samples/installation/sample_installation.h"

#include "core/file/path_names.h"
#include "core/records/program_kind.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "platform/base/file.h"
#include "samples/provider/sample_messages.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"

namespace samples {
namespace {

constexpr std::uint16_t kSecondsBetweenCollections = 10;
constexpr std::size_t kSubscribedGroups = 2;
constexpr char kNewsstand[] = "newsstand";
constexpr char kInvoiceBox[] = "Invoices";

std::string Server(std::uint16_t port) { return "127.0.0.1:" + std::to_string(port); }

bool CreateFiles() {
  core::ProfileFile settings;
  return settings.Load(store::GetMailSettingsPath()) &&
         store::CreateInstallation({store::DataPaths::Usual().admin, kFullName, kUserName, kDomain}, settings) &&
         settings.Save();
}

bool AddInvoiceBox(const store::Installation& home) {
  constexpr std::uint8_t kBySubject = 4, kAccept = 1;
  const auto box = home.mail->CreateBox(kInvoiceBox, home.seat);
  return box &&
         home.mail->ReplaceRules(box->id, home.seat, {{.kind = kBySubject, .flag = kAccept, .text = "*invoice*"}});
}

// The mail box lies in front, and the other windows wait as icons.
bool ArrangeDesk(const store::UserFiles& files) {
  constexpr char kAsIcon[] = "YES, {-1,-1}";
  constexpr std::uint32_t kOfferReceipts = 1;  // One of the sample messages asks for a receipt.
  core::ProfileFile desk;
  if (!core::CreateDirectoryPath(files.folder()) || !desk.Load(files.folder() + "LARKMOOR.INI")) return false;
  desk.SetBool("TIPS", {}, "ShowTips", false);
  desk.SetString("DESKMAIL", "mailbox", "Position", "{0,0,900,470}");
  desk.SetString("DESKMAIL", "mailbox", "Split", "340");
  desk.SetNumber("DESKMAIL", "mailbox", "MDNAction", kOfferReceipts);
  desk.SetString("DESKMAIL", kInvoiceBox, "Icon", kAsIcon);
  desk.SetString("DESKNEWS", kNewsstand, "Icon", kAsIcon);
  for (std::size_t i = 0; i < kSubscribedGroups; ++i)
    desk.AddValue("DESKNEWS", kNewsstand, "newsgroup", kNewsgroups[i]);
  return desk.Save();
}

bool AddAddresses(store::AddressBookFile& book) {
  using store::ReadsMime;
  store::Person persons[] = {
      {.name = "Ben Harlow", .notes = "Plans the Sunday walks.", .addresses = {{"ben@example.org", ReadsMime::kYes}}},
      {.name = "Cleo Marsh", .addresses = {{"cleo@example.net", ReadsMime::kYes}}},
      {.name = "Dora Finch", .addresses = {{"dora@example.net"}}},
  };
  return std::ranges::all_of(persons, [&](store::Person& person) {
    return book.WritePerson(person).outcome == store::AddressBookFile::Written::kDone;
  });
}

bool AddNewsgroups(const store::UserFiles& files) {
  constexpr std::uint32_t kKeepPeriod = 30 * 24 * 3600;
  constexpr std::uint8_t kFirstServer = 1;
  const store::Installation& home = files.installation();
  for (std::size_t i = 0; i < std::size(kNewsgroups); ++i) {
    const auto group =
        home.news->StoreGroup({.name = kNewsgroups[i], .keep_period = kKeepPeriod, .servers = kFirstServer});
    if (!group) return false;
    if (i >= kSubscribedGroups) continue;
    if (!home.news->Subscribe(*group) || !home.news->AddReader(*group, home.seat)) return false;
  }
  return true;
}

// The user may have changed the settings since, so only what names the provider is set again.
bool PointAtProvider(duvariv::Configuration& configuration, const ProviderPorts& ports, bool is_new) {
  duvariv::ProgramSettings program = duvariv::ProgramSettings::Read(configuration.settings());
  duvariv::MailboxAccountList accounts = duvariv::ReadMailboxAccounts(configuration);
  auto news_servers = duvariv::ReadNewsServers(configuration);
  if (accounts.empty() || !news_servers) return false;
  duvariv::MailboxAccount& account = accounts.begin()->second;
  store::NewsServer& news = news_servers->front();

  account.host = Server(ports.pop3);
  program.net.sending.gateway = Server(ports.smtp);
  news.host = Server(ports.nntp);
  if (is_new) {
    account.interval = news.interval = kSecondsBetweenCollections;
    program.net.sending.post_delay = 0;
  }
  program.Write(configuration.settings());
  return duvariv::WriteMailboxAccounts(configuration, accounts) && duvariv::WriteNewsServer(configuration, news) &&
         configuration.settings().Save();
}

}  // namespace

bool MakeSampleInstallation(const ProviderPorts& ports) {
  core::SetProgramKind(core::ProgramKind::kDuvariv);
  const store::DataPaths paths = store::DataPaths::Usual();
  const bool is_new = !core::PathExists(paths.AdminFile());
  if (is_new && !CreateFiles()) return false;

  store::UserFiles files;
  duvariv::Configuration configuration(GetConfigFolder(), files);
  if (files.SignOn(paths, kUserName, "") != store::UserFiles::SignedOn::kDone || !files.OpenShared() ||
      !configuration.Load())
    return false;
  const duvariv::ProviderAnswers provider{.mail_domain = kDomain,
                                          .pop_server = Server(ports.pop3),
                                          .pop_user = kUserName,
                                          .pop_password = kPassword,
                                          .keep_mail = false,
                                          .smtp_server = Server(ports.smtp),
                                          .news_server = Server(ports.nntp)};
  if (is_new && !(duvariv::WriteReadyConfiguration(configuration, {provider}) && AddInvoiceBox(files.installation()) &&
                  AddAddresses(files.address_book()) && AddNewsgroups(files) && ArrangeDesk(files)))
    return false;
  return PointAtProvider(configuration, ports, is_new);
}

}  // namespace samples
