#include "games/client/objects/user.h"

#include <algorithm>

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
  const auto index = unsigned(std::ranges::find(kLetters, status) - kLetters);
  return LoadLanguageString(language_library, text::kUserRejected + index);
}

std::string CTSUser::GetOnline(Form form) const {
  const auto choose = [&](const char* picture, const char* word) { return form == Form::kPicture ? picture : word; };
  switch (presence) {
    case presence::kOffline:
      return choose("{I5}", "Offline");
    case presence::kUnknown:
      return choose("{I0}", "Offline");
    case presence::kChatRoom:
      return choose("{I0}", "Chatroom");
    case presence::kInGame:
      return choose("{I1}", "Ingame");
    case presence::kLockerRoom:
      return choose("{I4}", "Lockerroom");
    case presence::kOnline:
      return choose("{I3}", "Online");
    case presence::kPageable:
      return choose("{I6}", "Pageable");
    default:
      return choose("{I0}", "Noticeboard");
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
  if (const int index = GetIndex(nickname); index >= 0) erase(begin() + index);
}

}  // namespace games
