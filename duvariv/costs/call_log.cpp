/*
 * Keeps the log of calls in one file: a banner, a slot of fixed size for the call in progress, and
 * then blocks of finished calls and carriers. A call is prepared, begun, connected and ended in
 * that order; the slot is rewritten on the way, and the end appends the record and closes the
 * slot. A slot still open when the file is opened belongs to a call that was cut off, and is
 * appended then. Changes to the whole list go through a new file that takes the old one's place.
 */
#include "duvariv/costs/call_log.h"

#include <algorithm>
#include <ctime>

#include "core/app/user_rights.h"
#include "core/file/file_errors.h"
#include "core/file/path_names.h"
#include "duvariv/costs/strings.h"
#include "duvariv/shell/text/unattended.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

using State = CallRecord::State;

constexpr std::uint16_t kFileKind = 3, kFileVersion = 0;
constexpr std::uint32_t kSlotOffset = FileBanner::kSize, kFirstBlock = kSlotOffset + kLongestStoredCall;
constexpr int kMinute = 60;
constexpr DWORD kAccess = GENERIC_READ | GENERIC_WRITE;

// Pads the record with zeros to the full slot, so that rewriting it replaces the previous record
// entirely and never reaches the first block.
std::string SlotBytes(const CallRecord& record) {
  std::string bytes = EncodeCall(record);
  bytes.resize(kLongestStoredCall);
  return bytes;
}

}  // namespace

CallDelays CallDelays::Read(const ProfileStore& settings) {
  const CallDelays usual;
  // The limit applies to whatever number the settings hold, before BeginCall turns it into a
  // signed adjustment.
  return {std::min(settings.GetNumber(kCostSection, "", "DelayTime", usual.delay_time), kLongest),
          std::min(settings.GetNumber(kCostSection, "", "ExtraTime", usual.extra_time), kLongest)};
}

void CallDelays::Write(ProfileStore& settings) const {
  settings.SetNumber(kCostSection, "", "DelayTime", delay_time);
  settings.SetNumber(kCostSection, "", "ExtraTime", extra_time);
}

CallLog::CallLog(std::string folder, const ProfileStore& settings, std::function<TimeValue()> now,
                 std::function<std::int64_t()> stopwatch)
    : folder_(AddTrailingSlash(std::move(folder))),
      settings_(settings),
      now_(std::move(now)),
      stopwatch_(std::move(stopwatch)) {}

// ---- The file

CallLog::Opened CallLog::Open() {
  if (file_.IsOpen()) return Opened::kDone;
  if (!PathExists(PathOf("RVN"))) return Opened::kMissing;
  // Set before the attempt, so that both ways of failing leave it on. PrepareCall then doesn't try
  // again while the file exists.
  has_failed_ = true;
  if (!file_.Open(PathOf("RVN"), kAccess, FILE_SHARE_READ, OPEN_EXISTING)) return Opened::kFailed;
  has_failed_ = !ReadSlot();
  if (!has_failed_) return Opened::kDone;
  file_.Abort();
  return Opened::kFailed;
}

bool CallLog::ReadSlot() {
  // A file too short to hold banner and slot is refused before anything is read from it.
  const std::optional<FileBanner> banner =
      file_.GetLength().value_or(0) >= kFirstBlock ? file_.ReadBanner() : std::nullopt;
  if (!banner || banner->kind() != kFileKind) return file_.ReportError(text::kBadCallLog);
  if (banner->version() != kFileVersion) return file_.ReportError(text::kNewerCallLog);
  // StartNewFile reopens the log even during a call. The slot in memory is then the newer one, and
  // its open state doesn't mean that the program stopped.
  if (call_ == Call::kActive) return true;

  std::string bytes(kLongestStoredCall, '\0');
  file_.SetPosition(kSlotOffset);
  if (!file_.Read(bytes.data(), kLongestStoredCall)) return false;
  std::string_view rest = bytes;
  slot_ = DecodeCall(rest).value_or(CallRecord());
  if (slot_.state == State::kClosed) return true;
  // The program stopped during this call, up to a minute after the duration was written.
  slot_.duration = (std::clamp(slot_.duration, 0, INT32_MAX - kMinute) + kMinute - 1) / kMinute * kMinute;
  // The duration was rounded up to whole minutes, 61 seconds to 120, while 60 stays 60. Closing
  // the slot keeps the call from being appended again at the next start.
  return CloseSlot();
}

// The carriers are loaded first, because creating the file writes them out.
bool CallLog::OpenOrCreate() {
  if (!has_carriers_ && !Load()) return false;
  const Opened opened = Open();
  return opened == Opened::kDone || (opened == Opened::kMissing && Rewrite({}));
}

