// Proposals, the locker room and chat.
#include "games/comms/api/library.h"

namespace games {

using enum MessageKind;

int tsOffer(std::int32_t proposal) { return Request(Uoffer, proposal); }
int tsRetract(std::int32_t proposal) { return Request(Uretract, proposal); }
// Accepting and rejecting pass a nickname along with the proposal number, while offering and
// retracting pass the number alone.
int tsAccept(std::int32_t proposal, std::string_view nickname) { return Request(Uaccept, proposal, nickname); }
int tsReject(std::int32_t proposal, std::string_view nickname) { return Request(Ureject, proposal, nickname); }

int tsLockin(std::int32_t proposal) { return Request(Ulockin, proposal); }
int tsLockout() { return Request(Ulockout); }
int tsCancel() { return Request(Ucancel); }
int tsMessage(std::string_view nickname, std::string_view text) { return Request(Umessage, nickname, text); }
int tsSetparam(std::string_view name, std::string_view value) { return Request(Usetparam, name, value); }
int tsStartgame() { return Request(Ustart); }

int tsForumin(std::int32_t forum) { return Request(Uforumin, forum); }
int tsForumout(std::int32_t forum) { return Request(Uforumout, forum); }
int tsForumchat(std::int32_t forum, std::string_view addressee, std::string_view text) {
  return Request(Uforumchat, forum, addressee, text);
}

// The letter picks the request. For the two do-not-disturb letters addressee and text are dropped,
// and the letter itself is sent as a one-character string, so one request kind serves both
// enabling and disabling.
int tsMessageEx(std::string_view sender, std::string_view addressee, char kind, std::string_view text) {
  switch (kind) {
    case pager_letter::kNickname:
      return Request(Unickname, sender, addressee, text);
    case pager_letter::kClub:
      return Request(Uclub, sender, addressee, text);
    case pager_letter::kDisable:
    case pager_letter::kEnable:
      return Request(Udonotdisturb, sender, std::string(1, kind));
    default:
      // The error is returned from inside Guarded, so a refusal by Guarded itself comes before
      // kBadArgument. A letter outside the cases, such as 'X', sends nothing.
      return Guarded(Mode::kLobby, [](Engine&) { return ts_error::kBadArgument; });
  }
}

}  // namespace games
