// All that moves mail, news and the time over the network, as the rest of the program sees it.
//
//   NetServices services(files, host);         once the files are open; it ends before they are closed
//   services.Configure(settings);              and again whenever they change
//   services.GoOnline();
//   services.CollectMail(account);             whenever the schedule or the user says so
//   services.GoOffline();                      the connections are gone once IsBusy() is false
//
// Everything here is called on the windows' thread, which has to serve GetDispatcher() and RunTickTimers(). No call
// waits for the network. The other program gets its notices from here, but for those of going online and offline.
#pragma once

#include <memory>

#include "duvariv/net/session/net_host.h"
#include "duvariv/net/session/net_settings.h"
#include "duvariv/net/session/net_status.h"

namespace store {
class UserFiles;
struct NewsServer;
}  // namespace store

namespace duvariv {

class NetServices {
 public:
  // From the first Configure on, the posted-mail task looks at the out tray every `send_check_seconds`. While offline
  // it only delivers what is addressed to the installation's own users.
  NetServices(store::UserFiles& files, NetHost& host);
  ~NetServices();  // cuts what still runs, and waits for the tasks

  // Transfers under way keep their settings. The local servers follow at once.
  void Configure(const NetSettings& settings);

  // Opens the local servers that are switched on, and sends all waiting mail without the post delay.
  void GoOnline();
  // Closes the local servers, and stops every transfer and the time check.
  void GoOffline();
  // Stops every transfer, but stays online. Mail then waits for a scan with kAtOnce, or for the next GoOnline.
  void StopTransfers();
  bool IsBusy() const;  // a connection is open, or a transfer is still storing its results

  // False when offline, or when that mailbox is being collected already.
  bool CollectMail(const MailboxAccount& account);

  // Looks at the out tray now: when LARKMOOR says that mail waits, and with kAtOnce for the user's command.
  enum class Scan { kWhenDue, kAtOnce };
  void RequestScan(Scan scan);

  // The server is one of NewsBase::LoadServers; its host may be "host:port". A session that is running for it takes
  // the work on. False when offline, while two other sessions run, or while its own ends: ask again a little later.
  bool StartNews(const store::NewsServer& server, const NewsWork& work);
  // Removes the articles that are too old, also while offline. With `expire` set, it follows each collection.
  void StartExpiry();

  // Without `at_once`, the first request waits 15 seconds.
  void StartTimeCheck(bool at_once);

  NetStatus status() const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace duvariv
