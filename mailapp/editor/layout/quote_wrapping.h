// Gives the text of a new reply the shape in which it is edited and sent.
#pragma once

#include "mailapp/editor/model/document_text.h"
#include "uikit/views/draw_context.h"

namespace mailapp {

// Breaks quoted lines at the text's quoted wrap column with real line ends, begins each with its quotation mark and
// the marks of what it quotes itself, and turns formatted text into plain text with the same indentation. A second call
// changes nothing.
void WrapQuotedText(DocumentText& text, uikit::DrawContext& context, HFONT font);

}  // namespace mailapp
