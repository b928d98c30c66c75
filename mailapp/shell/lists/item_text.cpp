/*
 * Turns the items of a list's command into one running text and hands it to a file or to the
 * clipboard. ExportToFile and CopySelected share the loop in ExportItems, which draws items from
 * the OperationList, shows progress and passes each to a callback. Both callbacks end in
 * WriteItem, which sends the stored message through a sink. A failed item ends the whole command
 * without a result, while a cancel still returns a count, and the callers decide what to do with
 * the part that was written.
 */
#include "mailapp/shell/lists/item_text.h"

#include "core/base/format.h"
#include "items/message_item.h"
#include "items/transfer/message_writer.h"
#include "mailapp/editor/model/clipboard_source.h"
#include "mailapp/shell/lists/item_list_view.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/shell/lists/strings.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "message/header/message_header.h"
#include "store/records/installation.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using core::FormatRes;

class ItemClipSource : public ClipTextSource {
 public:
  [[nodiscard]] bool Claim(CopiedItems items) {
    // The clipboard is taken before the new items are stored. This object serves one copy after
    // the other, so if taking the clipboard releases it, Release() empties items_ and would wipe
    // anything stored earlier.
    if (!SetClipboardSource(*this)) return false;
    items_ = std::move(items);
    return true;
  }
  std::string Render() override { return items_.text; }
  void Release() override { items_ = {}; }
  const CopiedItems* GetCopiedItems() const override { return &items_; }

 private:
  CopiedItems items_;
};

bool WriteItem(const items::StoredItem& item, const items::TextSink& sink) {
  const store::Installation& files = GetApp().installation();
  if (!item.IsMail())
    return items::WriteStoredMessage({*files.news_spool, item.message, item.sent}, {items::Separator::kNewsBatch},
                                     sink);
  // The cast holds only as long as IsMail() is true for nothing but a MessageItem. Mail is dated
  // by its arrival, news above by the time it was sent.
  const core::TimeValue arrival = static_cast<const items::MessageItem&>(item).arrival;
  return items::WriteStoredMessage({*files.mail_spool, item.message, arrival}, {items::Separator::kMailbox}, sink);
}

std::string KindText(bool is_news) { return LoadString(is_news ? text::kNewsKind : text::kMailKind); }

struct Exported {
  unsigned count = 0;
  bool is_cancelled = false;
};

// Returns what was written until then, also when the user cancelled; none after a failure.
std::optional<Exported> ExportItems(OperationList& items, HWND owner, const std::string& title,
                                    const std::function<bool(const items::StoredItem&)>& write) {
  ListProgress progress(owner, title);
  Exported exported;
  while (const ItemPtr item = items.NextOperationItem()) {
    // Items without text, or no longer visible since the list was collected, are passed over: they
    // are neither written nor counted, and are no failure.
    if (!item->HasText() || !item->IsStillVisible()) continue;
    const std::optional<std::string> subject = item->GetSubject();
    if (!subject) return std::nullopt;
    progress.SetText(*subject);
    if (!write(*item)) return std::nullopt;
    exported.count++;
    // Asked after the write, so the item in hand is whole and counted. A cancel during the third
    // item gives a count of 3.
    if ((exported.is_cancelled = progress.IsCancelled())) break;
  }
  return exported;
}

void ReportCount(HWND owner, bool is_news, unsigned title, unsigned verb, unsigned count) {
  const std::string noun = LoadString(is_news ? text::kArticlesNoun : text::kMessagesNoun);
  uikit::AlertInfo(owner, FormatRes(title, KindText(is_news)),
                   core::FormatStr("%1!lu! %2 %3", count, noun, LoadString(verb)));
}

}  // namespace

bool WriteItemText(const items::StoredItem& item, CopiedItems& buffer) {
  if (!item.HasText()) return true;
  (item.flags & message::MessageHeader::kIsMail ? buffer.mailing_list_count : buffer.other_count)++;
  return WriteItem(item, [&](std::string_view piece) {
    buffer.text += piece;
    return true;
  });
}

void ExportToFile(OperationList& items, bool is_news, const std::string& path, core::SaveMode mode, HWND owner) {
  items::ExportFile file;
  core::SavedFile saved(file);
  if (!saved.Open(path, mode)) return;
  const items::TextSink sink = items::AppendTo(file);
  const std::optional<Exported> exported =
      ExportItems(items, owner, FormatRes(text::kExportingTo, KindText(is_news), path),
                  [&](const items::StoredItem& item) { return WriteItem(item, sink); });
  // A cancelled export that replaces no file goes on to Finish() and is reported with the count so
  // far.
  if (!exported || (exported->is_cancelled && saved.IsReplacement())) return;  // The older file stays.
  if (saved.Finish()) ReportCount(owner, is_news, text::kFinishedExporting, text::kExported, exported->count);
}

void CopySelected(ItemListView& view) {
  const std::unique_ptr<OperationList> items = view.CollectItems(ListCommand::kCopy);
  if (!items) return;
  const bool is_news = view.place().IsNews();
  CopiedItems copied;
  const std::optional<Exported> exported =
      ExportItems(*items, view, FormatRes(text::kCopyingToClipboard, KindText(is_news)),
                  [&](const items::StoredItem& item) { return WriteItemText(item, copied); });
  if (!exported) return;
  // Static because the clipboard may ask for the text long after this function has returned.
  static ItemClipSource source;
  // With a count of 0 the clipboard isn't claimed and keeps its contents, but the count is
  // reported. One copied item passes silently, and two or more are reported.
  if (exported->count && !source.Claim(std::move(copied)))
    uikit::AlertWarnId(view, text::kCopying, uikit::AlertRequest(text::kClipboardBusy));
  else if (exported->count != 1)
    ReportCount(view, is_news, text::kFinishedCopying, text::kCopied, exported->count);
}

}  // namespace mailapp
