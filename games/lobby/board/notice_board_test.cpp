/*
 * Checks the date rules on fixed moments, then drives a real board against a test service that
 * other players also use. The fixture plays the main window's part: it hands the reports of forms
 * back to the board and records the proposal whose locker room was asked for. Work goes on by
 * messages and requests, so the tests settle the board or wait for a condition before they look at
 * rows and message boxes.
 */
#include "games/lobby/board/new_proposal_dlg.h"
#include "games/lobby/board/notice_board_dlg.h"
#include "games/lobby/board/search_options.h"
#include "games/lobby/testing/lobby_test.h"
#include "outside/languages/english/lobby.h"
#include "testkit/time_zone.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ProposalDates, ADayThatHasPassedMeansNextYear) {
  const Moment now{2028, {3, 10}, 12, 30, 20};
  // The clock reads 12:30:20. The minute 12:30 still counts as this year's, while 12:29 has passed
  // and moves to 2029.
  EXPECT_EQ(NextMoment(now, {3, 10}, 12, 30)->Text(false), "10/03/28 12:30:00");
  EXPECT_EQ(NextMoment(now, {3, 10}, 12, 29)->Text(false), "10/03/29 12:29:00");
  // 29 February has passed by 10 March 2028, so 2029 is tried, which has no such day.
  EXPECT_FALSE(NextMoment(now, {2, 29}, 12, 0));
  EXPECT_FALSE(NextMoment(now, {4, 1}, 24, 0));

  // Both ends share one year, so a range across New Year has its end before its start.
  EXPECT_EQ(DateRange::Next(now, {12, 28}, {1, 3}).Fault(), text::kSearchWrongOrder);
  EXPECT_EQ(DateRange::Next(now, {2, 29}, {3, 1}).Fault(), text::kSearchBadStart);
  EXPECT_EQ(DateRange::Next(now, {4, 1}, {4, 31}).Fault(), text::kSearchBadEnd);
  const ProposalFilter filter{.time = ProposalFilter::Time::kBetween,
                              .dates = DateRange::Next(now, {12, 24}, {12, 26})};
  // After the name and the range come the skills, "#" for any game, and "*" for any proposer and
  // any club. The empty second argument isn't used for a chosen range.
  EXPECT_EQ(filter.Key("ALEX", {}, false), "ALEX,24/12/28 00:00:00,26/12/28 23:59:59,1,10,#,*,*");
  EXPECT_EQ(filter.dates.Shown(true), "12/24 - 12/26");
}

