/*
 * Fills and stores two groups of mailbox fields: the rules that decide which mail a box takes, and
 * the owner, visibility and tags for that mail. Both start from a box, or from null for a new one,
 * and write to a box only in ApplyTo. The tag fields hold owner and access as plain values: Show
 * puts them into the controls, Read takes them back, and ApplyTo stores what Read left.
 */
#include "mailapp/admin/wizards/box_fields.h"

#include "items/message_item.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"

namespace mailapp {

using namespace layout;

namespace {

RulePlace PlaceOf(const DocMailBox& box) { return {RuleTable::kBox, box.box_id(), GetApp().seat()}; }

}  // namespace

Part BoxRuleFields::Layout() {
  return Column{
      Label{"Your mail goes into every mailbox with a rule that accepts it, unless an earlier rule of that mailbox "
            "refuses it. Mail that no mailbox accepts goes into your default mailbox."},
      RuleListFields(kRules, RuleTable::kBox),
      Check{kDeadLetters, "&Takes dead letters (mail for a name that nobody here has)"},
  };
}

BoxRuleFields::BoxRuleFields(uikit::FieldOwner& page, const DocMailBox* box)
    : list_(page, kRules, rules_), dead_letters_(page, kDeadLetters) {
  if (box) rules_.Load(PlaceOf(*box));
  // Comes after the load, since the answer is taken from the loaded rules.
  dead_letters_.SetCheck(rules_.TakesDeadLetters());
}

void BoxRuleFields::ApplyTo(DocMailBox& box) {
  rules_.SetTakesDeadLetters(dead_letters_.GetCheck());
  static_cast<void>(rules_.Save(PlaceOf(box)));  // The base reports a failure.
}

Part BoxTagFields::Layout() {
  return Column{
      Label{"Choose whom the mail in this mailbox belongs to, and who may see it once it is filed. Restricted mail can "
            "also be seen by the users of its tags."},
      Row{Label{"&Owner:"}, Combo{kOwner}, Label{"&Visibility:"}, Combo{kVisibility}},
      Label{"&Tags given to arriving mail:"},
      Row{TickListField(kTags), Buttons{Button{kNewTag, "Ne&w..."}}.Stacked()},
  };
}

BoxTagFields::BoxTagFields(uikit::FieldOwner& page, const DocMailBox* box)
    : owner_(box ? box->identity().default_owner : std::uint16_t{0}),
      access_(box ? box->identity().default_access : std::uint8_t{items::MessageItem::kPrivate}),
      owner_combo_(page, kOwner),
      visibility_(page, kVisibility),
      tags_(page, kTags, box ? box->record().settings.tags : TickList::Values()) {}

bool BoxTagFields::OnCmdMsg(const Command& command) {
  if (command.id != kNewTag || command.update || command.notice) return false;
  // A caller that only asks whether the command is handled gets true, but no tag is added. The new
  // tag is given the owner now selected in the combo, not the one last read.
  if (!command.only_find) tags_.AddNewTag(owner_combo_.GetSelectedSeat());
  return true;
}

void BoxTagFields::Show() {
  // Falls back on the user's own seat if the combo can't select owner_.
  if (!owner_combo_.SelectSeat(owner_)) owner_combo_.SelectSeat(GetApp().seat());
  visibility_.SelectIndex(access_);
}

void BoxTagFields::Read() {
  owner_ = owner_combo_.GetSelectedSeat();
  // The user's own seat is stored as 0. For a user at seat 7, choosing 7 gives 0, while choosing 9
  // stays 9.
  if (owner_ == GetApp().seat()) owner_ = 0;
  // The position in the combo is the access value itself, so the order of its entries must match
  // those values.
  access_ = std::uint8_t(visibility_.GetCurSel());
}

void BoxTagFields::ApplyTo(DocMailBox& box) {
  box.identity().default_owner = owner_;
  box.identity().default_access = access_;
  static_cast<void>(box.StoreBoxSettings(tags_.GetTicked()));  // The base reports a failure.
}

}  // namespace mailapp
