/*
 * Checks how the programs introduce themselves, lose a window and hold notices back. The fixture
 * is itself the sender and records each notice as text, so the tests compare what went out and in
 * which order. It delivers nothing; the tests hand notices to OnMessage themselves and move the
 * clock forward by a variable.
 */
#include "core/app/inter_app.h"

#include <gmock/gmock.h>

#include <set>

#include "core/base/format.h"

namespace core {
namespace {

using testing::ElementsAre;

constexpr HWND kLark = 0x10001, kDuva = 0x20001;

class InterAppTest : public testing::Test, public NoticeSender {
 protected:
  InterAppTest() { larkmoor_.SetSender(MailProgram::kLarkmoor, this); }

  void Broadcast(DWORD notice, LPARAM datum) override { Post(0, notice, datum); }
  void Post(HWND window, DWORD notice, LPARAM datum) override {
    sent_.push_back(FormatStr("%1!lX! to %2!lX!: %3!lX!", notice, window, datum));
  }
  bool IsWindow(HWND window) override { return !gone_.contains(window); }

  // Passes 0 during the first hold: 2100 ms later it is 0x734, and 0x734 - 0xFFFFFF00 is still
  // 2100.
  DWORD now_ = 0xFFFFFF00;  // about to wrap
  std::set<HWND> gone_;
  std::vector<std::string> sent_;
  InterApp larkmoor_{[this] { return now_; }};
};

TEST_F(InterAppTest, IntroducesTheProgramsToEachOther) {
  InterApp duvariv;
  duvariv.SetSender(MailProgram::kDuvariv, this);
  larkmoor_.Announce(kLark);
  EXPECT_TRUE(duvariv.OnMessage(kDuva, 0x3301, kLark));
  // Its own broadcast comes back: it stores the window but sends no answer, and bit 14 is not set.
  EXPECT_FALSE(larkmoor_.OnMessage(kLark, 0x3301, kLark));
  EXPECT_TRUE(larkmoor_.OnMessage(kLark, 0x6302, kDuva));
  larkmoor_.PostItemsChanged();
  duvariv.Post(kOnline);
  EXPECT_TRUE(larkmoor_.OnMessage(kLark, kOnline, 0));
  duvariv.Withdraw();
  EXPECT_TRUE(larkmoor_.OnMessage(kLark, 0x6303, 0));
  // Goes nowhere, since the withdrawal cleared the window.
  larkmoor_.PostItemsChanged();
  EXPECT_THAT(sent_, ElementsAre("3301 to 0: 10001", "6302 to 10001: 20001", "1207 to 20001: 0", "4304 to 10001: 0",
                                 "6303 to 10001: 0"));
}

TEST_F(InterAppTest, ForgetsAWindowThatIsGone) {
  larkmoor_.OnMessage(kLark, 0x6302, kDuva);
  gone_ = {kDuva};
  larkmoor_.PostItemsChanged();
  // The handle is valid again, but the first attempt already forgot it.
  gone_.clear();
  larkmoor_.PostItemsChanged();
  EXPECT_THAT(sent_, ElementsAre());
}

TEST_F(InterAppTest, HoldsRepeatedNoticesBack) {
  larkmoor_.OnMessage(kLark, 0x3301, kLark);
  for (int i = 0; i < 3; ++i) {
    larkmoor_.PostStoreChanged();
    now_ += 700;
  }
  EXPECT_THAT(sent_, ElementsAre());
  larkmoor_.PostStoreChanged();
  EXPECT_THAT(sent_, ElementsAre("4206 to 10001: 0"));

  sent_.clear();
  larkmoor_.PostMessageFiled(7);
  larkmoor_.PostMessageFiled(8);
  larkmoor_.PostGroupChanged(9);  // waits in a place of its own
  EXPECT_THAT(sent_, ElementsAre("4205 to 10001: 7"));
  // 8 is held and not yet due, so it goes out only when the outer EndReceiving forces it. 9 waits
  // in the other slot until the Post after 2001 ms.
  larkmoor_.BeginReceiving();
  larkmoor_.BeginReceiving();
  larkmoor_.EndReceiving();
  larkmoor_.EndReceiving();
  now_ += 2001;
  larkmoor_.Post(kNewsChanged);
  EXPECT_THAT(sent_, ElementsAre("4205 to 10001: 7", "4201 to 10001: 0", "4205 to 10001: 8", "4202 to 10001: 0",
                                 "4105 to 10001: 9", "4106 to 10001: 0"));
}

}  // namespace
}  // namespace core
