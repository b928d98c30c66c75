// The id under which each window of the client reports its closing and stands in the list of open dialogs.
#pragma once

#include <cstdint>

namespace games {

enum CTSDIALOG_ID : std::uint32_t {
  kIdNone = 0,  // the main window, or a panel that is not on view
  kIdChatCreate = 1,
  kIdChatRoom = 2,
  kIdChatArea = 3,
  kIdChatSearch = 4,
  kIdChatPlayerDetails = 5,
  kIdClubs = 6,
  kIdBoardPlayerDetails = 8,
  kIdGamesSetup = 9,
  kIdLockerRoom = 10,
  kIdEditParam = 11,
  kIdLockerPlayerDetails = 12,
  kIdModemSetup = 16,
  kIdTerms = 17,
  kIdOffers = 18,
  kIdCompetitions = 19,
  kIdNews = 20,
  kIdHelp = 21,
  kIdNoticeBoard = 22,
  kIdNewProposal = 23,
  kIdSearchOptions = 24,
  kIdServerSetup = 25,
  kIdUserSetup = 26,
  kIdYourDetails = 27,
  kIdNewUserDetails = 28,
  kIdAbout = 29,
  kIdDirectory = 30,
  kIdLogin = 31,
  kIdRegionalSetup = 32,
  kIdSecurity = 33,
  kIdSetupHub = 34,
  kIdCallBack = 36,
  kIdDiary = 37,
  kIdConnectionSetup = 39,
  kIdMail = 40,
  kIdPager = 41,
  kIdWhatsOn = 42,
  kIdModuleVersions = 43,
  kIdChannelSetup = 44,
  kIdChannelInfo = 45,
  kIdProgress = 53,
  kIdContextHelp = 54,
  kIdDebug = 55,
  kIdDisconnect = 56,
  kIdGameSession = 57,
  kIdGameInfo = 58,
  kIdAddGame = 59,
  kIdSquelchList = 60,
  kIdSquelchEntry = 61,
  kIdAgeLimit = 62,
  kIdTimeLimits = 63,
};

}  // namespace games