bool CallLog::Load(std::vector<CallRecord>* records) {
  const Opened opened = Open();
  if (opened == Opened::kFailed) return false;
  // A missing file counts as an empty one, so the first start loads no entries and still succeeds.
  const std::optional<std::string> bytes = opened == Opened::kDone ? file_.ReadAll() : std::string();
  if (!bytes) return false;
  CallBlocks blocks = UnpackCallBlocks(std::string_view(*bytes).substr(std::min<size_t>(kFirstBlock, bytes->size())));
  // Damage is reported once. The flag stays on until Rewrite has replaced the file, and decides
  // there how the old one is kept.
  if (blocks.damage != CallBlocks::Damage::kNone && !std::exchange(is_damaged_, true))
    file_.ReportError(blocks.damage == CallBlocks::Damage::kPacked ? text::kCorruptPackedCalls
                                                                   : text::kCorruptPlainCalls);
  // Carriers are taken from the file only the first time. After that the table in memory leads, as
  // it may have entries that are not written yet.
  if (!std::exchange(has_carriers_, true)) {
    for (CarrierEntry& entry : blocks.carriers) carriers_.Restore(std::move(entry));
    carriers_.Sort();
  }
  if (!records) return true;
  const UserRights& user = GetUserRights();
  // Without this right, a user gets only the calls of the own seat, so the list is not the whole
  // file.
  if (!user.Has(kAdministrateDuvariv))
    std::erase_if(blocks.records, [&](const CallRecord& record) { return record.seat != user.user(); });
  *records = std::move(blocks.records);
  return true;
}

bool CallLog::Rewrite(std::span<const CallRecord> records) {
  if (!has_carriers_ && !Load()) return false;
  if (!StartNewFile(PackCarriers(carriers_.entries()) + PackCalls(records))) return false;
  // Both marks change only once the new file is in place; after a failure the table still counts
  // as unwritten.
  carriers_.MarkWritten();
  is_damaged_ = false;
  return true;
}

bool CallLog::StartNewFile(std::string_view blocks) {
  XFile fresh;
  if (!fresh.Open(PathOf("NEW"), kAccess, 0, CREATE_ALWAYS)) return false;
  bool done = fresh.WriteBanner(LoadString(text::kCallLogTitle), kFileKind, kFileVersion);
  fresh.SetPosition(kSlotOffset);
  // The order matters: the new file is complete and the old one copied before the old one is
  // closed and replaced. The first failure skips the remaining steps.
  done = done && fresh.WriteString(SlotBytes(slot_)) && fresh.WriteString(blocks) && KeepOldFile() &&
         (!file_.IsOpen() || file_.Close()) && fresh.PutInPlaceOf(PathOf("RVN"));
  if (!done) {
    static_cast<void>(fresh.Remove());
    // The old log may have been closed already, so it is opened again for the calls to come.
    static_cast<void>(Open());
    return false;
  }
  return fresh.Close() && Open() == Opened::kDone;
}

// The old file is copied and not renamed, so that there is a log under the usual name at every moment.
bool CallLog::KeepOldFile() {
  if (!file_.IsOpen()) return true;
  XFile copy;
  // A damaged log is copied to a name not yet in use, so that it replaces no earlier copy.
  // Otherwise the copy takes the usual backup name.
  return copy.Open(PathOf("TMP"), kAccess, 0, CREATE_ALWAYS) && file_.CopyTo(copy) &&
         copy.PutInPlaceOf(is_damaged_ ? UnusedFileName(PathOf("BAD")) : PathOf("BAK")) && copy.Close();
}

bool CallLog::Append(std::string_view blocks) {
  file_.SetPosition(XFile::kEnd);
  return file_.WriteString(blocks) && file_.FlushEngine() && file_.Commit();
}

bool CallLog::WriteSlot() {
  const Unattended unattended;
  file_.SetPosition(kSlotOffset);
  return file_.WriteString(SlotBytes(slot_)) && file_.FlushEngine() && file_.Commit();
}

// If the record can't be appended, the file's slot keeps it for the next start.
bool CallLog::CloseSlot() {
  const Unattended unattended;
  // The record is packed before the state changes, so it keeps the state in which the call ended.
  // It is appended before the slot is closed, so a stop between the two writes can't lose it.
  const bool appended = Append(PackCalls({&slot_, 1}));
  slot_.state = State::kClosed;
  return appended && WriteSlot();
}

// ---- The call in progress

void CallLog::PrepareCall(std::string_view tariff) {
  if (call_ == Call::kActive) EndCall();
  const Unattended unattended;
  // The user has been told why.
  if (has_failed_ && PathExists(PathOf("RVN"))) return;
  if (!OpenOrCreate()) return;
  // Remembers whether other carriers were waiting to be written. If so, appending this one doesn't
  // complete the file, and the table must stay marked as changed.
  const bool had_unwritten = carriers_.is_changed();
  prepared_carrier_ = carriers_.FindOrAdd(tariff);
  if (prepared_carrier_ > 0 && carriers_.is_changed() &&
      AppendCarrier({carriers_.NameOf(prepared_carrier_), prepared_carrier_}) && !had_unwritten)
    carriers_.MarkWritten();
  call_ = Call::kPrepared;
}

