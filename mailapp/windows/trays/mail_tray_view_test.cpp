/*
 * Tests the tray lists from the outside: messages are put into a box, keys and mouse events are
 * injected, and the rows, the selection and the alerts are compared with what a user should find.
 * Messages made by Fill() have their number as subject, so order and gaps can be read from the
 * subjects. Injected input must be followed by Settle() before a result is read. Alerts collect in
 * `alerts` and take their replies from `answers`, which must be set beforehand. The rules of
 * PlanDrop() are tested as a plain table without any window.
 */
#include "mailapp/windows/trays/mail_tray_view.h"

#include <numeric>

#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "mailapp/windows/trays/testing/tray_fixture.h"
#include "mailapp/windows/trays/tray_drag.h"
#include "mailapp/windows/trays/tray_moves.h"
#include "mailapp/windows/trays/tray_row.h"
#include "mailapp/windows/trays/tray_walk.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/draw/draw_image.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class TrayTest : public TrayFixture {
 protected:
  // Gives the middle of the row in screen coordinates, as the injected mouse needs them. The row
  // must be in view for a click to reach it.
  static POINT OnScreen(const MailTrayView& view, int row) {
    const RECT rect = view.RowRect(row);
    return view.ClientToScreen({(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2});
  }
  void Drag(POINT from, POINT to) {
    inject::PressMouse(from);
    Settle();
    // The first step of 40 dots goes beyond the distance at which a press becomes a drag. Settling
    // after each step lets the list react before the next one.
    for (const POINT at : {POINT{from.x + 40, from.y}, to}) {
      inject::MoveMouse(at);
      Settle();
    }
    inject::ReleaseMouse(to);
    Settle();
  }
  // Reads the mail base directly through TrayWalk, so the result does not depend on what a view
  // has loaded. It needs subjects that are numbers.
  static std::vector<int> Walk(const TrayListing& listing) {
    std::vector<int> met;
    for (TrayWalk walk(GetApp().mail(), listing); const items::MessageItem* item = walk.Next();)
      met.push_back(std::stoi(*item->GetSubject()));
    return met;
  }
};

TEST_F(TrayTest, AWalkMeetsEveryMessageOnceInEitherOrder) {
  constexpr int kCount = 700;
  // The later a message arrives, the earlier it was sent, and 100 of them within each second.
  ASSERT_TRUE(Fill(kCount, [](int i) { return (kCount - 1 - i) / 100; }));
  std::vector<int> by_arrival(kCount);
  std::iota(by_arrival.begin(), by_arrival.end(), 0);
  std::vector<int> by_sending = by_arrival;
  // Messages 600 to 699 were sent in second 0 and come first, then 500 to 599, and so on to 0 to
  // 99 in second 6. The stable sort keeps the order of arrival within a second.
  std::ranges::stable_sort(by_sending, std::greater(), [](int i) { return i / 100; });

  TrayListing in_tray = ListingOf(box(), TrayKind::kInTray);
  EXPECT_EQ(Walk(in_tray), by_arrival);
  in_tray.order = store::TrayOrder::kSent;
  EXPECT_EQ(Walk(in_tray), by_sending);
  // The listing without a tray runs the other way, and the order within a second must be reversed
  // with it.
  std::ranges::reverse(by_sending);
  EXPECT_EQ(Walk({.order = store::TrayOrder::kSent}), by_sending);
  EXPECT_THAT(Walk({.shown = ShownDirection::kOutgoing}), IsEmpty());
}

TEST_F(TrayTest, KeysMoveThroughALongListWithoutSkippingWhatIsNotLoaded) {
  ASSERT_TRUE(Fill(1500));
  const MailTrayView& view = InTray();
  // The list must be loaded only in part, or the keys below would never have to load anything.
  EXPECT_LT(view.row_count(), 500);
  PressKey(VK_END);
  EXPECT_EQ(Current(view), "1499");
  for (int expected = 1498; expected > 1300; expected--) {
    PressKey(VK_UP);
    ASSERT_EQ(Current(view), std::to_string(expected));
  }
  PressKey(VK_HOME, MK_SHIFT);
  // The loop ended on message 1301, so Shift+Home takes 0 to 1301, which is 1302 messages,
  // including those that were not loaded before.
  EXPECT_EQ(view.SelectedItems().size(), 1302u);
}

