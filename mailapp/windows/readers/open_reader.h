// Opens the windows in which mail and news are read. A function that fails has told the user why.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/types.h"

namespace items {
class MessageItem;
class OfflineMailBase;
class StoredItem;
}  // namespace items

namespace mailapp {

class ArticleSource;
class DocOff;
class DocStand;
class DocTray;
class DocumentText;

struct ReaderOptions {
  bool new_window = false;     // Otherwise the tray's kept reader shows the message.
  bool headers_shown = false;  // The header lines stand above the text.
};

// ---- Mail

// Returns the reader, or null. A message that is in several mail boxes is taken for this one.
DocOff* OpenInReader(DocTray& tray, const items::MessageItem& item, const ReaderOptions& options = {});

// Tells what can be said of a message without opening it, beside its row. The row is given on the screen.
enum class ListedIn { kTray, kMailList };
void ShowMessageDetails(HWND owner, const items::MessageItem& item, const RECT& row, ListedIn listed_in);

// ---- News

// Shows the article in the stand's reader, which is opened if there is none, and marks it as read unless the stand is
// being searched. Returns the reader, or null.
DocOff* OpenNewsReader(DocStand& stand, std::unique_ptr<ArticleSource> article, bool headers_shown = false);
// The open reader of a stand and what it shows; null when it has none.
DocOff* NewsReaderOf(const DocStand& stand);
ArticleSource* ArticleOfReader(const DocOff& reader);
// For a reader that shows an article of which only the header was here. Call this after the user's marks have changed.
void ShowRequestMarks(const DocStand& stand);
// Call this after other programs have changed the files.
void ShowArrivedBody(const DocStand& stand);

// ---- Without a window

// A message as a reader would show it, for printing. None when it can't be read.
struct ItemText {
  std::shared_ptr<DocumentText> text;
  std::vector<std::string> header_lines;  // The few that stand above a printed message.
  std::string subject;
};
std::optional<ItemText> LoadItemText(DocStand& origin, items::StoredItem& item);

}  // namespace mailapp
