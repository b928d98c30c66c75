#include "mailapp/windows/readers/open_reader.h"

#include "mailapp/windows/readers/article_source.h"

namespace mailapp {

// TODO(texts): the readers.
DocOff* OpenInReader(DocTray&, const items::MessageItem&, const ReaderOptions&) { return nullptr; }
const items::MessageItem* MessageOfReader(const DocOff&) { return nullptr; }
void ShowMessageDetails(HWND, const items::MessageItem&, const RECT&, ListedIn) {}
DocOff* OpenNewsReader(DocStand&, std::unique_ptr<ArticleSource>, bool) { return nullptr; }
DocOff* NewsReaderOf(const DocStand&) { return nullptr; }
ArticleSource* ArticleOfReader(const DocOff&) { return nullptr; }
std::optional<ItemText> LoadItemText(DocStand&, items::StoredItem&) { return {}; }

}  // namespace mailapp