void CallLog::BeginCall(std::string_view connection, std::string_view number, Dialler dialler) {
  if (call_ != Call::kPrepared) return;
  const bool is_own = dialler == Dialler::kOwn;
  dialler_ = dialler;
  begun_ = stopwatch_();
  const CallDelays delays = CallDelays::Read(settings_);
  // Another dialler's call had lasted for a while when duvariv heard of it. A free connection is usually no call at
  // all.
  const unsigned missed_time = prepared_carrier_ == kFreeCarrier ? 0 : delays.extra_time;
  // With a delay of 30 seconds, an own call starts 30 seconds from now and its charged time runs
  // from -30. With 20 seconds of extra time, another dialler's call starts 20 seconds ago with a
  // duration of 20.
  adjustment_ = is_own ? static_cast<int>(delays.delay_time) : -static_cast<int>(missed_time);
  slot_ = {.start = now_() + adjustment_,
           .duration = is_own ? 0 : -adjustment_,
           .seat = GetUserRights().user(),
           .carrier = prepared_carrier_,
           .state = is_own ? State::kDialled : State::kConnected,
           .number = is_own ? std::string(number) : LoadString(text::kOtherDialler),
           .connection = std::string(connection)};
  // Only a call that is in the file becomes active. Otherwise the slot in memory is closed, so
  // that a later new file doesn't carry it as an open call.
  if (WriteSlot())
    call_ = Call::kActive;
  else
    slot_.state = State::kClosed;
}

// Computers often get the right time as soon as they are online. By the clock, such a call could last for days. This
// counts on while the computer sleeps, too, or a call would seem to have begun after that.
std::int64_t CallLog::SecondsSinceBoot() {
  std::timespec time{};
  clock_gettime(CLOCK_BOOTTIME, &time);
  return time.tv_sec;
}

std::int32_t CallLog::ElapsedSeconds() const { return static_cast<std::int32_t>(stopwatch_() - begun_); }

std::int32_t CallLog::ChargedSeconds() const { return ElapsedSeconds() - adjustment_; }

void CallLog::CallConnected() {
  if (call_ != Call::kActive) return;
  // With a delay of 30, a connection after 12 seconds gives -18, so start and stopwatch are set to
  // this moment. After 40 seconds the charged time is 10 and the start stays.
  if (dialler_ == Dialler::kOwn && ChargedSeconds() < 0) {
    slot_.start = now_();
    begun_ = stopwatch_();
    adjustment_ = 0;
  }
  slot_.duration = ChargedSeconds();
  if (slot_.state != State::kNoCharge) slot_.state = State::kConnected;
  if (WriteSlot()) minute_timer_.Start(kMinute, [this] { OnMinuteTick(); });
}

// Only marks the call as free of charge. It stays active until EndCall, and neither connecting nor
// ending changes this state.
void CallLog::AbortCall() {
  if (call_ != Call::kActive) return;
  slot_.state = State::kNoCharge;
  WriteSlot();
}

void CallLog::OnMinuteTick() {
  if (call_ != Call::kActive) return;
  slot_.duration = std::max(ChargedSeconds(), 0);
  if (!WriteSlot()) minute_timer_.Stop();  // one message about a full disk is enough
}

std::optional<CallRecord> CallLog::CurrentCall() const {
  if (call_ != Call::kActive) return std::nullopt;
  // Works on a copy, as the duration in the slot can be up to a minute old and is negative or zero
  // before charging begins.
  CallRecord call = slot_;
  call.duration = std::max(ChargedSeconds(), 0);
  return call;
}

void CallLog::EndCall() {
  minute_timer_.Stop();
  // A call that was only prepared is dropped here without a record. Resetting the state first also
  // makes a second EndCall harmless.
  if (std::exchange(call_, Call::kNone) != Call::kActive) return;
  slot_.start = now_() - ElapsedSeconds();
  slot_.duration = ChargedSeconds();
  if (slot_.duration < 0) {  // it ended before charging began
    // With a delay of 30, a call that ended after 10 seconds has -20 and is recorded as one
    // second.
    slot_.start = now_() - 1;
    slot_.duration = 1;
  }
  if (slot_.state == State::kConnected) slot_.state = State::kCompleted;
  // Copied before CloseSlot marks the slot closed, so that the notice gets the state the call
  // really ended in.
  last_call_ = slot_;
  CloseSlot();
  if (end_notice_) end_notice_(*last_call_);
}

}  // namespace duvariv
