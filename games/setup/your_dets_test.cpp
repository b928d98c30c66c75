/*
 * Works the details form through its boxes, its buttons and the quit message, on top of a client,
 * a service and a main window that ClientTest supplies. A test first connects or logs in and sets
 * the settings that matter, then opens the form, types and presses. The outcome is read from the
 * result reported to the main window, from the boxes shown and from what was stored for the
 * player. Answers to questions are queued in boxes.answers before the press that leads to them.
 */
#include <gmock/gmock.h>

#include "games/client/testing/client_test.h"
#include "games/setup/your_dets_dlg.h"
#include "outside/skin/testing/pictures.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Form = CYourDetsDlg;

struct YourDetails : ClientTest {
  void Open(bool new_user) {
    form = new Form(&main_window, new_user);
    ASSERT_TRUE(form->Create());
  }
  void Type(unsigned box, std::string_view text) { form->Find<CTSEditBox>(box)->SetText(text); }
  // One letter in each of these is enough: after this call the sign-up test is no longer refused
  // for the first name but for the telephone number.
  void FillIn() {
    for (const unsigned box : {Form::kFirstNameBox, Form::kLastNameBox, Form::kAddress1Box, Form::kPostcodeBox})
      Type(box, "X");
  }
  // Takes all reports away after waiting, so that the next call waits for a new one instead of
  // finding the old.
  LPARAM Report() {
    EXPECT_TRUE(Eventually([&] { return !main_window.reports.empty(); }));
    return std::exchange(main_window.reports, {}).at(0).second;
  }

  Form* form = nullptr;
};

TEST_F(YourDetails, TheSignUpChecksItsInputAndCreatesThePlayer) {
  Connect();
  app.state.nickname = "RED";
  app.settings.chap_secret = "card";
  app.settings.min_digits = 6;
  app.settings.area_codes = {"01", "02"};
  Open(true);
  ASSERT_TRUE(Eventually([&] { return boxes.Any(); }));
  // The sign-up brings up a box by itself. It is removed first so that it can't be taken for a
  // refusal below.
  boxes.Take();
  KeepPicture("sign_up", main_window);
  const auto refusal = [&](unsigned box, std::string_view text) {
    Type(box, text);
    form->SendMessage(WM_COMMAND, Form::kRegisterButton);
    return boxes.Take().back();
  };
  // Four characters are refused for their number; five get past that check, and the next complaint
  // is about the first name.
  EXPECT_THAT(refusal(Form::kPasswordBox, "four"), HasSubstr("5 characters"));
  EXPECT_THAT(refusal(Form::kPasswordBox, "fiver"), HasSubstr("first name"));
  FillIn();
  // With min_digits at 6, "01234" is one digit short. "034567" is long enough but starts with
  // neither 01 nor 02. "012345" passes both checks.
  EXPECT_THAT(refusal(Form::kCallBackBox, "01234"), HasSubstr("full 6 digit"));
  EXPECT_THAT(refusal(Form::kCallBackBox, "034567"), HasSubstr("area code"));
  // The first answer differs from the password and is refused. The second stays queued for the
  // press that succeeds.
  boxes.answers = {{true, "other"}, {true, "fiver"}};
  EXPECT_THAT(refusal(Form::kCallBackBox, "012345"), HasSubstr("not the same"));

  form->SendMessage(WM_COMMAND, Form::kRegisterButton);
  EXPECT_EQ(Report(), Form::kFinished);
  EXPECT_TRUE(api().FindPlayer("RED", 0));
  EXPECT_THAT(app.settings.user_passwords, ElementsAre("FIVER"));
}

