/*
 * Runs the mailbox and mail list wizards and the tag dialogs the way a user would, then checks the
 * stored records, rules and alerts. The presses, typing and ticks for a dialog are written before
 * the RunCommand that opens it, so they must stand in the order in which the dialog needs them.
 * Most tests start from MakeInvoicesBox, which leaves a box with one subject rule and one tag.
 */
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/rules/rule_dialog.h"
#include "mailapp/admin/testing/admin_fixture.h"
#include "mailapp/admin/wizards/box_fields.h"
#include "mailapp/windows/boxes/doc_mail_tag.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr unsigned kTagName = 2381, kBoxName = 3281, kTagsList = 2361, kPickerList = 2341, kListTags = 3421;
// The first id of a control group plus the place of the wanted control in it; the sums follow when
// a group moves.
constexpr unsigned kAddRule = BoxRuleFields::kRules + unsigned{ButtonList::kAdd};
constexpr unsigned kSubjectButton = RuleDialog::kKindButtons + unsigned{Rule::kSubject};
constexpr unsigned kSubjectField = RuleDialog::kKindFields + unsigned{Rule::kSubject};
constexpr int kTagsPage = 5, kRulesPage = 6;

class WizardsTest : public AdminFixture {
 protected:
  // Walks five wizard pages: the first is passed, the second gets the rule, the third is passed,
  // the fourth gets the new tag and the last the name. A page added to the wizard needs a step
  // here. The cast throws std::bad_cast if the new box did not become the active document.
  DocMailBox& MakeInvoicesBox() {
    Press(ID_WIZNEXT);
    Press(kAddRule), Press(kSubjectButton), Type(kSubjectField, "*invoice*"), Press(IDOK), Press(ID_WIZNEXT);
    Press(ID_WIZNEXT);
    Press(BoxTagFields::kNewTag), Type(kTagName, "bills"), Press(IDOK), Press(ID_WIZNEXT);
    Type(kBoxName, "Invoices"), Press(ID_WIZFINISH);
    RunCommand(command::kNewMailbox);
    return dynamic_cast<DocMailBox&>(*ActiveDocument());
  }
  // A name without a tag gives 0, which the removal test uses as its proof.
  std::uint32_t TagId(std::string_view name) { return files().mail->FindTagByName(name, 1).value(); }
};

TEST_F(WizardsTest, NewBoxTakesAndTagsTheMailOfItsRule) {
  // The id is kept, not the document, because it still finds the box after the restart.
  const std::uint32_t invoices = MakeInvoicesBox().box_id();
  ASSERT_TRUE(Restart());

  const items::MessageItem invoice = Receive("Your invoice 17");
  EXPECT_THAT(invoice.tags, ElementsAre(TagId("bills")));
  EXPECT_TRUE(Receive("Lunch").tags.empty());
  EXPECT_EQ(FindBoxDoc(invoices)->record().items, 1u);
  EXPECT_EQ(FindBoxDoc(invoices)->record().settings.item_access, items::MessageItem::kPrivate);
  EXPECT_EQ(box().record().items, 1u);
  EXPECT_THAT(alerts, ElementsAre());
}

TEST_F(WizardsTest, AlterMailboxKeepsWhatWasNotShownAndStoresOnlyOnOk) {
  DocMailBox& invoices = MakeInvoicesBox();
  const RulePlace place{RuleTable::kBox, invoices.box_id(), 1};
  Press(IDOK);
  RunCommand(command::kAlterMailbox);

  ShowPage(kRulesPage), Press(BoxRuleFields::kRules + unsigned{ButtonList::kRemove});
  ShowPage(kTagsPage), Tick(BoxTagFields::kTags, 0), Press(IDCANCEL);
  RunCommand(command::kAlterMailbox);
  EXPECT_EQ(ReadRules(files(), place)->size(), 1u);
  EXPECT_THAT(invoices.record().settings.tags, ElementsAre(TagId("bills")));

  ShowPage(kRulesPage);
  Then([] { EXPECT_THAT(Rows(BoxRuleFields::kRules), ElementsAre("Accept\tSubject\t*invoice*")); });
  // The box starts with its one tag ticked, so this tick clears it and the list ends empty.
  Press(BoxRuleFields::kDeadLetters), ShowPage(kTagsPage), Tick(BoxTagFields::kTags, 0), Press(IDOK);
  RunCommand(command::kAlterMailbox);
  EXPECT_THAT(invoices.record().settings.tags, ElementsAre());
  EXPECT_THAT(files().rules->FileToBoxes(1, {}, true), ElementsAre(invoices.box_id()));
}

TEST_F(WizardsTest, ListByTagsNeedsATag) {
  MakeInvoicesBox();
  // The first finish has no tag ticked and only brings the alert; the second, after the tick,
  // makes the list.
  Press(ID_WIZNEXT), Press(ID_WIZFINISH), Tick(kListTags, 0), Press(ID_WIZFINISH);
  RunCommand(command::kNewMailList);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("at least one tag")));
  EXPECT_TRUE(dynamic_cast<DocMailTag*>(ActiveDocument()));
}

TEST_F(WizardsTest, ListByTagsSaysWhereTheFirstTagIsMade) {
  Press(ID_WIZNEXT), Press(ID_WIZFINISH), Press(IDCANCEL);
  RunCommand(command::kNewMailList);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("There are no tags yet")));
}

TEST_F(WizardsTest, TagStaysWhileABoxGivesItOrMailHasIt) {
  DocMailBox& invoices = MakeInvoicesBox();
  const auto try_removing = [&] {
    answers = {IDYES};
    Press(kTagsList + ButtonList::kRemove), Press(IDOK);
    RunCommand(command::kConfigureTags);
  };
  try_removing();
  items::MessageItem invoice = Receive("An invoice");
  // The message must have arrived before this, while the box still gave the tag. With the box
  // cleared, only the message holds the tag, so the second refusal has the other reason.
  ASSERT_TRUE(invoices.StoreBoxSettings({}));
  try_removing();
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("a mailbox gives it"), HasSubstr("messages have it")));

  ASSERT_EQ(files().mail->ReplaceItemTags(invoice.message, invoice.recipient, {}), store::Found::kFound);
  try_removing();
  EXPECT_EQ(TagId("bills"), 0u);
}

TEST_F(WizardsTest, PickerKeepsTheTagsThatTheUserCannotSee) {
  const std::uint32_t own = files().mail->WriteNamedEntry("own", 1, {})->id;
  const std::uint32_t of_news = files().mail->WriteNamedEntry("comp.misc", store::kNewsOwner, {})->id;
  std::vector<std::uint32_t> tags{own, of_news};
  Then([] { EXPECT_THAT(Rows(kPickerList), ElementsAre(HasSubstr("own"))); });
  Tick(kPickerList, 0), Press(IDOK);
  ASSERT_TRUE(ChooseTags(GetApp().main_window(), 1, tags));
  // Unticking "own" removes it, while the newsgroup's entry, which the picker did not list, must
  // come through untouched.
  EXPECT_THAT(tags, ElementsAre(of_news));
}

}  // namespace
}  // namespace mailapp
