// The whole application, with what tests of readers and writers ask of it.
#pragma once

#include "mailapp/admin/users/accounts.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/readers/doc_r_mail.h"
#include "mailapp/windows/readers/open_reader.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "store/admin/admin_file.h"
#include "store/spool/mail_spool.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

// Its helpers work on the active document or straight on the stores of the running application.
// Those that act on windows call Settle() before they return, so a test can look at the result at
// once.
class TextFixture : public ApplicationFixture {
 protected:
  using Lines = std::vector<std::string>;

  // Null when the item opens in a document of another kind.
  DocRMail* Read(const items::MessageItem& item) {
    auto* reader = dynamic_cast<DocRMail*>(OpenInReader(box(), item));
    Settle();
    return reader;
  }
  DocWText* writer() const { return dynamic_cast<DocWText*>(ActiveDocument()); }
  template <class Document>
  static std::size_t Count() {
    return GetApp().Documents<Document>().size();
  }
  // The cast is to a reference, so an active document that isn't a DocRText throws std::bad_cast
  // instead of giving null.
  std::string Shown() const { return dynamic_cast<DocRText&>(*ActiveDocument()).text().ExportText(); }

  // A control anywhere within the active document window.
  HWND Control(unsigned id) const { return FindControl(*ActiveDocument()->frame(), id); }
  void Press(unsigned button) {
    // PostMessage returns before the button has handled the click, hence the Settle() behind it.
    PostMessage(Control(button), BM_CLICK, 0, 0);
    Settle();
  }

  // Takes a copy, so the caller's item keeps its old state and the two can be compared.
  static items::MessageItem Fresh(items::MessageItem item) {
    EXPECT_EQ(GetApp().mail().RefreshItem(item), store::Found::kFound);
    return item;
  }
  // With the user as its only member.
  static store::AdminEntry MakeWorkgroup(const std::string& name) {
    store::AdminFile& admin = *GetApp().installation().admin;
    store::AdminEntry group;
    // value() throws when no number is free, which ends the test here.
    group.number = admin.FindFreeWorkgroup().value();
    group.name = name;
    group.ids = {1};
    EXPECT_TRUE(admin.WriteWorkgroup(group));
    RefreshSeatTables();
    return group;
  }
  // The user's messages in the out tray or the waste basket, the oldest first.
  static std::vector<items::MessageItem> ItemsIn(store::Tray tray) {
    items::OfflineMailBase& mail = GetApp().mail();
    std::vector<items::MessageItem> found;
    // Any result but kFound ends the walk, a failure as well as the end of the tray. An item that
    // can't be read is left out.
    for (store::TrayKey key(tray, mail.seat());
         key.Next(mail.base(), store::TrayOrder::kArrival) == store::Found::kFound;)
      if (items::MessageItem item(mail); mail.ReadItem(key.message(), key.recipient(), item) == store::Found::kFound)
        found.push_back(item);
    return found;
  }
  // As it is stored, each line with its "\n".
  static std::string SourceOf(const items::MessageItem& item) {
    std::optional<store::StoredText> stored = GetApp().installation().mail_spool->ReadMessage(item.message);
    std::string source;
    message::ChunkReader reader(stored.value().lines);
    // The lines "a" and "b" give "a\nb\n".
    for (std::string_view line; reader.Next(line) == message::ChunkReader::kLine;) (source += line) += '\n';
    return source;
  }
  static std::string LastPosted() {
    // The oldest come first, so the last one is the newest. An empty tray gives an empty text.
    const std::vector<items::MessageItem> waiting = ItemsIn(store::Tray::kOutTray);
    return waiting.empty() ? "" : SourceOf(waiting.back());
  }

 private:
  // Searches depth first: a child is tested before its own children, and these before its next
  // sibling. If an id occurs twice, the first in this order wins.
  static HWND FindControl(HWND parent, unsigned id) {
    for (HWND child = GetTopWindow(parent); child; child = GetWindow(child, GW_HWNDNEXT)) {
      if (GetDlgCtrlID(child) == id) return child;
      if (const HWND found = FindControl(child, id)) return found;
    }
    return 0;
  }
};

}  // namespace mailapp
