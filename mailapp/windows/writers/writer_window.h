// Makes the document of a writer, and gives it its window.
#pragma once

#include <memory>

#include "mailapp/windows/writers/doc_w_text.h"

namespace mailapp {

std::unique_ptr<DocWText> MakeWriter(DocRText::Kind kind, DocRText::Type type, DocStand& origin);
// The window then owns the document.
[[nodiscard]] bool OpenWriterWindow(std::unique_ptr<DocWText> writer);
// The same, telling the user of a failure under the title of that number.
bool OpenWriterWindow(std::unique_ptr<DocWText> writer, unsigned title);

}  // namespace mailapp