TEST(ProposalDates, TheServiceIsToldWhenThePlayersDayBeginsAndEnds) {
  const testkit::TimeZone new_york("EST5EDT,M3.2.0,M11.1.0");
  // This is 11:00 on 17 March 2030 in New York. Summer time has begun, so the day starts at 04:00
  // UTC and not at 05:00.
  const Moment now = Moment::Local(1'899'990'000);
  const DateRange today{now.year, now.date, now.date};
  EXPECT_EQ(today.Key(false), "17/03/30 00:00:00,17/03/30 23:59:59");
  EXPECT_EQ(today.Key(true), "17/03/30 04:00:00,18/03/30 03:59:59");
  const ProposalFilter filter{.time = ProposalFilter::Time::kToday};
  EXPECT_EQ(filter.Key("ALEX", today, true), "ALEX," + today.Key(true) + ",1,10,#,*,*");
  EXPECT_EQ(filter.Key("ALEX", today, false), "ALEX,TODAY,1,10,#,*,*");
}

class NoticeBoard : public LobbyTest {
 protected:
  NoticeBoard() {
    main_window.on_report = [this](CTSDIALOG_ID id, LPARAM code) {
      // Posted and not sent, so that the form can return from its own handler before the board
      // destroys it.
      if (id == kIdNewProposal || id == kIdSearchOptions) board.PostMessage(kQuitMessage, id, code);
    };
    main_window.on_show = [this](CTSDIALOG_ID, LPARAM shown) {
      // The message carries the address of a shared pointer that lasts only for the call, hence
      // the copy.
      entered = *reinterpret_cast<const std::shared_ptr<CTSProposal>*>(shown);
    };
    board.Create();
  }
  ~NoticeBoard() override {
    // Requests still under way would be counted as outstanding below.
    Settle(board);
    EXPECT_EQ(app.state.outstanding_calls, 0);
  }

  CNoticeBoardDlg board{&main_window};
  // Stays null until the board asks for a locker room, so a test can also prove that none was
  // entered.
  std::shared_ptr<CTSProposal> entered;
};

TEST_F(NoticeBoard, ShowsTimesOnThePlayersClockAndAsTheyReadDates) {
  // In this notation the zone lies 5 hours 30 minutes ahead of UTC.
  const testkit::TimeZone zone("XYZ-5:30");
  EXPECT_EQ(ShownTime("19:30 24/12", app), "19:30 24/12");
  app.state.utc_dates = true;
  // The first midnight of 2028 in UTC. The time is therefore taken as 28 February 2028, and 19:30
  // plus 5:30 falls on the leap day.
  constexpr std::int64_t kEarlyIn2028 = 1'830'297'600;
  EXPECT_EQ(ShownTime("19:30 28/02", app, kEarlyIn2028), "01:00 29/02");
  app.settings.options |= kOptionMonthFirst;
  EXPECT_EQ(ShownTime("19:30 24/12", app), "01:00 12/25");
  EXPECT_EQ(ShownTime("TODAY", app), "TODAY");
}

TEST_F(NoticeBoard, ATimeOfNextYearFollowsNextYearsSummerTime) {
  struct Case {
    const char *zone, *time, *shown;
  };
  constexpr std::int64_t kLateIn2026 = 1'798'372'800, kEarlyIn2027 = kLateIn2026 + 5 * 86400;  // 27 December
  app.state.utc_dates = true;
  // On 10 March New York has summer time in 2026 but not yet in 2027, so 20:00 must read 15:00 and
  // not 16:00. On 28 March central Europe has it in 2027 but not in 2026, so 13:00 must read 15:00
  // and not 14:00.
  for (const auto& [zone, time, shown] : {Case{"EST5EDT,M3.2.0,M11.1.0", "20:00 10/03", "15:00 10/03"},
                                          {"CET-1CEST,M3.5.0,M10.5.0/3", "13:00 28/03", "15:00 28/03"}}) {
    const testkit::TimeZone here(zone);
    for (const std::int64_t now : {kLateIn2026, kEarlyIn2027}) EXPECT_EQ(ShownTime(time, app, now), shown) << now;
  }
}

// The keys would choose another one from the list.
TEST_F(NoticeBoard, WhatIsSaidToAProposerWhoHasWithdrawnIsSaidToNobodyElse) {
  const ProposalRecord sample{.game = "SAMPLE", .places = 2, .lowestSkill = 1, .highestSkill = 10, .time = "NOW"};
  TestPlayer green(service->port(), "GREEN");
  green.Create(sample);
  const ProposalRecord withdrawn = blue->Create(sample);
  board.Show(CNoticeBoardDlg::ShowType::kBoard);
  Settle(board);
  const std::vector<std::string> rows = Rows(board, CNoticeBoardDlg::kProposalList);
  ASSERT_EQ(rows.size(), 2u);
  // The proposer enters and withdraws after the board has read its list, so the row is still there
  // to be pressed.
  blue->Send(ServerCode::Plockin, withdrawn.id);
  blue->Await(ServerCode::Rlockin);
  blue->Send(ServerCode::Pcancel, withdrawn.id);
  blue->Await(ServerCode::Lcancel);
  // The order of the two rows isn't assumed: the comparison gives 1 if BLUE is in the second row,
  // and otherwise 0.
  PressRow(*board.Find<CTSListBox>(CNoticeBoardDlg::kProposalList), rows[1].find("BLUE") != std::string::npos);
  inject::TypeText("see you all\nand more\n");
  ASSERT_TRUE(Eventually([&] { return boxes.Any() && !board.IsBusy(); }));
  // Anything left of the typed lines gets its chance to act here. If it entered GREEN's proposal
  // or raised a second box, the checks below would show it.
  AfxServeWaitingMessages();
  EXPECT_EQ(boxes.Take().size(), 1u);
  EXPECT_FALSE(entered);
}

TEST_F(NoticeBoard, ListsWhatFitsTheSearch) {
  TestPlayer green(service->port(), "GREEN");
  for (TestPlayer* proposer : {&*blue, &green})
    proposer->Create(ProposalRecord{.game = "SAMPLE", .places = 2, .lowestSkill = 3, .highestSkill = 7, .time = "NOW"});
  board.Show(CNoticeBoardDlg::ShowType::kDiaryIfAny);
  Settle(board);
  // The player has no diary entries yet, so the panel remains the notice board.
  EXPECT_EQ(board.dialog_id(), kIdNoticeBoard);
  EXPECT_EQ(board.Find<CTSText>(CNoticeBoardDlg::kUsers)->GetCaption(), "3");
  EXPECT_EQ(Rows(board, CNoticeBoardDlg::kProposalList).size(), 2u);
  KeepPicture("notice_board", main_window);

  Click(board, CNoticeBoardDlg::kSearch);
  CSearchOptions& search = Await<CSearchOptions>();
  search.Find<CTSEditBox>(CSearchOptions::kPlayer)->SetText("green");
  Settle(search);
  KeepPicture("search", main_window);
  Click(search, CSearchOptions::kAccept);
  ASSERT_TRUE(Eventually([&] { return Rows(board, CNoticeBoardDlg::kProposalList).size() == 1; }));
  EXPECT_THAT(Rows(board, CNoticeBoardDlg::kProposalList), ElementsAre(HasSubstr("GREEN|NOW|1|3-7")));

  // The password makes the rating count: 18 against an allowed 0 refuses the row, and 3 minutes
  // left refuses a new proposal.
  app.settings.parental = {.password = "MUM", .daily_limit = 10, .allowed_rating = 0};
  app.settings.games.GetGame("SAMPLE")->rating = 18;
  main_window.minutes_left = 3;
  ClickRow(board, CNoticeBoardDlg::kProposalList, 0);
  Click(board, CNoticeBoardDlg::kCreate);
  ASSERT_TRUE(Eventually([&] { return !board.IsBusy() && board.IsWindowEnabled(); }));
  // The order of the boxes follows the two clicks above, and neither click leads to a locker room.
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("age rating"), HasSubstr("less than 5 minutes")));
  EXPECT_FALSE(entered);
}

