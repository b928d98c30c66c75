// The commands that take items to files, or a file to a new message. They begin in the folders that the stand or tray
// remembers, and note the folder that the user chose.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mailapp/shell/lists/operation_list.h"
#include "platform/base/types.h"

namespace mailapp {

class DocStand;
class ItemListView;

// The path of a file to insert. The dialog's title is "<title> : Insert file".
std::optional<std::string> AskInsertFile(std::string_view title, DocStand& place);

// For a list: its selected items.
void ExportSelected(ItemListView& view);
void DecodeSelected(ItemListView& view);

// For a reader: its message or article, with the other sections that it shows. `place` is its origin, or else the
// default mail box; `owner` its view.
void ExportItemList(DocStand& place, HWND owner, ItemPtrs items);
void DecodeItemList(DocStand& place, HWND owner, ItemPtrs items);

}  // namespace mailapp