TEST_F(TrayTest, TheThumbReachesTheMiddleOfALongListAndARefreshKeepsThePlace) {
  ASSERT_TRUE(Fill(3000));
  MailTrayView& view = InTray();
  MoveThumb(view, 0.5);
  const auto top = [&] { return std::stoi(SubjectAt(view, view.FirstVisibleRow())); };
  const int first = top();
  // The place is estimated from dates, so 5 percent of the list is allowed as error.
  EXPECT_NEAR(first, 1500, 150);
  // The rows after the jump must follow one another without a gap, though most of the list is not
  // loaded.
  for (int row = 1; row <= view.RowsPerPage(); row++)
    EXPECT_EQ(SubjectAt(view, view.FirstVisibleRow() + row), std::to_string(first + row));

  // The selected row is in view, so Reload() must keep it at its height when the new message
  // arrives.
  view.SelectOnly(view.FirstVisibleRow() + 1);
  Receive("New");
  EXPECT_EQ(top(), first);
  EXPECT_EQ(Current(view), std::to_string(first + 1));
}

TEST_F(TrayTest, TheThumbReachesAFirstCollectionAsWellAsImportedMail) {
  constexpr int kCollected = 2000, kLater = 200, kImported = 800, kAll = kCollected + kLater + kImported;
  constexpr int kHour = 3600, kStart = 8000 * kHour, kPerSecond = 20;
  // The first 2000 messages arrive within 100 seconds, the next 200 one an hour from hour 10000
  // on, and the last 800 one an hour before all of them. A thumb that followed time evenly would
  // pass over the 2000 at once.
  const auto arrived = [](int i) {
    if (i < kCollected) return kStart + i / kPerSecond;
    return i < kCollected + kLater ? kStart + i * kHour : (i - kCollected - kLater) * kHour;
  };
  ASSERT_TRUE(Fill(kAll, EveryMinute, arrived));
  MailTrayView& view = InTray();
  for (const double position : {0.1, 0.3, 0.5, 0.7, 0.9, 0.97}) {
    MoveThumb(view, position);
    // Turns a message number into its row: imported message 2200 gives 3000 % 3000 = 0, and
    // message 0 comes after the 800 imported ones at row 800.
    const int place = (std::stoi(SubjectAt(view, view.FirstVisibleRow())) + kImported) % kAll;
    EXPECT_NEAR(place, position * kAll, kAll / 20) << position;
  }
}

