/*
 * Puts mail and news into reader windows, using an open one again where it can. Both go through
 * ShowInReader, which loads the document by a callback. Mail is first brought up to date and
 * claimed for the tray's box, and must be visible to the user; a news reader is looked up by its
 * stand among the open documents. LoadItemText fills a document that gets no window and takes its
 * text.
 */
#include "mailapp/windows/readers/open_reader.h"

#include <algorithm>

#include "core/base/busy_cursor.h"
#include "items/offline_mail_base.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/doc_r_mail.h"
#include "mailapp/windows/readers/doc_r_news.h"
#include "mailapp/windows/readers/frame_r_mail.h"
#include "mailapp/windows/readers/frame_r_news.h"
#include "mailapp/windows/readers/strings.h"
#include "mailapp/windows/trays/tray_row.h"

namespace mailapp {
namespace {

// Shows an item in the reader that is there, or else in a new one. `show` loads it.
template <class Frame, class Reader, class Origin, class Show>
Reader* ShowInReader(Reader* reader, Origin& origin, WindowKind kind, const Show& show) {
  const core::BusyCursor busy;
  if (!reader) {
    auto made = std::make_unique<Reader>(origin);
    // Loading comes before the frame is opened, so a failure here destroys the new document
    // without a window having appeared.
    if (!show(*made)) return nullptr;
    reader = made.release();
    return GetApp().OpenFrame(reader, DocTemplate::Of<Frame, EView>(kind)) ? reader : nullptr;
  }
  if (show(*reader)) {
    reader->BringToFront();
    return reader;
  }
  // An open reader that fails to load is closed as well, so after a null result the caller must
  // not go on using the old pointer.
  reader->OnCloseDocument();
  return nullptr;
}

}  // namespace

// ---- Mail

DocOff* OpenInReader(DocTray& tray, const items::MessageItem& item, const ReaderOptions& options) {
  // A copy, because refreshing and claiming need an item that they can change, and the caller's is
  // const.
  items::MessageItem shown = item;
  // The list may be older than a change of its access, or of whom a tag admits.
  shown.mail().tags().Refresh();
  if (shown.mail().RefreshItem(shown) == store::Found::kNone) {
    ReportDeleted(text::kMailReaderTitle);
    return nullptr;
  }
  // A tray without a box id has nothing to claim for, which counts as claimed.
  const bool is_claimed = !tray.box_id() || shown.Claim(tray.box_id(), true) == store::Found::kFound;
  if (is_claimed && !shown.IsVisibleToUser()) {
    shown.mail().Announce(shown);
    return nullptr;
  }
  if (!is_claimed) {
    ReportDealtWith(text::kMailReaderTitle);
    return nullptr;
  }

  auto* kept = dynamic_cast<DocRMail*>(tray.kept_reader());
  DocRMail* reader =
      ShowInReader<FrameRMail>(options.new_window ? nullptr : kept, tray, kMailReaderWindow,
                               [&](DocRMail& into) { return into.ShowItem(shown, options.headers_shown); });
  if (!reader) return nullptr;
  // A reader opened in a new window becomes the kept one only if the tray had none; otherwise the
  // kept reader stays as it was.
  if (!kept) tray.SetKeptReader(reader);
  // The claim is completed only once the message is loaded. If that fails, the window just filled
  // is closed again and the user is told.
  if (reader->ClaimAll()) return reader;
  reader->OnCloseDocument();
  ReportDealtWith(text::kMailReaderTitle);
  return nullptr;
}

// ---- News

DocOff* NewsReaderOf(const DocStand& stand) {
  const std::vector<DocRNews*> readers = GetApp().Documents<DocRNews>();
  const auto reader = std::ranges::find_if(readers, [&](const DocRNews* open) { return open->IsReaderOf(stand); });
  return reader == readers.end() ? nullptr : *reader;
}

DocOff* OpenNewsReader(DocStand& stand, std::unique_ptr<ArticleSource> article, bool headers_shown) {
  // The cast holds because NewsReaderOf returns nothing but a DocRNews or null. The callback moves
  // the article away, which works because ShowInReader calls it no more than once.
  DocRNews* reader =
      ShowInReader<FrameRNews>(static_cast<DocRNews*>(NewsReaderOf(stand)), stand, kNewsReaderWindow,
                               [&](DocRNews& into) { return into.ShowArticle(std::move(article), headers_shown); });
  if (reader && !IsSearchOwner(&stand)) reader->SetReadAll(true);
  return reader;
}

ArticleSource* ArticleOfReader(const DocOff& reader) {
  // Any other kind of document gives null here, so the caller needn't know what it holds.
  const auto* news = dynamic_cast<const DocRNews*>(&reader);
  return news ? news->article() : nullptr;
}

void ShowRequestMarks(const DocStand& stand) {
  if (auto* reader = static_cast<DocRNews*>(NewsReaderOf(stand))) reader->ShowRequestMarks();
}

void ShowArrivedBody(const DocStand& stand) {
  if (auto* reader = static_cast<DocRNews*>(NewsReaderOf(stand))) reader->ShowArrivedBody();
}

// ---- Without a window

std::optional<ItemText> LoadItemText(DocStand& origin, items::StoredItem& item) {
  const auto* mail = dynamic_cast<const items::MessageItem*>(&item);
  // An item that isn't a MessageItem counts as news, and so does a MessageItem that is an article.
  const bool is_news = !mail || IsArticle(*mail);
  DocRText document(is_news ? DocRText::Kind::kNews : DocRText::Kind::kMail, DocRText::Type::kContents, origin);
  // Each section of a long message is an item of its list, and is printed as one.
  if (!document.LoadItem(
          item, {.kind = is_news ? items::StoredItem::ReadOptions::kArticle : items::StoredItem::ReadOptions::kMail}))
    return std::nullopt;
  ItemText loaded{.header_lines = document.PrintedHeaderLines(), .subject = document.summary().subject};
  // Taken out last, after the header lines and the subject have been read from the document.
  loaded.text = document.TakeText();
  return loaded;
}

}  // namespace mailapp