TEST_F(YourDetails, ALostConnectionEndsTheSignUpAndTheNextOneGoesOnWithTheForm) {
  Connect();
  Open(true);
  FillIn();
  Type(Form::kNicknameBox, "RED");
  Type(Form::kPasswordBox, "fiver");
  boxes.answers = {{true, "fiver"}};
  Type(Form::kResumeBox, "one\r\ntwo");
  service->Kill();
  form->SendMessage(WM_COMMAND, Form::kRegisterButton);
  EXPECT_EQ(Report(), Form::kNotFinished);

  // Enters the nickname box, types and moves on to the password box, as a player would, before it
  // reads the resume.
  const auto resume_for = [&](std::string_view nickname, std::string_view typed) {
    form->DestroyWindow();
    app.state.nickname = nickname;
    Open(true);
    form->Find<CTSEditBox>(Form::kNicknameBox)->SetFocus();
    Type(Form::kNicknameBox, typed);
    form->Find<CTSEditBox>(Form::kPasswordBox)->SetFocus();
    return form->Find<CTSEditBox>(Form::kResumeBox)->GetText();
  };
  EXPECT_EQ(resume_for("", ""), "") << "nobody has said who it is";
  EXPECT_EQ(resume_for("KLAAS", "KLAAS"), "") << "somebody else";
  // The two calls before must not have used up the kept form, and this one does, so the next finds
  // nothing.
  EXPECT_EQ(resume_for("", "RED"), "one\r\ntwo");
  EXPECT_EQ(form->Find<CTSEditBox>(Form::kPasswordBox)->GetText(), "");
  EXPECT_EQ(resume_for("RED", "RED"), "") << "only once";
}

TEST_F(YourDetails, ThePageDoesNotHoldTheOthersUpOnceTheLineIsLost) {
  LogIn("RED");
  Open(false);
  Type(Form::kEmailBox, "red@example.com");
  app.state.SetState(CTSSTATE_STATE::kOffline);
  form->PostMessage(kQuitMessage);
  EXPECT_EQ(Report(), Form::kFinished);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("were not sent")));

  form->DestroyWindow();
  app.state.SetState(CTSSTATE_STATE::kLoggedIn);
  Open(false);
  // The unsent address is back after the new login, next to the password of the player.
  EXPECT_EQ(form->Find<CTSEditBox>(Form::kEmailBox)->GetText(), "red@example.com");
  EXPECT_EQ(form->Find<CTSEditBox>(Form::kPasswordBox)->GetText(), kPassword);
}

TEST_F(YourDetails, NamesAndAddressesKeepTheirAccents) {
  Connect();
  Open(true);
  ASSERT_TRUE(Eventually([&] { return boxes.Any(); }));
  boxes.Take();
  for (const auto& [box, typed, kept] : {std::tuple{Form::kLastNameBox, "M\xFCller-O'Hara 2", "M\xFCller-O'Hara "},
                                         {Form::kAddress1Box, "Rue \xC9mile 5", "Rue \xC9mile 5"},
                                         {Form::kNicknameBox, "M\xFCller", "MLLER"}}) {
    Type(box, "");
    form->Find<CTSEditBox>(box)->SetFocus();
    // The letters go in one by one as typed characters, so that the box can drop some. The cast to
    // BYTE keeps \xFC at 252, where a signed char would give a negative number.
    for (const char* letter = typed; *letter; ++letter) ::SendMessage(GetFocus(), WM_CHAR, BYTE(*letter));
    EXPECT_EQ(form->Find<CTSEditBox>(box)->GetText(), kept);
  }
}

TEST_F(YourDetails, ThePageKeepsWhatItDoesNotShowAndForgetsAnOldPassword) {
  LogIn("RED");
  app.settings.AddUser("RED", kPassword);
  app.player.client_id = 77;
  const std::int32_t id = app.player.id;
  Open(false);
  KeepPicture("details_page", main_window);
  form->PostMessage(kQuitMessage);
  EXPECT_EQ(Report(), Form::kFinished) << "nothing was changed";
  Type(Form::kEmailBox, "red@example.com");
  form->PostMessage(kQuitMessage);
  // The changed address makes the page check its input, and the required boxes are still empty.
  EXPECT_EQ(Report(), Form::kNotFinished);

  FillIn();
  Type(Form::kResumeBox, "one\r\ntwo");
  Type(Form::kPasswordBox, "newer");
  boxes.answers = {{true, "newer"}};
  form->PostMessage(kQuitMessage);
  EXPECT_EQ(Report(), Form::kFinished);
  // The client id isn't on the page, so it must survive the saving unchanged.
  EXPECT_EQ(std::pair(app.player.id, app.player.client_id), std::pair(id, 77));
  EXPECT_EQ(api().FindPlayer("RED", 0).value().resume, "one\ntwo");
  EXPECT_THAT(app.settings.user_passwords, ElementsAre(""));
}

}  // namespace
}  // namespace games::testing_support
