// One recipient of a message that is being sent: which hosts are left to try, and when.
//
// A pass tries the recipient's own domain, unless only the gateway may be used, and then the gateway. After a pass
// without success the recipient rests for the pass interval. It fails when every host has refused it for good, or when
// the passes are used up and it has been tried for more than six hours.
#pragma once

#include <string>
#include <vector>

#include "duvariv/net/session/net_settings.h"
#include "message/header/reports.h"
#include "store/records/item_record.h"

namespace duvariv {

struct DeliveryHost {
  std::string name;  // a gateway's may be "host:port"
  bool is_gateway = false;

  bool Is(const DeliveryHost& other) const;
};

// What one attempt came to.
enum class SendOutcome {
  kUntried,  // the user stopped it
  kDelivered,
  kRefused,     // for good: a reply of the 500s
  kDeferred,    // this message, for now
  kHostFailed,  // no connection, a drop, a timeout: it says nothing about the message
};

// A gateway that fails is tried again after a few seconds, a few times, and then left alone for the pass interval. One
// that has kept a message without an answer is left alone at once: each try takes many minutes of a call, and may send
// the message once more. A new letter, or a collection that works, ends the pause.
class GatewayPacing {
 public:
  void NoteFailure(const SendSettings& settings, core::TimeValue now);
  void NoteSilence(const SendSettings& settings, core::TimeValue now);
  void Reset() { failures_ = 0; }
  bool HasTriesLeft(const SendSettings& settings) const { return failures_ > 0 && failures_ < settings.gate_failures; }
  std::uint32_t SecondsUntilDue(const SendSettings& settings, core::TimeValue now) const;

 private:
  unsigned failures_ = 0;
  core::TimeValue last_failure_;
};

class OutRecipient {
 public:
  // `index` is its place in the stored envelope.
  OutRecipient(std::size_t index, std::string address, const store::Envelope::Recipient& stored);

  void PlanHosts(const SendSettings& settings, core::TimeValue now);
  void Wake() { is_resting_ = false; }

  const DeliveryHost* host() const { return current_ < hosts_.size() ? &hosts_[current_].host : nullptr; }
  bool IsFinished() const { return status_ & (store::Envelope::kDone | store::Envelope::kFailed); }
  bool IsDue() const { return host() && !IsFinished() && !is_resting_; }
  bool IsReportDue() const { return status_ & store::Envelope::kReportDue; }

  void RecordSuccess() { status_ |= store::Envelope::kDone; }
  struct Failure {
    SendOutcome outcome;
    message::TranscriptEntry attempt;
    bool stays_with_host = false;  // a gateway that is tried again soon
  };
  void RecordFailure(const Failure& failure, const SendSettings& settings);
  void Fail(std::string reason);
  void NoteReported() { status_ &= ~store::Envelope::kReportDue; }

  void PutInto(store::Envelope& envelope) const;
  message::ReportedRecipient ToReport() const;
  unsigned attempts() const { return attempts_; }
  const std::string& address() const { return address_; }  // in angle brackets

 private:
  struct HostAttempt {
    DeliveryHost host;
    bool has_refused = false;
  };
  void SkipRefusers();
  bool IsLastPass(const ClientTiming& timing, core::TimeValue now);

  std::size_t index_;
  std::string address_;
  std::uint16_t status_;
  std::uint8_t attempts_;
  std::uint32_t last_attempt_;  // When the last counted attempt was made.
  bool is_resting_ = false;
  std::vector<HostAttempt> hosts_;
  std::size_t current_ = 0;
  std::vector<message::TranscriptEntry> transcript_;
};

}  // namespace duvariv
