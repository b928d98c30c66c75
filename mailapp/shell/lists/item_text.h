// Stored items as text, as they stand in a mailbox file or a batch of articles: for files, the clipboard and writers.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "core/file/saved_file.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/shell/lists/operation_list.h"
#include "platform/base/types.h"

namespace mailapp {

class ItemListView;

// Appends the item and counts it. False when it can't be read.
[[nodiscard]] bool WriteItemText(const items::StoredItem& item, CopiedItems& buffer);

// Shows its progress, and says how many were written.
void ExportToFile(OperationList& items, bool is_news, const std::string& path, core::SaveMode mode, HWND owner);

void CopySelected(ItemListView& view);

}  // namespace mailapp
