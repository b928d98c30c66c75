#include "duvariv/net/net_services.h"

namespace duvariv {

// TODO(net): the services.
struct NetServices::Parts {};
NetServices::NetServices(store::UserFiles&, NetHost&) {}
NetServices::~NetServices() = default;
void NetServices::Configure(const NetSettings&) {}
void NetServices::GoOnline() {}
void NetServices::GoOffline() {}
void NetServices::StopTransfers() {}
bool NetServices::IsBusy() const { return false; }
bool NetServices::CollectMail(const MailboxAccount&) { return false; }
void NetServices::RequestScan(Scan) {}
bool NetServices::StartNews(const store::NewsServer&, const NewsWork&) { return false; }
void NetServices::StartExpiry() {}
void NetServices::StartTimeCheck(bool) {}
NetStatus NetServices::status() const { return {}; }

}  // namespace duvariv
