/*
 * Sends a page to one player or to a club, or switches the sender's do_not_disturb, and then tells
 * the sender how many addressees fell under each outcome. Deliver settles one addressee; Page adds
 * up the outcomes and sends them as numbers between commas.
 */
#include "games/service/pager.h"

#include <array>

#include "games/service/refusal.h"

namespace games::service {
namespace {

enum PageKind : char { kToPlayer = 'N', kToClub = 'C', kDoNotDisturb = 'D', kDisturb = 'E' };
// The order is that of the numbers in the answer: one page delivered gives "1,0,0,0,0". kOutcomes
// has to stay last, as their count.
enum Outcome { kDelivered, kOffLine, kInGame, kNoPager, kUndisturbed, kOutcomes };

Outcome Deliver(const Visitor* addressee, const ServerMessage& page) {
  if (!addressee) return kOffLine;
  if (addressee->playing) return kInGame;
  if (addressee->do_not_disturb) return kUndisturbed;
  addressee->Send(page);
  return kDelivered;
}

}  // namespace

void Page(Lobby& lobby, Visitor& sender, const ServerMessage& request) {
  ServerMessage page(ServerCode::RmessageEx);
  page.u.msgEx = request.u.msgEx;
  // Overwrites whatever name the client sent.
  page.u.msgEx.fromnick = sender.nickname;
  const std::string_view addressee = page.u.msgEx.tonick;

  std::array<int, kOutcomes> counts{};
  switch (page.u.msgEx.msgtype) {
    case kToPlayer:
      Require(lobby.players.IdOf(addressee), reason::kNoSuchPlayer);
      ++counts[Deliver(lobby.roster.Find(addressee), page)];
      break;
    case kToClub:
      // The sender's own pager shows the page by itself.
      for (const std::string& member : lobby.clubs.MembersOf(addressee))
        if (sender.nickname != std::string_view(member)) ++counts[Deliver(lobby.roster.Find(member), page)];
      break;
    case kDoNotDisturb:
    case kDisturb:
      // The last number doubles as the new setting, 1 for on and 0 for off.
      counts[kUndisturbed] = sender.do_not_disturb = page.u.msgEx.msgtype == kDoNotDisturb;
      break;
    default:
      throw Refusal{reason::kNotUnderstood};
  }

  std::string text;
  for (int count : counts) text += (text.empty() ? "" : ",") + std::to_string(count);
  ServerMessage answer(ServerCode::Rresultstr);
  answer.u.msg = {sender.nickname, text};
  sender.Send(answer);
}

}  // namespace games::service
