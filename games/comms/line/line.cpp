/*
 * Turns the chosen binder into a connected line and takes it down again. Connect has the binder
 * fill a module stack, dials over it and puts a link channel on top; Release undoes this from the
 * top down. Whether channel_ has a value decides if there is a line.
 */
#include "games/comms/line/line.h"

#include "games/comms/ts_event.h"

namespace games {
namespace {

int ConnectError(int dial_result) {
  switch (dial_result) {
    case kDialBusy:
      return ts_error::kLineBusy;
    case kDialNoCarrier:
      return ts_error::kNoCarrier;
    case kDialNoDialTone:
      return ts_error::kNoDialTone;
    case kDialBadSetup:
      return ts_error::kModemFailed;
    case kDialPortUnavailable:
      return ts_error::kPortInUse;
    case kDialOtherEntryActive:
      return ts_error::kWrongDialler;
    case kDialHostUnreachable:
      return ts_error::kUnreachable;
    case kDialLoginRefused:
      return ts_error::kNotAuthenticated;
    default:
      return ts_error::kConnectFailed;
  }
}

}  // namespace

void CLine::SetBinder(std::unique_ptr<Binder> binder) {
  if (!channel_) binder_ = std::move(binder);
}

int CLine::Connect(LineSettings& settings, ErrorList& errors) {
  if (channel_ || !binder_) return ts_error::kFailed;
  // The stack stays local until the dial succeeds, so a failed attempt leaves no line behind and
  // Connect can be called again.
  auto stack = std::make_unique<ModuleStack>();
  if (binder_->Bind(*stack, settings) || stack->head().Start() < 0) return ts_error::kFailed;
  if (const int result = stack->head().Connect(); result < 0) {
    // An abort can come when a call is already under way, so the modules are told to hang up.
    if (settings.aborted()) stack->head().Disconnect();
    stack->head().Stop();
    return ConnectError(result);
  }
  // The channel is built on *stack_, so the stack must be in place first.
  stack_ = std::move(stack);
  channel_.emplace(*stack_, errors);
  return ts_error::kOk;
}

void CLine::Release(Ending ending) {
  if (!channel_) return;
  channel_.reset();
  const std::unique_ptr<ModuleStack> stack = std::move(stack_);
  CModule& head = stack->head();
  head.Resume();  // in case it was left to a game
  if (ending == Ending::kWhenAllIsSent) head.Ioctl(IoctlCode::kDrain);
  // Also a link that counts as lost may still have a telephone call under it.
  head.Disconnect();
  head.Stop();
}

}  // namespace games
