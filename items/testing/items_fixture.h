// A household with the mail program's view of it, for tests.
#pragma once

#include "items/offline_mail_base.h"
#include "store/delivery/testing/household_fixture.h"

namespace items {

// Tests act as one signed-on seat at a time and look at items through `mail`. Receive and Put go
// past it, straight to delivery, as mail from outside does.
class ItemsFixture : public HouseholdFixture {
 protected:
  void SetUp() override {
    HouseholdFixture::SetUp();
    rights.SetTables(&home.seats);
    SignOn(1);
    // Counts the announcements, so that a test can compare `announced` before and after a change.
    mail.on_item_changed = [this](const MessageItem&) { ++announced; };
  }

  // The rights and the installation each hold the seat. Both must be changed together, or items
  // would be read as one user and judged by the rights of another.
  void SignOn(std::uint16_t seat, std::uint32_t granted = 0) {
    rights.SignOn(seat, granted);
    home.installation.seat = seat;
  }

  // As it comes from outside. Returns its number.
  std::uint32_t Receive(const Texts& lines, const Texts& recipients, const Texts& body = {"Hello"}) {
    return Put(lines, body,
               [&](LocalDelivery& delivery) { return delivery.Deliver("<dora@example.org>", recipients); });
  }
  std::uint32_t Put(const Texts& lines, const Texts& body_lines, const std::function<bool(LocalDelivery&)>& decide) {
    MessageHeader header;
    header.ParseHeaders(lines);
    TextBlocks body;
    for (const std::string& line : body_lines) body.Append(line);
    LocalDelivery delivery(home.installation, header, lines);
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
    std::optional<MailIntake::Stored> stored =
        MailIntake(home.installation).Store(delivery, [&] { return decide(delivery); });
    EXPECT_TRUE(stored);
    // 0 stands for a message that wasn't stored; the expectation above has then failed already.
    return stored ? stored->message : 0;
  }

  MessageItem Item(std::uint32_t message, std::uint16_t recipient = 1) {
    MessageItem item(mail);
    EXPECT_EQ(mail.ReadItem(message, recipient, item), Found::kFound);
    return item;
  }
  // All lines of a stored text.
  Texts TextOf(std::uint32_t message) {
    std::optional<StoredText> text = home.mail.spool.ReadMessage(message);
    return text && text->found ? Lines(text->lines) : Texts();
  }

  UserRights rights;
  // Members are initialized in the order of declaration, so this must stay below `rights`, which
  // it is built with.
  OfflineMailBase mail{home.installation, rights};
  int announced = 0;
};

}  // namespace items