TEST_F(NoticeBoard, AProposalForLaterGoesToTheDiaryAndOneForNowIsEntered) {
  board.Show(CNoticeBoardDlg::ShowType::kNewProposal);
  CNewProposalDlg& later = Await<CNewProposalDlg>();
  Settle(later);
  KeepPicture("new_proposal", main_window);
  later.Find<CTSEditBox>(CNewProposalDlg::kMostPlayers)->SetText("9");
  // A sent message returns only after it has been handled, so the box can be checked at once.
  later.SendMessage(WM_COMMAND, CNewProposalDlg::kAccept);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("maximum number of players for the selected game is 2.")));
  later.Find<CTSEditBox>(CNewProposalDlg::kMostPlayers)->SetText("2");
  Click(later, CNewProposalDlg::kFirstNumber);
  // Fills day, month, hour and minute, and the last key accepts. Day and month are both 1, so
  // their order on the form doesn't matter.
  inject::TypeText("1\t1\t0\t5\n");
  ASSERT_TRUE(Eventually([&] { return board.dialog_id() == kIdDiary && !board.IsBusy(); }));
  EXPECT_THAT(Rows(board, CNoticeBoardDlg::kProposalList), ElementsAre(HasSubstr("RED|00:05 01/01|1|1-10")));
  EXPECT_FALSE(entered);

  Click(board, CNoticeBoardDlg::kCreate);
  // The form is accepted as it opens, which proposes a game for now.
  Click(Await<CNewProposalDlg>(), CNewProposalDlg::kAccept);
  ASSERT_TRUE(Eventually([&] { return bool(entered); }));
  board.Hide();
  EXPECT_EQ(entered->time, "NOW");
}

}  // namespace
}  // namespace games::testing_support
