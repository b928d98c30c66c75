/*
 * Finds the help page that belongs to a dialog and shows it in a pop-up. HelpAddress searches a
 * fixed table for the dialog's id and builds an address from the name beside it; CContextHelp
 * hands that address to ShowPage. Dialogs may share a page, as the three for player details do.
 */
#include "games/news/context_help.h"

#include "outside/languages/english/news.h"

namespace games {

namespace {

constexpr struct {
  CTSDIALOG_ID id;
  std::string_view page;
} kHelpPages[] = {
    {kIdChatCreate, "chat_create"},
    {kIdChatRoom, "chat_room"},
    {kIdChatArea, "chat_area"},
    {kIdChatSearch, "chat_search"},
    {kIdChatPlayerDetails, "player"},
    {kIdBoardPlayerDetails, "player"},
    {kIdLockerPlayerDetails, "player"},
    {kIdClubs, "clubs"},
    {kIdGamesSetup, "games_setup"},
    {kIdGameInfo, "games_setup"},
    {kIdAddGame, "games_setup"},
    {kIdLockerRoom, "locker_room"},
    {kIdEditParam, "parameter"},
    {kIdModemSetup, "modem"},
    {kIdTerms, "pages"},
    {kIdOffers, "pages"},
    {kIdCompetitions, "pages"},
    {kIdNews, "pages"},
    {kIdHelp, "pages"},
    {kIdWhatsOn, "pages"},
    {kIdNoticeBoard, "notice_board"},
    {kIdDiary, "notice_board"},
    {kIdNewProposal, "proposal"},
    {kIdSearchOptions, "search"},
    {kIdServerSetup, "server"},
    {kIdUserSetup, "users"},
    {kIdYourDetails, "details"},
    {kIdNewUserDetails, "details"},
    {kIdDirectory, "friends"},
    {kIdLogin, "login"},
    {kIdRegionalSetup, "language"},
    {kIdSecurity, "parental"},
    {kIdAgeLimit, "parental"},
    {kIdTimeLimits, "parental"},
    {kIdSetupHub, "setup"},
    {kIdCallBack, "call_back"},
    {kIdConnectionSetup, "connection"},
    {kIdPager, "pager"},
    {kIdChannelSetup, "channels"},
    {kIdChannelInfo, "channels"},
    {kIdProgress, "connecting"},
    {kIdDisconnect, "connecting"},
    {kIdDebug, "debug"},
    {kIdGameSession, "playing"},
    {kIdSquelchList, "squelch"},
    {kIdSquelchEntry, "squelch"},
};

}  // namespace

std::string HelpAddress(CTSDIALOG_ID id) {
  for (const auto& help : kHelpPages)
    if (help.id == id) return PageAddress("help/" + std::string(help.page));
  return PageAddress("help");
}

skin::Form CContextHelp::Layout() {
  constexpr SIZE kSize{420, 380};
  // No buttons are given, so PagePopup adds the one that closes.
  return PagePopup(text::kContextHelpTitle, kSize);
}

}  // namespace games
