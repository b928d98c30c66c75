/*
 * Looks up each input in a table of transitions, which gives the next state and the reply.
 */
#include "duvariv/tools/terminal/option_state.h"

namespace duvariv {

OptionState::Reply OptionState::Take(Input input) {
  using enum Reply;
  struct Step {
    State next;
    Reply reply = kNone;
  };
  // A row for each state, a column for each input.
  static constexpr Step kSteps[][4] = {
      {{kYes, kAgree}, {kNo}, {kWantYes, kAgree}, {kNo}},
      {{kYes}, {kNo}, {kWantYes}, {kWantYesOpposite}},
      {{kWantNo, kRefuse}, {kNo}, {kWantYes}, {kWantYesOpposite}},
      {{kYes}, {kNo, kRefuse}, {kYes}, {kWantNo, kRefuse}},
      {{kNo}, {kNo}, {kWantNoOpposite}, {kWantNo}},
      {{kYes}, {kWantYes, kAgree}, {kWantNoOpposite}, {kWantNo}},
  };
  // The enum values are the indices, so rows and columns must keep the order of State and Input.
  // kNo with kPeerAgrees gives kYes and kAgree.
  const Step step = kSteps[state_][static_cast<int>(input)];
  state_ = step.next;
  return step.reply;
}

}  // namespace duvariv
