/*
 * Moves the less common fields of a mail between the header and the form's controls. Fill shows
 * them with decoded names and Save writes them back encoded, leaving out the sender. In between,
 * an edit of From flows on to Reply-To and from there to the address for the receipt, but never
 * the other way.
 */
#include "mailapp/windows/writers/header/mail_header_form.h"

#include "mailapp/commands.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

using namespace layout;
using Form = MailHeaderForm;

constexpr unsigned kMailFormDialog = 1500;
constexpr int kLabelWidth = 12;

const DialogTable kMailForm{
    kMailFormDialog,
    "",
    {.page = true},
    Row{Label{Form::kCcLabel, "&cc:"}.Width(kLabelWidth), Edit{Form::kCcAnchor}.Hidden()},
    Row{Label{Form::kBccLabel, "&bcc:"}.Width(kLabelWidth), Edit{Form::kBccAnchor}.Hidden()},
    Row{Label{"Sender:"}.Width(kLabelWidth), Edit{Form::kSender}.NoTab()},
    Row{Label{"From:"}.Width(kLabelWidth), Edit{Form::kFrom}},
    Row{Label{"Repl&y-To:"}.Width(kLabelWidth), Edit{Form::kReplyTo}},
    Row{Label{"other:"}.Width(kLabelWidth), Edit{Form::kOthers}.Lines(3).Style(ES_AUTOHSCROLL)},
    Row{Check{Form::kWantsReceipt, "Re&quest a receipt, sent to:"}, Edit{Form::kReceiptTo}},
    Buttons{Button{command::kHeaderFormOk, "OK"}.Default(), Button{command::kHeaderFormCancel, "Cancel"},
            Button{ID_HELP, "&Help"}},
};

}  // namespace

MailHeaderForm::MailHeaderForm() : HeaderForm(kMailFormDialog) {}

const MessageMap& MailHeaderForm::Messages() {
  static const MessageMap map{HeaderForm::Messages(),
                              {
                                  On(WM_SIZE, &MailHeaderForm::OnSize),
                                  OnControl(kFrom, EN_CHANGE, &MailHeaderForm::OnFromChange),
                                  OnControl(kReplyTo, EN_CHANGE, &MailHeaderForm::OnReplyToChange),
                                  OnCommand(kWantsReceipt, &MailHeaderForm::OnWantsReceipt),
                              }};
  return map;
}

bool MailHeaderForm::Fill(const items::ReplyBuilder& header) {
  // The two lists must exist before ShowBuilderAddresses fills them.
  if (!cc_.Create(m_hWnd, kCcAnchor, kCc, kCcLabel) || !bcc_.Create(m_hWnd, kBccAnchor, kBcc, kBccLabel)) return false;
  ShowBuilderAddresses(header);
  sender_.SetText(DecodeNames(header.sender));
  sender_.SetReadOnly();
  from_.SetText(DecodeNames(header.from));
  reply_to_.SetText(DecodeNames(header.reply_to));
  others_.SetLines(header.others);
  wants_receipt_.SetCheck(!header.notification_to.empty());
  // The receipt goes to the address in the header, else to Reply-To, else to From. If only From is
  // set, its address is shown, but the box stays unchecked.
  const std::string& usual = header.reply_to.empty() ? header.from : header.reply_to;
  receipt_to_.SetText(DecodeNames(header.notification_to.empty() ? usual : header.notification_to));
  // Setting the check in code needs this call to make the address read-only or not.
  OnWantsReceipt();
  return true;
}

void MailHeaderForm::ShowBuilderAddresses(const items::ReplyBuilder& header) {
  cc_.SetEntries(DecodeNames(header.GetCc()));
  bcc_.SetEntries(DecodeNames(header.GetBcc()));
}

void MailHeaderForm::Save(items::ReplyBuilder& header) {
  header.SetCc(EncodeNames(cc_.Entries()));
  header.SetBcc(EncodeNames(bcc_.Entries()));
  header.from = EncodeNames(from_.GetCollapsedText());
  header.reply_to = EncodeNames(reply_to_.GetCollapsedText());
  header.others = others_.GetLinesFromText(true);
  // An empty address stands for no receipt, so whatever is in the field is dropped when the box is
  // unchecked.
  header.notification_to = wants_receipt_.GetCheck() ? EncodeNames(receipt_to_.GetCollapsedText()) : "";
}

unsigned MailHeaderForm::FocusInCcOrBcc() const {
  return GetFocus() == cc_.m_hWnd ? unsigned{kCc} : GetFocus() == bcc_.m_hWnd ? unsigned{kBcc} : 0;
}

void MailHeaderForm::OnSize(UINT kind, int cx, int cy) {
  HeaderForm::OnSize(kind, cx, cy);
  // The anchors have moved by now, as the base class lays out the dialog first.
  cc_.FollowAnchor();
  bcc_.FollowAnchor();
}

void MailHeaderForm::OnFromChange() {
  // While Fill runs, From must not be copied over the header's own Reply-To.
  if (!is_filled()) return;
  reply_to_.SetText(from_.GetWindowText());
  // Called directly, so that the receipt address follows whether or not SetText reports a change.
  OnReplyToChange();
}

void MailHeaderForm::OnReplyToChange() {
  if (is_filled()) receipt_to_.SetText(reply_to_.GetWindowText());
}

}  // namespace mailapp
