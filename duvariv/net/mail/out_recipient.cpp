#include "duvariv/net/mail/out_recipient.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/text/address.h"

namespace duvariv {

using core::TimeValue;
using store::Envelope;

namespace {

constexpr std::int64_t kShortestTrying = 6 * 3600;
// Attempts are counted at most every two minutes, so that six hours of them fit into the record's byte.
constexpr std::uint16_t kShortestInterval = 120;

// A time in the future means that the clock was set back; that must not hold mail up.
std::uint32_t SecondsLeft(TimeValue since, std::uint32_t interval, TimeValue now) {
  const std::int64_t passed = now.Difference(since);
  return passed < 0 || passed >= interval ? 0 : static_cast<std::uint32_t>(interval - passed);
}

}  // namespace

bool DeliveryHost::Is(const DeliveryHost& other) const {
  return is_gateway == other.is_gateway && core::EqualsNoCase(name, other.name);
}

void GatewayPacing::NoteFailure(const SendSettings& settings, TimeValue now) {
  if (settings.gate_failures == 0) return;
  failures_ = failures_ % settings.gate_failures + 1;
  last_failure_ = now;
}

void GatewayPacing::NoteSilence(const SendSettings& settings, TimeValue now) {
  failures_ = std::max<unsigned>(settings.gate_failures, 1);
  last_failure_ = now;
}

std::uint32_t GatewayPacing::SecondsUntilDue(const SendSettings& settings, TimeValue now) const {
  if (failures_ == 0) return 0;
  return SecondsLeft(last_failure_,
                     HasTriesLeft(settings) ? settings.gate_retry_seconds : settings.timing.pass_interval, now);
}

OutRecipient::OutRecipient(std::size_t index, std::string address, const Envelope::Recipient& stored)
    : index_(index),
      address_(std::move(address)),
      status_(stored.status),
      attempts_(stored.attempts),
      last_attempt_(stored.last_attempt) {}

void OutRecipient::PlanHosts(const SendSettings& settings, TimeValue now) {
  const std::string_view domain = core::SplitAddress(std::string_view(address_).substr(0, address_.size() - 1)).domain;
  if (!settings.gate_only && !domain.empty()) hosts_.push_back({{std::string(domain)}});
  if (!settings.gateway.empty()) hosts_.push_back({{settings.gateway, true}});
  is_resting_ = last_attempt_ != 0 && SecondsLeft(TimeValue(last_attempt_), settings.timing.pass_interval, now) > 0;
}

void OutRecipient::SkipRefusers() {
  while (current_ < hosts_.size() && hosts_[current_].has_refused) ++current_;
}

// What the user tries again before the interval is over is no pass of its own. So each pass but the first has come an
// interval after the one before it, which tells how long the recipient has been tried: the date of the message doesn't,
// since that may have been written long before there was a line.
bool OutRecipient::IsLastPass(const ClientTiming& timing, TimeValue now) {
  const TimeValue last(last_attempt_);
  const std::uint16_t interval = std::max(timing.pass_interval, kShortestInterval);
  if (last_attempt_ != 0 && SecondsLeft(last, interval, now) > 0) return false;
  const std::int64_t tried =
      last_attempt_ == 0 ? 0 : std::max<std::int64_t>(now.Difference(last), attempts_ * interval);
  if (attempts_ < UINT8_MAX) ++attempts_;
  last_attempt_ = now.Seconds();
  return attempts_ > timing.passes && tried > kShortestTrying;
}

void OutRecipient::RecordFailure(const Failure& failure, const SendSettings& settings) {
  std::erase_if(transcript_, [&](const auto& entry) { return entry.server == failure.attempt.server; });
  transcript_.push_back(failure.attempt);
  if (failure.stays_with_host) return;
  hosts_[current_++].has_refused = failure.outcome == SendOutcome::kRefused;
  SkipRefusers();
  if (host()) return;

  const bool is_last_pass = IsLastPass(settings.timing, failure.attempt.time);
  is_resting_ = true;
  current_ = 0;
  SkipRefusers();
  if (!host() || is_last_pass) status_ |= Envelope::kFailed | Envelope::kReportDue;
}

void OutRecipient::Fail(std::string reason) {
  transcript_.push_back({.reply = std::move(reason), .time = core::CurrentTime()});
  status_ |= Envelope::kFailed | Envelope::kReportDue;
}

void OutRecipient::PutInto(Envelope& envelope) const {
  if (index_ >= envelope.recipients.size()) return;
  Envelope::Recipient& stored = envelope.recipients[index_];
  stored.status = status_;
  stored.attempts = attempts_;
  stored.last_attempt = last_attempt_;
}

message::ReportedRecipient OutRecipient::ToReport() const {
  message::ReportedRecipient reported{.address = address_, .transcript = transcript_};
  if (!transcript_.empty()) reported.last_attempt = transcript_.back();
  return reported;
}

}  // namespace duvariv
