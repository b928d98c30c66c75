// The header form of the mail writer: copies, the sender's addresses, further lines and the request for a read receipt.
#pragma once

#include "mailapp/windows/writers/header/address_list_field.h"
#include "mailapp/windows/writers/header/header_form.h"
#include "uikit/dialogs/xbuttons.h"

namespace mailapp {

// Ties the controls of the mail form to its members. The edits and the check box attach by id to
// controls of the dialog's table, while cc_ and bcc_ are created later, in Fill, on their anchors.
// A handler for From calls the one for Reply-To, and the check box decides whether the receipt
// address can be edited.
class MailHeaderForm : public HeaderForm {
 public:
  // Values without a number count on from the one before, so kCc is 1505 and kBcc 1507. A new one
  // in between would shift those after it up to kBccAnchor, 1510.
  enum Control : unsigned {
    kSender = 1501,
    kFrom,
    kReplyTo,
    kCcLabel,
    kCc,
    kBccLabel,
    kBcc,
    kOthers,
    kCcAnchor,
    kBccAnchor,
    kWantsReceipt = 1512,
    kReceiptTo,
  };

  MailHeaderForm();

  void Save(items::ReplyBuilder& header) override;
  void ShowBuilderAddresses(const items::ReplyBuilder& header);
  unsigned FocusInCcOrBcc() const;  // kCc, kBcc or 0.
  const MessageMap& Messages() override;

 private:
  bool Fill(const items::ReplyBuilder& header) override;
  HWND SenderField() override { return sender_; }
  void OnSize(UINT kind, int cx, int cy);
  void OnFromChange();
  void OnReplyToChange();
  void OnWantsReceipt() { receipt_to_.SetReadOnly(!wants_receipt_.GetCheck()); }

  uikit::XEdit sender_{*this, kSender, {.grey_read_only = true}};
  uikit::XEdit from_{*this, kFrom}, reply_to_{*this, kReplyTo};
  uikit::XEdit others_{*this, kOthers, {.select_on_tab = false}};
  uikit::XCheckBox wants_receipt_{*this, kWantsReceipt};
  uikit::XEdit receipt_to_{*this, kReceiptTo, {.grey_read_only = true}};
  AddressListField cc_, bcc_;
};

}  // namespace mailapp