TEST_F(TrayTest, MessagesGoToPendingAreDraggedBackFiledAndDeleted) {
  ASSERT_TRUE(Fill(5));
  InTray().SelectOnly(1);
  InTray().SelectClick(MK_SHIFT, 3);
  PressKey('L', MK_CONTROL);
  EXPECT_THAT(Rows(Pending()), ElementsAre("1", "2", "3"));
  // The selection passes on to the next message that remains, so a further command has something
  // to act on.
  EXPECT_THAT(Selected(InTray()), ElementsAre("4"));

  // Row 1 of the pending list is message 2, which returns to its place between 0 and 4.
  Drag(OnScreen(Pending(), 1), OnScreen(InTray(), 0));
  EXPECT_THAT(Rows(InTray()), ElementsAre("0", "2", "4"));
  EXPECT_THAT(Rows(Pending()), ElementsAre("1", "3"));

  // Message 1 is filed first. The selection then passes to message 3, which the second key
  // deletes.
  Pending().SelectOnly(0);
  PressKey('S', MK_CONTROL);
  PressKey('D', MK_CONTROL);
  EXPECT_THAT(Rows(Pending()), IsEmpty());
  EXPECT_THAT(Rows(Show("Mailroom view")), ElementsAre("4", "2", "1", "0"));
  EXPECT_THAT(Rows(Show("Waste basket")), ElementsAre("3"));
  EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(TrayTest, AMoveOfSeveralTransactionsTakesThemAll) {
  // Seven more than one transaction holds, so that a second, partly filled one is needed.
  constexpr int kCount = kItemsPerTransaction + 7;
  ASSERT_TRUE(Fill(kCount));
  PressKey(VK_END, MK_SHIFT);
  PressKey('L', MK_CONTROL);
  EXPECT_EQ(InTray().row_count(), 0);
  // The mail base is asked as well, because an empty in tray alone would not show that everything
  // arrived in the pending tray.
  EXPECT_THAT(Walk(ListingOf(box(), TrayKind::kPending)), testing::SizeIs(kCount));
}

TEST_F(TrayTest, MessagesThatHaveLeftMeanwhileAreReportedOnceAndTheOthersMove) {
  ASSERT_TRUE(Fill(8));
  PressKey(VK_END, MK_SHIFT);
  const std::vector<items::MessageItem> all = InTray().SelectedItems();
  const TrayPlace in_tray{TrayKind::kInTray, box().box_id()};
  // `all` is now out of date for three messages, as if they had been moved elsewhere after the
  // user selected them.
  ASSERT_TRUE(MoveItems({all[1], all[4], all[5]}, {.from = in_tray, .to = {TrayKind::kWasteBasket}}));
  answers = {uikit::kAlertFirst};  // Continue
  // The result is false because not everything moved, yet the five remaining messages must have
  // gone.
  EXPECT_FALSE(MoveItems(all, {.from = in_tray, .to = {TrayKind::kPending, box().box_id()}}));
  Settle();
  EXPECT_THAT(alerts, testing::SizeIs(1));
  EXPECT_THAT(Rows(Pending()), ElementsAre("0", "2", "3", "6", "7"));
}

// Another program may have taken a message meanwhile, and the rows are about to move up.
TEST_F(TrayTest, CommandsKeysAndClicksAreForTheRowsThatTheUserSaw) {
  ASSERT_TRUE(Fill(5));
  // Moves the message in the mail base behind the view's back. The notice is posted, not sent, so
  // the view learns of it only when its message loop gets there.
  const auto take_away = [&](const items::MessageItem& item) {
    const items::OfflineMailBase::Place place{item.message, item.recipient, TrayKind::kInTray, GetApp().seat(),
                                              box().box_id()};
    EXPECT_EQ(GetApp().mail().MoveItem(place, {.tray = TrayKind::kFiled}), store::MailBase::MoveResult::kMoved);
    PostMessage(GetApp().main_window(), RegisterWindowMessage(core::kInterAppMessage), core::kMailBaseChanged, 0);
  };
  const POINT at = OnScreen(InTray(), 1);
  inject::PressMouse(at, inject::Button::kRight);
  inject::ReleaseMouse(at, inject::Button::kRight);
  // The context menu runs a loop of its own, so the message is taken away while the menu is open
  // and the command is chosen after that.
  testkit::WhenIdle([&] {
    take_away(*InTray().CurrentItem());
    inject::TypeText("l");  // Delete message
  });
  Settle();
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("Cannot find")));
  EXPECT_THAT(Rows(InTray()), ElementsAre("0", "2", "3", "4"));

  alerts.clear();
  InTray().SelectOnly(0);
  // The same with a shortcut: the key was meant for message 0 and must not delete message 2, which
  // moves up into its row.
  take_away(*InTray().CurrentItem());
  inject::PressKey('D', MK_CONTROL);
  Settle();
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("Cannot find")));
  EXPECT_THAT(Rows(InTray()), ElementsAre("2", "3", "4"));

  take_away(*InTray().model().RowItem(0));
  // The user saw 2, 3, 4 and points at row 1, which is message 3. Once 2 has gone, that row holds
  // 4, but the click must still select 3.
  inject::PressMouse(at);
  inject::ReleaseMouse(at);
  Settle();
  EXPECT_THAT(Rows(InTray()), ElementsAre("3", "4"));
  EXPECT_EQ(Current(InTray()), "3");
}

