/*
 * Translates a user's status and presence letters into texts or picture mark-up, and finds users
 * in a list by nickname. Both translations have a fallback, so an unexpected letter still gets a
 * result. GetUser and RemoveUser build on GetIndex, whose linear search stops at the first match.
 */
#include "games/client/objects/user.h"

#include <algorithm>

#include "games/client/texts.h"
#include "outside/languages/english/client.h"
#include "outside/languages/language.h"

namespace games {

CTSUser::CTSUser(const CTSOffer& offer)
    : id(offer.id),
      proposal_id(offer.proposal_id),
      nickname(offer.nickname),
      status(offer.status),
      presence(offer.presence) {}

std::string CTSUser::GetStatus(HANDLE language_library) const {
  using namespace user_status;
  // In the order of their texts. The text behind the last is for any other letter.
  static constexpr char kLetters[] = {kRejected, kAccepted, kPending, kLooking, kSelected, kProposer, kUnknown};
  // For a letter that isn't in the array, find returns the end, which makes the index 7, one past
  // kUnknown at 6. The array and the texts must therefore stay in step.
  const auto index = unsigned(std::ranges::find(kLetters, status) - kLetters);
  return LoadLanguageString(language_library, text::kUserRejected + index);
}

std::string CTSUser::GetOnline(Form form) const {
  const auto choose = [&](const char* picture, unsigned word) {
    return form == Form::kPicture ? std::string(picture) : ClientText(word);
  };
  switch (presence) {
    case presence::kOffline:
      return choose("{I5}", text::kPresenceOffline);
    case presence::kUnknown:
      return choose("{I0}", text::kPresenceOffline);
    case presence::kChatRoom:
      return choose("{I0}", text::kPresenceChatRoom);
    case presence::kInGame:
      return choose("{I1}", text::kPresenceInGame);
    case presence::kLockerRoom:
      return choose("{I4}", text::kPresenceLockerRoom);
    case presence::kOnline:
      return choose("{I3}", text::kPresenceOnline);
    case presence::kPageable:
      return choose("{I6}", text::kPresencePageable);
    // A letter without a case of its own, such as the initial 0, counts as the notice board.
    default:
      return choose("{I0}", text::kPresenceNoticeBoard);
  }
}

int CTSUserArray::GetIndex(std::string_view nickname) const {
  const auto found = std::ranges::find(*this, nickname, &CTSUser::nickname);
  return found == end() ? -1 : int(found - begin());
}

CTSUser* CTSUserArray::GetUser(std::string_view nickname) {
  const int index = GetIndex(nickname);
  return index < 0 ? nullptr : data() + index;
}

void CTSUserArray::RemoveUser(std::string_view nickname) {
  // Only the first match is erased; an unknown nickname leaves the list as it is.
  if (const int index = GetIndex(nickname); index >= 0) erase(begin() + index);
}

}  // namespace games
