// One copy of a mail message, as the trays, mail boxes and tag lists show it: a copy of its record in the mail base,
// and what a user can do with it.
//
//   MessageItem item(mail);
//   if (mail.ReadItem(message, recipient, item) == Found::kFound && item.IsVisibleToUser()) ...
//
// Operations change the base first, then this object; with `notify` the windows are told. They return false after a
// failure, and then nothing has changed.
#pragma once

#include <vector>

#include "items/stored_item.h"
#include "store/mail/tray_key.h"

namespace items {

class OfflineMailBase;

class MessageItem : public StoredItem {
 public:
  enum MailFlags : std::uint16_t {
    kReceiptSent = 0x0080,
    kReceiptDeclined = 0x0100,
    kReceiptWanted = 0x0200,
    kTrayBits = 0x7000,
    kMirrored = 0x8000,  // from a mailbox that is kept on the server
  };
  enum MailState : std::uint16_t {
    kIsFragment = 0x0001,
    kNullSender = 0x0002,  // a report, which must not be replied to
    kOutgoing = 0x0080,
    kSeveralBoxes = 0x0100,
    kSeatFromClaim = 0x0200,
    kShownByTag = 0x0400,  // for several users: in a box of this one, or under a tag that is shown
  };
  enum Access : std::uint8_t { kPublic = 0, kPrivate = 1, kRestricted = 2 };

  explicit MessageItem(OfflineMailBase& mail) : StoredItem(true), mail_(&mail) {}

  std::uint32_t recipient_id = 0;  // name and address that it was delivered to
  std::uint16_t recipient = 0;     // number of this copy
  TimeValue arrival;
  std::int8_t arrival_zone = 0, sent_zone = 0;  // in half hours
  std::uint16_t seat = 0;
  std::uint32_t box = 0;
  std::uint16_t access_seat = 0;
  std::uint8_t access_kind = kPrivate;
  std::vector<std::uint32_t> tags;

  // In the out tray, a message to several people has a row for each of them, below its own.
  struct OutRow {
    std::uint16_t count = 0;   // of recipients, in the message's own row
    std::uint16_t number = 0;  // in the row of one: from 1
    std::uint16_t status = 0;  // Envelope::Status; of all together in the message's own row
  } out_row;

  Tray tray() const;  // Returns kTag for a filed item.
  void SetTray(Tray tray);
  bool Is(MailState flag) const { return state & flag; }

  // ---- Texts
  std::optional<std::string> GetSubject() const override;
  std::optional<TextPair> GetSender() const override;
  std::optional<TextPair> GetRecipient() const;
  std::optional<std::string> GetMessageId() const override;

  // Whether the user wrote this sent message. Its seat alone doesn't tell: that becomes the one of whoever deletes it.
  bool IsWrittenByUser() const;

  // ---- Who may see it
  bool IsVisibleToUser() const override;
  bool IsStillVisible() const override;
  bool MayAccess() const;
  // Reading isn't enough to move or delete a message, or to change its owner, tags or text: it must lie in one of the
  // user's own trays, or belong to the user, to one of the user's workgroups, or to nobody.
  bool MayChange() const;
  // Shows an alert and returns false if the user may not change it, or if the seat isn't visible to the user.
  [[nodiscard]] bool SetAccess(std::uint16_t seat, std::uint8_t kind);

  // ---- Marks
  bool SetRead(bool read, bool notify, std::uint32_t box = 0) override;
  bool MarkNew(bool notify) override;
  bool ClearNew(bool notify) override;
  [[nodiscard]] bool SetTags(const std::vector<std::uint32_t>& add, const std::vector<std::uint32_t>& remove,
                             bool notify);
  // Claims an item that is in several boxes for one of them. Returns kNone if somebody else claimed it first.
  [[nodiscard]] Found Claim(std::uint32_t in_box, bool notify);

  // ---- Reports to the sender. These return the report's message number; move it to the out tray to send it.
  bool IsReceiptPending() const;
  // `from` is the reader's own mailbox, `disposition` made of message::Disposition. Until the report is stored, the
  // receipt stays pending.
  [[nodiscard]] std::optional<std::uint32_t> SendReadReceipt(const std::string& from, std::uint16_t disposition);
  [[nodiscard]] bool DeclineReadReceipt();
  // Reports that the message was refused. Returns 0 if it has no sender to report to.
  [[nodiscard]] std::optional<std::uint32_t> SendRejection();

  // Whether it waits in the out tray for local delivery. It has no owner yet, so lists leave it out.
  bool IsPendingDelivery() const;

  OfflineMailBase& mail() const { return *mail_; }

 protected:
  SpoolFile& Spool() const override;
  TextFacts FactsOf(const StoredText& text) const override;

 private:
  bool IsInOwnTray() const;
  bool SetMarks(std::uint16_t new_bits, std::uint16_t mask, bool notify, std::uint32_t box);

  OfflineMailBase* mail_;
};

}  // namespace items
