// The editor's way to the part views: links, form feeds, attached files and messages, "Request URL", "next attachment".
#pragma once

namespace mailapp {

// Sets the editor's ObjectFactory. The program calls it once at start-up. A file is then attached with
// TextModel::InsertFileObject, stored messages with GetObjectFactory().MakeItems.
void InstallDisplayObjects();

}  // namespace mailapp
