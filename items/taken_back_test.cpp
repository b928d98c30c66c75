// Letters for the household that their writer takes back before they are delivered.
#include <algorithm>

#include "items/offline_mail_base.h"
#include "items/store_outgoing.h"
#include "items/transfer/testing/transfer_fixture.h"
#include "store/setup/mail_salvage.h"

namespace items {
namespace {

using TakenBackTest = TransferFixture;

// Only the spool then says which copies were delivered.
TEST_F(TakenBackTest, ARebuildWithoutTheBaseDeliversOnlyWhatWasSentAfterAll) {
  UserRights rights;
  rights.SetTables(home.seats);
  rights.SignOn(1, 0);
  OfflineMailBase mail(home, rights);
  const std::string kept = "kept", sent = "sent after all";
  // Ann writes both letters to herself, so seat 1 is writer and recipient. Each goes to the out
  // tray and is taken back; only the second is put there again.
  for (const std::string& subject : {kept, sent}) {
    ReplyBuilder header(home, rights, false);
    header.SetSender({.full_name = "Ann", .email_name = "ann", .domain = "example.com"});
    header.subject = subject;
    header.to = {"ann@" + home.site->values().local_domain};
    TextBlocks body;
    body.Append("Hello");
    const auto stored = StoreOutgoing(home, {.header = header, .body = body});
    ASSERT_TRUE(stored);
    const auto move = [&](Tray from, Tray to) {
      EXPECT_EQ(mail.MoveItem({stored->message, 1, from, 1}, {to}), OfflineMailBase::MoveResult::kMoved);
    };
    move(Tray::kFiled, Tray::kOutTray);
    move(Tray::kOutTray, Tray::kFiled);
    if (subject == sent) move(Tray::kFiled, Tray::kOutTray);
  }
  ASSERT_TRUE(home.mail->ProcessOutTray(true, [](std::uint32_t) {}));

  const DataPaths paths = DataPaths::Read(settings);
  // The files have to be closed before the base is deleted, as Windows normally refuses to delete
  // an open file.
  files.Close();
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  ASSERT_EQ(files.SignOnUnchecked(paths, {.name = "ann"}), UserFiles::SignedOn::kDone);
  // The rebuild has to finish before the files are opened again, and a failed one stops the test
  // here.
  ASSERT_TRUE(SalvageMail(paths) && files.Open());
  Texts delivered;
  const std::vector<MailBase::UserMessage> messages = home.mail->WalkUserMessages(1).value();
  for (const MailBase::UserMessage& message : messages) {
    StoredRecord record;
    ASSERT_EQ(home.mail->FindItem(message.message, message.recipient, record), Found::kFound);
    ASSERT_TRUE(home.mail->GetSubject(ItemRecord(record.bytes).subject(), delivered.emplace_back()));
  }
  // If the spool missed that a letter was taken back, "kept" would appear as well. If it missed
  // that one was sent again afterwards, the list would be empty.
  EXPECT_EQ(delivered, Texts{sent});
}

}  // namespace
}  // namespace items
