// CALLS.RVN: every call that was made, and the one in progress.
//
//     0  128  banner, kind 3, version 0
//   128  544  the call in progress, as a stored record
//   672       blocks of carriers and of records (call_blocks.h)
//
// The call in progress is written every minute. If the program stops during a call, the next start adds it to the log.
//
//   PrepareCall -> BeginCall -> CallConnected or AbortCall -> EndCall
//
// It is used on the windows' thread. The user is told of every failure, but no call waits until he has read that. For a
// file that can't be opened, further calls don't tell it again.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "core/app/tick_timer.h"
#include "core/file/profile_store.h"
#include "core/file/xfile.h"
#include "duvariv/costs/call_blocks.h"

namespace duvariv {

inline constexpr char kCostSection[] = "CALLCOSTING";  // of the settings

// In seconds: how long after dialling the charges begin, and how long a call that another dialler made has lasted.
struct CallDelays {
  static constexpr std::uint32_t kLongest = 99;

  static CallDelays Read(const ProfileStore& settings);
  void Write(ProfileStore& settings) const;

  std::uint32_t delay_time = 4, extra_time = 20;
};

class CallLog {
 public:
  // The settings give the CallDelays. The stopwatch counts seconds from any moment, and on when the clock is set.
  CallLog(std::string folder, const ProfileStore& settings, std::function<TimeValue()> now = CurrentTime,
          std::function<std::int64_t()> stopwatch = SecondsSinceBoot);

  // ---- The file

  // Reads the carriers and, if asked, the records that the signed-on user may see, in the order of the file. A
  // missing file has none. Damage is reported once; what is sound is read all the same, and is_damaged() says so.
  [[nodiscard]] bool Load(std::vector<CallRecord>* records = nullptr);
  bool is_damaged() const { return is_damaged_; }
  // Replaces the file by one with these records, whole or not at all. The old one stays as CALLS.BAK; a damaged one
  // under a name of its own, which is never reused.
  [[nodiscard]] bool Rewrite(std::span<const CallRecord> records);
  CarrierTable& carriers() { return carriers_; }

  // ---- The call in progress

  enum class Dialler { kOwn, kOther };  // kOther: the line was up already
  void PrepareCall(std::string_view tariff);
  void BeginCall(std::string_view connection, std::string_view number, Dialler dialler);
  void CallConnected();
  void AbortCall();  // it won't be charged
  void EndCall();
  void OnMinuteTick();

  // The call in progress, with its duration up to now.
  std::optional<CallRecord> CurrentCall() const;
  std::int32_t ElapsedSeconds() const;  // by the stopwatch, whatever is charged
  // The carrier of the call that is prepared or in progress.
  CarrierId SlotCarrier() const { return call_ == Call::kNone ? kCarrierNotFound : prepared_carrier_; }
  const std::optional<CallRecord>& last_call() const { return last_call_; }  // None if none has ended since the start.
  // Called with each ended call, for the call cost window. It may be empty.
  void SetEndNotice(std::function<void(const CallRecord&)> notice) { end_notice_ = std::move(notice); }

 private:
  enum class Opened { kDone, kMissing, kFailed };
  enum class Call { kNone, kPrepared, kActive };

  std::string PathOf(std::string_view extension) const { return folder_ + "CALLS." + std::string(extension); }
  Opened Open();
  bool OpenOrCreate();
  bool ReadSlot();
  bool StartNewFile(std::string_view blocks);
  bool KeepOldFile();
  bool AppendCarrier(const CarrierEntry& entry) { return Append(PackCarriers({&entry, 1})); }
  bool Append(std::string_view blocks);
  bool WriteSlot();
  bool CloseSlot();
  std::int32_t ChargedSeconds() const;
  static std::int64_t SecondsSinceBoot();

  const std::string folder_;
  const ProfileStore& settings_;
  const std::function<TimeValue()> now_;
  const std::function<std::int64_t()> stopwatch_;
  XFile file_;
  CarrierTable carriers_;
  bool has_carriers_ = false, is_damaged_ = false;
  bool has_failed_ = false;  // The file could not be opened.

  CallRecord slot_;
  std::optional<CallRecord> last_call_;
  Call call_ = Call::kNone;
  CarrierId prepared_carrier_ = kUnknownCarrier;
  Dialler dialler_ = Dialler::kOwn;
  std::int64_t begun_ = 0;  // on the stopwatch
  int adjustment_ = 0;      // seconds after that at which charging begins
  TickTimer minute_timer_;
  std::function<void(const CallRecord&)> end_notice_;
};

}  // namespace duvariv
