// The application with mail in its box, for tests and benchmarks of the lists.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "items/transfer/mail_import.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/tray_list_model.h"

namespace mailapp {

// Fill writes a mailbox file, imports it into the box and waits until the windows have settled;
// the other helpers then read or drive the views. Start the application before Fill, as it needs a
// box to import into.
class TrayFixture : public ApplicationFixture {
 protected:
  using Subjects = std::vector<std::string>;

  // Messages with the subjects "0", "1"... Each was sent, and arrived, at the second given for it. Their senders live
  // in different time zones.
  static int EveryMinute(int i) { return 60 * i; }
  // For i = 4 with the default times, the message has the subject "4", arrived at 00:04:00 and
  // carries a Date one hour behind UTC, since 4 % 3 is 1. The count starts at 0 in each call, so a
  // second call repeats the Message-IDs.
  [[nodiscard]] bool Fill(int count, const std::function<int(int)>& sent = EveryMinute,
                          const std::function<int(int)>& arrived = EveryMinute) {
    std::string mailbox;
    for (int i = 0; i < count; i++) {
      const core::TimeValue start = core::TimeValue::FromFields(2020, 1, 1, 0, 0, 0);
      const std::string number = std::to_string(i);
      const int zone = -3600 * (i % 3);
      mailbox += "From cleo@example.org\nReceived: by example.com; " + (start + arrived(i)).FormatRfc822(0) +
                 "\nDate: " + (start + sent(i)).FormatRfc822(zone) +
                 "\nFrom: cleo@example.org\nTo: ann@example.com\nMessage-ID: <" + number +
                 "@filled>\nSubject: " + number + "\n\nHello\n\n";
    }
    // The file stays in the folder after the import, and the DeleteAll benchmark feeds it to nmh
    // as well.
    folder.Write("filling", mailbox);
    items::MailImport import(GetApp().installation());
    if (!import.Open(folder.Path("filling"))) return false;
    while (import.ImportSome(box().box_id()) == items::MailImport::kMore) continue;
    NotifyAllTrays();
    Settle();
    // An import that ends early or skips a message fails here, so tests can rely on the exact
    // number.
    return int(import.added()) == count;
  }

  // The views are taken by position, 0 for the in tray and 1 for the pending one, and cast without
  // a check.
  MailTrayView& InTray() const { return *static_cast<MailTrayView*>(box().GetViews().at(0)); }
  MailTrayView& Pending() const { return *static_cast<MailTrayView*>(box().GetViews().at(1)); }
  MailTrayView& Show(std::string_view title) {
    FindDocument(title)->BringToFront();
    Settle();
    return *static_cast<MailTrayView*>(FindDocument(title)->GetViews().at(0));
  }

  static void MoveThumb(MailTrayView& view, double position) {
    SCROLLINFO bar{};
    GetScrollInfo(view, SB_VERT, &bar);
    view.SendMessage(WM_VSCROLL, MAKELPARAM(SB_THUMBTRACK, int(position * (bar.nMax - int(bar.nPage)))));
  }

  // The row must exist and have a subject, as neither result is checked for null.
  static std::string SubjectAt(const MailTrayView& view, int row) { return *view.model().RowItem(row)->GetSubject(); }
  static std::string Current(const MailTrayView& view) { return SubjectAt(view, view.current_row()); }
  static Subjects Rows(const MailTrayView& view) {
    Subjects subjects;
    for (int row = 0; row < view.row_count(); row++) subjects.push_back(SubjectAt(view, row));
    return subjects;
  }
  static Subjects Selected(const MailTrayView& view) {
    Subjects subjects;
    for (int row = 0; row < view.row_count(); row++)
      if (view.IsRowSelected(row)) subjects.push_back(SubjectAt(view, row));
    return subjects;
  }
};

}  // namespace mailapp
