/*
 * Moves the less common fields of a news article between the header and the form. Fill and Save
 * mirror each other, except that the sender is shown but not saved. Only the fields with addresses
 * are decoded and encoded, and the others pass as plain text or lines.
 */
#include "mailapp/windows/writers/header/news_header_form.h"

#include "mailapp/commands.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

using namespace layout;
using Form = NewsHeaderForm;

constexpr unsigned kNewsFormDialog = 1480;
constexpr int kLabelWidth = 13;

const DialogTable kNewsForm{
    kNewsFormDialog,
    "",
    {.page = true},
    Row{Label{"Followup-&To:"}.Width(kLabelWidth), Edit{Form::kFollowupTo}},
    Row{Label{"Sender:"}.Width(kLabelWidth), Edit{Form::kSender}.NoTab()},
    Row{Label{"&From:"}.Width(kLabelWidth), Edit{Form::kFrom}},
    Row{Label{"Repl&y-To:"}.Width(kLabelWidth), Edit{Form::kReplyTo}},
    Row{Label{"Su&mmary:"}.Width(kLabelWidth), Edit{Form::kSummary}.Lines(2)},
    Row{Label{"&Keywords:"}.Width(kLabelWidth), Edit{Form::kKeywords}},
    Row{Label{"&other:"}.Width(kLabelWidth), Edit{Form::kOthers}.Lines(3).Style(ES_AUTOHSCROLL)},
    Buttons{Button{command::kHeaderFormOk, "OK"}.Default(), Button{command::kHeaderFormCancel, "Cancel"},
            Button{ID_HELP, "&Help"}}};

}  // namespace

NewsHeaderForm::NewsHeaderForm() : HeaderForm(kNewsFormDialog) {}

const MessageMap& NewsHeaderForm::Messages() {
  static const MessageMap map{HeaderForm::Messages(), {OnControl(kFrom, EN_CHANGE, &NewsHeaderForm::OnFromChange)}};
  return map;
}

bool NewsHeaderForm::Fill(const items::ReplyBuilder& header) {
  // This holds no names to decode, so it is shown as it stands in the header.
  followup_to_.SetText(header.followup_to);
  sender_.SetText(DecodeNames(header.sender));
  // Read-only, because Save doesn't write this field and an edit would be lost.
  sender_.SetReadOnly();
  from_.SetText(DecodeNames(header.from));
  reply_to_.SetText(DecodeNames(header.reply_to));
  summary_.SetLines(header.summary);
  keywords_.SetText(header.keywords);
  others_.SetLines(header.others);
  return true;
}

void NewsHeaderForm::Save(items::ReplyBuilder& header) {
  header.followup_to = followup_to_.GetCollapsedText();
  header.from = EncodeNames(from_.GetCollapsedText());
  header.reply_to = EncodeNames(reply_to_.GetCollapsedText());
  // The summary, like the other lines below, is kept as separate lines and not collapsed into one.
  header.summary = summary_.GetLinesFromText(true);
  header.keywords = keywords_.GetCollapsedText();
  header.others = others_.GetLinesFromText(true);
}

void NewsHeaderForm::OnFromChange() {
  // Each edit of From replaces whatever Reply-To holds, even if it was typed there. An edit of
  // Reply-To leaves From alone. During Fill nothing is copied, so a Reply-To that differs from
  // From is shown as it is in the header.
  if (is_filled()) reply_to_.SetText(from_.GetWindowText());
}

}  // namespace mailapp
