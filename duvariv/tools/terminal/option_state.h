// One side of one Telnet option, negotiated by the Q method of RFC 1143, which can't loop.
#pragma once

namespace duvariv {

class OptionState {
 public:
  enum class Input { kPeerAgrees, kPeerRefuses, kEnable, kDisable };
  // For the peer's side these are DO and DONT, for ours WILL and WONT.
  enum class Reply { kNone, kAgree, kRefuse };

  Reply Take(Input input);
  bool IsOn() const { return state_ == kYes || state_ == kWantNo || state_ == kWantNoOpposite; }

 private:
  enum State { kNo, kWantYes, kWantYesOpposite, kYes, kWantNo, kWantNoOpposite };

  State state_ = kNo;
};

}  // namespace duvariv
