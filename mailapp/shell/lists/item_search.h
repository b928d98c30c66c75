// Searches the items of a list for a subject, an author or a text, and opens the first match in a reader.
//
// One stand or tray at a time owns the search, so that Search Next goes on where the last match was found. The options
// are kept for the whole program.
#pragma once

namespace mailapp {

class DocStand;
class ItemListView;

// The Search command: takes the search for the view's document, shows the dialog and searches. Returns false when the
// dialog was cancelled. Does nothing while a search or its dialog is running.
bool SearchItems(ItemListView& view);

// Whether the document owns the search. Null asks whether any does.
bool IsSearchOwner(const DocStand* document = nullptr);

// False, and nothing changes, when another document owns it. Null releases it.
bool SetSearchOwner(const DocStand* document);
void ReleaseSearch(const DocStand& document);  // Does nothing unless the document owns the search.

}  // namespace mailapp
