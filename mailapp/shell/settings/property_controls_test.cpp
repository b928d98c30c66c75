/*
 * Tries the checking edit fields and the self-filling combo boxes in a real dialog on a running
 * application. One table of cases drives all the edits through the same Check that dialogs call,
 * and compares the recorded field and the alerts. The second test looks at what the combo boxes
 * hold before a user touches them.
 */
#include "mailapp/shell/settings/identity_combo.h"
#include "mailapp/shell/settings/option_edits.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {
namespace {

using testing::HasSubstr;

enum : unsigned { kDialog = 39900, kBox = 301, kStand, kSender, kSubject, kRule, kMdn, kOwner };

const DialogTable kTable{kDialog,
                         "Controls",
                         layout::Edit{kBox},
                         layout::Edit{kStand},
                         layout::Edit{kSender},
                         layout::Edit{kSubject},
                         layout::Edit{kRule},
                         layout::Combo{kMdn},
                         layout::Combo{kOwner},
                         IdentityFields()};

// The members tie themselves to the dialog by id, so each id here needs its control in kTable.
struct ControlsDialog : uikit::XDialog {
  MailboxNameEdit box{*this, kBox};
  NewsstandNameEdit stand{*this, kStand};
  SenderPatternEdit sender{*this, kSender};
  SubjectPatternEdit subject{*this, kSubject};
  RuleTextEdit rule{*this, kRule};
  MdnActionCombo mdn{*this, kMdn};
  TagCombo owner{*this, kOwner};
  IdentityCombo identity{*this};
};

class PropertyControlsTest : public ApplicationFixture {};

TEST_F(PropertyControlsTest, EditsRefuseWhatDoesNotDo) {
  // Makes the news stand that the case " sport " collides with. The case shows that neither the
  // outer blanks nor the capital make a different name.
  GetApp().settings().SetString("DESKNEWS", "Sport", "Position", "x");
  ControlsDialog dialog;
  ASSERT_TRUE(dialog.Create(kDialog));
  struct Case {
    OptionEdit& edit;
    const char* text;
    const char* alert;  // null: it is accepted without one
  };
  // The order doesn't matter, as the cases share the dialog but start with an empty list of alerts
  // and a fresh InvalidField.
  for (const auto& [edit, text, alert] : std::initializer_list<Case>{
           {dialog.box, "  ", "must not be blank"},
           {dialog.box, "MAILBOX", "A mailbox called 'MAILBOX' already exists."},
           {dialog.box, "Work", nullptr},
           {dialog.stand, " sport ", "already exists"},
           {dialog.sender, "", "must not be blank"},
           {dialog.sender, "*@example.org", nullptr},
           {dialog.sender, "ann@", "Title"},
           {dialog.subject, "Invoice", "does not contain wildcard"},
           {dialog.subject, "", "blank subject line"},
           {dialog.subject, "1/2 (a*", nullptr},
           {dialog.rule, "/a/s &", "Title"},
           {dialog.rule, "/a/s & !/b/a", nullptr},
       }) {
    alerts.clear();
    edit.SetText(text);
    uikit::InvalidField invalid{dialog};
    edit.Check(invalid, "Title");
    // A refused text must leave the id of its own field, and an accepted one leaves 0. The subject
    // "Invoice" counts as refused because its question gets Cancel when no answer is queued.
    EXPECT_EQ(invalid.id, alert ? edit.id() : 0) << text;
    ASSERT_EQ(alerts.size(), alert ? 1u : 0u) << text;
    // For an accepted text the list is empty here, so this holds without comparing anything.
    EXPECT_THAT(alerts, testing::Each(HasSubstr(alert ? alert : "")));
  }
}

TEST_F(PropertyControlsTest, CombosBeginWithTheUsersChoices) {
  ControlsDialog dialog;
  ASSERT_TRUE(dialog.Create(kDialog));
  EXPECT_EQ(dialog.identity.AddressText(), "Ann Example <ann@example.com>");
  dialog.owner.SelectText(GetApp().user_name());
  EXPECT_EQ(dialog.owner.GetSelectedSeat(), GetApp().seat());

  dialog.mdn.Fill(/*send_by_default=*/true, /*unexpected_address=*/false);
  EXPECT_EQ(dialog.mdn.GetAction(), MdnAction::kSend);
  // Sending by default gives way when the address is unexpected, so the same first flag now ends
  // in no receipt.
  dialog.mdn.Fill(/*send_by_default=*/true, /*unexpected_address=*/true);
  EXPECT_EQ(dialog.mdn.GetAction(), MdnAction::kDoNotSend);
}

}  // namespace
}  // namespace mailapp
