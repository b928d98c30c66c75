// Stores a writer's text, with its attachments and all else that the window showed. PartListBuilder reads it back.
#pragma once

#include <optional>

#include "mailapp/display/compose/compose_state.h"

namespace mailapp {

class DocumentText;

// None when the data of a part can't be read.
std::optional<message::TextBlocks> WriteComposeStream(const ComposeValues& values, const ComposeViewState& view,
                                                      const DocumentText& text);

}  // namespace mailapp
