/*
 * Counts the mail that waits to be sent and takes messages back for another edit. ReEdit collects
 * the parts that belong together, wraps them in a Withdrawal and opens the writer on the first. If
 * the withdrawal turns out to be outdated, it starts again with a fresh walk of the tray.
 */
#include "mailapp/windows/boxes/doc_mail_out.h"

#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/pictures.h"
#include "mailapp/windows/boxes/posting_run.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/trays/tray_walk.h"
#include "mailapp/windows/writers/open_writer.h"
#include "mailapp/windows/writers/withdrawal.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

DocMailOut::DocMailOut() : DocTray(kOutTraySection, kStandardName, TrayKind::kOutTray) {
  SetTitle(LoadString(text::kOutTrayTitle));
  DocMailOut::RefreshState();
}

void DocMailOut::RefreshState() {
  // A failed count keeps the last one.
  waiting_ = GetApp().mail().CountOutTray(GetApp().seat()).value_or(waiting_);
  SetFrameIcon();
  UpdateStatus();
}

HICON DocMailOut::FrameIcon() const { return LoadIcon(waiting_ ? picture::kOutTrayFull : picture::kOutTrayBare); }

unsigned DocMailOut::OwnEmptyTextId(const CView&) const { return text::kOutTrayEmpty; }

// The message, or all parts of its posting. None when the user decides against it, or after a failure.
std::vector<items::MessageItem> DocMailOut::PartsToWithdraw(const items::MessageItem& opened) {
  if (!opened.GetPartCounter()) return {opened};
  items::OfflineMailBase& mail = GetApp().mail();
  std::vector<items::MessageItem> messages;
  std::vector<PostedRow> rows;
  std::optional<std::size_t> own_row;
  for (TrayWalk walk(mail, ListingOf(*this, kind())); const items::MessageItem* item = walk.Next();) {
    if (item->out_row.number) continue;
    const store::Found copy = mail.FindStoredCopy(item->message);
    if (copy == store::Found::kFailed) return {};
    // messages and rows grow together, so the size before the push is the index of the opened
    // message in both.
    if (item->message == opened.message && item->recipient == opened.recipient) own_row = rows.size();
    messages.push_back(*item);
    rows.push_back({item->GetPartCounter(), copy == store::Found::kFound});
  }
  if (!own_row) return {opened};
  if (const std::optional<PostingRun> run = FindPostingRun(rows, *own_row)) {
    // A run with first 2 and count 3 takes messages 2, 3 and 4.
    const auto first = messages.begin() + std::ptrdiff_t(run->first);
    return {first, first + std::ptrdiff_t(run->count)};
  }
  // No run was found. With a stored copy the message goes alone at once; without one the user is
  // asked, and anything but the second button gives up.
  if (rows[*own_row].has_stored_copy ||
      uikit::AlertChoiceId(0, MB_ICONQUESTION, false, text::kReEditTitle, uikit::AlertRequest(text::kPartsAreMissing),
                           IDCANCEL, text::kContinueAnywayButton) == uikit::kAlertSecond)
    return {opened};
  return {};
}

void DocMailOut::ReEdit(const items::MessageItem& item) {
  for (bool asks_again = true; asks_again;) {
    const std::vector<items::MessageItem> parts = PartsToWithdraw(item);
    if (parts.empty()) return;
    // The writer gets a pointer to letter, and its state is read after that call, so it has to
    // outlive it.
    Withdrawal letter(parts);
    if (!letter.CanBegin()) return;
    items::MessageItem first = parts.front();
    OpenInWriter(*this, {.item = first, .tray = kind(), .withdrawal = &letter});
    asks_again = letter.is_outdated();
  }
}

}  // namespace mailapp
