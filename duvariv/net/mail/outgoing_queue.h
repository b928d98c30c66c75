// The mail of the out tray that is being sent now. The posted-mail task fills it, and SMTP clients take from it.
//
// An item is marked as being sent for as long as it is here, so that LARKMOOR leaves it alone. Each result is on disk
// before the next message is begun. Any thread may call, but the calls wait for the files.
#pragma once

#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "duvariv/net/mail/delivery_reports.h"
#include "duvariv/net/mail/out_recipient.h"
#include "store/records/record_file.h"
#include "store/spool/spool_file.h"

namespace duvariv {

// One message for those of its recipients that go to one host.
struct MailTransaction {
  struct Recipient {
    std::size_t place = 0;  // in the queue's message
    std::string address;
    SendOutcome outcome = SendOutcome::kUntried;
    message::TranscriptEntry attempt;  // of a failure
  };

  OutgoingItem item;
  std::vector<Recipient> recipients;
  bool was_begun = false;       // the server has heard of it
  bool was_unanswered = false;  // the server has its text, or some of it, and kept us waiting for too long
};

class OutgoingQueue {
 public:
  OutgoingQueue(const store::Installation& home, Reporter& reporter);

  // Clears the marks that an earlier run has left in the out tray, those of articles too.
  [[nodiscard]] bool ReleaseLeftovers();

  enum class Scan {
    kCount,   // only for the status
    kDue,     // queues what has waited long enough
    kAgain,   // queues also what rests after a failure, since the servers can be reached
    kAtOnce,  // queues all, whatever has failed before
  };
  [[nodiscard]] bool ScanOutTray(const SendSettings& settings, Scan scan);
  // Returns how long to wait after the gateway has failed, or 0 if it may be tried now.
  std::uint32_t SecondsUntilGatewayIsDue();

  // Hosts for which something is due and that have no client yet, as far as there may be more clients. Each stays
  // taken until ReleaseHost. With `until_next_scan` it isn't picked again before that.
  std::vector<DeliveryHost> PickHosts();
  void ReleaseHost(const DeliveryHost& host, bool until_next_scan);
  void ReleaseAllHosts();

  // The transaction has to be handed back with Settle.
  std::optional<MailTransaction> TakeMessageFor(const DeliveryHost& host);
  [[nodiscard]] bool Settle(const DeliveryHost& host, MailTransaction transaction);

  // Once no host is taken: gives all items back to the out tray. Returns whether none is taken.
  bool Flush();

 private:
  struct OutgoingMessage {
    OutgoingItem item;
    std::vector<OutRecipient> recipients;  // those that were unfinished
    int clients = 0;                       // How many clients are sending it now.
  };
  using Place = std::list<OutgoingMessage>::iterator;

  bool HasNewLetter(std::vector<store::StoredRecord>& records);
  bool EndsRest(Scan scan, std::uint32_t message) const;
  std::optional<OutgoingMessage> ReadMessage(const store::ItemRecord& item, Scan scan);
  bool Hold(std::list<OutgoingMessage> messages);
  bool IsDue(const OutRecipient& recipient) const;
  void RecordOutcome(OutgoingMessage& message, const DeliveryHost& host, const MailTransaction::Recipient& result);
  bool Update(Place message, bool final);
  bool WriteBack();
  bool Store(const OutgoingMessage& message, bool stays);
  bool Report(OutgoingMessage& message);
  std::string IdleServerOf(const store::ItemRecord& article) const;
  void ShowCounts(std::size_t articles, bool lacks_host);

  const store::Installation& home_;
  Reporter& reporter_;
  StatusLine status_;

  std::mutex mutex_;  // guards what follows; taken before the files' locks
  SendSettings settings_;
  GatewayPacing gateway_;
  std::list<OutgoingMessage> messages_;
  std::vector<DeliveryHost> taken_hosts_, stopped_hosts_;
  std::map<std::uint32_t, unsigned> hang_ups_;  // how often a server was lost in the midst of a message
  std::set<std::uint32_t> due_;                 // what had waited long enough at the last scan
  std::size_t waiting_ = 0;                     // in the out tray, queued or not
  bool lacked_host_ = false;
};

// Whether a recipient of the out tray stands for posting an article.
bool IsPosting(const store::ItemRecord& item, const store::Envelope::Recipient& recipient);
// Whether the time is over in which its writer can take it back.
bool HasWaited(const store::ItemRecord& item, std::uint32_t post_delay);
// False for an article whose text can't be read.
[[nodiscard]] bool ReadArticle(store::SpoolFile& out_tray, std::uint32_t message, store::StoredText& text,
                               message::MessageHeader& header);
// The server of its first group that is known here, or else the first server.
std::uint32_t ServerOfArticle(store::NewsBase& news, const message::MessageHeader& header);

}  // namespace duvariv