TEST_F(TrayTest, NextUnreadPassesOverWhatIsMarkedRead) {
  ASSERT_TRUE(Fill(3));
  // Selects messages 0 and 1, which are then marked as read and leave only message 2 unread.
  PressKey(VK_DOWN, MK_SHIFT);
  PressKey('R', MK_CONTROL);
  PressKey(VK_HOME);
  PressKey('U', MK_CONTROL);
  EXPECT_NE(ActiveDocument(), &box());
  EXPECT_EQ(Current(InTray()), "2");
  // Message 2 has been read by now, so the search finds nothing, says so and returns to the box.
  PressKey('U', MK_CONTROL);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("read")));
  EXPECT_EQ(ActiveDocument(), &box());
}

TEST_F(TrayTest, ARejectionWaitsInTheOutTrayAndTheMessageIsDeleted) {
  std::vector<std::string> header = HeaderOf("Unwanted");
  // The return path gives the rejection an address to go to.
  header.insert(header.begin(), "Return-Path: <cleo@example.org>");
  ReceiveMessage(header, {"Hello"});
  answers = {IDYES};  // Delete it as well.
  PressKey('J', MK_CONTROL);
  EXPECT_THAT(Rows(InTray()), IsEmpty());
  EXPECT_THAT(Rows(Show("Waste basket")), ElementsAre("Unwanted"));
  EXPECT_EQ(Show("Out tray").row_count(), 1);
}

TEST(PlanDropTest, TagsFollowTheListsAndOnlyAMoveTakesAnythingAway) {
  using enum DragEffect;
  const DragEnd in{TrayClass::kInTray, {}}, out{TrayClass::kOutTray, {}}, waste{TrayClass::kWasteBasket, {}};
  const DragEnd all{TrayClass::kFiled, {}}, work{TrayClass::kFiled, {1, 2}}, home{TrayClass::kFiled, {3}};
  // Tags {1, 2} and {2, 1} count as the same list, so that row expects an empty plan. A copy from
  // all filed mail to the in tray expects a move, while the plain move there expects nothing.
  const struct {
    DragEnd from, to;
    DragEffect effect;
    DropPlan plan;
  } cases[] = {
      {in, work, kMove, {.moves = true, .adds_tags = true}},
      {in, work, kCopy, {.adds_tags = true}},
      {work, home, kMove, {.adds_tags = true, .removes_tags = true}},
      {work, home, kCopy, {.adds_tags = true}},
      {work, {TrayClass::kFiled, {2, 1}}, kMove, {}},
      {work, waste, kMove, {.moves = true}},
      {work, waste, kCopy, {}},
      {all, in, kMove, {}},
      {all, in, kCopy, {.moves = true}},
      {out, in, kMove, {}},
  };
  // The index of the case is printed, since the values alone would not show which row failed.
  for (const auto& one : cases) EXPECT_EQ(PlanDrop(one.from, one.to, one.effect), one.plan) << &one - cases;
}

TEST(TrayGlyphs, FailedMailIsRedderThanDeliveredMail) {
  const auto redness = [](TrayGlyph glyph) {
    const uikit::DrawImage image(glyph);
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateCompatibleBitmap(dc, image.size().cx, image.size().cy);
    SelectObject(dc, bitmap);
    FillSolidRect(dc, {0, 0, image.size().cx, image.size().cy}, RGB(255, 255, 255));
    image.Draw(dc, 0, 0);
    int red = 0;
    for (int y = 0; y < image.size().cy; y++)
      for (int x = 0; x < image.size().cx; x++) red += GetRValue(GetPixel(dc, x, y)) - GetGValue(GetPixel(dc, x, y));
    // The device context goes first, because a bitmap cannot be deleted while it is selected into
    // one.
    DeleteDC(dc);
    DeleteObject(bitmap);
    return red;
  };
  EXPECT_LT(redness(kGlyphDelivered), redness(kGlyphFailed));
}

}  // namespace
}  // namespace mailapp
